#include "server/rules/places/capture.h"
#include "game/game.h"
#include "net/messages/mission.h"
#include "net/messages/talk.h"
#include "net/session/send.h"
#include "server/rules/places/zones.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"

// Things that change sides with what they stand near.
static struct {
    std::vector<DCB*> of_points;   // by a point's radius
    std::vector<DCB*> of_zones;    // by their zone number
} followers;

// Asked again later: a script may remove them, and their records may become something else.
static bool FollowsPoints(const DCB* object) { return object->item && object->item->attrib2 & ITEM2_AUTO_INHERIT_TEAM; }
static bool FollowsZones(const DCB* object) {
    return object->item && object->zone && object->item->attrib2 & (ITEM2_FARP | ITEM2_VEHICLE_BAY);
}

void server_ListZoneObjects() {
    followers = {};
    for (int pool = POOL_MOVING; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* object = dcb_GetObject(pool, i);
            if (FollowsPoints(object)) followers.of_points.push_back(object);
            if (FollowsZones(object) && !server_Zones.IsMember(object)) followers.of_zones.push_back(object);
        }
}

// --- How fast a point changes

namespace {

struct Headcount {
    int of_team[3] = {};   // anywhere
    int own = 0, others = 0;
    int net = 0;   // own, less the others who may take it
};

}   // namespace

static Headcount CountPlayers(const DCB* point) {
    Headcount count;
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsPresent()) continue;
        int team = slot.player->team;
        if (team == 1 || team == 2) ++count.of_team[team];
        if (!server_IsInsideZone(point, slot.player)) continue;
        ++(team == point->team ? count.own : count.others);
        count.net += team == point->team ? 1 : -server_Zones.CanTakeZone(team, point);
    }
    return count;
}

// In a very large game a side takes a point sooner than its numbers say. In a small one, whoever stands there alone
// takes one from the enemy in about 20 seconds: 10 until it is weak, and 10 until it is held.
static double WeighTeam(const Headcount& count, int team) {
    static constexpr int SMALL_GAME = 6;
    int players = std::max(count.of_team[team], 1);
    if (count.of_team[1] + count.of_team[2] < SMALL_GAME) return players * 0.8;
    for (int knee : {20, 40, 60})
        if (players > knee) players = knee + (players - knee) / 2;
    return players;
}

// Player-seconds from nothing to full. The side that holds more gets faster in the second half, so that games end.
static double TimeToFill(const DCB* point, const Headcount& count, int gainer) {
    int speed = game_Match.mp_lfp_takeoverspeed;
    double time = WeighTeam(count, gainer) * (speed == 1 ? 24 : speed == 2 ? 48 : 12);
    int held[3] = {}, ordered = 0, inZone = 0;
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) {
        const DCB* other = dcb_GetInsertionPoint(n);
        if (!other->zone) continue;
        ++ordered;
        inZone += other->zone == point->zone;
        if (other->team == 1 || other->team == 2) ++held[other->team];
    }
    if (int lead = held[gainer] - held[server_GetOpponent(gainer)]; lead > 0) {
        double share = static_cast<double>(lead) / ordered;
        if (game_Match.time_limit)
            share *= 1 - 2.0 * game_Session.time_left / (game_Match.time_limit * TICKS_PER_MINUTE);
        time -= static_cast<int>(std::clamp(share, 0.0, 1.0) * time * 0.5);
    }
    return time / std::max(inZone, 1);
}

int server_UpdateCaptureProgress(DCB* point) {
    Headcount count = CountPlayers(point);
    int change = 0;
    if (count.net) {
        int gainer = point->team == (count.net > 0 ? 1 : 2) ? 1 : 2;
        change = static_cast<int>(FIXED_ONE / (TimeToFill(point, count, gainer) / count.net));
        if (!change) change = count.net > 0 ? 1 : -1;
    }
    point->spawn_active = std::clamp(point->spawn_active + change, 0, FIXED_ONE);
    point->zone_own = static_cast<uint8_t>(count.own);
    point->zone_others = static_cast<uint8_t>(count.others);
    return change;
}

// --- Once a second

static bool IsThere(const DCB* object) { return object->item && !(object->flags & DCB_HIDDEN); }

static void TickPoint(DCB* point) {
    if (!server_Zones.CanTakeZone(server_GetOpponent(point->team), point)) point->spawn_active = FIXED_ONE;
    Fixed before = point->spawn_active;
    int change = std::clamp(server_UpdateCaptureProgress(point), INT16_MIN, INT16_MAX);
    Fixed now = point->spawn_active;
    net_Send(TO_PLAYERS, CaptureProgressMessage{dcb_HandleOf(point), point->team, now, FIXED_ONE, change,
                                                point->zone_own, point->zone_others});
    if (now != before && (now == FIXED_ONE || now == 0))
        net_Send(TO_PLAYERS, CannedMessage{now ? CANNED_ZONE_SECURED : CANNED_ZONE_WEAKENED,
                                           dcb_FindInsertionPoint(point), NOBODY, point->team});
    for (DCB* object : followers.of_points)
        if (FollowsPoints(object) && IsThere(object) && server_IsInsideZone(point, object))
            server_SetPlayerTeam(object, point->team);
}

void server_CaptureTick() {
    for (const ZoneManager::Member& member : server_Zones.Members())
        if (IsThere(member.object)) TickPoint(member.object);
}

void server_SyncZoneTeams() {
    uint32_t blue = server_Zones.TeamZoneMask(1), red = server_Zones.TeamZoneMask(2);
    for (DCB* object : followers.of_zones) {
        uint32_t bit = object->zone <= ZONE_NUMBER_MOST ? 1u << object->zone : 0;
        if (FollowsZones(object)) server_SetPlayerTeam(object, blue & bit ? 1 : red & bit ? 2 : 0);
    }
}
