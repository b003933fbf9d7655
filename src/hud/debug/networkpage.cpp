// The debug page of the network: what a server says and nothing else shows, and how those came in who play here.
#include "core/text/format.h"
#include "game/role.h"
#include "hud/debug/lines.h"
#include "hud/debug/panel.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/messages/tables.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "server/slots/slots.h"

static const char* NameOf(int message) {
    const VexaNPMessageRow* row = net_ClientTable;
    while (row->name && row->id != message) ++row;
    return row->name ? row->name : "unknown";
}

static void ListPacket(PageLines* page) {
    page->Line(text_Format("Last packet: %zu bytes", net_Manager.packet.size));
    for (const NetPacketRecord::Message& message : net_Manager.packet.messages)
        page->Line(text_Format("  %i %s: %zu bytes", message.id, NameOf(message.id), message.size));
}

static void ListPlayers(PageLines* page) {
    for (const ClientPlayerEntry& entry : client_Players.entries)
        if (entry.in_use)
            page->Line(text_Format("#%i %s, connected as \"%s\": %i", entry.slot, entry.name.c_str(),
                                   entry.connection_text.c_str(), entry.value));
    for (const ClientExperience::Total& total : client_Players.experience.totals)
        page->Line(text_Format("Experience %u: %i (%+i)", total.key, total.last, total.last - total.base));
}

static void ListPeers(PageLines* page) {
    for (const NetworkConnection& peer : net_Peers()) {
        const NetRateSampler& rates = peer.rates;
        page->Line(text_Format("Peer \"%s\": %u bytes a second, %u ms, class %i", peer.info.player_name.c_str(),
                               rates.per_second[NetRateSampler::BYTES], rates.average_time, peer.bandwidth_class));
        page->Line(
            text_Format("  step %i for %u s; before it: queue %u s, loading %u s, playing %u s, after games %u s",
                        peer.state, (time_TickMs() - peer.state_since) / 1000, peer.queued_ms / 1000,
                        peer.setup_ms / 1000, peer.in_game_ms / 1000, peer.after_game_ms / 1000));
        if (!peer.slot || peer.IsLocal()) continue;
        const auto& [level, frames, latency, problems] = peer.slot->qualityReport;
        page->Line(text_Format("  build %x; by its own account, of 255: slow frames %i, latency %i, lost packets %i",
                               static_cast<uint32_t>(peer.slot->enterValue), frames, latency, problems));
    }
}

void dbginfo_NetworkPage() {
    PageLines page("Network");
    bool own = game_Role.host;
    page.Number("Server's frame rate", own ? server_State.frame_rate : client_State.server_frame_rate);
    page.Number("Server's load", own ? server_State.load : client_State.server_load, "%");
    page.Number("Missions before this one", client_State.restarts);
    for (FixedVec place : client_State.spawn_markers)
        page.Line(text_Format("Spawn marker at %i, %i", place.x / FIXED_ONE, place.y / FIXED_ONE));
    ListPlayers(&page);
    ListPeers(&page);
    ListPacket(&page);
}
