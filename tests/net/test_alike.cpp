// Whatever a player does is the same for him as the host and as a guest, and for those who see it. Each act is played
// by either, while a third player looks on.
#include "combat/player/aim/goals.h"
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "core/log/log.h"
#include "game/actions/actions.h"
#include "game/text/messages.h"
#include "hud/markers.h"
#include "missions/events/orders.h"
#include "net/client/requests.h"
#include "net/together.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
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
static std::string Differences(const Lines& host, const Lines& other) {
    std::string text;
    for (const std::string& line : host)
        if (!other.contains(line)) text += "\n  lacks    " + line;
    for (const std::string& line : other)
        if (!host.contains(line)) text += "\n  has too  " + line;
    return text;
}

// --- What a program shows

static std::set<std::string> shown;   // in the member

// What is over before the act is.
static void Sample() {
    hud_AgeDirMarkers(game_TickCount, player_Local->pose);
    if (std::ranges::count(hud_GetMarkerSectors().hurt, true)) shown.insert("a red slice");
}

static void Watch(PartyMember& m) {
    m.Ask([] {
        shown.clear();
        hud_ClearMessages(), hud_ClearMarkers();
        ptl_Manager->event_hook = [](_ParticleManager&, ParticleEvent event, const void* object, void*) {
            if (event != PTL_EVENT_EFFECT_CREATED) return true;
            std::string name = static_cast<const ParticleEffect*>(object)->def->GetId();
            bool hole = name.starts_with("Effect_BullV") && name != "Effect_BullVFlesh";
            shown.insert(hole ? "a hole" : name);
            return true;
        };
    });
}

// Who does it is called A, and the other B.
static Lines Shown(PartyMember& m, const std::string& a, const std::string& b) {
    std::string text = m.Ask([] {
        std::string t;
        for (const std::string& what : shown)
            if (!what.starts_with("Effect_Bld") && !what.starts_with("Effect_Dust")) t += what + "\n";   // by chance
        for (const MessageLog* log : {&hud_ChatLog, &hud_SystemLog})
            for (const MessageLine& line : log->lines)
                if (line.life > 0) t += "text: " + line.text + "\n";
        int carried, loaded;
        wpn_GetRounds(player_Slot(), player_Local, &carried, &loaded);
        return t + text_Format("he holds %s, %d and %d rounds\n", player_Weapon()->name.c_str(), loaded, carried);
    });
    for (const auto& [from, to] : {std::pair{a, "A"}, std::pair{b, "B"}})
        for (size_t at; (at = text.find(from)) != text.npos;) text.replace(at, from.size(), to);
    return Split(text);
}

// --- What it knows

static Lines Known(PartyMember& m) {
    return Split(m.Ask([] {
        std::string t;
        for (const PersonDcb& p : dcb_People())
            if (p.item && p.flags & DCB_PLAYER)
                t += text_Format("%s: class %d, side %d, dead %d, stance %d, weapon %d, seat %d, about %d %d\n", p.name,
                                 p.character_class, p.team, !!(p.flags & DCB_DEAD), int(person_GetStance(p)),
                                 p.weapon_id, p.mount_kind, (p.pose.position.x + 0x10000) >> 18,
                                 (p.pose.position.y + 0x10000) >> 18);
        for (int pool : {POOL_STATIC, POOL_MOVING})
            for (int i = 0; i < dcb_GetCount(pool); ++i) {
                const DCB* o = dcb_GetObject(pool, i);
                if (o->item && o->item->id != 5401)   // of what breaks off a crate, chance decides
                    t += text_Format("%s %x: side %d, broken %x, ruined %d\n", o->item->name, dcb_HandleOf(o), o->team,
                                     o->hidden_parts, !!(o->flags & DCB_DEAD));
            }
        const DCB* goal = player_Goals.selected;
        return t + text_Format("on the way to %s\n", goal ? goal->name : "nothing");
    }));
}

// --- The acts

struct Scene {
    Party party;
    PartyMember *host = nullptr, *guest = nullptr, *third = nullptr;
    PartyMember *actor = nullptr, *other = nullptr;

