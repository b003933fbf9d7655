// The screens with models that turn: the vehicle bay's, which delivers, and the arsenal's.
#include "core/input/keyboard.h"
#include "game/role.h"
#include "menu/widgets/lists/list.h"
#include "net/client/client.h"
#include "platform/system/timer.h"
#include "support/program.h"
#include "support/support.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <gtest/gtest.h>

static void StandInTheBay(MenuProgram& program) {
    for (const DCB& object : dcb_Static())
        if (object.item && object.item->attrib2 & ITEM2_VEHICLE_BAY)
            player_Local->pose.position = object.pose.position + FixedVec{0, 0, FIXED_ONE};
    sim_ResetMotionState(player_Local);
    program.Tick(30);
}

static void EnterTheBay(MenuProgram& program) {
    program.ChooseMission("Proving Ground");
    program.ComeIn();
    StandInTheBay(program);
}

static std::vector<std::string> Offers(MenuProgram& program) {
    std::vector<std::string> texts;
    auto* list = program.Find<_ListWnd>("ITEM_LIST");
    for (int i = 0; list && i < list->GetItemCount(); ++i) texts.emplace_back(list->GetItemText(i));
    return texts;
}

static const DCB* Mount() { return player_Local->mounted_on; }

TEST(VehicleBay, DeliversWhatIsChosenAndItDrives) {
    ProblemLog problems;
    MenuProgram program(640, 480);   // the death screen is opened by a frame
    EnterTheBay(program);
    program.Key('F');
    ASSERT_EQ(program.Screen(), "VEHICLE");
    program.Tick(5);
    std::vector<std::string> offers = Offers(program);
    ASSERT_EQ(offers.size(), 6u);
    EXPECT_EQ(offers[2], "Lorry   (3/inf)");
    EXPECT_EQ(offers[4], "Tank   (1/3)");

    program.Click(program.InRow("ITEM_LIST", 2));
    program.Key(KEY_ESCAPE);
    program.Tick(5);
    EXPECT_EQ(program.Screen(), "");
    EXPECT_EQ(Mount(), nullptr) << "the player only looked";

    program.Key('F');
    program.Tick(5);
    program.Click(program.InRow("ITEM_LIST", 4));
    program.Tick(70);   // the list is asked for and filled again
    program.Click("ACCEPT");
    program.Tick(5);
    EXPECT_EQ(program.Screen(), "");
    ASSERT_TRUE(Mount());
    EXPECT_EQ(Mount()->item->id, 1296);
    FixedVec from = Mount()->pose.position;
    key_OnKey({.code = 'W', .down = true});
    program.Tick(250);
    key_OnKey({.code = 'W'});
    EXPECT_GT(math_Length(Mount()->pose.position - from), 5 * FIXED_ONE);

    client_State.vehicle_limits.clear();   // only the next answer counts
    program.Key('F');                      // gets out
    program.Tick(60);
    ASSERT_EQ(Mount(), nullptr);
    StandInTheBay(program);
    program.Key('F');
    program.Tick(5);
    offers = Offers(program);
    ASSERT_EQ(offers.size(), 6u);
    EXPECT_EQ(offers[4], "Tank   (0/2)") << "the side has one of them in play";
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST(VehicleBay, ANewVehicleComesBesideOneThatWasLeftThere) {
    MenuProgram program(640, 480);
    EnterTheBay(program);
    const DCB* left = nullptr;
    FixedVec stood;
    for (int round = 0; round < 2; ++round) {
        program.Key('F');
        program.Tick(5);
        program.Click("ACCEPT");
        program.Tick(70);
        ASSERT_TRUE(Mount());
        if (round == 1) break;
        left = Mount();
        stood = left->pose.position;
        program.Key('F');
        program.Tick(60);
        StandInTheBay(program);
    }
    EXPECT_NE(Mount(), left);
    EXPECT_LT(math_Length(left->pose.position - stood), FIXED_ONE / 4);
}

// ---- The arsenal ----

static uint64_t now = 0;   // microseconds
static constexpr TimeSource CLOCK = {[] { return now; }, [](int milliseconds) { now += 1000 * milliseconds; }};

static std::vector<uint32_t> Shown(MenuProgram& program) {
    MenuRect window = mnu_Menu->GetScale().ToScreen(program.Find("ITEM_DISPLAY")->GetScreenRect());
    Picture page = program.Draw();
    std::vector<uint32_t> pixels;
    for (int y = window.top; y < window.bottom; ++y)
        for (int x = window.left; x < window.right; ++x)
            pixels.push_back(page.pixels[static_cast<size_t>(y * page.width + x)]);
    return pixels;
}

TEST(Arsenal, EveryThingInItTurns) {
    ProblemLog problems;
    MenuProgram program(640, 480);
    time_SetSource(&CLOCK);
    program.Click("OPEN_ITEMS");
    ASSERT_EQ(program.Screen(), "ITEM_DATABASE");
    auto* list = program.Find<_ListWnd>("ITEM_LIST");
    ASSERT_EQ(list->GetItemCount(), 23);
    for (int item = 0; item < 23; ++item) {
        list->ScrollTo(item);
        program.Click(program.InRow("ITEM_LIST", item - list->GetFirstRow()));
        std::vector<uint32_t> before = Shown(program);
        now += 2'000'000;
        EXPECT_NE(Shown(program), before) << list->GetItemText(item);
    }
    program.Key(KEY_ESCAPE);
    EXPECT_EQ(program.Screen(), "STARTUP");
    int left = 0;
    modelgpm_ForEach([&](GpmModel&) { ++left; });
    EXPECT_EQ(left, 0);
    program.Click("OPEN_ITEMS");
    EXPECT_EQ(program.Find<_ListWnd>("ITEM_LIST")->GetSelectedValue(), 22) << "it remembers";
    time_SetSource(nullptr);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}
