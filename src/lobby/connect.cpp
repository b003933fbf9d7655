// From the gateway's answer to a lobby that knows the player.
#include "core/input/keyboard.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "lobby/client.h"
#include "lobby/gate.h"
#include "lobby/lobby.h"
#include "lobby/statements.h"
#include "menu/online.h"
#include "menu/web/http/resolver.h"
#include "net/session/manager.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include "vexa/system/sys.h"
#include "vexa/text/address.h"
#include <algorithm>

static constexpr int LOBBY_PORT = 64206;   // where an address names none
static constexpr char BUILD_TIME[] = "Apr  7 2009 21:26:34";
static constexpr uint8_t IDENTITY_CHUNK = 2;
static constexpr int CONNECT_RETRY_MS = 3000, CONNECT_LIMIT_MS = 20000;

// --- How this program and the lobby talk

VexaNPIdentity lobby_Identity() {
    return {.company = "Quillmark",
            .application = VexaSys::ProgramFileName(),
            .build = BUILD_TIME,
            .name = "SKYHARBORUDP",
            .guid = VexaGuid::FromParts(0xD8EE0CF2, 0xE4CE, 0x448D, {0x90, 0xB4, 0x1D, 0x42, 0xB3, 0x64, 0xAB, 0x71}),
            .versions = {VEXA_BANNER, "1"}};
}

static int PacketSize() {
    int size = cfg_Settings.mpmaxpacketsize;
    return size ? std::clamp(size, 100, 65536) : 1300;
}

VexaNPParams lobby_Parameters() {
    VexaNPParams params = {};
    params[NP_SILENCE_LIMIT] = 240000;
    params[NP_PARAM_1] = 4;
    params[NP_IDLE_PACKET] = 60000;
    params[NP_RESEND_PROBE] = 1000;
    params[NP_ACK_TIMER] = -1;
    params[NP_SLOT_SIZE] = 2048;
    params[NP_SLOT_COUNT] = 128;
    params[NP_STORE_LIMIT] = 100;
    params[NP_MESSAGE_LIMIT] = 500;
    params[NP_LIMIT_DISCONNECTS] = 1;
    params[NP_PACKET_SIZE] = PacketSize();
    params[NP_PACKETS_PER_FLUSH] = -1;
    return params;
}

static constexpr VexaNPMessageRow MESSAGES[] = {{0, "", lobby_OnMessage}, {-1, nullptr, nullptr}};

// --- The connection comes and goes

static std::string Place(const VexaNPConnection* connection) {
    return VexaNet::AddrPortToText(connection->address, connection->port);
}

static void UseDomain(const std::string& domain) {
    lobby_Client.web_domain = domain.empty() ? "???" : domain;
    mnu_SetOnlineDomain(domain.empty() ? "" : "http://" + domain);
}

static int OnConnected(VexaNPConnection* connection) {
    LobbyClient& lobby = lobby_Client;
    for (const VexaNPChunk& chunk : connection->chunks) {
        if (chunk.kind != 3) continue;
        auto text = [&](size_t most) { return ByteReader(chunk.data).Text(std::min(chunk.data.size(), most)); };
        if (VexaStr::EqualNoCase(chunk.name, "SkyharborName")) lobby.service_name = text(63);
        if (VexaStr::EqualNoCase(chunk.name, "SkyharborWebDomainNameAndPortNumber")) UseDomain(text(63));
        if (VexaStr::EqualNoCase(chunk.name, "QZUID")) mnu_SetOnlineCookie("QZUID", lobby.user_id = text(127));
    }
    lobby_Gate.reflected_address = connection->reflectedAddress;
    lobby_Gate.reflected_port = static_cast<int>(connection->reflectedPort);
    QZUClientManager::UpdateWebUrls();
    for (VexaVarManager* list : {&lobby.host_setup, &lobby_HostVars, &lobby_PlayerVars, &lobby.play_setup})
        list->MarkAll(1);
    net_Log("QZU CONNECTED TO SKYHARBOR %s [%s]  [yourip=%s]", Place(connection).c_str(), lobby.service_name.c_str(),
            VexaNet::AddrToText(connection->reflectedAddress).c_str());
    QZUClientManager::SetState(LOBBY_CONNECTED);
    return 0;
}

