// Whatever a player does is the same whether as the host or as a guest, and the same for those who see it. Each act is
// played by either, while a third player looks on; one who joins afterwards has to find what the others have.
//
// A row is an act. The actor has the weapon in hand and stands 18 m from a jeep, the other player 6 m from it.
#include "combat/player/aim/goals.h"
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/text/messages.h"
#include "hud/hud.h"
#include "hud/markers.h"
#include "hud/toolkit/draw.h"
#include "missions/events.h"
#include "missions/events/orders.h"
#include "missions/events/vocabulary.h"
#include "net/client/requests.h"
#include "net/together.h"
#include "render/lights/lights.h"
#include "server/rules/teams.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/surroundings.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/manager.h"
#include <set>
#include <sstream>

using Lines = std::set<std::string>;

static Lines Split(const std::string& text) {
    std::istringstream in(text);
    Lines lines;
    for (std::string line; std::getline(in, line);) lines.insert(line);
    return lines;
}

// What stands in one of them only.
static std::string Differences(const Lines& expected, const Lines& lines) {
    std::string text;
    for (const std::string& line : expected)
        if (!lines.contains(line)) text += "\n  lacks    " + line;
    for (const std::string& line : lines)
        if (!expected.contains(line)) text += "\n  has too  " + line;
    return text;
}

// --- What a program shows during the act

static Lines shown;   // in the member

// After each tick, for what is gone when the act is over.
static void NoteHud() {
    hud_AgeDirMarkers(game_TickCount, player_Local->pose);
    if (std::ranges::count(hud_GetMarkerSectors().hurt, true)) shown.insert("a red slice");
    if (hud_GetFlash(FLASH_WAYPOINT)) shown.insert("a flashing waypoint");
}

static bool NoteEffect(_ParticleManager&, ParticleEvent event, const void* object, void*) {
    if (event != PTL_EVENT_EFFECT_CREATED) return true;
    std::string name = static_cast<const ParticleEffect*>(object)->def->GetId();
    bool byChance = name.starts_with("Effect_Bld") || name.starts_with("Effect_Dust");
    bool hole = name.starts_with("Effect_BullV") && name != "Effect_BullVFlesh";
    if (!byChance) shown.insert(hole ? "a hole" : name);
    return true;
}

static void BeginToWatch(PartyMember& m) {
    m.Ask([] {
        shown.clear();
        hud_ClearMessages();
        hud_ClearMarkers();
        ptl_Manager->event_hook = NoteEffect;
        polytrn_Scorches.clear();
    });
}

static std::string ListShown() {
    std::string text;
    for (const std::string& what : shown) text += what + "\n";
    for (const Scorch& mark : polytrn_Scorches)
        text += text_Format("scorched over %d m\n", (mark.east - mark.west) >> 16);
    for (const MessageLog* log : {&hud_ChatLog, &hud_SystemLog})
        for (const MessageLine& line : log->lines)
            if (line.life > 0) text += "text: " + line.text + "\n";
    int carried, loaded;
    wpn_GetRounds(player_Slot(), player_Local, &carried, &loaded);
    const char* weapon = player_Weapon() ? player_Weapon()->name.c_str() : "nothing";
    return text + text_Format("in hand: %s, %d and %d rounds\n", weapon, loaded, carried);
}

static void Replace(std::string* text, const std::string& from, const std::string& to) {
    for (size_t at = 0; (at = text->find(from, at)) != text->npos; at += to.size()) text->replace(at, from.size(), to);
}

// --- What it knows afterwards

static std::string ListPeople() {
    std::string text;
    for (const PersonDcb& p : dcb_People())
        if (p.item && p.flags & DCB_PLAYER)
            text += text_Format("%s: class %d, side %d, dead %d, health level %d, stance %d, weapon %d, seat %d\n",
                                p.name, p.character_class, p.team, !!(p.flags & DCB_DEAD),
                                int(hud_HealthLevel(hud_HealthFraction(&p))), int(person_GetStance(p)), p.weapon_id,
                                p.mount_kind);
    return text;
}

