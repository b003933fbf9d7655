// What the world gives to a guest: vehicles from a bay, and what lies on the ground.
#include "audio/voices/voices.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/math/distance.h"
#include "game/actions/actions.h"
#include "menu/core/gamemenu.h"
#include "menu/ingame.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/text/static.h"
#include "missions/load/create.h"
#include "net/client/requests.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/slots/slots.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"

static constexpr int CAR = 1300;   // of which a side may have one at a time, and three in all

// Has the arena's bay offer only this, in both programs, and puts the guest beside it.
static DcbHandle OpenBay(PartyMember& host, PartyMember& guest, DcbHandle customer) {
    DcbHandle place = host.Ask([]() -> DcbHandle {
        for (const DCB& object : dcb_Static())
            if (object.item && object.item->attrib2 & ITEM2_VEHICLE_BAY) return dcb_HandleOf(&object);
        return DCB_NONE;
    });
    for (PartyMember* member : {&host, &guest})
        member->Ask(
            [](DcbHandle at) {
                itm_Get(dcb_FromHandle(at)->item_index)->vehicles = 1;
                itm_Spawnables[0].item_id = CAR;
            },
            place);
    host.Ask(
        [](DcbHandle who, DcbHandle at) {
            const DCB* bay = dcb_FromHandle(at);
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            player->pose.position = bay->pose.position + FixedVec{bay->size + FIXED_ONE, 0, 0};
            sim_ResetMotionState(player);
        },
        customer, place);
    return place;
}

struct Offer {
    int spawnable = -1, remaining = -1;
};
static Offer AskForOffer(Party& party, PartyMember& guest) {
    guest.Ask([] { client_RequestVehicleLimits(); });
    party.Tick(31);
    return guest.Ask([]() -> Offer {
        for (const ClientVehicleLimit& limit : client_State.vehicle_limits)
            if (limit.item_id == CAR) return {limit.spawnable, limit.remaining};
        return {};
    });
}

TEST_F(Together, AGuestTakesAVehicleFromABayOnlyAsOftenAsTheSideMay) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle bay = OpenBay(*host, *guest, guests);
    party.Tick(31);
    Offer offer = AskForOffer(party, *guest);
    EXPECT_EQ(offer.spawnable, 1);
    EXPECT_EQ(offer.remaining, 3);

    auto take = [&] {
        guest->Ask([](DcbHandle at) { client_SendVehicleRequest(dcb_FromHandle(at), /*choice=*/0); }, bay);
        party.Tick(62);
        return MountOf(*host, guests);
    };
    DcbHandle car = take();
    ASSERT_NE(car, DCB_NONE);
    EXPECT_EQ(MountOf(*guest, guests), car);
    EXPECT_EQ(guest->Ask([](DcbHandle at) { return dcb_FromHandle(at)->item->id; }, car), CAR);
    EXPECT_LT(Metres(PlaceOf(*host, car) - PlaceOf(*guest, car)), 0.25);

    EXPECT_EQ(take(), car) << "the side has one already";
    offer = AskForOffer(party, *guest);
    EXPECT_EQ(offer.spawnable, 0);
    EXPECT_EQ(offer.remaining, 2);
}

TEST(Bay, AGuestChoosesALorryInTheArenasOwn) {
    static constexpr int LORRY = 1293;
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n"});
    PartyMember& guest = party.Join("Vic", {.width = 640, .height = 480});   // menus need a window
    ASSERT_TRUE(party.Until([&] { return IsPlaying(guest); }, 120));
    DcbHandle vic = HandleOf(guest);
    host.Ask(
        [](DcbHandle who) {
            for (const DCB& object : dcb_Static())
                if (object.item && object.item->attrib2 & ITEM2_VEHICLE_BAY)
                    return PutAt(who, object.pose.position + FixedVec{0, 0, FIXED_ONE});
        },
        vic);
    party.Tick(62);
    guest.Press(ACTION_USE);
    auto offers = [&] {
        return guest.Ask([] {
            auto* list = mnu_Menu->Find<_ListWnd>("VEHICLE", "ITEM_LIST");
            return list && mainmenu_IsInGameMenu("VEHICLE") ? list->GetItemCount() : 0;
        });
    };
    ASSERT_TRUE(party.Until([&] { return offers() == 3; }, 5));
    guest.Ask([] {
        auto* list = mnu_Menu->Find<_ListWnd>("VEHICLE", "ITEM_LIST");
        MenuRect rect = list->GetScreenRect();
        MenuPoint row = mnu_Menu->GetScale().ToScreen(
            MenuPoint{rect.left + 20, rect.top + rect.Height() * 5 / (2 * list->GetRowCount())});   // the third
        for (MouseAction action : {MouseAction::Move, MouseAction::Press, MouseAction::Release})
            mouse_OnInput({.action = action, .x = row.x, .y = row.y, .button = 1});
    });
    party.Tick(5);
    guest.Ask([] {
        for (bool down : {true, false}) key_OnKey({.code = KEY_ENTER, .down = down});
    });
    ASSERT_TRUE(party.Until([&] { return MountOf(guest, vic) != DCB_NONE; }, 5));
    EXPECT_EQ(MountOf(host, vic), MountOf(guest, vic));
    EXPECT_EQ(host.Ask([](DcbHandle at) { return dcb_FromHandle(at)->item->id; }, MountOf(host, vic)), LORRY);
    EXPECT_FALSE(guest.Ask([] { return mainmenu_IsInGameMenuUp(); }));
}