static void OnDisconnected(VexaNPConnection* connection) {
    LobbyClient& lobby = lobby_Client;
    const VexaNPDisconnectInfo& why = connection->why;
    net_Log("QZU DISCONNECTING FROM SKYHARBOR %s [%s] [%d,%d,%d,%d,\"%s\",%d,\"%s\"]", Place(connection).c_str(),
            lobby.service_name.c_str(), why.side, why.code, why.number1, why.number2, why.text.c_str(), why.secondCode,
            why.reason.c_str());
    QZUClientManager::SetState(LOBBY_NONE);
    lobby.service_name = "???";
    UseDomain("");
    QZUClientManager::UpdateWebUrls();
    lobby.user_id.clear();
    mnu_SetOnlineCookie("QZUID", "");
    lobby_SetGameServerId("");
}

static void WatchTraffic(VexaNPEvents* events) {
    if (!main_Switches.connectLog) return;
    events->onReceived = [](uint32_t address, int port, uint8_t type, VexaNPEvents::Datagram data) {
        net_Log("QZU GOT %zu BYTES FROM %s [0x%2.2x]", data.size(), VexaNet::AddrPortToText(address, port).c_str(),
                type);
    };
    events->onSent = [](uint32_t address, int port, uint8_t type, uint32_t sequence, VexaNPEvents::Datagram data) {
        net_Log("QZU SENDING %zu BYTES TO %s [0x%2.2x, p#%u]", data.size(),
                VexaNet::AddrPortToText(address, port).c_str(), type, sequence);
    };
    events->onData = [](VexaNPConnection* from, uint32_t, uint32_t, VexaNPEvents::Datagram data) {
        net_Log("QZU PROCESSING %zu BYTES FROM %s", data.size(), Place(from).c_str());
    };
    events->onMessage = [](VexaNPConnection*, uint8_t, VexaNPEvents::Datagram body) {
        net_Log("QZU %s", lobby_DescribeMessage(body).c_str());
    };
    events->onUnknown = [](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
        net_Log("QZU UNKNOWN MESSAGE!! [%d, %zu bytes]", id, body.size());
    };
    events->onAckSent = [](VexaNPConnection*) { net_Log("QZU INCOMING PACKET ERROR!!"); };
    events->onAckReceived = [](VexaNPConnection*) { net_Log("QZU OUTGOING PACKET ERROR!!"); };
}

// --- The protocol

static void FillIdentity() {
    bool tells = lobby_Gate.extended_metrics;
    VexaVarManager& identity = lobby_Client.identity;
    identity.Clear();
    auto set = [&](const char* name, const std::string& value) { identity.Set(0, name, value); };
    set("Application", VexaSys::ProgramFileName());
    set("BuildDateAndTime", BUILD_TIME);
    set("Debug", "0");
    set("CountryName", tells ? machine_CountryName() : "");
    set("Language", tells ? machine_LanguageName() : "");
    set("TimeZoneBias", tells ? std::to_string(machine_TimeZoneBias()) : "");
    set("GateTag", lobby_GateManager.tag);
    set("MetTag", lobby_Gate.statistics_label);
    set("UdpCode1", lobby_Gate.udp_codes[0]);
    set("UdpCode2", lobby_Gate.udp_codes[1]);
    set("MaxPacketSize", std::to_string(cfg_Settings.mpmaxpacketsize));
}

static bool AttachIdentity(VexaNPConnection* connection) {
    connection->DropChunks(1);
    connection->DropChunks(IDENTITY_CHUNK);
    for (const VexaVarEntry& entry : lobby_Client.identity.Entries()) {
        ByteWriter value;
        value.TextZ(entry.value);
        if (connection->AddChunk(IDENTITY_CHUNK, entry.name, value.Data()) != 0) return false;
    }
    return true;
}

static void SetUpReconnect(VexaNPReconnect* reconnect) {
    reconnect->on = false;
    reconnect->firstDelay = reconnect->initialDelay = reconnect->step = reconnect->minimum = 1000;
    reconnect->maximum = 60000;
}

