// Who fights whom.
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include <gtest/gtest.h>

TEST(Sides, ANumberAloneMakesNoComrade) {
    MissionAiRecord calm, fightsAll{.flags = AI_ATTACK_ALL};
    struct Case {
        int8_t first;
        MissionAiRecord* mind;
        int8_t second;
        bool enemies, comrades;
    };
    for (const Case& c : {Case{1, &calm, 1, false, true},
                          {1, &calm, 2, true, false},
                          {1, &calm, 0, false, false},
                          {0, &calm, 0, false, false},
                          {1, &fightsAll, 1, true, false},
                          {0, &fightsAll, 2, true, false},
                          {2, &fightsAll, 0, false, false},
                          {1, nullptr, 1, false, true}}) {
        PersonDcb first, second;
        first.team = c.first, first.ai = c.mind, second.team = c.second;
        EXPECT_EQ(AreEnemies(&first, &second), c.enemies) << int{c.first} << ' ' << int{c.second};
        EXPECT_EQ(AreEnemies(&second, &first), c.enemies);
        EXPECT_EQ(AreComrades(&first, &second), c.comrades) << int{c.first} << ' ' << int{c.second};
        EXPECT_TRUE(AreComrades(&first, &first));
        EXPECT_FALSE(AreEnemies(&first, &first));
        EXPECT_FALSE(AreEnemies(&first, nullptr) || AreComrades(nullptr, &first));
    }
}
