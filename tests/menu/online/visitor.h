// A player who visits the test site in the whole program. This online service has a gateway and pages, but no lobby.
#pragma once
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "lobby/gate.h"
#include "lobby/lobby.h"
#include "menu/browser/globaltable.h"
#include "platform/system/timer.h"
#include "support/online/gateway.h"
#include "support/online/site.h"
#include "support/program.h"

inline constexpr char GATEWAY_REPLY[] = "VAR POSTIPADDRESS 127.0.0.1\r\nVAR POSTIPPORT 9\r\n";

struct Visitor : MenuProgram {
    explicit Visitor(const TestWebServer& site, int width = 0, int height = 0) : MenuProgram(width, height) {
        StayOnThisMachine();
        cfg_Settings.mpskyharborport = {0, 0, 1, 0};
        main_Switches.startPage = site.Url("index.html");
        lobby_Gate = {};
        lobby_GateManager = {GATE_IDLE, "127.0.0.1", gateway.Port(), "fqp:test"};
    }
    ~Visitor() { main_Switches.startPage.clear(); }

    // Ticks in real time, as the server's answers need some. False: it has not come.
    template <typename Condition> bool Until(Condition condition, int mostMs = 10000) {
        for (const uint32_t start = time_TickMs(); time_TickMs() - start < static_cast<uint32_t>(mostMs);) {
            gateway.Tick();
            Tick();
            if (condition()) return true;
            time_Sleep(1);
        }
        return false;
    }
    bool Sees(const char* window) {
        return Until([&] { return Find(window) != nullptr; });
    }

    bool OpenStartPage() {
        Click("QZ_MULTI_PLAYER");
        return Sees("LOGIN");
    }
    bool LogIn() {
        if (!OpenStartPage()) return false;
        Click("NAME");
        Type(SITE_NAME);
        Click("PASSWORD");
        Type(SITE_PASSWORD);
        Click("LOGIN");
        return Sees("SERVERS");
    }
    TestGateway gateway{GATEWAY_REPLY};

    // The parts of the GLB_TABLE of that name.
    _TableWnd* Table(const char* list, const char* part = "GLB_TABLE") const {
        _Window* found = Find(list);
        return found ? dynamic_cast<_TableWnd*>(found->FindChild(part)) : nullptr;
    }
    bool HasRows(int rows) {
        return Until([&] { return Table("SERVERS") && Table("SERVERS")->GetRowCount() == rows; });
    }
    MenuPoint RowPoint(const char* list, int row) const {
        const _TableWnd* table = Table(list);
        const MenuRect rect = table->GetScreenRect();
        constexpr int ROW_HEIGHT = 22;
        const int header = rect.Height() - table->GetVisibleRowCount() * ROW_HEIGHT;
        return {rect.left + 100, rect.top + std::min(header, 20) + ROW_HEIGHT * row + ROW_HEIGHT / 2};
    }
};
