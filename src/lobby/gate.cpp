#include "lobby/gate.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/system.h"
#include "game/settings/expansions.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "menu/online.h"
#include "menu/web/http/resolver.h"
#include "net/session/manager.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/service/gateway.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include <cstdlib>
#include <optional>
#include <variant>

static constexpr char PRODUCT_CODE[] = "fqp";
static constexpr char GATE_TAG_KEY[] = "H4RBOURT4G";   // of "gt.ssc"
static constexpr size_t TAG_MOST = 63;
static constexpr int SEND_INTERVAL_MS = 2000, PATIENCE_MS = 10000;

QZUClientGateManager lobby_GateManager;

struct HostName {
    std::string text;   // empty: there is none
    uint32_t address = 0;
    WebStep step = WEB_WAITING;
};

static struct {
    VexaGateManager* worker = nullptr;         // while a query runs
    std::vector<VexaGateManager*> abandoned;   // each still waits for a name to be looked up
    uint32_t start = 0, last_log = 0;          // milliseconds of the system
    std::optional<QZUGateInfo> read;           // the reply, while these names are looked up
    HostName post, statistics;
} query;

// --- States

static bool IsFinal() {
    GateState state = lobby_GateManager.state;
    return state <= GATE_NO_HOST && state >= GATE_NOT_STARTED;
}

static GateState Enter(GateState state) {
    if (!IsFinal()) lobby_GateManager.state = state;
    return lobby_GateManager.state;
}

// Nobody waits for a worker: it is destroyed once it has ended by itself.
static void DropWorker() {
    query.read.reset();
    if (query.worker) {
        net_Log("GATE GATE MANAGER NULLED.");
        query.abandoned.push_back(std::exchange(query.worker, nullptr));
    }
    std::erase_if(query.abandoned, [](VexaGateManager* worker) {
        bool ended = worker->TryStop();
        if (ended) VexaGateManager::Destroy(&worker);
        return ended;
    });
}

static std::string WorkerAddress() {
    const VexaGateManager* worker = query.worker;
    return worker && worker->BoundPort() ? VexaNet::AddrPortToText(worker->BoundAddress(), worker->BoundPort()) : "n/a";
}

// --- The tag by which the service knows this program

static std::string ReadTagFile() {
    static constexpr size_t FILE_MOST = 8191;
    DiskFirst disk;
    Bytes file, tag;
    if (!file_ExistsAny("gt.ssc") || !file_ReadAll("gt.ssc", &file) || file.size() > FILE_MOST) return {};
    std::string text(file.begin(), file.end());
    if (VexaScramble::DecodeText(text, &tag, GATE_TAG_KEY) != 0) {
        log_Problem("gt.ssc is damaged; the online service is asked without it");
        return {};
    }
    return ByteReader(tag).Text(std::min(tag.size(), TAG_MOST));
}

void QZUClientManager::LoadGateTag() {
    QZUClientGateManager& gate = lobby_GateManager;
    const Switches& given = main_Switches;
    gate.tag = ReadTagFile();
    if (gate.tag.empty()) gate.tag = std::string(PRODUCT_CODE) + ":" + cfg_Settings.mpgateaccessword;
    if (!given.gatewayHost.empty()) gate.host = given.gatewayHost;
    if (given.gatewayPort >= 0) gate.port = given.gatewayPort;
    if (!given.gateTag.empty()) gate.tag = given.gateTag.substr(0, TAG_MOST);
}

// --- The query

static VexaGateManager* MakeWorker() {
    VexaGateManager* worker = VexaGateManager::Create(VexaLib::Global());
    if (!worker) return nullptr;
    const QZUClientGateManager& gate = lobby_GateManager;
    const PortRange& ports = cfg_Settings.mpgateserverlocalport;
    worker->host = gate.host;
    worker->port = gate.port;
    worker->request = gate.tag;
    worker->resendInterval = SEND_INTERVAL_MS;
    worker->timeout = PATIENCE_MS;
    worker->local = {
        .firstPort = ports.min, .lastPort = ports.max, .portStep = ports.delta, .randomStart = ports.random != 0};
    return worker;
}

