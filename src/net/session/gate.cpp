/*
 * Runs a request at once if its peer has nothing waiting and its debt, less what time has paid
 * off, is below the limit. Otherwise the body is copied into the peer's queue, which
 * net_TakeWaitingRequests empties. Both ways lead through Take, which bills the peer by how far
 * the shared counter `sent` rose meanwhile.
 */
#include "net/session/gate.h"
#include "net/messages/message.h"
#include "net/session/peers.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include <algorithm>
#include <utility>

// Bytes. The busiest players owe a sixteenth of it.
static constexpr int64_t DEBT_MOST = 65536, PAID_EACH_MS = 31;
static constexpr int64_t REQUEST = 64, MESSAGE = 16;   // what each costs beside its body
static constexpr size_t WAITING_MOST = 65536;

static int64_t sent = 0;   // since the program began
void net_ChargeSending(size_t bytes) { sent += MESSAGE + static_cast<int64_t>(bytes); }

static void Take(VexaNPConnection* from, ByteReader& body, RequestHandler handler) {
    int64_t before = sent;
    handler(from, body);
    // Looked up again, since the handler may have ended the peer. 100 bytes sent to three
    // receivers cost 64 + 3 * 116 = 412.
    if (NetworkConnection* peer = net_GetPeer(from)) peer->requests.debt += REQUEST + sent - before;
}

static bool MayAsk(NetworkConnection& peer) {
    RequestAccount& account = peer.requests;
    uint32_t now = time_TickMs();
    // The unsigned difference stays right when the millisecond counter wraps.
    int64_t paid = PAID_EACH_MS * (now - std::exchange(account.paid_at, now));
    account.debt = std::max<int64_t>(account.debt - paid, 0);
    return peer.IsLocal() || account.debt < DEBT_MOST;
}

void net_TakeRequest(VexaNPConnection* from, ByteReader& body, RequestHandler handler) {
    NetworkConnection* peer = net_GetPeer(from);
    if (!peer || body.Size() > BODY_MOST) return;
    RequestAccount& account = peer->requests;
    if (account.waiting.empty() && MayAsk(*peer)) return Take(from, body, handler);
    // REQUEST counts here too, so empty bodies also fill the queue: 1024 at most.
    size_t size = REQUEST + body.Size();
    if (account.waiting_bytes + size > WAITING_MOST) return;   // no honest program has that many
    account.waiting_bytes += size;
    auto bytes = body.Take(body.Left());
    account.waiting.push_back({handler, {bytes.begin(), bytes.end()}});
}

// A handler may end any connection, and with it a peer: so each time from the list's beginning.
void net_TakeWaitingRequests() {
    std::list<NetworkConnection>& peers = net_Peers();
    auto isNext = [](NetworkConnection& peer) { return !peer.requests.waiting.empty() && MayAsk(peer); };
    for (auto next = peers.begin(); (next = std::ranges::find_if(peers, isNext)) != peers.end();) {
        RequestAccount& account = next->requests;
        // Moved out before the handler runs, which may destroy the queue while the body is still
        // being read.
        RequestAccount::Waiting request = std::move(account.waiting.front());
        account.waiting.pop_front();
        account.waiting_bytes -= REQUEST + request.body.size();
        ByteReader body(request.body);
        if (!net_IsPeerClosing(&*next)) Take(next->np, body, request.handler);
    }
}
