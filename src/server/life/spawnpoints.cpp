#include "server/life/spawnpoints.h"
#include "core/log/log.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "server/rules/places/zones.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include <algorithm>

static constexpr size_t POINT_SPAWN_MARKERS_MOST = 32;

static bool IsCoopVariant() { return game_Start.game_type & GAMETYPE_BIT_COOP; }

// --- Insertion points

DCB* server_GetUsableSpawn(DcbHandle spawn, int team) {
    DCB* point = dcb_FromHandle(spawn);
    if (!point || dcb_PoolOf(point) > POOL_STATIC || !point->item) return nullptr;
    return (point->item->attrib & ITEM_SPAWN_POINT) && (!team || point->team == team) ? point : nullptr;
}

bool server_IsSpawnOpen(const DCB* point, int team) {
    return point->item && point->team == team && (!point->zone || point->spawn_active >= FIXED_ONE);
}

static DCB* FindFrontPoint(int team, int zone) {
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) {
        DCB* point = dcb_GetInsertionPoint(n);
        if (!point->zone || !server_IsSpawnOpen(point, team)) continue;
        if (point->zone == zone || server_Zones.CanTakeZone(server_GetOpponent(team), point)) return point;
    }
    return nullptr;
}

DCB* server_GetDefaultSpawn(int team) {
    if (IsCoopVariant()) {
        for (int n = dcb_GetInsertionCount(); n > 0; --n)
            if (DCB* point = dcb_GetInsertionPoint(n); !point->zone && server_IsSpawnOpen(point, team)) return point;
        return nullptr;
    }
    if (team != 1 && team != 2) return nullptr;
    // From the zone that the side attacks back through those that it holds.
    auto holds = [team](int zone) { return zone > 0 && zone < 32 && (server_Zones.GetTeamMask(team) >> zone & 1); };
    int zone = server_Zones.FirstTakeableZone(team);
    int step = holds(zone - 1) ? -1 : holds(zone + 1) ? 1 : 0;
    DCB* point = FindFrontPoint(team, zone);
    for (zone += step; !point && step && holds(zone); zone += step) point = FindFrontPoint(team, zone);
    return point;
}

// --- Markers

static std::vector<DCB*> ListMarkers(int itemId) {
    std::vector<DCB*> markers;
    for (DCB& marker : dcb_Markers())
        if (marker.item && marker.item->id == itemId) markers.push_back(&marker);
    return markers;
}

static void StandAt(DCB* player, const DCB* marker) {
    player->pose = marker->pose;
    if (marker->parent) dcb_LocalToWorld(&player->pose, marker->pose, marker->parent->pose);
}

static Fixed DistanceToOthers(const DCB* marker, const DCB* player) {
    Fixed nearest = INT32_MAX;
    for (const PersonDcb& person : dcb_People()) {
        if (!person.item_index || &person == player || person.flags & DCB_HIDDEN) continue;
        FixedVec way = person.pose.position - marker->pose.position;
        nearest = std::min(nearest, math_Length2D(way.x, way.y));
    }
    return nearest >> 16;
}

// The one whose turn it is, or the next one where nobody stands close by. Where all are crowded, the one with most
// room.
static DCB* TakeTurn(std::vector<DCB*> places, int turn, const DCB* player) {
    static constexpr Fixed ROOM = 3;   // metres; most markers lie farther apart
    std::rotate(places.begin(), places.begin() + turn % std::ssize(places), places.end());
    auto room = [player](const DCB* at) { return std::min(DistanceToOthers(at, player), ROOM); };
    return *std::ranges::max_element(places, {}, room);
}

bool server_PickSpawnPoint(DCB* player, int markerType) {
    std::vector<DCB*> markers = ListMarkers(markerType);
    if (markers.empty()) return false;
    StandAt(player, *std::ranges::max_element(markers, {}, [player](DCB* at) { return DistanceToOthers(at, player); }));
    return true;
}

// --- Placing

int server_GetSpawnTeam(const ServerPlayerSlot& slot) {
    if (!slot.isSpectator || !game_IsTeamGame()) return slot.team;
    if (IsCoopVariant()) return 1;
    if ((slot.player->flags & DCB_DEAD) && slot.rememberedTeam) return slot.rememberedTeam;
    return server_State.frame % 2 ? 1 : 2;
}

static void PlaceAtPoint(DCB* player, DCB* point) {
    std::vector<DCB*> places = {point};
    if (point->zone)
        for (DCB* marker : ListMarkers(POINT_SPAWN_MARKER))
            if (places.size() <= POINT_SPAWN_MARKERS_MOST && server_IsInsideZone(point, marker))
                places.push_back(marker);
    if (DCB* place = TakeTurn(places, server_State.spawn_turn++, player); place != point) return StandAt(player, place);
    player->pose = point->pose;
    if (!sim_GetUserpointWorld(point, "psp", 0, &player->pose.position)) player->pose.position.z += FIXED_ONE;
}

static bool PlaceAtMarker(ServerPlayerSlot* slot) {
    bool coop = gametype_IsCoop(game_Start.game_type);
    int team = game_IsTeamGame() ? std::min(server_GetSpawnTeam(*slot), 4) : 0;
    SpawnMarkerTypes types = coop ? COOP_SPAWN_MARKERS : TEAM_SPAWN_MARKERS[team];
    const PlayerStats* side = team ? &server_GetTeamRecord(team)->stats : &slot->stats;
    std::vector<DCB*> first = ListMarkers(types.first);
    auto isFree = [slot](const DCB* at) { return DistanceToOthers(at, slot->player) > 0; };
    bool begins = stats_GetCounter(side, STAT_DEATHS) <= 0 && std::ranges::any_of(first, isFree);
    if (!begins && server_PickSpawnPoint(slot->player, types.later)) return true;
    if (first.empty()) return false;
    StandAt(slot->player, TakeTurn(first, coop ? slot->number : server_State.spawn_turn++, slot->player));
    return true;
}

static void ChoosePlace(ServerPlayerSlot* slot, DcbHandle spawn) {
    PersonDcb* player = slot->player;
    if (slot->respawnInPlace) {
        player->pose = {slot->revivePoint};
        return;
    }
    DCB* point = server_GetUsableSpawn(spawn, slot->team);
    if (!point && PlaceAtMarker(slot)) return;
    if (!point && IsCoopVariant()) point = server_GetDefaultSpawn(server_GetSpawnTeam(*slot));
    if (point) return PlaceAtPoint(player, point);
    log_Problem("%s: there is no spawn marker for %s, who stays where he is", game_Start.mission_file.c_str(),
                slot->name.c_str());
}

void server_PlaceSlotPlayer(ServerPlayerSlot* slot, DcbHandle spawn) {
    PersonDcb* player = slot->player;
    if (!player) return;
    ChoosePlace(slot, spawn);
    player->pose.roll = 0;
    player->flags &= ~DCB_AIRBORNE;
    sim_UpdateSupport(player);
    player->parent = player->support;
    sim_ResetMotionState(player);
    dcb_UpdateAttachedMatrix(player);
}