static std::string ListThings() {
    constexpr int CRATE_PIECE = 5401;   // which of them break off a crate is chance
    std::string text;
    for (int pool : {POOL_STATIC, POOL_MOVING})
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            const DCB* o = dcb_GetObject(pool, i);
            if (o->item && o->item->id != CRATE_PIECE)
                text += text_Format("%s %x: side %d, broken %x, ruined %d\n", o->item->name, dcb_HandleOf(o), o->team,
                                    o->hidden_parts, !!(o->flags & DCB_DEAD));
        }
    return text;
}

static std::string ListSurroundings() {
    int32_t lamps[4];
    light_GetSwitches(lamps);
    std::string text = text_Format("waypoints are shown: %d\n", hud_GetWaypointsShown());
    for (int i = 0; i < 4; ++i) text += text_Format("lamp %d is on: %d\n", i, lamps[i] != 0);
    return text +
           text_Format("music %d, reverb %d\n", player_Surroundings.music[MUSIC_ZONE_6], player_Surroundings.reverb);
}

static Lines Known(PartyMember& m) {
    return Split(m.Ask([] {
        const DCB* goal = player_Goals.selected;
        return ListPeople() + ListThings() + ListSurroundings() + "on the way to " + (goal ? goal->name : "nothing") +
               "\n";
    }));
}

// --- The acts

constexpr int UNHURT = 20000;   // nobody dies of a few rounds

struct Scene {
    Party party;
    std::string wrong;   // that an act itself has found
    PartyMember *host = nullptr, *guest = nullptr, *third = nullptr;
    PartyMember *actor = nullptr, *other = nullptr;

    DcbHandle Of(PartyMember* m) { return HandleOf(*m); }

    void JoinSide(PartyMember* who, int side) {
        host->Ask([](DcbHandle at, int team) { server_SetPlayerTeam(dcb_FromHandle(at), team); }, Of(who), side);
    }

    // So far from what is at `from`, on that side of it, and facing it.
    void Put(PartyMember* who, DcbHandle from, double metres, int degrees) {
        struct Place {
            DcbHandle who, from;
            double metres;
            int degrees;
        };
        host->Ask(
            [](Place place) {
                PersonDcb* person = dcb_AsPerson(dcb_FromHandle(place.who));
                Angle side = Angle(int64_t(place.degrees) * 0x100000000 / 360);
                FixedVec at =
                    math_PointAhead({dcb_FromHandle(place.from)->pose.position, side}, Fixed(place.metres * 65536));
                at.z = polytrn_GetGroundHeight(at.x, at.y);
                person->pose = {at, side + INT32_MIN};
                person->health = UNHURT;
                person->invulnerable = 0;
                sim_ResetMotionState(person);
            },
            Place{Of(who), from, metres, degrees});
    }

    // The actor, who has a pistol, too.
    void Arm(const std::string& weapon) {
        host->Ask(
            [](DcbHandle who, std::string name) {
                ServerPlayerSlot* slot = server_FindSlotByDcb(dcb_FromHandle(who));
                slot->loadoutBlock = loadout_Pack({{"WPN_PISTOL"}, {name, {30, 30}}});
                server_RearmSlot(slot);
                server_SendLoadout(slot);
            },
            Of(actor), weapon);
        party.Tick(40);
        actor->Ask(
            [](std::string name) { player_SelectSlot(&player_State.slots[wpn_SlotNumber(wpn_GetDefByName(name))]); },
            weapon);
        party.Tick(110);
    }

    void Fire(DcbHandle at, int ticks, bool atHead = false) {
        actor->Ask(
            [](DcbHandle target, bool head) {
                const DCB* object = dcb_FromHandle(target);
                FixedVec aim;
                dcb_GetAimPoint(&aim, object);
                if (head) aim = object->pose.position + dcb_AsPerson(object)->eye_offset;
                FixedVec way = aim - player_Local->pose.position - player_Local->eye_offset;
                player_Local->pose.yaw = math_FixedAtan2(way.y, way.x);
                player_Local->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
            },
            at, atHead);
        party.Tick(10);
        actor->Hold(ACTION_FIRE);
        party.Tick(ticks);
        actor->Hold(ACTION_FIRE, false);
        party.Tick(200);
    }