// 0, or the code that Connect returns.
static int SetupProtocol() {
    LobbyClient& lobby = lobby_Client;
    QZUClientManager::Stop();
    if (!net_Manager.manager) return -4;
    VexaNPProtocol* protocol = VexaNPProtocol::Create(net_Manager.manager);
    if (!protocol) return -6;
    protocol->identity = lobby_Identity();
    protocol->clientTable = MESSAGES;
    protocol->EnableMessageTables(true);
    protocol->hostParams = protocol->clientParams = lobby_Parameters();
    for (VexaNPType type : {NP_PEER, NP_CLIENT}) {
        VexaFifo& queue = protocol->QueueOf(type);
        queue.autoGrow = true;
        queue.growStep = 8192;
        queue.maximum = 131072;
    }
    protocol->netFlow.Enable(main_Switches.flowLog);
    WatchTraffic(&protocol->clientEvents);

    VexaNPConnection* connection = VexaNPConnection::Create(protocol, NP_CLIENT);
    if (!connection) {
        VexaNPProtocol::Destroy(&protocol);
        return -8;
    }
    SetUpReconnect(&connection->reconnect);
    connection->onConnected = OnConnected;
    connection->onRemoved = OnDisconnected;
    connection->SetState(NP_ENUMERATING);
    lobby.protocol = protocol;
    lobby.connection = connection;
    lobby.drop = LOBBY_NOT_DROPPED;
    lobby.verdict = {};
    lobby.mode = LOBBY_MODE_NONE;
    return 0;
}

// --- Where the lobby may be: "host" or "host:port"

struct LobbyTarget {
    std::string text;
    uint32_t address = 0;
    WebStep step = WEB_WAITING;
};
static std::vector<LobbyTarget> targets;

static std::vector<std::string> ListTargets() {
    std::string junction = mnu_GetOnlineCookie("JUNCTIONCODE").substr(0, 511);
    if (!junction.empty()) return {junction};
    return main_Switches.lobbyAddresses.empty() ? lobby_Gate.udp_lobbies : main_Switches.lobbyAddresses;
}

bool QZUClientManager::IsLookingUpNames() {
    const std::vector<std::string> wanted = ListTargets();
    if (!std::ranges::equal(wanted, targets, {}, {}, &LobbyTarget::text)) {
        targets.clear();
        for (const std::string& text : wanted) targets.push_back({text});
    }
    for (LobbyTarget& target : targets)
        if (target.step == WEB_WAITING)
            target.step = web_Resolve(target.text.substr(0, target.text.find(':')), &target.address);
    return std::ranges::count(targets, WEB_WAITING, &LobbyTarget::step) > 0;
}

// Address 0 means this process: a name that nobody knows is left out.
static void AddTarget(VexaNPEnumerator* search, const LobbyTarget& target) {
    uint32_t none = 0;
    int port = 0;
    VexaNet::ParseHostPort(target.text, /*lookUp=*/false, &none, &port);
    if (target.step != WEB_DONE || !target.address)
        net_Log("QZU NO SUCH SKYHARBOR: %s", target.text.c_str());
    else
        search->AddTarget(target.address, port > 0 && port <= 65535 ? port : LOBBY_PORT);
}

static void ChooseTargets(VexaNPEnumerator* search) {
    constexpr int PAUSE_MS = 10;
    while (QZUClientManager::IsLookingUpNames()) time_Sleep(PAUSE_MS);
    search->ClearTargets();
    for (const LobbyTarget& target : targets) AddTarget(search, target);
    targets.clear();
}

static int StartSession() {
    LobbyClient& lobby = lobby_Client;
    VexaNPConnection* connection = lobby.connection;
    VexaNPEnumerator* search = connection->enumerator;
    net_Manager.manager->DrainSocket();
    search->PurgeSessions();
    search->useTargets = true;
    search->interval = 3000;
    search->lifetime = 20000;
    auto log = [](const char* format) {
        return [format](VexaNPSession* session) {
            net_Log(format, VexaNet::AddrPortToText(session->address, session->port).c_str(),   // NOLINT: one of two
                    session->info.name.c_str());
        };
    };
    search->onFound = log("QZU SESSION DISCOVERED AT %s [%s]");
    search->onRemoved = log("QZU SESSION AT %s [%s] HAS BEEN REMOVED.");
    connection->connectOnFind = true;
    connection->SetName(lobby_GateManager.tag);
    connection->retryInterval = CONNECT_RETRY_MS;
    connection->connectTimeout = CONNECT_LIMIT_MS;
    if (!AttachIdentity(connection)) return -13;
    search->Start();
    return QZUClientManager::SetState(LOBBY_JOINING) == 0 ? 0 : -12;
}

// --- Connecting, step by step