// What the service's pages read of this program.
static void SetCookies() {
    if (lobby_Gate.use_junction) mnu_SetOnlineCookie("USEJUNCTION", "1");
    if (cfg_Settings.mpextractextendedmetricinformation) {
        mnu_SetOnlineCookie("CountryName", machine_CountryName());
        mnu_SetOnlineCookie("Language", machine_LanguageName());
        mnu_SetOnlineCookie("TimeZoneBias", std::to_string(machine_TimeZoneBias()));
    }
    // Bit 0 is the game itself; the expansions follow in the order of their folders.
    uint32_t expansions = (2u << std::min<size_t>(exp_List().size(), 30)) - 1;
    mnu_SetOnlineCookie("MyInstalledExpBits", std::to_string(expansions));
}

int QZUClientManager::StartGateQuery() {
    if (lobby_GateManager.state == GATE_ASKING) return 0;
    if (lobby_Gate.done) {
        Enter(GATE_DONE);
        // The menus have begun anew since, for another expansion, and know none of it.
        if (mnu_GetOnlineCookie("MyInstalledExpBits").empty()) SetCookies();
        return 0;
    }
    if (IsFinal()) return lobby_GateManager.state;
    net_Log("GATE CONFIGURING GATE MANAGER.");
    lobby_Gate = {};
    DropWorker();
    query.worker = MakeWorker();
    if (!query.worker) return Enter(GATE_NO_WORKER);

    net_Log("GATE STARTING GATE SERVICE.");
    query.start = query.last_log = time_TickMs();
    if (query.worker->Start() == 0) {
        Enter(GATE_ASKING);
        net_Log("GATE GATE SERVICE STARTED \"%s\"... [%s]", lobby_GateManager.host.c_str(), WorkerAddress().c_str());
        return 0;
    }
    int why = query.worker->State();
    net_Log("GATE GATE SERVICE START FAILED [%d].", why);
    DropWorker();
    return Enter(why >= VexaGateManager::NO_SOCKET && why <= VexaGateManager::NO_HOST ? static_cast<GateState>(why)
                                                                                      : GATE_FAILED);
}

static int Fail(GateState state) {
    net_Log("GATE GATE SERVICE FAILED[%d].", static_cast<int>(state));
    DropWorker();
    return Enter(state);
}

// --- The reply: VAR KEY VALUE

namespace {
struct Text {
    std::string QZUGateInfo::*member;
    size_t most;
};
struct Code {
    size_t index;
};
struct Number {
    int QZUGateInfo::*member;
};
struct Address {
    uint32_t QZUGateInfo::*member;
};
struct Lobby {};
struct StatisticsHost {};
}   // namespace

static const struct GateKey {
    const char* name;
    std::variant<Text, Code, Number, Address, Lobby, StatisticsHost> what;
} KEYS[] = {
    {"POSTIPADDRESS", Address{&QZUGateInfo::post_address}},
    {"POSTIPPORT", Number{&QZUGateInfo::post_port}},
    {"LOBBYNAME", Text{&QZUGateInfo::lobby_name, 31}},
    {"METIPADDRESS", StatisticsHost{}},
    {"METIPPORT", Number{&QZUGateInfo::statistics_port}},
    {"METLABEL", Text{&QZUGateInfo::statistics_label, 31}},
    {"METPING", Number{&QZUGateInfo::statistics_ping}},
    {"METEXT", Number{&QZUGateInfo::extended_metrics}},
    {"STARTUPURL", Text{&QZUGateInfo::start_url_template, 511}},
    {"UDPSKYHARBOR", Lobby{}},
    {"UDPCODE1", Code{0}},
    {"UDPCODE2", Code{1}},
    {"REFLECTEDIPADDRESS", Address{&QZUGateInfo::reflected_address}},
    {"REFLECTEDPORTNUMBER", Number{&QZUGateInfo::reflected_port}},
    {"USEJUNCTION", Number{&QZUGateInfo::use_junction}},
    {"CLEARJUNCTION", Number{&QZUGateInfo::clear_junction}},
    {"GLSVSSREQUEST", Text{&QZUGateInfo::character_request, 511}},
    {"GLSVSSRIMS", Number{&QZUGateInfo::character_interval}},
    {"GLSVSSAGRMS", Number{&QZUGateInfo::character_delay}},
};