// Loaded and carried; -1: this program knows of no such weapon on them.
static int RoundsOf(PartyMember& viewer, DcbHandle who, const std::string& weapon) {
    return viewer.Ask(
        [](DcbHandle at, std::string name) {
            DCB* person = dcb_FromHandle(at);
            WeaponSlot* slots = person == player_Local ? player_State.slots : server_GetSlotWeapons(person);
            const WeaponSlot* slot = wpn_FindSlotByDef(wpn_GetDefByName(name), slots);
            return slot ? wpn_GetRounds(slot, person) : -1;
        },
        who, weapon);
}

TEST(Armory, AGuestChoosesAndTheHostArmsThem) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\navail_wpn_WPN_CARBINE 0\n"});
    PartyMember& guest = party.Join("Vic", {.width = 640, .height = 480});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(guest); }, 120));
    DcbHandle vic = HandleOf(guest);
    host.Ask([](DcbHandle who) { PutAtArmory(who); }, vic);
    party.Tick(62);
    EXPECT_EQ(RoundsOf(host, vic, "WPN_PISTOL"), -1);
    guest.Press(ACTION_USE);
    ASSERT_TRUE(party.Until([&] { return guest.Ask([] { return mainmenu_IsInGameMenu("WEAPON"); }); }, 5));
    EXPECT_FALSE(guest.Ask([] {
        const _ListWnd& guns = mnu_Menu->Find<_ComboWnd>("WEAPON", "PRIMARY")->GetList();
        for (int i = 0; i < guns.GetItemCount(); ++i)
            if (guns.GetItemText(i) == "Carbine") return true;
        return false;
    }));
    guest.Ask([] {
        mnu_Menu->Find<_ComboWnd>("WEAPON", "SECONDARY")->GetList().SelectItemByValue(wpn_FindByName("WPN_PISTOL"));
        for (bool down : {true, false}) key_OnKey({.code = 'F', .down = down});
    });
    ASSERT_TRUE(party.Until([&] { return RoundsOf(guest, vic, "WPN_PISTOL") == 48; }, 5));
    EXPECT_EQ(RoundsOf(host, vic, "WPN_PISTOL"), 48);
    EXPECT_EQ(RoundsOf(guest, vic, "WPN_M4AUTO"), RoundsOf(host, vic, "WPN_M4AUTO"));
    EXPECT_TRUE(guest.Ask([] { return player_Weapon() && player_Weapon()->name == "WPN_M4AUTO"; }));

    // The guest has to wait for the next time, and reads how long.
    ASSERT_TRUE(party.Until([&] { return guest.Ask([] { return client_State.waits.armory > 0; }); }, 5));
    guest.Press(ACTION_USE);
    party.Tick(5);
    EXPECT_EQ(guest.Ask([] { return mnu_Menu->Find<_StaticWnd>("WEAPON", "ARMORY_WAIT")->GetText().substr(0, 10); }),
              "Armory in ");
    EXPECT_FALSE(guest.Ask([] { return mnu_Menu->FindWindow("WEAPON", "ACCEPT")->IsEnabled(); }));
}

TEST(Armory, TheWaypointKeyLeadsEachSideToItsOwnFirst) {
    Party party;
    PartyMember& host = party.Host({.mission = "skerry_tkoth.bms", .lines = "startdelay 0\n"});
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120));
    party.Tick(62);
    auto metresToGoal = [](PartyMember& member) {
        return member.Ask([] {
            const DCB* goal = player_Goals.selected;
            bool isArmory = goal && goal->item && goal->item->attrib & ITEM_ARMORY;
            return isArmory ? math_ToFloat(math_Distance2D(goal->pose.position, player_Local->pose.position)) : 0;
        });
    };
    for (PartyMember* member : {&host, &guest}) {
        EXPECT_EQ(metresToGoal(*member), 0) << "first comes the hill";
        float metres[2];
        for (float& away : metres) {
            member->Press(ACTION_NEXT_WAYPOINT);
            party.Tick(2);
            away = metresToGoal(*member);
        }
        EXPECT_GT(metres[0], 0) << member->Name();
        EXPECT_LT(metres[0], 25) << member->Name();
        EXPECT_GT(metres[1], 40) << member->Name();
    }
}

