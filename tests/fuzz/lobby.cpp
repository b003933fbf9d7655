// The rows of the online service: what its gateway and its lobby say.
#include "lobby/lobby.h"
#include "combat/weapons/slots/slots.h"
#include "fuzz/readers.h"
#include "game/game.h"
#include "game/state.h"
#include "lobby/client.h"
#include "lobby/gate.h"
#include "lobby/statements.h"
#include "menu/core/gamemenu.h"
#include "platform/system/timer.h"
#include "support/game.h"
#include "support/online/gateway.h"
#include <chrono>
#include <thread>

bool fuzz_GatewayReply(const FuzzInput& input) {
    constexpr size_t LONGEST = 8000;
    std::string reply(input.Text().substr(0, LONGEST));
    bool looksUpNames = VexaStr::FindNoCase(reply, "METLABEL") != reply.npos;   // of the statistics host
    if (reply.empty() || looksUpNames) return false;
    TestGateway gateway{reply};
    lobby_Gate = {};
    lobby_GateManager = {GATE_IDLE, "127.0.0.1", gateway.Port(), "TAG"};
    QZUClientManager::StartGateQuery();
    for (uint32_t start = time_TickMs(); lobby_GateManager.state == GATE_ASKING && time_TickMs() - start < 2000;) {
        gateway.Tick();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        QZUClientManager::ParseGateReply();
    }
    QZUClientManager::StopGateQuery();
    return std::exchange(lobby_Gate, {}).done;
}

// | LobbyState, 1 | statements |, to a program that hosts a match.
bool fuzz_LobbyStatements(const FuzzInput& input) {
    return fuzz_InGame("arena_dm.bms", [&](PlayedGame& played) {
        mnu_CreateMenu(MENU_GRID_WIDTH,
                       MENU_GRID_HEIGHT);   // without menus the program would end when it is told to go
        ByteReader in(input.bytes);
        lobby_Client.state = static_cast<LobbyState>(in.U8() % (LOBBY_PLAYING + 1));
        std::span<const uint8_t> statements = in.Take(in.Left());
        lobby_DescribeMessage(statements);
        ByteReader body(statements);
        lobby_OnMessage(nullptr, body);   // as from the connection, which there is not
        played.Play(10);
        state_TakeNext();   // whatever ended the mission
        game_ExitReason = EXIT_NONE;
        cfg_Settings.mpreset = 0;   // or it would end the next game, and this program
        lobby_Client.state = LOBBY_NONE;
        mnu_DestroyMenu();
        return true;
    });
}

Bytes fuzz_LobbyStatementsSeed() {
    VexaStatement document;
    auto add = [&document](const char* name, std::initializer_list<std::pair<const char*, const char*>> params = {}) {
        VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, name);
        for (const auto& [key, value] : params) VexaStatementParam::Create(&document, object, key, value);
        return object;
    };
    add("ServerStartVerify");
    add("ServerVerifyResult", {{"Success", "1"}, {"SessIdString", "session"}});
    VexaStatementObject* list =
        VexaStatementObject::Create(&document, add("ServerHostResult", {{"Success", "1"}}), "ServerVarList");
    VexaStatementParam::Create(&document, list, "VarList", "HostCommands");
    VexaStatementObject* variable = VexaStatementObject::Create(&document, list, "ServerVar");
    VexaStatementParam::Create(&document, variable, "VarName", "GSID");
    add("ServerPlayerEnterResult", {{"ConnectionId", "1"}, {"Success", "1"}});
    add("ServerPlayResult", {{"MsgCode", "200"}});
    add("ServerGLSVSSResults", {{"GLSVSSResults", "[FQ]\nKILLS=7\n"}});
    for (const char* command :
         {"TextChatServer \"to all\"", "CmdEchoPlayerByIndex 0 \"to you\"", "ChangeTeamByName *00",
          "ReloadPlayerByIndex 0", "DisarmPlayerByIndex 0", "TimeOfDay 1830", "Earthquake 5", "Lightning",
          "SetServerMsg \"Come in\"", "KillPlayerByIndex 0", "PuntPlayerByIndex 0", "Cycle Blue"})
        add("ServerCommand", {{"Cmd", command}});
    add("ServerStopHosting", {{"MsgCode", "7"}});
    add("ServerStopPlaying");
    add("ServerLeaveSkyharbor", {{"MsgCode", "8"}});
    VexaBuf bytes;
    document.Encode(&bytes);
    ByteWriter seed;
    seed.U8(LOBBY_HOSTING);
    seed.Put(bytes.Used());
    return seed.Release();
}
