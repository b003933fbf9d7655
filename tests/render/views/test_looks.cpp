// The player may stand anywhere and look anywhere: every view is drawn, under the sanitizers.
#include "combat/wounds/death.h"
#include "support/game.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/soldier/person.h"
#include <gtest/gtest.h>

TEST(Looks, AnywhereFromAnyStance) {
    PlayedGame game("island.bms", 160, 120);
    ASSERT_TRUE(game.ok);
    ProblemLog problems;
    struct Place {
        const char* where;
        float x, y;
    } places[] = {{"meadow", 20, -70},
                  {"square", -44, -44},
                  {"room", -51, 5},
                  {"sea", -250, -250},
                  {"end of the land", 4000, 4000}};
    for (const Place& place : places)
        for (uint32_t stance : {0u, uint32_t{CONTROL_CROUCH}, uint32_t{CONTROL_PRONE}})
            for (float pitch : {-89.0f, 0.0f, 89.0f}) {
                game.Place(place.x, place.y, 45, pitch);
                game.player->control = (game.player->control & ~uint32_t{CONTROL_STANCE}) | stance;
                game.Play(30);
                game.Draw();
                EXPECT_TRUE(problems.Lines().empty()) << place.where << ", stance " << stance << ", pitch " << pitch;
            }
    person_Hurt(game.player, 10000, 0);
    game.Play(60);
    game.Draw();
    EXPECT_TRUE(problems.Lines().empty()) << "dead";
}