    // The gunner fires for a second. Gives how often anybody sees a round go elsewhere than where the gunner looks.
    int CountStrayRounds(PartyMember* gunner) {
        int astray = 0;
        gunner->Hold(ACTION_FIRE);
        for (int tick = 0; tick < 60; ++tick) {
            party.Tick();
            Angle heading = gunner->Ask([] { return player_Local->pose.yaw; });
            auto count = [](DcbHandle shooter, Angle ahead) {
                return static_cast<int>(std::ranges::count_if(rounds_GetPool(), [=](const Round& round) {
                    Angle off = math_FixedAtan2(round.velocity.y, round.velocity.x) - ahead;
                    bool own = round.active && round.carrier == dcb_FromHandle(shooter);
                    return own && std::abs(off) > ANGLE_QUARTER / 9;
                }));
            };
            for (const auto& m : party.members) astray += m->Ask(count, Of(gunner), heading);
        }
        gunner->Hold(ACTION_FIRE, false);
        return astray;
    }

    // The first whole one of that item.
    DcbHandle Find(int pool, int id) {
        return host->Ask(
            [](int p, int item) {
                for (int i = 0; i < dcb_GetCount(p); ++i) {
                    const DCB* o = dcb_GetObject(p, i);
                    bool whole = o->item && !o->hidden_parts && o->powerup.countdown <= 0;
                    if (whole && o->item->id == item) return dcb_HandleOf(o);
                }
                return DcbHandle{DCB_NONE};
            },
            pool, id);
    }
};

// In the second the third player is the actor's comrade, and the other their enemy.
static constexpr char NO_SIDES[] = "arena_dm.bms", SIDES[] = "arena_tdm.bms";

