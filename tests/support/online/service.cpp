/*
 * Plays the online service in one process, driven by `Tick`: it answers the gateway, collects
 * statistics reports and runs the lobby. A program learns the lobby's place from the gateway's
 * reply, connects, and becomes a `ServiceVisitor`. Its messages then go from `OnMessage` to
 * `OnStatement`, which stores the variables, notes the statement in `heard` and replies as the
 * public switches say. Those switches are read at the moment of use, so a test can change them
 * between ticks.
 */
#include "support/online/service.h"
#include "core/bytes/scramble.h"
#include "core/text/format.h"
#include "lobby/statements.h"
#include "net/codecs/tickets.h"
#include "platform/system/machine.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstdlib>

static constexpr char LOBBY_NAME[] = "Harbour", STATISTICS_LABEL[] = "test";

std::string ServiceVisitor::Place() const { return VexaNet::AddrPortToText(connection->address, connection->port); }

// --- Life

TestService::TestService(int gatewayPort)
    : gateway_("", gatewayPort),
      sink_(VexaUdpSocket::Open(VexaLib::Global(), {.address = ADDRESS_SELF, .firstPort = 0, .lastPort = 0})) {
    StartLobby();
}

TestService::~TestService() {
    StopLobby();
    VexaUdpSocket::Close(&sink_);
}

void TestService::StartLobby() {
    // Static, because the protocol goes on using the table after this function has returned.
    static constexpr VexaNPMessageRow MESSAGES[] = {{0, "", OnMessage}, {-1, nullptr, nullptr}};
    manager_ = VexaNPManager::Create(VexaLib::Global());
    manager_->options.address = ADDRESS_SELF;
    // `port_` is 0 the first time, which takes a free port; the one that was bound is kept below.
    // A restart asks for it again, so programs find the lobby where the gateway said it was.
    manager_->options.firstPort = manager_->options.lastPort = port_;
    manager_->OpenSocket();
    port_ = manager_->Socket()->BoundPort();
    protocol_ = VexaNPProtocol::Create(manager_);
    protocol_->identity = lobby_Identity();
    protocol_->hostTable = MESSAGES;
    protocol_->EnableMessageTables(true);
    protocol_->hostParams = protocol_->clientParams = lobby_Parameters();
    protocol_->session.name = LOBBY_NAME;
    protocol_->onPeerAdded = [this](VexaNPConnection* peer) {
        // The connection keeps a pointer to this entry, which holds because a list does not move
        // its elements when others come or go.
        ServiceVisitor& visitor = visitors.emplace_back();
        visitor.connection = peer;
        for (const VexaNPChunk& chunk : peer->chunks) visitor.identity[chunk.name] = ByteReader(chunk.data).TextZ();
        peer->user = &visitor;
        // `OnMessage` is static and finds its service through this word.
        peer->words[0] = this;
        auto tell = [peer](const char* name, const std::string& value) {
            // One byte more than the text, so that the closing zero goes along.
            peer->AddChunk(3, name, {reinterpret_cast<const uint8_t*>(value.c_str()), value.size() + 1});
        };
        tell("SkyharborName", LOBBY_NAME);
        tell("SkyharborWebDomainNameAndPortNumber", web_domain);
        tell("QZUID", std::to_string(peer->id));
        return 0;
    };
    // Pointers to the visitor, such as those from `FindGame`, end here, and its unused tickets go
    // with it.
    protocol_->onPeerRemoved = [this](VexaNPConnection* peer) {
        visitors.remove_if([peer](const ServiceVisitor& visitor) { return visitor.connection == peer; });
    };
    protocol_->StartHost();
}

// The protocol was created on the manager, so it goes first. `port_` stays as it is for the next
// start.
void TestService::StopLobby() {
    VexaNPProtocol::Destroy(&protocol_);
    VexaNPManager::Destroy(&manager_);
}

void TestService::Tick() {
    // Made anew each tick, so a changed page or port shows in the next reply. A `reply` that is
    // set replaces all of it, even when it is empty.
    gateway_.lines = reply.value_or(GatewayReply());
    gateway_.Tick();
    TakeReports();
    // With the lobby stopped, the gateway and the reports carry on.
    if (!protocol_) return;
    protocol_->enumerationDeaf = !is_found;
    manager_->Process(NP_RECEIVE, 250);
    manager_->Process(NP_EVERYTHING & ~NP_RECEIVE);
}

// --- The gateway and the reports

std::string TestService::GatewayPlace() const { return "127.0.0.1:" + std::to_string(gateway_.Port()); }
std::pair<std::string, std::string> TestService::Marker() const { return {"_devzell.txt", GatewayPlace() + "\n"}; }

