// The gate: each request passes it on its way to its handler.
//
// What the host sends because of a guest's request, to whomever, is charged to that guest, and time pays it off. Nobody
// who plays comes near the limit. Whoever is above it is answered later, in the same order: so one guest can have the
// host send no more than a line bears, and no program waits for an answer that never comes.
#pragma once
#include "core/bytes/bytes.h"
#include <deque>

struct VexaNPConnection;

using RequestHandler = void (*)(VexaNPConnection* from, ByteReader& body);

struct RequestAccount {
    int64_t debt = 0;       // bytes
    uint32_t paid_at = 0;   // milliseconds of the system
    struct Waiting {
        RequestHandler handler;
        Bytes body;
    };
    std::deque<Waiting> waiting;
    size_t waiting_bytes = 0;
};

void net_TakeRequest(VexaNPConnection* from, ByteReader& body, RequestHandler handler);
void net_TakeWaitingRequests();         // of those who have paid; each tick, before the new ones
void net_ChargeSending(size_t bytes);   // of one message to one receiver, to whose request is at work
