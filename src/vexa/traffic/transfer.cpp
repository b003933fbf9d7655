/*
 * Moves large messages in slices, with the receiver setting the pace. Begin announces the lengths,
 * and the receiver answers that and each slice with READY; each READY makes Continue send one more
 * slice, or END when nothing is left. Finish then delivers the collected body. Either end can
 * abort, and an operation for an id that is no longer known is mostly answered with an abort, so
 * that the other end lets go as well.
 */
#include "vexa/traffic/transfer.h"
#include <algorithm>
#include <numeric>

VexaNPTransfers::List::iterator VexaNPTransfers::Find(List& list, uint16_t id) {
    return std::find_if(list.begin(), list.end(),
                        [id](const VexaNPDataTransfer& transfer) { return transfer.id == id; });
}

bool VexaNPTransfers::SendTransferOp(Operation operation, uint16_t id, std::span<const uint8_t> data) {
    ByteWriter out;
    out.U8(operation);
    out.U16(id);
    out.Put(data);
    return send(out.Data());
}

bool VexaNPTransfers::Begin(uint8_t messageId, bool internal, std::span<const uint8_t> body, int slice) {
    if (body.size() > NP_MESSAGE_MOST) return false;
    ByteWriter out;
    out.U8(messageId);
    out.U8(internal);
    // The length of the head, which BeginIncoming reads before the body length; transfers from
    // here have none.
    out.U32(0);
    out.U32(static_cast<uint32_t>(body.size()));
    // The transfer is kept only if its announcement went out, but the id is used up either way.
    if (!SendTransferOp(BEGIN, ++lastId_, out.Data())) return false;
    outgoing_.push_back({.id = lastId_,
                         .messageId = messageId,
                         .internal = internal,
                         .total = body.size(),
                         .data = Bytes(body.begin(), body.end()),
                         .slice = std::max(slice, 1)});
    return true;
}

void VexaNPTransfers::OnTransferMessage(ByteReader in) {
    uint8_t operation = in.U8();
    uint16_t id = in.U16();
    if (in.Failed()) return;
    switch (operation) {
    case BEGIN:
        BeginIncoming(id, in);
        break;
    case SLICE:
        AddSlice(id, in);
        break;
    case END:
        Finish(id);
        break;
    case READY:
        Continue(id);
        break;
    // An abort of an unfinished transfer is answered with one, which finds nothing left at the other end.
    case SENDER_ABORT:
        if (auto transfer = Find(incoming_, id); transfer != incoming_.end()) {
            // Must be read before the erase. A transfer that has all its bytes is dropped without
            // an answer.
            bool whole = transfer->data.size() == transfer->total;
            incoming_.erase(transfer);
            if (!whole) SendTransferOp(RECEIVER_ABORT, id);
        }
        break;
    case RECEIVER_ABORT:
        // Answers only if something was removed, so two ends cannot go on sending each other
        // aborts.
        if (outgoing_.remove_if([id](const auto& transfer) { return transfer.id == id; }))
            SendTransferOp(SENDER_ABORT, id);
        break;
    default:
        break;
    }
}

// Takes the place of an unfinished one with the same id. The peer names the lengths: all its transfers together must
// stay within the limit, and memory is taken only for what comes.
void VexaNPTransfers::BeginIncoming(uint16_t id, ByteReader in) {
    incoming_.remove_if([id](const auto& transfer) { return transfer.id == id; });
    // The braces read the fields from left to right, so their order here is the order on the wire.
    // Whether the reads worked is checked only below, before the transfer is kept.
    VexaNPDataTransfer transfer{
        .id = id, .messageId = in.U8(), .internal = in.U8() != 0, .head = in.U32(), .total = in.U32()};
    // From here total counts head and body: 10 and 100 give 110, and Finish later skips the first
    // 10.
    transfer.total += transfer.head;
    // Summed in 64 bits, so that large announced lengths cannot wrap below the limit. A replaced
    // transfer is already gone and does not count.
    uint64_t all = std::accumulate(incoming_.begin(), incoming_.end(), uint64_t{transfer.total},
                                   [](uint64_t sum, const auto& other) { return sum + other.total; });
    if (in.Failed() || all > most || incoming_.size() >= NP_INCOMING_TRANSFERS_MOST) {
        SendTransferOp(RECEIVER_ABORT, id);
        return;
    }
    incoming_.push_back(std::move(transfer));
    SendTransferOp(READY, id);
}

void VexaNPTransfers::AddSlice(uint16_t id, ByteReader in) {
    auto transfer = Find(incoming_, id);
    if (transfer == incoming_.end()) {
        SendTransferOp(RECEIVER_ABORT, id);
        return;
    }
    // Takes no more than was announced: with 100 of 110 bytes there, a slice of 20 adds only 10.
    auto slice = in.Take(std::min(in.Left(), transfer->total - transfer->data.size()));
    transfer->data.insert(transfer->data.end(), slice.begin(), slice.end());
    SendTransferOp(READY, id);
}

void VexaNPTransfers::Finish(uint16_t id) {
    auto found = Find(incoming_, id);
    if (found == incoming_.end()) return;
    List done;
    done.splice(done.begin(), incoming_, found);   // the handler may end the connection, and all transfers with it
    const VexaNPDataTransfer& transfer = done.front();
    // An END that comes too early delivers nothing and aborts the transfer. The delivered span
    // points into the local list, so it is valid only during the call.
    if (transfer.data.size() == transfer.total)
        deliver({transfer.messageId, 0, transfer.internal, std::span(transfer.data).subspan(transfer.head)});
    else
        SendTransferOp(RECEIVER_ABORT, id);
}

void VexaNPTransfers::Continue(uint16_t id) {
    auto transfer = Find(outgoing_, id);
    if (transfer == outgoing_.end()) {
        SendTransferOp(SENDER_ABORT, id);
        return;
    }
    // A body of 5000 bytes with slices of 2000 goes out as 2000, 2000 and 1000, and the fourth
    // READY brings END. An empty body gets END at the first READY.
    size_t length = std::min<size_t>(static_cast<size_t>(transfer->slice), transfer->total - transfer->sent);
    if (length == 0) {
        outgoing_.erase(transfer);
        SendTransferOp(END, id);
        return;
    }
    transfer->sent += length;
    SendTransferOp(SLICE, id, std::span(transfer->data).subspan(transfer->sent - length, length));
}

void VexaNPTransfers::Clear() {
    // Each list is emptied before its aborts are sent, so anything that send leads back to here no
    // longer finds these transfers.
    for (const auto& transfer : std::exchange(outgoing_, {})) SendTransferOp(SENDER_ABORT, transfer.id);
    for (const auto& transfer : std::exchange(incoming_, {})) SendTransferOp(RECEIVER_ABORT, transfer.id);
}
