#include "server/checks/way.h"
#include "core/text/format.h"
#include "game/ticks.h"
#include "server/checks/punts.h"
#include "server/slots/slots.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/remote.h"
#include "world/terrain/ground.h"
#include <algorithm>

static constexpr Fixed TOP_SPEED = FIXED_ONE / 80;   // a millisecond: 12.5 m a second; one runs at 5, and slides at 6
static constexpr int STEEPEST = 4;                   // one may climb so many times as fast; a fall takes no time
static constexpr int LENT = 1000;                    // milliseconds, for who is hurled away: they pass afterwards

// Their machine has vehicles elsewhere than this one: where they were a moment ago, or where a bad line has left them.
static constexpr Fixed BESIDE = 3 * FIXED_ONE;    // the edge, for who still counts as standing on one
static constexpr Fixed ASTRAY = 25 * FIXED_ONE;   // of a vehicle that they come onto or off
static constexpr Fixed PUSHED = 30 * FIXED_ONE;   // of one that pushes them
static constexpr int PUSHED_MOST = 5000;          // milliseconds

static Fixed SpeedOf(const DCB* carrier) {
    return carrier ? math_Length(carrier->pose.position - carrier->previous.position) : 0;
}

// Who is in the way of a vehicle goes along with it.
static Fixed FindPush(const PersonDcb& player) {
    Fixed fastest = 0;
    for (const VehicleDcb& vehicle : dcb_Moving()) {
        if (!obj_IsVehicle(&vehicle)) continue;
        Fixed away = math_Length(vehicle.pose.position - player.pose.position) - vehicle.size;
        if (away < PUSHED) fastest = std::max(fastest, SpeedOf(&vehicle));
    }
    return fastest / MS_PER_TICK;
}

// What stands on a vehicle, as its gun, goes along with it.
static const DCB* VehicleOf(const DCB* object) {
    return object && obj_IsVehicle(object->parent) ? object->parent : obj_IsVehicle(object) ? object : nullptr;
}

// Whoever is not on what they name stands by themselves: it would tow them anywhere. So does who stands on something
// else than a vehicle: a flag or a weapon goes home without them.
static void StandAlone(PersonReport* report, const DCB* carrier) {
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, carrier->pose);
    FixedVec from;
    geo_RotatePoint(matrix, report->pose.position, &from);
    bool isThere = std::max(math_Length2D(from.x, from.y), std::abs(from.z)) <= dcb_GetReach(carrier) + BESIDE;
    if (isThere && VehicleOf(carrier)) return;
    report->parent = DCB_NONE;
    report->pose.position = carrier->pose.position + from;
}

// Who is higher above everything than one can climb can only fall, at most to the water: else swimmers would drown.
static void LetFall(PersonReport* report, const SlotWay& last) {
    static constexpr Fixed TALLEST = 25 * FIXED_ONE, FALLS = FIXED_ONE / 12;   // a tick; soon it is more
    auto highestOver = [](Fixed floor) {
        return envState.waterLevel ? std::max(floor + TALLEST, envState.waterLevel) : floor + TALLEST;
    };
    FixedVec& at = report->pose.position;
    if (at.z <= highestOver(polytrn_GetGroundHeight(at.x, at.y))) return;
    Fixed below = sim_TraceSegment(at, /*ignore=*/nullptr, /*hit=*/nullptr, /*noTerrain=*/false);
    int ticks = std::clamp(game_TickCount - last.tick, 0, 1000);
    at.z = std::min(at.z, std::max(highestOver(below), last.place.z - ticks * FALLS));
}

static FixedVec PlaceOf(const PersonReport& report, const DCB* carrier) {
    if (!carrier) return report.pose.position;
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, carrier->pose);
    FixedVec place;
    math_TransformFixed(matrix, report.pose.position, &place);
    return place;
}

// Upwards it counts as so much less.
static Fixed LengthOf(FixedVec way, int steepest) { return std::max(math_Length2D(way.x, way.y), way.z / steepest); }