    DcbHandle Of(PartyMember* m) { return HandleOf(*m); }
    // So far from what is at `from`, on that side of it, and facing it.
    void Put(PartyMember* who, DcbHandle from, double metres, int degrees) {
        struct P {
            DcbHandle who, from;
            double metres;
            int degrees;
        };
        host->Ask(
            [](P p) {
                PersonDcb* person = dcb_AsPerson(dcb_FromHandle(p.who));
                Angle side = Angle(int64_t(p.degrees) * 0x100000000 / 360);
                person->pose = {math_PointAhead({dcb_FromHandle(p.from)->pose.position, side}, Fixed(p.metres * 65536)),
                                side + INT32_MIN};
                person->pose.position.z = polytrn_GetGroundHeight(person->pose.position.x, person->pose.position.y);
                person->health = 20000, person->invulnerable = 0;
                sim_ResetMotionState(person);
            },
            P{Of(who), from, metres, degrees});
    }
    void Arm(const std::string& weapon) {
        host->Ask(
            [](DcbHandle who, std::string name) {
                ServerPlayerSlot* slot = server_FindSlotByDcb(dcb_FromHandle(who));
                slot->loadoutBlock = loadout_Pack({{"WPN_PISTOL"}, {name, {30, 30}}});
                server_RearmSlot(slot), server_SendLoadout(slot);
            },
            Of(actor), weapon);
        party.Tick(40);
        actor->Ask(
            [](std::string name) { player_SelectSlot(&player_State.slots[wpn_SlotNumber(wpn_GetDefByName(name))]); },
            weapon);
        party.Tick(110);
    }
    void Fire(DcbHandle at, int ticks) {
        actor->Ask(
            [](DcbHandle target) {
                FixedVec middle;
                dcb_GetAimPoint(&middle, dcb_FromHandle(target));
                FixedVec way = middle - player_Local->pose.position - player_Local->eye_offset;
                player_Local->pose.yaw = math_FixedAtan2(way.y, way.x);
                player_Local->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
            },
            at);
        party.Tick(10);
        actor->Hold(ACTION_FIRE), party.Tick(ticks), actor->Hold(ACTION_FIRE, false);
        party.Tick(200);
    }
    DcbHandle Find(int pool, int id) {
        return host->Ask(
            [](int p, int item) {
                for (int i = 0; i < dcb_GetCount(p); ++i)
                    if (const DCB* o = dcb_GetObject(p, i);
                        o->item && o->item->id == item && !o->hidden_parts && o->powerup.countdown <= 0)
                        return dcb_HandleOf(o);
                return DcbHandle{DCB_NONE};
            },
            pool, id);
    }
};

struct Act {
    const char* name;
    const char* weapon;
    void (*play)(Scene&);
    const char* mission = "arena_dm.bms";
};
static const Act ACTS[] = {
    {"runs, jumps and lies down", "WPN_M4AUTO",
     [](Scene& s) {
         s.actor->Hold(ACTION_FORWARD), s.party.Tick(60), s.actor->Hold(ACTION_FORWARD, false);
         s.actor->Press(ACTION_JUMP), s.party.Tick(90), s.actor->Press(ACTION_PRONE), s.party.Tick(120);
     }},
};

class Alike : public testing::TestWithParam<Act> {};

struct Played {
    Lines actor, other, third;   // what they were shown
    std::string wrong;           // what the guests do not know as the host does
};

static Played Play(const Act& act, bool byGuest) {
    Scene s;
    s.host = &s.party.Host({.mission = act.mission, .lines = "startdelay 0\n", .name = "Holt"});
    s.guest = &s.party.Join("Vic");
    s.third = &s.party.Join("Zoe");
    EXPECT_TRUE(s.party.Until(
        [&] {
            for (const auto& m : s.party.members)
                if (m->Ask([] { return client_State.choosing_insertion; })) m->Press(ACTION_RESPAWN);
            return IsPlaying(*s.host) && IsPlaying(*s.guest) && IsPlaying(*s.third);
        },
        120));
    s.actor = byGuest ? s.guest : s.host, s.other = byGuest ? s.host : s.guest;
    DcbHandle jeep = s.Find(POOL_MOVING, 1201);
    s.Put(s.other, jeep, 6, 180), s.Put(s.actor, jeep, 18, 180), s.Put(s.third, jeep, 12, 130);
    s.Arm(act.weapon);
    for (PartyMember* m : {s.host, s.guest, s.third}) Watch(*m);
    s.party.onTick = [&s] {
        for (const auto& m : s.party.members) m->Ask([] { Sample(); });
    };
    act.play(s);
    s.party.onTick = nullptr;
    auto shownTo = [&](PartyMember* m) { return Shown(*m, s.actor->Name(), s.other->Name()); };
    Played played{shownTo(s.actor), shownTo(s.other), shownTo(s.third)};
    Lines known = Known(*s.host);
    for (PartyMember* m : {s.guest, s.third})
        if (std::string wrong = Differences(known, Known(*m)); !wrong.empty())
            played.wrong += "\n" + s.actor->Name() + " did it; " + m->Name() + wrong;
    return played;
}

TEST_P(Alike, WhoeverDoesIt) {
    Played host = Play(GetParam(), /*byGuest=*/false), guest = Play(GetParam(), /*byGuest=*/true);
    EXPECT_EQ(host.wrong + guest.wrong, "");
    EXPECT_EQ(Differences(host.actor, guest.actor), "") << "a guest who does it himself";
    EXPECT_EQ(Differences(guest.other, host.other), "") << "a guest to whom the host does it";
    EXPECT_EQ(Differences(host.third, guest.third), "") << "a third, when a guest does it";
}
INSTANTIATE_TEST_SUITE_P(Play, Alike, testing::ValuesIn(ACTS), [](const auto& act) {
    std::string name = act.param.name;
    std::erase_if(name, [](char c) { return c == ' ' || c == ','; });
    return name;
});
void PrintTo(const Act& act, std::ostream* out) { *out << act.name; }
