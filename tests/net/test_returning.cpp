// Who has died comes back with one key or any click, as a player does it: with a window and real events.
#include "combat/wounds/death.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "hud/map/map.h"
#include "menu/core/gamemenu.h"
#include "menu/ingame.h"
#include "menu/widgets/base/window.h"
#include "net/together.h"
#include "support/party/partyclicks.h"
#include "world/objects/seats/places.h"

class Returning : public Together {
protected:
    void BeginWithWindow(const char* mission) {
        host = &party.Host({.mission = mission, .lines = "startdelay 0\nrespawn_time 3\n"});
        ASSERT_TRUE(party.Until([&] { return host->Ask([] { return client_State.entered; }); }));
        guest = &party.Join("Vic", {.width = 320, .height = 240});
        ASSERT_TRUE(party.Until([&] { return guest->Ask([] { return client_State.entered; }); }, 120));
        party.Tick(62);
        guests = HandleOf(*guest);
    }
    void KillGuest() {
        host->Ask(
            [](DcbHandle who) {
                dcb_FromHandle(who)->invulnerable = 0;
                person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, 0);
            },
            guests);
        party.Tick(62 * 6);   // the page comes four seconds later, and takes clicks after one more
        ASSERT_TRUE(Look(*guest, guests).dead);
    }
    void PressSpace() {
        for (bool down : {true, false}) {
            guest->Ask([](bool is) { key_OnKey({.code = KEY_SPACE, .down = is}); }, down);
            party.Tick(2);
        }
    }
    bool ComesBack() {
        return party.Until(
            [&] { return IsPlaying(*guest) && !guest->Ask([] { return mainmenu_IsInGameMenuUp() != 0; }); },
            /*seconds=*/3);
    }
};

TEST_F(Returning, OneKeyOrAnyClickWillDoWhereThereIsNothingToChoose) {
    ASSERT_NO_FATAL_FAILURE(BeginWithWindow("arena_tdm.bms"));
    for (const char* clicked : {"", "BRIEFING", "MAP"}) {
        ASSERT_NO_FATAL_FAILURE(KillGuest());
        if (*clicked)
            party_Click(party, *guest, clicked);
        else
            PressSpace();
        EXPECT_TRUE(ComesBack()) << "by " << clicked;
    }
}

// They would never see the page, and throw away the wait for a medic.
TEST_F(Returning, WhoIsStillFiringWhenTheyDieChoosesNothing) {
    ASSERT_NO_FATAL_FAILURE(BeginWithWindow("arena_tdm.bms"));
    auto button = [&](bool down) {
        guest->Ask(
            [](bool is) {
                mouse_OnInput(
                    {.action = is ? MouseAction::Press : MouseAction::Release, .x = 90, .y = 90, .button = 1});
            },
            down);
    };
    host->Ask(
        [](DcbHandle who) {
            dcb_FromHandle(who)->invulnerable = 0;
            person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, 0);
        },
        guests);
    for (int shot = 0; shot < 14; ++shot) {   // the page comes at the twelfth
        button(true);
        party.Tick(10);
        button(false);
        party.Tick(10);
    }
    button(true);
    party.Tick(62 * 3);   // and one that is held
    button(false);
    party.Tick(62);
    EXPECT_TRUE(Look(*guest, guests).dead);
    EXPECT_TRUE(guest->Ask([] { return mainmenu_IsInGameMenuUp() != 0; }));
    party_Click(party, *guest, "BRIEFING");
    EXPECT_TRUE(ComesBack());
}

TEST_F(Returning, AmongSeveralPlacesAClickOnTheMapChooses) {
    ASSERT_NO_FATAL_FAILURE(BeginWithWindow("arena_aas.bms"));
    party_Click(party, *guest, "BRIEFING");
    EXPECT_FALSE(ComesBack());   // which one?
    struct Spot {
        MenuPoint at;
        FixedVec point;
    };
    Spot spot = guest->Ask([] {
        const _Window* map = mnu_Menu->FindWindow({}, "MAP");
        const DCB* point = dcb_GetInsertionPoint(3);   // the Rebels' zone
        MenuRect rect = map->GetScreenRect();
        MapArea area = hud_FindGameArea();
        float unit = area.RangeFor(rect.Width(), rect.Height()) * MAP_METRES_ACROSS / static_cast<float>(rect.Width());
        FixedVec way = point->pose.position - area.middle;
        return Spot{{rect.Width() / 2 + static_cast<int>(math_ToFloat(way.x) / unit),
                     rect.Height() / 2 - static_cast<int>(math_ToFloat(way.y) / unit)},
                    point->pose.position};
    });
    party_Click(party, *guest, "MAP", spot.at);
    EXPECT_TRUE(ComesBack());
    EXPECT_LT(Metres(PlaceOf(*guest, guests) - spot.point), 15);
}
