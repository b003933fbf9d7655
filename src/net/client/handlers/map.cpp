// What the server says about places: blips, markers, takeovers, and the vehicles that a depot has.
#include "game/role.h"
#include "game/ticks.h"
#include "hud/overlays/blips.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/world/takeovers.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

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

void client_OnTakeoverProgress(const TakeoverProgressMessage& message) {
    DCB* point = FindObject(message.point);
    if (!point) return;
    int progress = message.progress * TICKS_PER_SECOND, needed = message.needed * TICKS_PER_SECOND;
    takeover_SetProgress(point, message.holder, message.taker, progress, needed, message.rate);
    point->capture_team = static_cast<uint8_t>(message.taker);
}

void client_OnTakeoverRate(const TakeoverRateMessage& message) {
    if (TakeoverStatus* status = takeover_FindStatus(FindObject(message.point))) status->rate = message.rate;
}

void client_OnCaptureProgress(const CaptureProgressMessage& message) {
    DCB* point = FindObject(message.point);
    if (!point) return;
    int full = std::clamp(message.full, 0, FIXED_ONE) * TICKS_PER_SECOND;
    int strength = std::clamp(message.strength, 0, FIXED_ONE) * TICKS_PER_SECOND;
    takeover_SetHold(point, message.team, strength, full, message.change);
    point->zone_own = message.own;
    point->zone_others = message.others;
}

// --- Depots

void client_OnVehicleLimits(const VehicleLimitsMessage& message) {
    client_State.vehicle_limits.clear();
    for (const VehicleLimitsMessage::Limit& limit : message.limits)
        client_State.vehicle_limits.push_back({limit.item_id, limit.spawnable, limit.remaining});
    client_State.vehicle_limits_ready = true;
}
