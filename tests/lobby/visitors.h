// Whole programs whose players use the online screen: with the mouse, on the service's own pages.
#pragma once
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "menu/browser/globaltable.h"
#include "menu/core/gamemenu.h"
#include "net/together.h"
#include "support/online/servicepages.h"
#include <chrono>
#include <thread>

// Runs players' programs against one service and its pages, and gives the tests the moves a player
// can make. Each tick of the party also steps the service and the pages, so input is followed by
// ticks and answers are awaited by ticking. Screens are read through Ask, whose lambdas run on the
// program's own mnu_Menu, capture nothing and take what they need as arguments. The larger moves
// are built on Click: LogIn first, then Host or BeginMatch, or OpenList and JoinFirst.
class Visitors : public testing::Test {
protected:
    Visitors() {
        party.onTick = [this] {
            service.Tick();
            pages.Tick();
        };
    }

    PartyMember& Visit(const std::string& name) {
        GameSettings settings;
        settings.startdelay = 0;
        settings.game_name = name + "s match";
        PartyMember& visitor =
            party.Start(name, {.arguments = {"/MANY"}, .settings = settings, .files = {service.Marker()}});
        // EXPECT and not ASSERT, because ASSERT returns without a value and this function has to
        // return the visitor.
        EXPECT_TRUE(party.Until([&] { return Screen(visitor) == "STARTUP"; }));
        return visitor;
    }

    // For what also takes real time: the gateway's worker, and pages. Their time-outs are of the programs' time.
    bool Await(const std::function<bool()>& condition) {
        return party.Until(
            [&] {
                if (condition()) return true;
                // Ticks can run much faster than real time. Without the sleep, the programs'
                // time-outs could pass before a worker thread has done its part.
                std::this_thread::sleep_for(std::chrono::milliseconds(3));
                return false;
            },
            20);
    }

    static std::string Screen(PartyMember& who) {
        return who.Ask([] {
            const char* name = mnu_Menu ? mnu_Menu->GetActiveScreenName() : nullptr;
            return std::string(name ? name : "");
        });
    }
    // Whether the player could click it.
    static bool Offers(PartyMember& who, const std::string& window) {
        return who.Ask(
            [](std::string name) {
                const _Window* found = mnu_Menu ? mnu_Menu->FindWindow({}, name) : nullptr;
                return found && found->AcceptsInput();
            },
            window);
    }
    static std::string Text(PartyMember& who, const std::string& window) {
        return who.Ask(
            [](std::string name) {
                // A missing menu, a missing window and an empty value all give an empty string, so
                // a wait for text goes on until the window exists and has some.
                const _Window* found = mnu_Menu ? mnu_Menu->FindWindow({}, name) : nullptr;
                const char* text = found ? found->GetValue() : nullptr;
                return std::string(text ? text : "");
            },
            window);
    }

    // In the middle of the window, or so many grid units below its top.
    bool Click(PartyMember& who, const std::string& window, int clicks = 1, int below = 0) {
        if (!Await([&] { return Offers(who, window); })) {
            ADD_FAILURE() << who.Name() << " cannot click " << window << " on " << Screen(who) << ": "
                          << Text(who, "ERROR_TEXT") << who.Log();
            return false;
        }
        who.Ask(
            [](std::string name, int count, int down) {
                const MenuRect rect = mnu_Menu->FindWindow({}, name)->GetScreenRect();
                const MenuPoint at = mnu_Menu->GetScale().ToScreen(
                    MenuPoint{rect.left + rect.Width() / 2, rect.top + (down ? down : rect.Height() / 2)});
                mouse_OnInput({.action = MouseAction::Move, .x = at.x, .y = at.y});
                // The move comes first, so the window is under the pointer when the button goes
                // down. A double click is press and release with clicks 1, then both again with
                // clicks 2.
                for (int click = 1; click <= count; ++click)
                    for (MouseAction action : {MouseAction::Press, MouseAction::Release})
                        mouse_OnInput({.action = action, .x = at.x, .y = at.y, .button = 1, .clicks = click});
            },
            window, clicks, below);
        party.Tick(2);
        return true;
    }
    void Type(PartyMember& who, const std::string& text) {
        who.Ask(
            [](std::string typed) {
                for (char character : typed) key_OnCharacter(static_cast<uint8_t>(character));
            },
            text);
        party.Tick(2);
    }

    void LogIn(PartyMember& who) {
        ASSERT_TRUE(Click(who, "QZ_MULTI_PLAYER") && Click(who, "NAME"));
        Type(who, who.Name());
        ASSERT_TRUE(Click(who, "PASSWORD"));
        Type(who, "rosebud");
        ASSERT_TRUE(Click(who, "LOGIN"));
        ASSERT_TRUE(Await([&] { return Offers(who, "ALL_GAMES"); })) << Text(who, "ERROR_TEXT") << who.Log();
    }

    void Host(PartyMember& who) {
        ASSERT_TRUE(Click(who, "HOST") && Click(who, "RADIO_TAB_HOST_MISSIONS"));
        // Gives the distance from the list's top to the middle of the mission's row. With five
        // rows in a height of 100 and the item two rows below the first, it is (2 * 2 + 1) * 100 /
        // 10 = 50, the middle of the third row. ScrollTo has to come before GetFirstRow, which it
        // can change.
        const int below = who.Ask([] {
            auto* list = mnu_Menu->Find<_ListWnd>({}, "MISSION_LIST");
            int item = 0;
            while (item < list->GetItemCount() && list->GetItemText(item) != "Cove Farm: Deathmatch") ++item;
            list->ScrollTo(item);
            return (2 * (item - list->GetFirstRow()) + 1) * list->GetRect().Height() / (2 * list->GetRowCount());
        });
        ASSERT_TRUE(Click(who, "MISSION_LIST", /*clicks=*/2, below) && Click(who, "START_GAME"));
    }
    void BeginMatch(PartyMember& who) {
        Host(who);
        ASSERT_TRUE(party.Until([&] { return IsPlaying(who); }, 120)) << Text(who, "ERROR_TEXT") << who.Log();
        ASSERT_TRUE(party.Until([&] { return service.FindGame(who.Name() + "s match") != nullptr; }));
    }

    // -1: they see no list.
    static int Rows(PartyMember& who) {
        return who.Ask([] {
            auto* table = mnu_Menu ? mnu_Menu->Find<_TableWnd>({}, "GLB_TABLE") : nullptr;
            return table ? table->GetRowCount() : -1;
        });
    }
    void OpenList(PartyMember& who, int games) {
        ASSERT_TRUE(Click(who, "RELOAD"));
        ASSERT_TRUE(Await([&] { return Rows(who) == games; })) << Rows(who);
        // The list may be loaded without being the part of the page that is open, in which case
        // ALL_GAMES brings it up.
        ASSERT_TRUE(Offers(who, "GLB_TABLE") || Click(who, "ALL_GAMES"));
    }
    void JoinFirst(PartyMember& who) {
        OpenList(who, 1);
        // Clicks near the top, where the first row is; the middle of a table with one row may lie
        // below that row.
        ASSERT_TRUE(Click(who, "GLB_TABLE", /*clicks=*/2, /*below=*/30));
    }

    void LeaveGame(PartyMember& who) {
        who.Press(ACTION_LEAVE);
        ASSERT_TRUE(party.Until([&] { return who.State() == "MainMenu"; }));
    }

    // The pages take the service's address, so the service comes first. The party comes last and
    // is destroyed first, because its onTick uses the other two.
    TestService service;
    ServicePages pages{&service};
    Party party;
};