static constexpr size_t LOBBIES_MOST = 16, LOBBY_MOST = 63, CODE_MOST = 31;

// A value that cannot be read leaves the field as it was.
static void Take(const GateKey& key, const std::string& value, QZUGateInfo* info, std::string* statisticsHost) {
    if (auto* text = std::get_if<Text>(&key.what)) {
        info->*text->member = value.substr(0, text->most);
    } else if (auto* code = std::get_if<Code>(&key.what)) {
        info->udp_codes[code->index] = value.substr(0, CODE_MOST);
    } else if (auto* number = std::get_if<Number>(&key.what)) {
        int32_t read = 0;
        if (VexaText::ParseNumber(value, &read)) info->*number->member = read;
    } else if (auto* address = std::get_if<Address>(&key.what)) {
        uint32_t read = 0;
        if (VexaNet::ParseDottedQuad(value, &read)) info->*address->member = read;
    } else if (std::holds_alternative<Lobby>(key.what)) {
        if (info->udp_lobbies.size() < LOBBIES_MOST) info->udp_lobbies.push_back(value.substr(0, LOBBY_MOST));
    } else {
        *statisticsHost = value.substr(0, CODE_MOST);
    }
}

static int ReadLines(QZUGateInfo* info, std::string* statisticsHost) {
    int known = 0, line = 0;
    std::vector<std::string> words;
    while (query.worker->NextLine(&words) >= 0) {
        std::string text;
        for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
        net_Log("GATE LINE #%2.2d [%s]", ++line, text.c_str());
        if (words.size() < 3 || !VexaStr::EqualNoCase(words[0], "VAR")) continue;
        for (const GateKey& key : KEYS) {
            if (!VexaStr::EqualNoCase(words[1], key.name)) continue;
            Take(key, words[2], info, statisticsHost);
            ++known;
        }
    }
    return known;
}

static void ApplySwitches(QZUGateInfo* info) {
    const Switches& given = main_Switches;
    auto replace = [](int value, int* field) {
        if (value != -1) *field = value;
    };
    info->has_udp_lobby = !info->udp_lobbies.empty() || !given.lobbyAddresses.empty();
    if (!given.startPage.empty()) info->start_url_template = given.startPage;
    replace(given.postPort, &info->post_port);
    replace(given.glsvssrims, &info->character_interval);
    replace(given.glsvssagrms, &info->character_delay);
    replace(given.useJunction, &info->use_junction);
    replace(given.clearJunction, &info->clear_junction);
}

// True: it is known, or there is none, or nobody has known it for too long. The game's tick never waits for a name.
static bool IsLookedUp(HostName* host) {
    if (host->text.empty()) return true;
    if (host->step == WEB_WAITING) host->step = web_Resolve(host->text, &host->address);
    return host->step != WEB_WAITING || time_TickMs() - query.start > PATIENCE_MS;
}

