// Loading the global server list, and the pings to its servers. The document is shown while it still arrives.
#include "menu/core/gamemenu.h"
#include "menu/web/client.h"
#include "net/session/manager.h"
#include "vexa/service/ping.h"
#include "vexa/text/address.h"
#include <utility>

// A download that was begun before this one must not add to the list any more.
int _GameMenu::LoadServerList(std::string_view address, bool ping, const PageOrigin& origin) {
    if (address.empty()) return MENU_FAILED;
    if (!server_list_address_.empty()) web_CancelFetches({}, server_list_address_);
    server_list_address_ = Resolve(address, origin);
    ping_servers_ = ping;
    CancelPings();
    server_list_.Restart();
    BroadcastEvent(BROADCAST_SERVERS_GONE);

    auto received = [this, load = ++server_list_loads_](std::string_view, const std::string* document) {
        if (document && load == server_list_loads_) ReadServerList(*document);
    };
    return web_Fetch({}, server_list_address_, received, FETCH_PROGRESS);
}

void _GameMenu::ReadServerList(std::string_view document) {
    for (;;) {
        const ServerListPart part = server_list_.ReadNext(document);
        if (part == LIST_WAITS) return;
        if (part == LIST_BEGINS) {
            CancelPings();
            BroadcastEvent(BROADCAST_SERVERS_GONE);
        }
        if (part == LIST_HAS_SERVERS || part == LIST_ENDS) BroadcastEvent(BROADCAST_SERVERS_ADDED);
        if (part != LIST_ENDS) continue;
        pings_.assign(server_list_.servers.size(), PING_UNKNOWN);
        if (ping_servers_) StartPings();
        return;
    }
}

void _GameMenu::RefreshServerList() { BroadcastEvent(BROADCAST_LIST_REFRESHED); }

// ---- Pings ----

int _GameMenu::GetPing(size_t server) const { return server < pings_.size() ? pings_[server] : int{PING_UNKNOWN}; }

void _GameMenu::CancelPings() {
    pings_.clear();
    if (!net_Manager.pings) return;
    net_Manager.pings->RemoveAll();
    net_Manager.pings->onChange = nullptr;
}

static int ResultOf(const VexaPingEntry& entry) {
    switch (entry.state) {
    case VexaPingEntry::ANSWERED:
        return static_cast<int>(entry.roundTrip);
    case VexaPingEntry::TIMED_OUT:
        return PING_TIMED_OUT;
    case VexaPingEntry::SEND_FAILED:
    case VexaPingEntry::NO_SOCKET:
    case VexaPingEntry::UNKNOWN_HOST:
        return PING_ERROR;
    default:
        return PING_UNKNOWN;
    }
}

void _GameMenu::StartPings() {
    VexaPingManager* pings = net_GetPingManager();
    if (!pings) return;
    pings->RemoveAll();
    pings->onChange = [this](const VexaPingEntry* entry) {
        const auto server = static_cast<size_t>(entry->user);
        if (server >= pings_.size()) return;
        pings_[server] = ResultOf(*entry);
        has_new_pings_ = true;
    };
    for (size_t i = 0; i < server_list_.servers.size(); ++i)
        pings->AddTarget(VexaNet::AddrToText(server_list_.servers[i].address), static_cast<int>(i));
    pings->Start();
}

// Thousands of results can come at once: the windows are told once.
void _GameMenu::PollPings() {
    if (net_Manager.pings) net_Manager.pings->Poll();
    if (std::exchange(has_new_pings_, false)) BroadcastEvent(BROADCAST_PING_RESULTS);
}