static struct {
    uint32_t start = 0;   // milliseconds of the system
    bool timed_out = false, escaped = false;
} wait;

static void BeginWait() {
    key_FlushEvents();
    wait = {.start = time_TickMs()};
}

static int StopWith(int code, const std::string& why) {
    net_Log("QZU %s", why.c_str());
    QZUClientManager::Stop();
    return code;
}

int QZUClientManager::Connect() {
    static constexpr char FAILED[] = "CONNECT TO SKYHARBOR FAILED...";
    BeginWait();
    if (net_Manager.game_type != NET_ONLINE) return 0;
    if (lobby_GateManager.state != GATE_DONE) return -2;
    // Who was sent away, or has lost the lobby, begins anew.
    if (!lobby_Gate.has_udp_lobby || lobby_Client.state != LOBBY_NONE) return 0;
    net_Log("QZU INIT STUFF.");
    FillIdentity();
    if (int code = SetupProtocol()) return StopWith(code, FAILED);
    ChooseTargets(lobby_Client.connection->enumerator);
    net_Log("QZU ATTEMPTING TO CONNECT TO SKYHARBOR...");
    if (int code = StartSession()) return StopWith(code, FAILED);
    net_Log("QZU GOING INTO JOIN LOOP...");
    BeginWait();   // looking up names may have taken long
    return 0;
}

// 1: it goes on.
static int Wait(uint32_t limit, const char* escapedLine, const char* timedOutLine) {
    QZUClientManager::Pump();
    sys_PumpMessages();
    bool escaped = sys_CloseAsked() || key_Code(key_GetEvent()) == KEY_ESCAPE;
    bool timedOut = time_TickMs() - wait.start > limit;
    if (!escaped && !timedOut) return 1;
    net_Log("QZU %s", escaped ? escapedLine : timedOutLine);
    wait.escaped = escaped;
    wait.timed_out = !escaped;
    QZUClientManager::DropConnection();
    return 0;
}

int QZUClientManager::WaitConnected() {
    static constexpr uint32_t LIMIT_MS = 30000;
    if (!lobby_Gate.has_udp_lobby || lobby_Client.state != LOBBY_JOINING) return 0;
    return Wait(LIMIT_MS, "USER ESCAPED1", "30 secs are up! (a)");
}

int QZUClientManager::FinishConnectWait() {
    net_Log("QZU LEAVING JOIN LOOP...");
    if (wait.timed_out) return StopWith(-15, "TIMEOUT!!!");
    if (wait.escaped) return StopWith(-16, "USER HIT ESCAPE!!!");
    if (!lobby_Gate.has_udp_lobby) return 0;
    if (LobbyDrop drop = lobby_Client.drop)
        return StopWith(drop == LOBBY_JOIN_TIMED_OUT ? -17 : -18, text_Format("FAILURE [%d]!!!", drop));
    LobbyState state = lobby_Client.state;
    if (state < LOBBY_CONNECTED || state > LOBBY_MENUS) return StopWith(-20, text_Format("FAILURE2 [%d]!!!", state));
    net_Log("QZU WAITING FOR VALIDATION...");
    BeginWait();
    return 0;
}

int QZUClientManager::WaitValidated() {
    static constexpr uint32_t LIMIT_MS = 20000;
    if (lobby_Client.state != LOBBY_CONNECTED && lobby_Client.state != LOBBY_VALIDATING) return 0;
    return Wait(LIMIT_MS, "USER ESCAPED2", "20 secs are up! (b)");
}

int QZUClientManager::FinishValidateWait() {
    if (wait.timed_out) return StopWith(-21, "TIMEOUT2!!!");
    if (wait.escaped) return StopWith(-22, "USER HIT ESCAPE2!!!");
    if (!lobby_Gate.has_udp_lobby) return 0;
    if (!lobby_IsConnected()) return StopWith(-23, "NOT CONNECTED FOR SOME REASON...");
    net_Log("QZU YIPPEE WE ARE CONNECTED AND VALIDATED.");
    return 0;
}

int QZUClientManager::ConnectAndJoin() {
    static constexpr int PAUSE_MS = 10;
    if (int code = Connect()) return code;
    while (WaitConnected()) time_Sleep(PAUSE_MS);
    if (int code = FinishConnectWait()) return code;
    while (WaitValidated()) time_Sleep(PAUSE_MS);
    return FinishValidateWait();
}
