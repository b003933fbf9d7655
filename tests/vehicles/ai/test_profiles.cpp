// Behaviour profiles as their authors write them.
#include "combat/weapons/ammo/ammodef.h"
#include "support/support.h"
#include "vehicles/ai/profile.h"
#include "vehicles/ai/record.h"
#include <gtest/gtest.h>

static AiProfile Read(std::string_view text) {
    AiProfile profile;
    ai_ParseProfile(&profile, text, "test.aip");
    return profile;
}

TEST(Profiles, ValuesTakeTheUnitsOfTheSimulation) {
    AiProfile p = Read("type helo\nsubtype PLANE\nview_fov 90\nradar_fov 359\nview_dist 200\npatrol_speed 225\n"
                       "react_time 1.5\npatrol_climb 8\nturn_rate 30\naccel_time 3\naim_skill 9\nmin_chase_dist 40.5\n"
                       "check_six_rate 50\nhunt_flags MAINTAIN_SPEED\nalert RED\ndefault_state HELO_LAND\n");
    EXPECT_EQ(p.subtype, SUBTYPE_PLANE);
    EXPECT_EQ(p.view_fov, 1073741760u);
    EXPECT_EQ(p.radar_fov, 4283036576u);
    EXPECT_EQ(p.view_dist, 200 << 16);
    EXPECT_EQ(p.patrol_speed, 65535);
    EXPECT_EQ(p.react_time, 93);
    EXPECT_EQ(p.patrol_climb, 8388);
    EXPECT_EQ(p.turn_rate, 5772805);
    EXPECT_EQ(p.accel_time, 186);
    EXPECT_EQ(p.aim_skill, 4);
    EXPECT_EQ(p.min_chase_dist, 40 * 65536 + 32768);
    EXPECT_EQ(p.check_six_rate, 32768);
    EXPECT_TRUE(p.maintain_speed);
    EXPECT_EQ(p.alert, 2);
    EXPECT_EQ(p.default_state, HELO_LAND);
}

TEST(Profiles, FlagsAddUpAndFaultyLinesAreNamed) {
    ProblemLog problems;
    AiProfile p = Read("type GROUND\nprimary_flags WEAPON_TURRET WEAPON_FAST\nCOMBAT_FLAGS FOLLOW_WP\n"
                       "combat_flags ATEAM_LOCK SOMETIMES\nmin_agl 5\nprimary_weap POTATO\n"
                       "turn_rate 30\ndefault_state GROUND_PRETTY\nprimary_range 300\n");
    EXPECT_EQ(p.primary.flags, 5u);
    EXPECT_EQ(p.combat_flags, uint32_t{AI_FOLLOW_WP | AI_ATEAM_LOCK});
    EXPECT_EQ(problems.Lines(), (std::vector<std::string>{"test.aip(4): unknown value \"SOMETIMES\"",
                                                          "test.aip(5): unknown keyword \"min_agl\"",
                                                          "test.aip(6): unknown ammunition \"POTATO\""}));
}

TEST(Profiles, TheHighestPriorityComesFirst) {
    struct Case {
        const char* text;
        std::vector<int> order;
    };
    for (const Case& c : {Case{"type HELO\n", {TARGET_AIR, TARGET_DECORATIONS, TARGET_ORGANICS, TARGET_GROUND}},
                          Case{"type HELO\npriority_ground 5\npriority_organics 9\n",
                               {TARGET_ORGANICS, TARGET_GROUND, TARGET_AIR, TARGET_DECORATIONS}}}) {
        AiProfile p = Read(c.text);
        EXPECT_EQ(std::vector<int>(std::begin(p.category_order), std::end(p.category_order)), c.order) << c.text;
    }
}

TEST(Profiles, VehiclesShareThemAndTheCacheHasAnEnd) {
    test_UseContent();
    ai_ResetProfiles();
    const AiProfile* truck = ai_LoadProfile("truck.aip");
    ASSERT_NE(truck, nullptr);
    EXPECT_EQ(truck->type, PROFILE_GROUND);
    EXPECT_EQ(ai_LoadProfile("TRUCK.aip"), truck);

    ProblemLog problems;
    const AiProfile* missing = ai_LoadProfile("gone.aip");
    ASSERT_NE(missing, nullptr);
    EXPECT_EQ(missing->type, PROFILE_NONE);
    EXPECT_TRUE(problems.Mentions("gone.aip"));
    for (int i = 2; i < AI_PROFILES_MOST; ++i) ai_LoadProfile(std::to_string(i));
    EXPECT_EQ(ai_LoadProfile("another.aip"), nullptr);
    EXPECT_EQ(ai_LoadProfile("truck.aip"), truck);
    ai_ResetProfiles();
}

TEST(Profiles, ThoseOfTheStarterContentHaveNoFaults) {
    test_UseContent();
    ammo_LoadFile("ammo.def");
    ai_ResetProfiles();
    ProblemLog problems;
    for (const char* name :
         {"truck.aip", "train.aip", "plane.aip", "tank.aip", "boat.aip", "helo1.aip", "H_BHawkN.aip"})
        EXPECT_NE(ai_LoadProfile(name)->type, PROFILE_NONE) << name;
    EXPECT_EQ(problems.Lines(), std::vector<std::string>());
    ai_ResetProfiles();
}