// How far vehicles were elsewhere for them, all together: else who changes between two would get on for nothing.
static FixedVec AstrayNow(const SlotWay& last) {
    static constexpr Fixed FORGOTTEN = FIXED_ONE / 10;   // a tick
    int ticks = std::clamp(game_TickCount - last.tick, 0, 1000);
    return math_Shorten(last.astray, std::max(math_Length(last.astray) - ticks * FORGOTTEN, 0));
}

struct Way {
    Fixed length = 0;   // what takes time
    FixedVec astray;
};

// From where they are, less what a vehicle explains that they came onto or off. One that has carried them on here since
// they were last heard may have lost them then.
static Way FindWay(const ServerPlayerSlot& slot, const PersonReport& report, FixedVec place) {
    const PersonDcb& player = *slot.player;
    const SlotWay& last = slot.checks.way;
    const DCB* carrier = dcb_FromHandle(report.parent);
    FixedVec astray = AstrayNow(last);
    bool stays = report.parent == player.net_parent && (!carrier || carrier == player.parent);
    if (stays) return {LengthOf(report.pose.position - player.net_pose.position, STEEPEST), astray};
    FixedVec way = place - player.pose.position, since = place - last.place;
    if (player.parent && LengthOf(since, 1) < LengthOf(way, 1)) way = since;
    if (!obj_IsVehicle(player.parent) && !obj_IsVehicle(carrier)) return {LengthOf(way, 1), astray};
    astray = astray + way;
    Fixed explained = ASTRAY + std::max(SpeedOf(player.parent), SpeedOf(carrier)) * TICKS_PER_SECOND;
    return {std::max(LengthOf(astray, 1) - explained, 0), math_Shorten(astray, explained)};
}

void server_BeginWay(ServerPlayerSlot* slot) {
    const PersonDcb& player = *slot->player;
    slot->checks.way = {.place = player.pose.position, .place_count = player.place_count, .tick = game_TickCount};
    pace_Begin(&slot->checks.way.pace);
}

static void LeaveTrace(ServerPlayerSlot* slot) {
    static constexpr Fixed CREEPS = FIXED_ONE / TICKS_PER_SECOND;   // on its springs, say
    const PersonDcb& player = *slot->player;
    auto& trace = slot->checks.carried[static_cast<size_t>(game_TickCount) % CARRIED_TICKS];
    trace.reset();
    if (player.flags & DCB_DEAD) return;   // their body may ride on until they are back, elsewhere
    const DCB* vehicle = VehicleOf(player.parent);
    Fixed speed = SpeedOf(vehicle);
    trace = {player.pose.position, dcb_HandleOf(vehicle), speed > CREEPS ? speed : 0};
}

void server_NotePlace(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    if (slot->checks.way.place_count != slot->player->place_count) server_BeginWay(slot);
    LeaveTrace(slot);
}

// Their own machine has a vehicle where it was when the host last told them, and lets it go on from there by itself: so
// the faster it goes, the farther it may be beside its way. Most of all when it flies, or when they steer it. Who has
// left it is beside it no longer.
static Fixed AsideOf(const ServerPlayerSlot& slot) {
    static constexpr Fixed FASTEST = FIXED_ONE;   // a tick: what is put elsewhere has not driven there
    const DCB* vehicle = VehicleOf(slot.player->parent);
    if (!vehicle) return 0;
    Fixed speed = 0;
    for (const auto& place : slot.checks.carried)
        if (place && place->vehicle == dcb_HandleOf(vehicle)) speed = std::max(speed, place->speed);
    bool steers = slot.player->mount_kind == MOUNT_DRIVER;
    return std::min(speed, FASTEST) * (itm_IsAircraft(*vehicle->item) || steers ? 30 : 10);   // ticks of its way
}