struct Act {
    const char* name;
    const char* weapon;
    void (*play)(Scene&);
    const char* mission = NO_SIDES;
};
static const Act ACTS[] = {
    {"runs, jumps and lies down", "WPN_M4AUTO",
     [](Scene& s) {
         s.actor->Hold(ACTION_FORWARD);
         s.party.Tick(60);
         s.actor->Hold(ACTION_FORWARD, false);
         s.actor->Press(ACTION_JUMP);
         s.party.Tick(90);
         s.actor->Press(ACTION_PRONE);
         s.party.Tick(120);
     }},
    {"shoots a man", "WPN_M4AUTO", [](Scene& s) { s.Fire(s.Of(s.other), 30); }},
    {"shoots a man in the head", "WPN_M4AUTO",
     [](Scene& s) {
         s.Put(s.actor, s.Of(s.other), 3, 180);
         s.party.Tick(60);
         s.Fire(s.Of(s.other), 8, /*atHead=*/true);
         if (Look(*s.host, s.Of(s.other)).health == UNHURT) s.wrong += "\nthe rounds fly through it";
     }},
    {"shoots an enemy", "WPN_M4AUTO", [](Scene& s) { s.Fire(s.Of(s.other), 30); }, SIDES},
    {"hits them with a rocket", "WPN_ROCKET",
     [](Scene& s) {   // with nothing but the sea behind them
         DcbHandle crate = s.Find(POOL_MOVING, 5401);
         s.Put(s.actor, crate, 4, 300);
         s.Put(s.other, crate, 22, 350);
         s.party.Tick(60);
         s.Fire(s.Of(s.other), 8);
     },
     "proving.bms"},
    {"hits a house with a rocket", "WPN_ROCKET",
     [](Scene& s) {
         DcbHandle house = s.Find(POOL_STATIC, 2109);
         s.Put(s.actor, house, 15, 60);
         s.party.Tick(40);
         s.Fire(house, 8);
     }},
    {"throws a grenade", "WPN_FRAG",
     [](Scene& s) {   // past the jeep
         s.actor->Ask([] { player_Local->pose.yaw += ANGLE_QUARTER; });
         s.party.Tick(10);
         s.actor->Hold(ACTION_FIRE);
         s.party.Tick(8);
         s.actor->Hold(ACTION_FIRE, false);
         s.party.Tick(300);
         for (const auto& m : s.party.members)
             if (m->Ask([] { return polytrn_Scorches.empty(); })) s.wrong += "\nno mark on the ground for " + m->Name();
     }},
    {"breaks off a part of a house with doors", "WPN_M4AUTO",
     [](Scene& s) {
         int houses = s.host->Ask([] {
             int broken = 0;
             for (DCB& house : dcb_Static())
                 if (house.item && house.first_fader >= 0) {
                     dcb_BreakPart(&house, 20, /*direction=*/{}, house.pose.position);
                     ++broken;
                 }
             return broken;
         });
         EXPECT_GT(houses, 0);
         s.party.Tick(40);
     }},
    {"becomes a medic at an armory", "WPN_M4AUTO",
     [](Scene& s) {
         s.host->Ask([](DcbHandle who) { server_FindSlotByDcb(dcb_FromHandle(who))->entryFlags |= ENTRY_FREE_LOADOUT; },
                     s.Of(s.actor));
         s.actor->Ask([] { client_SendLoadout(player_Local->team, FIRST_CLASS, loadout_Pack({{"WPN_M4AUTO"}}), 0); });
         s.party.Tick(120);
     }},
    {"clears the square", "WPN_M4AUTO",
     [](Scene& s) {
         for (int ssn : {40, 41, 42, 43}) s.host->Ask([](int n) { order_Kill(dcb_FindBySsn(n)); }, ssn);
         s.party.Tick(200);
     },
     "arena_coop.bms"},
    {"falls from a height", "WPN_M4AUTO",
     [](Scene& s) {
         s.host->Ask(
             [](DcbHandle who) {
                 PersonDcb* person = dcb_AsPerson(dcb_FromHandle(who));
                 person->pose.position.z += 20 * FIXED_ONE;
                 sim_ResetMotionState(person);
             },
             s.Of(s.actor));
         s.party.Tick(250);
     }},
    {"is badly hurt", "WPN_M4AUTO",
     [](Scene& s) {
         s.host->Ask([](DcbHandle who) { dcb_FromHandle(who)->health = 30; }, s.Of(s.actor));
         s.party.Tick(40);
     }},
    {"dies and comes back", "WPN_SHOTGUN",
     [](Scene& s) {
         s.host->Ask([](DcbHandle who) { order_Kill(dcb_FromHandle(who)); }, s.Of(s.actor));
         s.party.Tick(100);
         s.party.Until([&] {
             s.actor->Press(ACTION_RESPAWN);
             return IsPlaying(*s.actor);
         });
         s.party.Tick(100);
     }},
    {"sets off a mission's events", "WPN_M4AUTO",
     [](Scene& s) {
         s.host->Ask([] {
             evt_Block.actions.push_back({.type = ACT_LAMPS, .a = 2});   // off
             evt_RunAction(evt_Block.actions.back());
             evt_RunAction({.type = ACT_SHOW_WAYPOINTS, .a = 0});
             evt_RunAction({.type = ACT_HUD, .subtype = HUD_FLASH_ELEMENT, .a = FLASH_WAYPOINT, .b = 60});
             mission_Zones[0] = {{INT32_MIN, INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX, INT32_MAX}, ZONE_MUSIC, 3};
             mission_Zones[1] = mission_Zones[0];
             mission_Zones[1].kind = ZONE_REVERB;
             mission_ZoneCount = 2;
         });
         s.party.Tick(120);
     }},
    {"fires a gun that another has fired", "WPN_M4AUTO",
     [](Scene& s) {
         DcbHandle gun = s.Find(POOL_MOVING, 5521);
         for (PartyMember* who : {s.other, s.actor}) {
             s.Put(who, gun, 3, 0);
             s.party.Tick(40);
             who->Ask([](DcbHandle at) { client_SendBoardSeat(player_Local, dcb_FromHandle(at), SEAT_GUNNER); }, gun);
             s.party.Tick(160);
             if (who == s.actor) who->Ask([] { player_Local->pose.yaw += ANGLE_QUARTER / 2; });
             s.party.Tick(10);
             if (s.CountStrayRounds(who)) s.wrong += "\n" + who->Name() + " hits what they do not look at";
             s.party.Tick(60);
             if (who == s.actor) return;
             who->Ask([] { client_SendLeaveVehicle(player_Local, player_Local->mounted_on); });
             s.party.Tick(60);
         }
     }},
    {"walks over a weapon", "WPN_M4AUTO",
     [](Scene& s) {
         s.Put(s.actor, s.Find(POOL_MOVING, 5507), 0, 0);
         s.party.Tick(100);
     },
     "proving.bms"},
    {"sees a ships gun burst", "WPN_M4AUTO",
     [](Scene& s) {
         s.host->Ask([](DcbHandle gun) { order_Kill(dcb_FromHandle(gun)); }, s.Find(POOL_MOVING, 5523));
         s.party.Tick(200);
     },
     "proving.bms"},
};

