#include "net/session/manager.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "lobby/client.h"
#include "net/messages/message.h"
#include "net/messages/tables.h"
#include "net/session/quality.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/service/ping.h"
#include "vexa/system/sys.h"
#include "vexa/text/address.h"
#include <cstdio>
#include <cstdlib>

NetworkManager net_Manager;

static constexpr int SILENCE_LIMIT_MS = 120000, MESSAGE_LIMIT = 1200, NO_LIMIT = -1;

// --- The connect log

static TextLog connectLog("_connectlog.txt");

void net_Log(const char* format, ...) {
    if (!connectLog.On()) return;
    char line[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    connectLog.Stamped(": %s", text_Printable(line).c_str());
}

bool net_CloseLog(const char* side) {
    if (!connectLog.On()) return false;
    net_Log("NET %s DISABLING CONNECTLOG BECAUSE WE DON'T NEED IT ANYMORE.", side);
    connectLog.Enable(false);
    return true;
}

// --- Start-up and shutdown

static VexaNPIdentity Identity() {
    std::string build = text_Format("CONSUMER RELEASE %s [3.2345]", NET_VERSION_TEXT);
    return {.company = "Quillmark",
            .application = VexaSys::ProgramFileName(),
            .build = build,
            .name = "TARNWATCH",
            .guid = VexaGuid::FromParts(0xB074D646, 0x81F9, 0x475F, {0x92, 0xDA, 0xDE, 0xA7, 0x24, 0x7F, 0x14, 0x68}),
            .versions = {VEXA_BANNER, "14", build}};
}

// "_NSTMOUT.TXT" is for who holds a program in a debugger: seconds of silence that are borne, or "NEVER".
static void ReadTimeoutFile(VexaNPParams* params) {
    Bytes data;
    if (!file_ReadDiskAll("_NSTMOUT.TXT", &data)) return;
    std::string text(data.begin(), data.end());
    long long seconds = name_Begins(text, "NEVER") ? NO_LIMIT : std::strtoll(text.c_str(), nullptr, 10);
    if (seconds < 0)
        (*params)[NP_SILENCE_LIMIT] = (*params)[NP_MESSAGE_LIMIT] = NO_LIMIT;
    else
        (*params)[NP_SILENCE_LIMIT] = static_cast<int32_t>(std::min<long long>(seconds, INT32_MAX / 1000) * 1000);
}

static VexaNPParams Parameters() {
    VexaNPParams params = {};
    params[NP_SILENCE_LIMIT] = SILENCE_LIMIT_MS;
    params[NP_PARAM_1] = 4;
    params[NP_IDLE_PACKET] = 30000;
    params[NP_RESEND_PROBE] = 1000;   // a join is a chain of single messages: each that is lost waits so long
    params[NP_ACK_TIMER] = 1000;
    params[NP_SLOT_SIZE] = 512;
    params[NP_SLOT_COUNT] = 256;
    params[NP_STORE_LIMIT] = 100;
    params[NP_MESSAGE_LIMIT] = MESSAGE_LIMIT;
    params[NP_LIMIT_DISCONNECTS] = 1;
    params[NP_PACKETS_PER_FLUSH] = NO_LIMIT;
    ReadTimeoutFile(&params);
    return params;
}

static std::string Sender(uint32_t address, int port) { return VexaNet::AddrPortToText(address, port); }

// What the manager sees, before it knows whose it is.
static void net_InstallConnectLog(VexaNPManager* manager) {
    using Datagram = VexaNPManager::Datagram;
    auto writer = [](const char* format) {
        return [format](uint32_t address, int port, Datagram data) {
            net_Log(format, data.size(), Sender(address, port).c_str());   // NOLINT: one of the three below
        };
    };
    if (!connectLog.On()) {
        manager->onRaw = manager->onFramed = manager->onJunction = {};
        manager->onTaken = {};
        manager->onDropped = {};
        return;
    }
    manager->onRaw = writer("VEXA GOT RAW %zu BYTES FROM %s");
    manager->onFramed = writer("VEXA GOT COOKED %zu BYTES FROM %s");
    manager->onJunction = writer("VEXA GOT BAFFLE %zu BYTES FROM %s");
    manager->onTaken = [](VexaNPInstance*, uint32_t address, int port, Datagram data) {
        net_Log("VEXA GOT PROTOCOL %zu BYTES FROM %s [%s]", data.size(), Sender(address, port).c_str(),
                net_Manager.protocol ? net_Manager.protocol->identity.name.c_str() : "");
    };
    manager->onDropped = [](uint32_t address, int port, Datagram data, VexaNPDrop why) {
        net_Log("VEXA TOSSED %zu BYTES FROM %s [%d]", data.size(), Sender(address, port).c_str(),
                static_cast<int>(why));
    };
}

static void WatchClientTraffic(VexaNPEvents* events) {
    events->onReceived = [](uint32_t address, int port, uint8_t type, VexaNPEvents::Datagram data) {
        if (connectLog.On())
            net_Log("NET GOT %zu BYTES FROM %s [0x%2.2x]", data.size(), Sender(address, port).c_str(), type);
    };
    events->onSent = [](uint32_t address, int port, uint8_t type, uint32_t sequence, VexaNPEvents::Datagram data) {
        if (connectLog.On())
            net_Log("NET SENDING %zu BYTES TO %s [0x%2.2x, p#%u]", data.size(), Sender(address, port).c_str(), type,
                    sequence);
    };
    events->onAckSent = [](VexaNPConnection*) {
        net_Log("NET INCOMING PACKET ERROR!!");
        net_ReportNetProblem(PROBLEM_RECEIVING);
        net_CountClientProblem();
    };
    events->onAckReceived = [](VexaNPConnection*) {
        net_Log("NET OUTGOING PACKET ERROR!!");
        net_ReportNetProblem(PROBLEM_SENDING);
        net_CountClientProblem();
    };
    events->onData = [](VexaNPConnection* from, uint32_t, uint32_t, VexaNPEvents::Datagram body) {
        if (connectLog.On())
            net_Log("NET PROCESSING %zu BYTES FROM %s", body.size(), Sender(from->address, from->port).c_str());
        net_Manager.packet.messages.clear();
        net_Manager.packet.size = body.size();
    };
    events->onMessage = [](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
        auto& messages = net_Manager.packet.messages;
        if (messages.size() < NetPacketRecord::MOST) messages.push_back({id, body.size()});
    };
    events->onUnknown = [](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
        net_Log("NET UNKNOWN MESSAGE!! [%d, %zu bytes]", id, body.size());
    };
}

static int Fail(const char* why) {
    log_Problem("%s", why);
    return -1;
}

int net_Init() {
    net_Shutdown();
    NetworkManager& net = net_Manager;
    connectLog.Enable(main_Switches.connectLog);
    if (VexaLib::Init(VEXA_BANNER) != 0) return Fail("VexaLib::Init() failed!");
    net.manager = VexaNPManager::Create(VexaLib::Global());
    if (!net.manager) return Fail("Unable to create Vexa manager!");
    net_InstallConnectLog(net.manager);
    net.protocol = VexaNPProtocol::Create(net.manager);
    if (!net.protocol) return Fail("Unable to create VexaNPProtocol!");

    net.protocol->identity = Identity();
    net.protocol->clientTable = net_ClientTable;
    net.protocol->hostTable = net_ServerTable;
    net.protocol->EnableMessageTables(true);
    net.protocol->messageMost = BODY_MOST;
    WatchClientTraffic(&net.protocol->clientEvents);
    net.protocol->hostParams = net.protocol->clientParams = Parameters();
    net_ApplyPacketSize();
    QZUClientManager::Init();
    return 0;
}

void net_Shutdown() {
    NetworkManager& net = net_Manager;
    if (net.hosting) net_StopSession();
    VexaPingManager::Destroy(&net.pings);
    QZUClientManager::Shutdown();
    VexaNPConnection::Destroy(&net.client);
    VexaNPProtocol::Destroy(&net.protocol);
    net_SetSocketMode(SOCKET_NONE);
    VexaNPManager::Destroy(&net.manager);
    net_SetGameType(NET_NO_NETWORK);
    net_SetRole(ROLE_NONE);
    net = {};
}

// --- What this program is

int net_SetRole(int role) {
    bool known = role >= ROLE_NONE && role <= ROLE_HOST;
    net_Manager.role = known ? static_cast<NetRole>(role) : ROLE_NONE;
    game_Role.host = net_Manager.role & ROLE_SERVER;
    game_Role.client = net_Manager.role & ROLE_CLIENT;
    return known ? 0 : -1;
}

int net_SetGameType(int type) {
    bool known = type >= NET_NO_NETWORK && type <= NET_DIRECT;
    if (net_Manager.game_type == NET_ONLINE && type != NET_ONLINE) QZUClientManager::Stop();
    net_Manager.game_type = known ? static_cast<NetGameType>(type) : NET_NO_NETWORK;
    game_Role.network_game = net_Manager.game_type != NET_NO_NETWORK;
    return known ? 0 : -1;
}

static PortRange OwnPorts() {
    if (net_Manager.game_type == NET_ONLINE) return cfg_Settings.mpskyharborport;
    if (!game_Role.host) return cfg_Settings.mplanclientport;
    PortRange ports = cfg_Settings.mplanserverport;
    ports.random = 0;   // where clients look first
    return ports;
}

static bool OpenSocket() {
    VexaNPManager* manager = net_Manager.manager;
    if (!manager || !game_Role.network_game) return false;
    PortRange ports = OwnPorts();
    uint32_t address = VexaNet::ResolveHost(cfg_Settings.mpipaddressstring, /*lookUp=*/true);
    manager->options = {address, ports.min, ports.max, ports.delta, ports.random != 0};
    net_Log("NET SETTING UP SOCKET....");
    if (manager->OpenSocket() != 0) {
        net_Log("NET SOCKET SETUP ERROR!!!!!!!!  CANNOT CREATE SOCKET WITH PARAMS: IP=%s, PORTMIN=%d PORTMAX=%d, "
                "PORTDELTA=%d, PORTRANDOM=%d!!!!!",
                VexaNet::AddrToText(address).c_str(), ports.min, ports.max, ports.delta, ports.random);
        return false;
    }
    const VexaUdpSocket* socket = manager->Socket();
    net_Log("NET SOCKET SETUP [%s]", VexaNet::AddrPortToText(socket->BoundAddress(), socket->BoundPort()).c_str());
    net_Manager.protocol->inOut.Enable(main_Switches.trafficLog);
    return true;
}

int net_SetSocketMode(int mode) {
    NetworkManager& net = net_Manager;
    if (mode < SOCKET_NONE || mode > SOCKET_HOST) return -1;
    if (mode == net.socket_mode) return 0;
    if (net.manager && net.manager->Socket()) {
        net_Log("NET TEARING DOWN SOCKET");
        net.manager->CloseSocket();
    }
    bool failed = mode >= SOCKET_SERVER && !OpenSocket();
    net.socket_mode = failed ? SOCKET_NONE : static_cast<SocketMode>(mode);
    return failed ? -1 : 0;
}

// --- Settings of the session

void net_ResetSessionDesc() { net_Manager.session = {}; }
void net_ResetJoinInfo() { net_Manager.join_info = {}; }

int net_GetPacketSize() {
    int size = cfg_Settings.mpmaxpacketsize;
    return size ? std::clamp(size, NET_PACKET_LEAST, NET_PACKET_MOST) : NET_PACKET_USUAL;
}

void net_ApplyPacketSize() {
    if (VexaNPProtocol* protocol = net_Manager.protocol)
        protocol->hostParams[NP_PACKET_SIZE] = protocol->clientParams[NP_PACKET_SIZE] = net_GetPacketSize();
}

int net_GenerateAppId() {
    return net_Manager.app_id = static_cast<int32_t>((time_TickMs() + machine_Random32()) % 9000 + 1000);
}

int net_GetProtocolModeFlags(int* bandwidthClass) {
    static constexpr int INTERVALS[] = {1, 12, 6, 4, 3};   // by class
    int lanMode = game_Role.host ? cfg_Settings.lanmode : 0;
    int level = net_Manager.game_type == NET_NO_NETWORK ? 0 : 1;
    if (net_Manager.game_type == NET_LAN) level = lanMode >= 1 && lanMode <= 4 ? lanMode : 2;
    if (bandwidthClass) *bandwidthClass = level;
    return INTERVALS[level];
}

VexaPingManager* net_GetPingManager() {
    VexaPingManager*& pings = net_Manager.pings;
    if (pings) return pings;
    pings = VexaPingManager::Create(VexaLib::Global());
    if (pings)
        pings->sendInterval = 10;
    else
        log_Problem("VexaPingManager::Create() failed!");
    return pings;
}

int net_SendRawDatagram(uint32_t address, int port, std::span<const uint8_t> data) {
    return net_Manager.manager ? net_Manager.manager->SendRaw(address, port, data, /*framed=*/false) : -1;
}