// Needs no running lobby: the port is the remembered one, so the reply names the same place while
// the lobby is down.
std::string TestService::GatewayReply() const {
    std::string lines = "// the online service of the tests\r\n";
    auto var = [&lines](const char* key, const std::string& value) {
        // Values stand between quotes as they are, so they must not contain a quote themselves.
        lines += text_Format("VAR %s \"%s\"\r\n", key, value.c_str());
    };
    var("LOBBYNAME", LOBBY_NAME);
    var("UDPSKYHARBOR", "127.0.0.1:" + std::to_string(port_));
    var("UDPCODE1", "one");
    var("METIPADDRESS", "127.0.0.1");
    var("METIPPORT", std::to_string(sink_->BoundPort()));
    var("METLABEL", STATISTICS_LABEL);
    var("STARTUPURL", start_page);
    // Added unchanged at the end; each of these lines needs its own CR LF.
    return lines + more_lines;
}

// Empties the socket, one report for each datagram. The text is unscrambled in a copy of its own.
void TestService::TakeReports() {
    uint32_t address;
    int port;
    std::span<uint8_t> datagram;
    while (sink_->Receive(&address, &port, &datagram, /*framed=*/false) == 0) {
        std::string text(datagram.begin(), datagram.end());
        txtscr_Descramble(text.data(), static_cast<int>(text.size()), KEY_STATISTICS);
        reports.push_back(text);
    }
}

// --- Statements

void TestService::Say(const ServiceVisitor& to, const char* statement, Values values) {
    VexaStatement document;
    VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, statement);
    for (const auto& [name, value] : values) VexaStatementParam::Create(&document, object, name, value);
    VexaBuf buffer;
    document.Encode(&buffer);
    to.connection->SendMessage(0, buffer.Used());
}

void TestService::OnMessage(VexaNPConnection* from, ByteReader& body) {
    VexaStatement document;
    // A message that cannot be decoded is dropped and leaves no trace in `heard`.
    if (document.Decode(body.Take(body.Left())) != 0) return;
    auto* service = static_cast<TestService*>(from->words[0]);
    for (const VexaStatementObject& statement : document.objects)
        service->OnStatement(static_cast<ServiceVisitor*>(from->user), statement);
}

// Text that does not begin with a number gives 0.
static int Number(const VexaStatementObject& statement, const char* name) {
    return std::atoi(statement.GetValue(name).c_str());
}

// Into the visitor's lists; how many variables there were.
static int TakeLists(ServiceVisitor* visitor, const VexaStatementObject& statement) {
    int count = 0;
    for (const VexaStatementObject& list : statement.children) {
        std::string name = list.GetValue("VarList");
        for (const VexaStatementObject& variable : list.children) {
            // Only a player list uses the variable's number, as the player's slot. A list with any
            // other name ends up in `game`.
            ServiceVars& vars = name == "Cookie"       ? visitor->cookies
                                : name == "HostSetup"  ? visitor->setup
                                : name == "PlayerList" ? visitor->players[Number(variable, "VarFNum")]
                                                       : visitor->game;
            // Overwrites single variables and keeps the rest, so an update may bring just what
            // changed. A variable sent twice counts twice.
            vars[variable.GetValue("VarName")] = variable.GetValue("VarValue");
            ++count;
        }
    }
    return count;
}

void TestService::OnHostRequest(ServiceVisitor* visitor, const VexaStatementObject&) {
    // A refusal returns before `hosts` is set, so `FindGame` does not find this visitor on account
    // of the request.
    if (refuse_host)
        return Say(*visitor, "ServerHostResult", {{"Success", "0"}, {"MsgCode", std::to_string(refuse_host)}});
    visitor->hosts = true;
    VexaStatement document;
    VexaStatementObject* result = VexaStatementObject::Create(&document, nullptr, "ServerHostResult");
    VexaStatementParam::Create(&document, result, "Success", "1");
    VexaStatementObject* list = VexaStatementObject::Create(&document, result, "ServerVarList");
    VexaStatementParam::Create(&document, list, "VarList", "HostCommands");
    // Both pairs must have the same type for the list to compile, hence the explicit string.
    // Connection 3 gets the GSID "G3".
    for (const auto& [name, value] : {std::pair{"HostRequiresJoinTicket", std::string(wants_tickets ? "1" : "0")},
                                      std::pair{"GSID", "G" + std::to_string(visitor->connection->id)}}) {
        VexaStatementObject* variable = VexaStatementObject::Create(&document, list, "ServerVar");
        VexaStatementParam::Create(&document, variable, "VarFNum", "0");
        VexaStatementParam::Create(&document, variable, "VarName", name);
        VexaStatementParam::Create(&document, variable, "VarValue", value);
    }
    VexaBuf buffer;
    document.Encode(&buffer);
    visitor->connection->SendMessage(0, buffer.Used());
}

