// The objective pointer of the network games.
#include "combat/player/aim/goals.h"
#include "server/rules/match.h"
#include "world/objects/dcb/life.h"

using FlagGoals = MatchTest;

TEST_F(FlagGoals, ThePointerLeadsToTheEnemysFlagAndWithItHome) {
    test_LoadItems("begin \"Blue bay\"\n id 4098\n type 6\nend\nbegin \"Red bay\"\n id 4100\n type 6\nend\n"
                   "begin \"Blue flag\"\n id 4091\n type 6\nend\n");
    game_Start.game_type = GAMETYPE_CTF;
    player_Local = Join(1)->player;
    auto put = [](int itemId, int metresEast) {
        DCB* object = Make(itemId);
        object->pose.position.x = metresEast << 16;
        return object;
    };
    put(4091, 1);
    put(4100, 5);
    DCB *far = put(4098, 90), *near = put(4098, 30), *redFlag = put(4093, 200);
    player_ListGoalsByType();
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, redFlag);
    dcb_AttachCarried(player_Local, redFlag);
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, near);
    near->flags |= DCB_HIDDEN;
    EXPECT_EQ(player_FindNearestGoal(), far);
    dcb_DropCarried(player_Local);
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, redFlag);
    redFlag->flags |= DCB_HIDDEN;
    EXPECT_EQ(player_FindNearestGoal(), far) << "nothing to get: they guard their own";
    for (int direction : {1, 1, -1}) {
        player_CycleTargetGoal(direction);
        EXPECT_EQ(player_Goals.selected, redFlag);
    }
    player_Goals = {};
}

TEST_F(FlagGoals, InTheGameForOneThePointerLeadsTheCarrierToTheNearestBase) {
    test_LoadItems("begin \"Blue bay\"\n id 4098\n type 6\nend\nbegin \"Red bay\"\n id 4100\n type 6\nend\n"
                   "begin \"Ball\"\n id 4095\n type 6\nend\n");
    game_Start.game_type = GAMETYPE_FM;
    player_Local = Join(0)->player;
    DCB *ball = Make(4095), *blue = Make(4098), *red = Make(4100);
    blue->pose.position.x = -50 * FIXED_ONE;
    red->pose.position.x = 40 * FIXED_ONE;
    player_ListGoalsByType();
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, ball);
    dcb_AttachCarried(player_Local, ball);
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, red);
    dcb_DropCarried(player_Local);
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, ball);
    player_Goals = {};
}

using ArmoryGoals = MatchTest;

TEST_F(ArmoryGoals, ThePointerBeginsWithTheNearestOnceThePlayerIsThere) {
    test_LoadItems("begin \"Armory\"\n id 2142\n type 2\n attrib: Armory\nend\n");
    DCB *blue = Make(2142), *red = Make(2142);
    red->pose.position.x = 100 * FIXED_ONE;
    player_Local = Join(2)->player;
    player_Local->flags |= DCB_HIDDEN;
    player_ListGoalsByType();
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, nullptr);
    player_Local->flags &= ~DCB_HIDDEN;
    player_Local->pose.position.x = 90 * FIXED_ONE;
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, red);
    player_CycleGoal(1);
    EXPECT_EQ(player_Goals.selected, blue);
    player_Goals = {};
}

TEST_F(ArmoryGoals, AfterTheHillComesTheNearestThatTheSideMayUse) {
    test_LoadItems("begin \"Armory\"\n id 2142\n type 2\n attrib: Armory\nend\n"
                   "begin \"Hill\"\n id 6026\n type 4\nend\n");
    player_Local = Join(2)->player;
    DCB *far = Make(2142), *enemys = Make(2142), *near = Make(2142), *hill = Make(6026);
    far->pose.position.x = -90 * FIXED_ONE;
    near->pose.position.x = 50 * FIXED_ONE;
    enemys->team = 1;
    player_ListGoalsByType();
    player_UpdateGoal();
    for (const DCB* goal : {hill, near, far, enemys, hill}) {
        EXPECT_EQ(player_Goals.selected, goal);
        player_CycleGoal(1);
    }
    player_Goals = {};
}

using TargetGoals = MatchTest;

TEST_F(TargetGoals, ThePointerLeavesADestroyedTargetForTheNextThatStands) {
    test_LoadItems("begin \"Fuel tank\"\n id 2160\n type 2\n attrib: S&D\nend\n");
    game_Start.game_type = GAMETYPE_AD;
    DCB* tanks[3];
    for (DCB*& tank : tanks) {
        tank = Make(2160);
        tank->team = 2;
        tank->health = 100;
    }
    player_Local = Join(1)->player;
    player_ListGoalsByType();
    player_UpdateGoal();
    player_UpdateGoal();
    ASSERT_EQ(player_Goals.selected, tanks[0]);
    tanks[1]->health = 0;
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, tanks[0]) << "another's end changes nothing";
    tanks[0]->health = 0;
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, tanks[2]);
    player_Goals.selected = tanks[0];
    player_UpdateGoal();
    EXPECT_EQ(player_Goals.selected, tanks[0]) << "the wreck was the player's own choice";
    player_Goals = {};
}