const FixedVec* server_FindCarried(const ServerPlayerSlot& slot, FixedVec point, Fixed reach) {
    const Fixed aside = AsideOf(slot);
    const FixedVec* nearest = nullptr;
    Fixed least = reach + aside;
    for (const auto& place : slot.checks.carried) {
        bool counts = place && (aside || place->speed);   // on foot again: what they fired on board may come late
        if (!counts) continue;
        Fixed distance = math_Length(point - place->at);
        if (distance > least) continue;
        nearest = &place->at;
        least = distance;
    }
    return nearest;
}

static bool IsWallBetween(const PersonDcb& player, FixedVec from, FixedVec to) {
    const DCB* wall = geo_ClipSegmentToAll(&player, from, &to);
    return wall && !obj_IsVehicle(wall);
}

// At the height of their knees, which go through no wall in any stance: who jumps through a window has their eyes in
// what is above it. Also out of one in which they were.
static bool LeadsThroughWall(const PersonDcb& player, FixedVec from, FixedVec to) {
    static constexpr FixedVec KNEES = {0, 0, PERSON_STEP + PERSON_RADIUS};
    if (from == to) return false;
    FixedVec a = from + KNEES, b = to + KNEES;
    return IsWallBetween(player, a, b) || IsWallBetween(player, b, a);
}

// As well as an honest line tells others: on a bad one they have them some metres behind, and so lower on a slope.
static bool IsSeenAt(const PersonDcb& player, FixedVec at) {
    static constexpr Fixed BEHIND = 5 * FIXED_ONE, BELOW = 2 * FIXED_ONE;   // on a stair, before a jump
    FixedVec seen = player.pose.position, way = at - seen;
    Fixed uphill = polytrn_GetGroundHeight(at.x, at.y) - polytrn_GetGroundHeight(seen.x, seen.y);
    return math_Length2D(way.x, way.y) < BEHIND && way.z - std::max(uphill, 0) < BELOW &&
           !LeadsThroughWall(player, seen, at);
}

bool server_IsSeenElsewhere(const ServerPlayerSlot& slot) {
    static constexpr int SEEN = TICKS_PER_SECOND / 4;   // until all others have them where they say
    const std::optional<int32_t>& tick = slot.checks.way.unseen_tick;
    return tick && !slot.player->mounted_on && game_TickCount - *tick < SEEN;
}

bool server_TakeWay(ServerPlayerSlot* slot, PersonReport* report) {
    const PersonDcb& player = *slot->player;
    if (slot->checks.way.place_count != player.place_count) server_BeginWay(slot);
    if (const DCB* carrier = dcb_FromHandle(report->parent)) StandAlone(report, carrier);
    SlotWay& last = slot->checks.way;
    FixedVec& at = report->pose.position;
    bool stands = report->parent == DCB_NONE;
    if (stands) at = person_Lifted(at);
    Pace& pace = last.pace;
    FixedVec place = PlaceOf(*report, dcb_FromHandle(report->parent));
    auto [way, astray] = FindWay(*slot, *report, place);
    int left = pace_Left(pace) + LENT;
    auto timeOf = [](Fixed length) { return length / TOP_SPEED + (length % TOP_SPEED > 0); };
    int time = timeOf(way);
    if (time > left) time = timeOf(std::max(way - FindPush(player) * std::clamp(left, 0, PUSHED_MOST), 0));
    if (time <= left) {
        pace_Take(&pace, time);
        if (stands) LetFall(report, last);
        if (stands && !IsSeenAt(player, at)) last.unseen_tick = game_TickCount;
        last.place = stands ? at : place;
        last.astray = astray;
        last.tick = game_TickCount;
        return true;
    }
    // What they stand on, or step onto, may have driven on or gone home since, which they have yet to hear.
    bool isLate = report->parent != DCB_NONE && (report->parent != player.net_parent || !player.parent);
    if (!isLate && slot->refusals.Take(1))
        server_LogCheatText(slot, text_Format("says to have gone %i m in %i ms", way / FIXED_ONE, left));
    return false;
}