// --- The comparison

struct Played {
    Lines actor, other, third;   // what they were shown
    std::string wrong;           // what the guests do not know as the host does
};

static void WaitUntilAllPlay(Party& party) {
    ASSERT_TRUE(party.Until(
        [&] {
            bool all = true;
            for (const auto& m : party.members) {
                if (m->Ask([] { return client_State.choosing_insertion; })) m->Press(ACTION_RESPAWN);
                all &= IsPlaying(*m);
            }
            return all;
        },
        120));
}

static void SetScene(Scene& s, const Act& act, bool byGuest) {
    s.host = &s.party.Host({.mission = act.mission, .lines = "startdelay 0\n", .name = "Holt"});
    s.guest = &s.party.Join("Vic");
    s.third = &s.party.Join("Zoe");
    WaitUntilAllPlay(s.party);
    s.actor = byGuest ? s.guest : s.host;
    s.other = byGuest ? s.host : s.guest;
    if (std::string_view(act.mission) == SIDES)
        for (PartyMember* m : {s.other, s.actor, s.third}) s.JoinSide(m, m == s.other ? 2 : 1);
    DcbHandle jeep = s.Find(POOL_MOVING, 1201);
    s.Put(s.other, jeep, 6, 180);
    s.Put(s.actor, jeep, 18, 180);
    s.Put(s.third, jeep, 12, 130);
    s.Arm(act.weapon);
}

static std::string FindMisplaced(Scene& s, PartyMember& viewer) {
    std::string text;
    for (const auto& m : s.party.members) {
        DcbHandle who = HandleOf(*m);
        if (Metres(PlaceOf(viewer, who) - PlaceOf(*s.host, who)) > 1) text += "\n  misplaces " + m->Name();
    }
    return text;
}

static std::string CompareWithHost(Scene& s) {
    std::string wrong = s.wrong;
    Lines known = Known(*s.host);
    for (const auto& m : s.party.members) {
        std::string differences = Differences(known, Known(*m)) + FindMisplaced(s, *m);
        if (!differences.empty()) wrong += "\n" + s.actor->Name() + " did it; " + m->Name() + differences;
    }
    return wrong;
}

static Played Play(const Act& act, bool byGuest) {
    Scene s;
    SetScene(s, act, byGuest);
    for (const auto& m : s.party.members) BeginToWatch(*m);
    s.party.onTick = [&s] {
        for (const auto& m : s.party.members) m->Ask([] { NoteHud(); });
    };
    act.play(s);
    s.party.onTick = nullptr;
    auto shownTo = [&s](PartyMember* m) {
        std::string text = m->Ask([] { return ListShown(); });
        Replace(&text, s.actor->Name(), "A");
        Replace(&text, s.other->Name(), "B");
        return Split(text);
    };
    Played played{shownTo(s.actor), shownTo(s.other), shownTo(s.third), CompareWithHost(s)};
    if (!played.wrong.empty()) return played;
    s.party.Join("Lou");
    WaitUntilAllPlay(s.party);
    s.party.Tick(62);
    played.wrong = CompareWithHost(s);
    return played;
}

class Alike : public testing::TestWithParam<Act> {};

TEST_P(Alike, WhoeverDoesIt) {
    Played host = Play(GetParam(), /*byGuest=*/false), guest = Play(GetParam(), /*byGuest=*/true);
    EXPECT_EQ(host.wrong + guest.wrong, "");
    EXPECT_EQ(Differences(host.actor, guest.actor), "") << "a guest who does it";
    EXPECT_EQ(Differences(guest.other, host.other), "") << "a guest to whom the host does it";
    EXPECT_EQ(Differences(host.third, guest.third), "") << "a third, when a guest does it";
}
INSTANTIATE_TEST_SUITE_P(Play, Alike, testing::ValuesIn(ACTS), [](const auto& act) {
    std::string name = act.param.name;
    std::erase_if(name, [](unsigned char c) { return !std::isalnum(c); });
    return name;
});
void PrintTo(const Act& act, std::ostream* out) { *out << act.name; }