static int TakeReply() {
    const bool hasPost = IsLookedUp(&query.post), hasStatistics = IsLookedUp(&query.statistics);
    if (!hasPost || !hasStatistics) return 0;
    QZUGateInfo& info = *query.read;
    if (!query.post.text.empty()) info.post_address = query.post.address;
    info.statistics_address = query.statistics.address;
    if (!info.has_udp_lobby && (!info.post_address || !info.post_port)) {
        net_Log("GATE FAILING GATE SERVICE...NO QZ POST %s", info.post_address ? "PORT" : "IP");
        return Fail(GATE_BAD_REPLY);
    }
    lobby_Gate = std::move(info);
    lobby_Gate.done = true;
    QZUClientManager::UpdateWebUrls();
    DropWorker();
    SetCookies();
    if (lobby_Gate.use_junction) mnu_SetOnlineCookie("JUNCTIONCODE", "");
    net_Log("GATE GATE SERVICE DONE AND SUCCESSFUL [yourip=%s].",
            VexaNet::AddrToText(lobby_Gate.reflected_address).c_str());
    return Enter(GATE_DONE);
}

static int ReadReply() {
    net_Log("GATE GATE SERVICE SUCCEEDED.  EXTRACTING INFO.");
    net_Log("PROCESSING GATE DATA...(%zu bytes)", query.worker->Reply().size());
    QZUGateInfo info;
    query.post = {.text = main_Switches.postAddress};
    query.statistics = {};
    if (ReadLines(&info, &query.statistics.text) == 0) return Fail(GATE_BAD_REPLY);
    if (!info.statistics_port || info.statistics_label.empty()) query.statistics = {};
    ApplySwitches(&info);
    query.read = std::move(info);
    query.start = time_TickMs();
    return TakeReply();
}

void QZUClientManager::ParseGateReply() {
    static constexpr uint32_t LOG_INTERVAL_MS = 500;
    if (lobby_GateManager.state != GATE_ASKING) return;
    if (query.read) {
        TakeReply();
        return;
    }
    uint32_t now = time_TickMs();
    if (now - query.last_log >= LOG_INTERVAL_MS) {
        query.last_log = now;
        net_Log("GATE WAITING FOR REPLY... [%s]", WorkerAddress().c_str());
    }
    int state = query.worker ? query.worker->State() : VexaGateManager::ENDED;
    if (state == VexaGateManager::RUNNING && now - query.start <= PATIENCE_MS) return;
    net_Log("GATE DONE WITH GATE LOOP [%s]", WorkerAddress().c_str());
    state == VexaGateManager::DONE ? ReadReply() : Fail(GATE_FAILED);
}

void QZUClientManager::StopGateQuery() {
    if (query.worker) net_Log("GATE STOPPING GATE SERVICE... [%s]", WorkerAddress().c_str());
    DropWorker();
    Enter(GATE_IDLE);
}

int QZUClientManager::RunGateQuery() {
    if (StartGateQuery() != 0) return -1;
    while (lobby_GateManager.state == GATE_ASKING && !sys_PumpMessages() && !sys_CloseAsked()) {
        time_Sleep(10);
        ParseGateReply();
    }
    if (lobby_GateManager.state == GATE_ASKING) StopGateQuery();
    return lobby_GateManager.state == GATE_DONE ? 0 : -1;
}

bool QZUClientManager::HasGateInfo() { return lobby_Gate.done && !lobby_Gate.lobby_name.empty(); }

// --- The first page

std::string QZUClientManager::BuildWebUrl(std::string text) {
    static constexpr size_t URL_MOST = 511;
    const std::pair<const char*, std::string> placeholders[] = {{"[DOMAINNAME]", lobby_Client.web_domain},
                                                                {"[VER1]", "3"},
                                                                {"[VER2]", "2345"},
                                                                {"[CC]", net_Manager.country_code},
                                                                {"[GT]", lobby_GateManager.tag},
                                                                {"[PRODUCTCODE]", PRODUCT_CODE}};
    for (const auto& [name, value] : placeholders) VexaStr::ReplaceAllNoCase(&text, name, value);
    return text.substr(0, URL_MOST);
}

void QZUClientManager::SetStartUrlTemplate(const std::string& text) {
    lobby_Gate.start_url_template = text.substr(0, 511);
}

void QZUClientManager::UpdateWebUrls() { lobby_Gate.start_url = BuildWebUrl(lobby_Gate.start_url_template); }
