// What the server says about places: blips, markers, takeovers, and the vehicles that a depot has.
#include "game/role.h"
#include "game/ticks.h"
#include "hud/overlays/blips.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/world/takeovers.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

static constexpr Fixed TAKEOVER_SHOWN_WITHIN = 20 * FIXED_ONE;

static DCB* FindObject(DcbHandle handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->item ? object : nullptr;
}

void client_OnBlips(const BlipsMessage& message) {
    std::vector<BlipListEntry> list;
    for (const BlipsMessage::Blip& blip : message.blips)
        list.push_back({blip.handle, blip.kind, blip.colour, /*flags=*/blip.dead, /*level=*/blip.zone});
    blip_ApplyList(list);
}

void client_OnTeamMarkers(const TeamMarkersMessage& message) {
    for (const TeamMarkersMessage::Marker& marker : message.markers)
        if (DCB* owner = FindObject(marker.owner))
            blip_Track(owner, marker.position, marker.seconds * TICKS_PER_SECOND, marker.kind, marker.radius);
}

// --- Takeovers

static Fixed DistanceTo(const DCB* object) {
    return object && player_Local ? math_Length(object->pose.position - player_Local->pose.position) : INT32_MAX;
}

// A display stays with its point, until one nearer to the player is reported.
static void Offer(ProgressDisplay* display, ProgressDisplay report, Fixed reach) {
    bool same = display->object == report.object;
    Fixed distance = DistanceTo(report.object);
    if (!same && (distance > reach || distance >= DistanceTo(display->object))) return;
    report.shown = same && display->taking_team == report.taking_team ? display->shown : report.value;
    *display = report;
}

void client_OnTakeoverProgress(const TakeoverProgressMessage& message) {
    DCB* point = FindObject(message.point);
    if (!point) return;
    int progress = message.progress * TICKS_PER_SECOND, needed = message.needed * TICKS_PER_SECOND;
    takeover_SetProgress(point, message.holder, message.taker, progress, needed, message.rate);
    point->capture_team = static_cast<uint8_t>(message.taker);
    ProgressDisplay& display = client_State.takeover;
    Offer(&display, {point, message.holder, message.taker, progress, needed, 0, message.rate}, TAKEOVER_SHOWN_WITHIN);
    if (display.object == point && progress >= needed) display = {};
}

void client_OnTakeoverRate(const TakeoverRateMessage& message) {
    ProgressDisplay& display = client_State.takeover;
    if (display.object && display.object == dcb_FromHandle(message.point)) display.rate = message.rate;
}

void client_OnCaptureProgress(const CaptureProgressMessage& message) {
    DCB* point = FindObject(message.point);
    if (!point) return;
    int full = std::clamp(message.full, 0, FIXED_ONE) * TICKS_PER_SECOND;
    int strength = std::clamp(message.strength, 0, FIXED_ONE) * TICKS_PER_SECOND;
    takeover_SetHold(point, message.team, strength, full, message.change);
    point->zone_own = message.own;
    point->zone_others = message.others;
    Offer(&client_State.capture, {point, message.team, message.team, strength, full, 0, message.change}, INT32_MAX);
}

// --- Depots

void client_OnVehicleLimits(const VehicleLimitsMessage& message) {
    client_State.vehicle_limits.clear();
    for (const VehicleLimitsMessage::Limit& limit : message.limits)
        client_State.vehicle_limits.push_back(
            {limit.item_id, itm_FindById(limit.item_id), limit.spawnable, limit.remaining});
    client_State.vehicle_limits_ready = true;
}