TEST(Armory, NewPlayersComeWithGrenadesWhereTheMatchAllowsThem) {
    for (bool allowed : {true, false}) {
        Party party;
        PartyMember& host = party.Host(
            {.mission = "arena_tdm.bms", .lines = allowed ? "startdelay 0\n" : "startdelay 0\navail_wpn_WPN_FRAG 0\n"});
        PartyMember& guest = party.Join("Vic");
        ASSERT_TRUE(party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120));
        party.Tick(62);
        for (PartyMember* member : {&host, &guest}) {   // one on each side
            for (PartyMember* viewer : {&host, member})
                EXPECT_EQ(RoundsOf(*viewer, HandleOf(*member), "WPN_FRAG"), allowed ? 3 : -1) << member->Name();
            EXPECT_GT(RoundsOf(host, HandleOf(*member), "WPN_M4AUTO"), 0) << member->Name();
            member->Press(ACTION_WEAPONS + 5);   // G
        }
        party.Tick(62);
        for (PartyMember* member : {&host, &guest})
            EXPECT_EQ(member->Ask([] { return player_Weapon()->name; }), allowed ? "WPN_FRAG" : "WPN_M4AUTO");
    }
}

// So far east of where they stand.
static DcbHandle LayDown(PartyMember& host, DcbHandle who, int item, int metres = 0) {
    return host.Ask(
        [](DcbHandle person, int type, int east) {
            MissionObjectRecord record;
            record.type = type;
            record.position = dcb_FromHandle(person)->pose.position + FixedVec{east * FIXED_ONE, 0, 0};
            return dcb_HandleOf(mission_SpawnObject(record));
        },
        who, item, metres);
}

static bool IsShown(PartyMember& viewer, DcbHandle object) {
    return viewer.Ask(
        [](DcbHandle at) {
            const DCB* thing = dcb_FromHandle(at);
            return thing && thing->item && thing->model;
        },
        object);
}

TEST_F(Together, AGuestPicksUpAidAndRounds) {
    static constexpr int AID = 5501, ROUNDS = 5502;
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle aid = LayDown(*host, guests, AID);
    party.Tick(62);
    EXPECT_TRUE(IsShown(*guest, aid)) << "they need none";
    EXPECT_FALSE(guest->Ask([] { return snd_StartCooldown(obj_Tag("pwrp"), 1); })) << "and hear so";
    int full = Look(*guest, guests).health;
    host->Ask([](DcbHandle who) { dcb_FromHandle(who)->health /= 2; }, guests);
    party.Tick(62);
    EXPECT_EQ(Look(*host, guests).health, full);
    EXPECT_EQ(Look(*guest, guests).health, full);
    for (PartyMember* member : {host, guest}) EXPECT_FALSE(IsShown(*member, aid)) << member->Name();

    int kind = guest->Ask([] { return player_Weapon()->ammoclass; });
    for (PartyMember* member : {host, guest})
        member->Ask([](DcbHandle who, int of) { wpn_SetAmmo(0, of, dcb_FromHandle(who)); }, guests, kind);
    party.Tick(31);
    auto carried = [&] { return guest->Ask([](int of) { return wpn_GetPlayerAmmo(of, player_Local); }, kind); };
    EXPECT_EQ(carried(), 0);

    DcbHandle rounds = LayDown(*host, guests, ROUNDS);
    party.Tick(62);
    EXPECT_GT(carried(), 0);
    EXPECT_FALSE(IsShown(*guest, rounds));
    guest->Hold(ACTION_FORWARD);   // where somebody stands who has no use for it, it stays away
    party.Tick(62);
    guest->Hold(ACTION_FORWARD, false);
    EXPECT_TRUE(party.Until([&] { return IsShown(*guest, rounds); }, 40)) << "it comes back";
}

// A guest's program may ask for what they do not touch: it is the host's to know where they stand.
TEST_F(Together, AGuestTakesAWeaponOnlyFromWhereTheyStand) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    int item = host->Ask([] { return int{wpn_GetDefByName("WPN_PISTOL")->pickup_type}; });
    for (int metres : {40, 3}) {
        DcbHandle pistol = LayDown(*host, guests, item, metres);
        party.Tick(31);
        ASSERT_TRUE(IsShown(*host, pistol));
        guest->Ask([](DcbHandle at) { net_SendToServer(PickUpRequest{{at}}); }, pistol);
        party.Tick(31);
        bool near = metres < 5;
        EXPECT_EQ(IsShown(*host, pistol), !near) << metres;
        EXPECT_EQ(RoundsOf(*host, guests, "WPN_PISTOL") > 0, near) << metres;
    }
}
