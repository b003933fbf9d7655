// The line between a test and the members of its party (party.h). It carries frames: | kind, 1 | length, 4 | body |
// Each but PRESS and HOLD is answered with one, whose kind does not matter.
#pragma once
#include "support/party/party.h"
#include <sys/socket.h>

enum FrameKind { TICK, CALL, PRESS, HOLD };
inline constexpr char PARTY_VARIABLE[] = "TARNWATCH_PARTY";   // the member's end of the line
inline constexpr uint64_t TICK_US = 16000;

// What is asked lies at the same place in every process of this program, counted from here.
inline intptr_t party_Anchor() { return reinterpret_cast<intptr_t>(&party_RunMember); }

inline bool SendAll(int line, const Bytes& data) {
    for (size_t sent = 0; sent < data.size();) {
        ssize_t count = send(line, data.data() + sent, data.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) return false;
        sent += static_cast<size_t>(count);
    }
    return true;
}

inline bool SendFrame(int line, int kind, std::span<const uint8_t> body) {
    ByteWriter frame;
    frame.U8(static_cast<uint32_t>(kind));
    frame.U32(static_cast<uint32_t>(body.size()));
    frame.Put(body);
    return SendAll(line, frame.Data());
}

inline bool ReceiveAll(int line, uint8_t* data, size_t size) {
    return recv(line, data, size, MSG_WAITALL) == ssize_t(size);
}

inline bool ReceiveFrame(int line, int* kind, Bytes* body) {
    uint8_t head[5];
    if (!ReceiveAll(line, head, sizeof head)) return false;
    ByteReader in(head);
    *kind = in.U8();
    body->resize(in.U32());
    return body->empty() || ReceiveAll(line, body->data(), body->size());
}
