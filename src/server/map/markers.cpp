#include "server/map/markers.h"
#include "game/role.h"
#include "net/session/send.h"
#include "server/life/notices.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/sides.h"

static constexpr size_t MARKERS = 251;

static std::vector<TeamMarker> markers;

void server_MarkObject(DCB* owner, FixedVec position, int frames, int radius, int kind) {
    if (!game_Role.host || !owner) return;
    auto marker = std::ranges::find(markers, owner, &TeamMarker::owner);
    if (marker == markers.end()) {
        if (markers.size() == MARKERS) return;
        marker = markers.emplace(marker);
    }
    if (kind == MARK_TARGET && marker->kind != MARK_TARGET)
        for (const ServerPlayerSlot& slot : server_Slots())
            if (slot.IsInGame() && AreComrades(slot.player, owner))
                net_Send(ToSlot(&slot), server_MakeNotice(CANNED_TARGET_MARKED, owner));
    *marker = {owner, position, frames, static_cast<uint8_t>(std::clamp(radius, 0, 255)), static_cast<uint8_t>(kind)};
}

std::span<const TeamMarker> server_TeamMarkers() { return markers; }

void server_TickMarkers() {
    for (TeamMarker& marker : markers) --marker.frames;
    std::erase_if(markers, [](const TeamMarker& marker) { return marker.frames <= 0 || !marker.owner->item; });
}

void server_ClearMarkers() { markers = {}; }