void TestService::OnPlayRequest(ServiceVisitor* visitor, const VexaStatementObject&) {
    static constexpr int NO_SUCH_GAME = 3003, OTHER_GAME = 3004;
    // `OnStatement` has stored the lists already, so an address sent along with this very request
    // counts.
    std::string place = visitor->game["IpAddress"] + ":" + visitor->game["PortNumber"];
    auto found = std::ranges::find_if(visitors, [&](auto& other) { return other.hosts && other.Place() == place; });
    // The order matters: a refusal set by the test wins over the search, and `found` may be read
    // only once it is known not to be the end.
    int code = refuse_play                                      ? refuse_play
               : found == visitors.end()                        ? NO_SUCH_GAME
               : found->game["AppId"] != visitor->game["AppId"] ? OTHER_GAME
                                                                : 0;
    visitor->plays = code == 0;
    Say(*visitor, "ServerPlayResult", {{"Success", code ? "0" : "1"}, {"MsgCode", std::to_string(code)}});
}

void TestService::OnEnterRequest(ServiceVisitor* visitor, const VexaStatementObject& statement) {
    static constexpr int NO_SUCH_TICKET = 6001;
    // The ticket is used up even if `refuse_enter` then turns the player away. Shown a second
    // time, it gives 6001.
    bool known = visitor->tickets.erase(statement.GetValue("JoinTicket"));
    int code = refuse_enter ? refuse_enter : known ? 0 : NO_SUCH_TICKET;
    // The connection's number goes back as it came, so the host can tell which player the result
    // is for.
    Say(*visitor, "ServerPlayerEnterResult",
        {{"ConnectionId", statement.GetValue("ConnectionId")},
         {"Success", code ? "0" : "1"},
         {"MsgCode", std::to_string(code)}});
}

void TestService::OnStatement(ServiceVisitor* visitor, const VexaStatementObject& statement) {
    const std::string& name = statement.name;
    // Comes before the handlers, since they read the variables that it stores.
    int count = TakeLists(visitor, statement);
    // Recorded whether or not anything below replies, so a test can also wait for statements that
    // the service ignores.
    heard.push_back(name + " " + std::to_string(count));
    if (name == "ClientConnected" && verifies) {
        Say(*visitor, "ServerStartVerify");
    } else if (name == "ClientRequestVerifyResult") {
        visitor->verified = lets_in;
        Say(*visitor, "ServerVerifyResult", {{"Success", lets_in ? "1" : "0"}, {"SessIdString", "session"}});
    } else if (name == "ClientHostPlayerAdded") {
        // Adds to what a player list may have stored for the same slot.
        ServiceVars& player = visitor->players[Number(statement, "PlayerNumber")];
        for (const VexaStatementParam& param : statement.params) player[param.name] = param.value;
    } else if (name == "ClientHostPlayerRemoved") {
        visitor->players.erase(Number(statement, "PlayerNumber"));
    } else if (name == "ClientStopHosting") {
        visitor->hosts = false;
        visitor->players.clear();
    } else if (name == "ClientStopPlaying") {
        visitor->plays = false;
    } else if (name == "ClientGLSVSSRequest") {
        Say(*visitor, "ServerGLSVSSResults", {{"GLSVSSResults", "[FQ]\nKILLS=7\n"}});
    } else if (answers && name == "ClientHostRequest") {
        OnHostRequest(visitor, statement);
    } else if (answers && name == "ClientPlayRequest") {
        OnPlayRequest(visitor, statement);
    } else if (answers && name == "ClientPlayerEnterRequest") {
        OnEnterRequest(visitor, statement);
    }
}

// --- What it knows

ServiceVisitor* TestService::FindGame(std::string_view serverName) {
    auto isWanted = [&](ServiceVisitor& visitor) {
        return visitor.hosts && (serverName.empty() || visitor.game["ServerName"] == serverName);
    };
    auto found = std::ranges::find_if(visitors, isWanted);
    return found == visitors.end() ? nullptr : &*found;
}

std::vector<std::pair<std::string, std::string>>
TestService::MakeTickets(ServiceVisitor* game, const std::string& player, const std::string& account) {
    // Name and account are encoded with the key that the host has announced. The ticket goes out
    // as plain text, eight hex digits.
    int key = std::atoi(game->game["PCIDKey"].c_str());
    std::string ticket = text_Format("%08X", machine_Random32());
    // Remembered with the game, so that `OnEnterRequest` accepts it once, and from this host only.
    game->tickets.insert(ticket);
    return {{"PUBNAMEINFO", net_EncodeJoinTicket(player, key)},
            {"PUBPCID", net_EncodeJoinTicket(account, key)},
            {"PUBJOINTICKET", ticket}};
}

// Compares beginnings: "ClientHost" also counts "ClientHostRequest 4". A space after the name
// keeps it to that one statement, and an empty text counts them all.
int TestService::CountHeard(std::string_view beginning) const {
    return static_cast<int>(
        std::ranges::count_if(heard, [&](const auto& each) { return each.starts_with(beginning); }));
}
