// The lobby client in the test's own process, and the online service beside it. Whatever waits lets the service work: a
// minute of waiting takes a moment.
#pragma once
#include "game/settings/settings.h"
#include "lobby/client.h"
#include "lobby/gate.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "support/online/service.h"
#include "support/support.h"
#include <atomic>
#include <chrono>
#include <functional>
#include <gtest/gtest.h>
#include <thread>

class LobbyTest : public testing::Test {
protected:
    void SetUp() override {
        static constexpr TimeSource TIME = {[] { return now.load(); }, Sleep};
        current = this;
        time_SetSource(&TIME);
        cfg_Settings = {};
        cfg_Settings.mpipaddressstring = "127.0.0.1";
        cfg_Settings.mpskyharborport = {0, 0, 1, 0};
        ASSERT_EQ(net_Init(), 0);
        ForgetGateway();
        net_SetGameType(NET_ONLINE);
        net_SetRole(ROLE_HOST);
        ASSERT_EQ(net_SetSocketMode(SOCKET_HOST), 0);
    }
    void TearDown() override {
        net_Shutdown();
        ForgetGateway();
        time_SetSource(nullptr);
        cfg_Settings = {};
        current = nullptr;
    }

    // As in a program that has just started.
    void ForgetGateway() const {
        std::string place = service.GatewayPlace();
        lobby_Gate = {};
        lobby_GateManager = {GATE_IDLE, "127.0.0.1", std::atoi(place.substr(place.find(':') + 1).c_str()), "fqp:test"};
    }
    int Connect() {
        if (int failed = QZUClientManager::RunGateQuery()) return failed;
        return QZUClientManager::ConnectAndJoin();
    }
    int Host(std::string* key) {
        if (Connect() != 0) return -2;
        return QZUClientManager::StartHostingOrPlaying(/*hosts=*/true, key);
    }
    // Of the game's time.
    bool Until(const std::function<bool()>& condition, int seconds = 60) {
        for (int i = 0; i < seconds * 100 && !condition(); ++i) {
            QZUClientManager::Pump();
            time_Sleep(10);
        }
        return condition();
    }
    void Pass(int milliseconds) {
        Until([end = time_TickMs() + static_cast<uint32_t>(milliseconds)] { return time_TickMs() >= end; });
    }

    TestService service;
    std::function<void()> onSleep;   // each time, before the service works

private:
    // The gateway's worker has a thread of its own, whose sleep is real.
    static void Sleep(int milliseconds) {
        now += static_cast<uint64_t>(milliseconds) * 1000;
        if (current->onSleep) current->onSleep();
        current->service.Tick();
        if (lobby_GateManager.state == GATE_ASKING) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    static inline std::atomic<uint64_t> now = 1'000'000'000;
    static inline LobbyTest* current = nullptr;
};
