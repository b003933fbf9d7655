// Programs at another address than the players', which join a server by themselves as far as they are told to. They are
// bare protocol clients of the test's own process: hundreds cost little.
#pragma once
#include "net/messages/admission.h"
#include "net/session/joining/joininfo.h"
#include "net/session/manager.h"
#include "vexa/programs.h"
#include <algorithm>
#include <memory>
#include <vector>

inline constexpr uint32_t ELSEWHERE = 0x0200007F;   // 127.0.0.2

inline VexaNPIdentity GameIdentity() {
    net_Init();
    VexaNPIdentity identity = net_Manager.protocol->identity;
    net_Shutdown();
    return identity;
}

class Joiners {
public:
    enum Aim { SAY_HELLO, TAKE_A_SLOT, KEEP_A_SLOT };
    Joiners(int count, int port, uint32_t address, Aim aim) : programs_(static_cast<size_t>(count)) {
        const VexaNPIdentity identity = GameIdentity();
        for (auto& program : programs_) {
            program = std::make_unique<Program>(/*socket=*/false);
            program->manager->options.address = address;
            program->manager->OpenSocket();
            program->protocol->identity = identity;
            program->protocol->EnableMessageTables(false);
            program->protocol->clientEvents.onUnknown = [this, aim](VexaNPConnection* line, uint8_t id, auto body) {
                if (id == HelloAcceptedMessage::ID && aim != SAY_HELLO) Send(line, ReadyRequest{});
                ByteReader in(body);
                if (id == ProbeMessage::ID) Send(line, ProbeRequest{.value = net_ReadMessage<ProbeMessage>(&in).value});
                if (id != OwnSlotMessage::ID) return;
                ++slots;
                if (aim == TAKE_A_SLOT) line->Disconnect();
            };
            Join(program.get(), port);
        }
    }
    void Tick() {
        for (auto& program : programs_) {
            program->Tick();
            VexaNPConnection* line = Line(program.get());
            if (line->state == NP_FAILED || line->state == NP_DISCONNECTED)
                line->Connect(&line->enumerator->Sessions().front());
        }
    }
    int Connected() const {
        return static_cast<int>(std::ranges::count_if(programs_, [](auto& p) { return Line(p.get())->connected; }));
    }

    int slots = 0;   // that they were given; who only takes one leaves at once

private:
    static VexaNPConnection* Line(Program* program) { return program->protocol->Connections().front(); }
    template <typename Request> static void Send(VexaNPConnection* line, Request request) {
        ByteWriter body;
        net_WriteMessage(&body, request);
        line->SendMessage(Request::ID, body.Data());
    }
    static void Join(Program* program, int port) {
        VexaNPConnection* line = program->Join(port);
        net_AttachJoinInfo(line, {.packet_size = 1300});
        line->onConnected = [](VexaNPConnection* connected) {
            Send(connected, HelloRequest{});
            return 0;
        };
    }

    std::vector<std::unique_ptr<Program>> programs_;
};
