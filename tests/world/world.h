// A world of its own for each test: empty pools and tables, and the starter content's items.
#pragma once
#include "game/role.h"
#include "support/support.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/itemfile.h"
#include "world/objects/mission/tables.h"
#include <gtest/gtest.h>
#include <string_view>

inline void test_LoadItems(std::string_view text) { itm_ParseText(text, "test.def"); }

class WorldTest : public testing::Test {
protected:
    WorldTest() {
        math_Init();
        dcb_CreatePools();
        itm_Reset();
        mission_Reset();
        Bytes items = test_ReadSource("world/items.def");
        test_LoadItems({reinterpret_cast<const char*>(items.data()), items.size()});
    }
    ~WorldTest() override {
        game_Role = {};
        player_Local = nullptr;
        mission_Reset();
        itm_Reset();
        dcb_FreePools();
    }

    // An object of an item, in the pool of its kind.
    static DCB* Make(int id, int ssn = 0) {
        int index = itm_FindById(id);
        DCB* object = dcb_AllocObject(obj_PoolOfKind(itm_Get(index)->kind), 0);
        itm_BindObject(object, index);
        object->ssn = ssn;
        return object;
    }
};
