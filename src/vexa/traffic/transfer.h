// Bulk transfers: a large message goes in slices, each of which waits until the receiver is ready for it, and reaches
// its handler whole. Either end may give up. Operations travel as the library's own message 2:
//
// | operation | who    | data                                                                          |
// |-----------|--------|-------------------------------------------------------------------------------|
// | 0 begin   | sender | message id, internal flag, head length (32 bits), body length (32 bits)       |
// | 1 slice   | sender | bytes                                                                         |
// | 2 end, 3 abort | sender |                                                                          |
// | 4 ready, 5 abort | receiver |                                                                      |
//
// each behind the operation's byte and the transfer's 16-bit id.
#pragma once
#include "vexa/traffic/messages.h"
#include <functional>
#include <list>

inline constexpr size_t NP_INCOMING_TRANSFERS_MOST = 256;   // of one peer at a time; each operation searches them

struct VexaNPDataTransfer {
    uint16_t id;
    uint8_t messageId;
    bool internal;
    uint32_t head = 0;   // bytes before the message itself; nobody writes any
    size_t total;
    Bytes data{};   // outgoing: all of it; incoming: what has come
    size_t sent = 0;
    int slice = 0;
};

class VexaNPTransfers {
public:
    std::function<bool(std::span<const uint8_t> operation)> send;   // false: it could not be queued
    std::function<void(const VexaNPPacketChunk& message)> deliver;
    size_t most = NP_MESSAGE_MOST;   // bytes of all that the peer may have under way

    bool Begin(uint8_t messageId, bool internal, std::span<const uint8_t> body, int slice);
    void OnTransferMessage(ByteReader operation);
    void Clear();   // gives up all of them
    size_t Count() const { return outgoing_.size() + incoming_.size(); }

private:
    enum Operation : uint8_t { BEGIN, SLICE, END, SENDER_ABORT, READY, RECEIVER_ABORT };
    using List = std::list<VexaNPDataTransfer>;

    static List::iterator Find(List& list, uint16_t id);
    bool SendTransferOp(Operation operation, uint16_t id, std::span<const uint8_t> data = {});
    void BeginIncoming(uint16_t id, ByteReader in);
    void AddSlice(uint16_t id, ByteReader in);
    void Finish(uint16_t id);
    void Continue(uint16_t id);

    List outgoing_, incoming_;
    uint16_t lastId_ = 0;
};
