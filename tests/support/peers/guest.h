// A bare protocol client at this program's host, whose player is put into the game by hand. For tests of what a host
// makes of requests, also of those that no honest program sends.
#pragma once
#include "net/messages/message.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "vexa/programs.h"
#include <gtest/gtest.h>

struct Guest {
    // `host` gives the host a tick. Null: nobody was admitted.
    template <typename Host> ServerPlayerSlot* Join(Host& host) {
        VexaNPProtocol* protocol = program.protocol;
        protocol->identity = net_Manager.protocol->identity;
        protocol->EnableMessageTables(false);
        protocol->clientEvents.onUnknown = [this](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
            if (notes) heard.emplace_back(id, Bytes(body.begin(), body.end()));
        };
        line = program.Join(net_Manager.manager->Socket()->BoundPort());
        size_t before = net_Peers().size();
        if (!RunUntil([&] { return line->connected && net_Peers().size() > before; }, program, host)) return nullptr;
        peer = net_GetPeer(net_Peers().back().np);
        slot = server_NewSlotForPeer(peer);
        if (slot) slot->checksExempt = true;   // frames go by much faster than its answers
        return slot;
    }
    void EnterGame() {
        server_ChangeSlotState(slot, SLOT_IN_GAME);
        net_SetPeerState(peer, JOIN_IN_GAME);
    }

    void Send(uint8_t id, std::span<const uint8_t> body) { line->SendMessage(id, body); }
    template <typename Request> void Send(Request request) {
        ByteWriter body;
        net_WriteMessage(&body, request);
        Send(Request::ID, body.Data());
    }
    template <typename Message> std::vector<Message> Heard() const {
        std::vector<Message> all;
        for (const auto& [id, body] : heard) {
            ByteReader in(body);
            if (id == Message::ID) all.push_back(net_ReadMessage<Message>(&in));
        }
        return all;
    }

    Program program;
    VexaNPConnection* line = nullptr;
    NetworkConnection* peer = nullptr;
    ServerPlayerSlot* slot = nullptr;
    bool notes = true;
    std::vector<std::pair<int, Bytes>> heard;
};
