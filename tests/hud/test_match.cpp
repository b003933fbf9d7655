// The HUD in a match: what a guest sees of an enemy is for the host to say.
#include "combat/player/player.h"
#include "game/game.h"
#include "net/client/client.h"
#include "server/setup/setup.h"
#include "support/party/partypicture.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <gtest/gtest.h>

static constexpr int WIDTH = 640, HEIGHT = 480;

// Enemies have their names in magenta, as nothing else is.
static auto CountNamePixels(PartyMember& member) {
    Picture seen(WIDTH, HEIGHT);
    party_DrawInto(&seen, 0, 0, member, WIDTH, HEIGHT);
    return std::ranges::count_if(seen.pixels, [](uint32_t pixel) {
        int red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
        return std::min(red, blue) > green + 60;
    });
}

TEST(HudMatch, TheHostSaysWhetherEnemiesHaveNamesAndMapsShowWhoMoves) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\nmp_gpsicons 0\n"});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    auto isIn = [] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); };
    ASSERT_TRUE(party.Until([&] { return host.Ask(isIn) && guest.Ask(isIn); }));
    FixedPose opposite = host.Ask([] { return player_Local->pose; });
    auto faceHost = [](FixedPose other) {
        player_Local->pose = {math_PointAhead(other, 6 * FIXED_ONE), other.yaw + INT32_MIN};
        sim_ResetMotionState(player_Local);
    };
    guest.Ask(faceHost, opposite);
    party.Tick(20);
    EXPECT_FALSE(guest.Ask([] { return game_Options.gps_icons; }));
    EXPECT_EQ(CountNamePixels(guest), 0);

    host.Ask([] {
        game_Match.mp_gpsicons = game_Match.enemy_tags = 1;
        server_SendRules();
    });
    EXPECT_TRUE(party.Until([&] { return guest.Ask([] { return game_Options.gps_icons; }); }, 5));
    EXPECT_GT(CountNamePixels(guest), 20);
}
