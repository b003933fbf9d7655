#include "combat/rounds/rounds.h"
#include "core/files/files.h"
#include "fleet.h"
#include "game/game.h"
#include "support/places.h"
#include "vehicles/ai/combat/combat.h"
#include <filesystem>
#include <gtest/gtest.h>

static void Show(int tick, const VehicleDcb* t) {
    const AiVehicleRecord& r = *t->vehicle_ai;
    int shots = 0;
    for (const Round& round : rounds_GetPool()) shots += round.active && round.carrier == t;
    Fixed ground = polytrn_GetGroundHeight(t->pose.position.x, t->pose.position.y);
    std::printf("%i: %.1f %.1f agl %.1f v %.1f %s point %i yaw %.0f pitch %.0f roll %.0f goal %.0f z %.1f spd %.1f "
                "side %.1f hp %i tgt %i time %i rotor %.2f shots %i alert %i\n",
                tick, math_ToFloat(t->pose.position.x), math_ToFloat(t->pose.position.y),
                math_ToFloat(t->pose.position.z - ground),
                math_ToFloat(math_Length2D(t->velocity.x, t->velocity.y)) * 225, ai_StateName(r.state), r.steer.point,
                t->pose.yaw / 11930464.0, t->pose.pitch / 11930464.0, t->pose.roll / 11930464.0,
                r.goal.yaw / 11930464.0, math_ToFloat(r.goal.position.z - ground), math_ToFloat(r.speed) * 225,
                math_ToFloat(r.side_speed) * 225, t->health, r.target ? r.target->ssn : 0, r.target_time,
                t->rotor_speed / double(0xCCCCCC0), shots, r.alert);
}

TEST(ZZ, Helicopter) {
    test_LinkContent();
    file_Replace("items_fleet.def",
                 "begin \"Gunship\"\nid 1399\ntype 1\nunit_type 3\nattrib: Aidata\nclass CHel\nmove_function CHel\n"
                 "render_function chel\ncategory HELO\nhp 1500\ncriticalhp 300\ncriticaldrain 30\nkz 6\nrespawns "
                 "1\nheat 120\nmodel truck.3di\n"
                 "physics 1\nspring 0\nplayer_speed 120\nacceleration 25\nturn_rate 60\nmass 6\nclimb_speed "
                 "55\nspeedpitch 30\nturnroll 40\nend\n");
    PlayedGame game("island.bms", 0);
    game.Play(2);
    game.Place(60, 20, 0);
    VehicleDcb* helo = fleet_Add({.profile = "helo1", .type = 1399, .x = 60, .ssn = 77});
    ASSERT_TRUE(helo && helo->vehicle_ai);
    fleet_Drive(helo, 100, {{100, 0}, {100, 100}, {0, 100}, {0, 0}}, 25, 30);
    auto run = [&](int ticks, int step = 200) {
        for (int i = 0; i < ticks; ++i) {
            if (i % step == 0) Show(i, helo);
            game.Play(1);
        }
    };
    helo->team = 0;
    run(3000, 100);
    puts("--- land");
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_LAND, 0, helo);
    run(2600, 100);
    puts("--- rise");
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, helo);
    run(1500);
    puts("--- die");
    helo->health = 0;
    run(4000);
    std::filesystem::remove("items_fleet.def");
}
