// A frame, either way:
//
//     | Offset | Bytes | |
//     | 0      | 4     | 00 00 0D 0A |
//     | 4      | 4     | length of the whole frame |
//     | 8      |       | payload; a text ends with a zero byte |
#include "server/admin/console/console.h"
#include "core/bytes/bytes.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "platform/files/diskfile.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "server/admin/console/commands.h"
#include "server/admin/console/pages.h"
#include "server/stats/serverlog.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstring>

AdminConsole admin_Console;

static constexpr std::string_view MARK("\0\0\r\n", 4);
static constexpr size_t HEADER = 8, FRAME_MOST = 1024;   // of a client's
static constexpr size_t KEY_LENGTH = 32;
static constexpr size_t FIELD = 32, LOGIN_MOST = 2 * FIELD + 1;   // name and password
static constexpr size_t UNSENT_MOST = 256 * 1024;
// Whoever connects keeps their place for a tick at least, in which their program can answer: so there are more places
// than are given in one.
static constexpr size_t CONNECTIONS_MOST = 64;
static constexpr int ACCEPTED_MOST = 32, BACKLOG = 128;

// --- Life

int AdminConsole::LoadConfig(std::string_view fileName) {
    accounts_ = {};
    AdminAccounts* out = &accounts_;
    auto onLine = [out](const AsciiLine* line, int number) { return admin_ParseConfigLine(line, number, out); };
    if (!file_Exists(fileName) || ascii_ParseDiskFile(fileName, onLine) != 0) return -1;
    if (!accounts_.accounts.empty() && !disk_SetOwnerOnly(fileName))
        log_Problem("%s holds passwords, and others can read it", std::string(fileName).c_str());
    return 0;
}

int AdminConsole::Listen(int port) {
    Shutdown();
    int result = tcp_Listen(ADDRESS_ANY, port, BACKLOG);
    if (result < 0) {
        log_Problem("The administration console does not run: port %d %s", port,
                    result == SOCKET_PORT_TAKEN ? "is taken" : "cannot be opened");
        return -1;
    }
    listener_ = result;
    file_Replace("admin_log.txt", std::string_view());
    visited_ = {};
    log_.Enable(true);
    server_LogEvent(text_Format("The administration console listens on TCP port %d", port));
    return 0;
}

int AdminConsole::Port() const {
    uint32_t address = 0;
    int port = 0;
    return listener_ >= 0 && socket_GetBound(listener_, &address, &port) ? port : 0;
}

void AdminConsole::Shutdown() {
    for (AdminConnection& connection : connections_) socket_Close(&connection.socket);
    connections_.clear();
    if (listener_ >= 0) socket_Close(&listener_);
    log_.Enable(false);
}

// --- Connections

bool RecentAddresses::Has(uint32_t address) {
    static constexpr uint32_t PERIOD = 1000;   // milliseconds
    std::erase_if(entries_, [now = time_TickMs()](const Entry& entry) { return now - entry.time >= PERIOD; });
    return std::ranges::find(entries_, address, &Entry::address) != entries_.end();
}

void RecentAddresses::Note(uint32_t address) { entries_.push_back({address, time_TickMs()}); }

void AdminConsole::LogVisit(const char* what, uint32_t address) {
    if (visited_.Has(address)) return;
    visited_.Note(address);
    log_.Line("New connection %s (%08x)", what, address);
    log_.Line("From %s", VexaNet::AddrToText(address).c_str());
}

static void Send(AdminConnection* connection, std::string_view payload) {
    auto length = static_cast<uint32_t>(HEADER + payload.size());
    connection->unsent += MARK;
    for (int shift : {0, 8, 16, 24}) connection->unsent += static_cast<char>(length >> shift);
    connection->unsent += payload;
}

// With the zero byte at its end.
static void SendText(AdminConnection* connection, const std::string& text) {
    Send(connection, {text.c_str(), text.size() + 1});
}

static void Flush(AdminConnection* connection) {
    std::string& unsent = connection->unsent;
    if (unsent.empty()) return;
    int sent = tcp_Send(connection->socket, unsent.data(), static_cast<int>(unsent.size()));
    if (sent > 0) unsent.erase(0, static_cast<size_t>(sent));
    if (sent == SOCKET_FAILED || unsent.size() > UNSENT_MOST) socket_Close(&connection->socket);
}

static std::string MakeKey() {
    uint8_t random[KEY_LENGTH];
    machine_RandomBytes(random, sizeof random);
    std::string key;
    for (uint8_t byte : random) key += static_cast<char>(byte % 255 + 1);
    key[0] = 1;
    return key;
}

// Whoever only holds a place open gives way: the oldest from the address with most of them. So a flood of connections
// throws out its own. An operator who is logged in keeps their place.
bool AdminConsole::MakeRoom() {
    if (connections_.size() < CONNECTIONS_MOST) return true;
    auto onlyHolds = [](const AdminConnection& c) { return !c.logged_in || c.closing; };
    auto countOthers = [&](const AdminConnection& c) {
        auto isOther = [&](const AdminConnection& other) { return other.address == c.address && onlyHolds(other); };
        return onlyHolds(c) ? std::ranges::count_if(connections_, isOther) : 0;
    };
    auto oldest = std::ranges::max_element(connections_, {}, countOthers);
    if (!onlyHolds(*oldest)) return false;
    socket_Close(&oldest->socket);
    connections_.erase(oldest);
    return true;
}

// False: nobody waits.
bool AdminConsole::Accept() {
    uint32_t address = 0;
    int port = 0;
    int socket = tcp_Accept(listener_, &address, &port);
    if (socket < 0) return false;
    bool mayConnect = accounts_.MayConnect(address);
    if (!mayConnect) LogVisit("blocked - invalid IP", address);
    if (!mayConnect || !MakeRoom()) {
        socket_Close(&socket);
        return true;
    }
    LogVisit("accepted", address);
    AdminConnection& connection = connections_.emplace_back();
    connection.socket = socket;
    connection.address = address;
    connection.key = MakeKey();
    SendText(&connection, connection.key);
    Flush(&connection);
    return true;
}

static void Receive(AdminConnection* connection) {
    char buffer[FRAME_MOST];
    size_t room = sizeof buffer - connection->received.size();
    if (connection->ended || !room) return;
    int got = tcp_Receive(connection->socket, buffer, static_cast<int>(room));
    if (got > 0) connection->received.append(buffer, static_cast<size_t>(got));
    if (got == SOCKET_ENDED) connection->ended = true;
    if (got == SOCKET_FAILED) socket_Close(&connection->socket);
}

static uint32_t FrameLength(std::string_view received) {
    return ByteReader(received.data() + MARK.size(), sizeof(uint32_t)).U32();
}

// One frame a tick: whoever sends many at once waits for their answers, and not the game.
void AdminConsole::Serve(AdminConnection* connection) {
    Receive(connection);
    if (connection->socket < 0) return;
    size_t before = connection->received.size();
    if (connection->closing)
        // What they still send would break the connection before they have read the last.
        connection->received.clear();
    else
        ProcessFrame(connection);
    if (connection->ended && connection->received.size() == before) connection->closing = true;
    Flush(connection);
    if (connection->socket >= 0 && connection->closing && connection->unsent.empty()) socket_Close(&connection->socket);
}

void AdminConsole::Poll() {
    if (listener_ < 0) return;
    for (AdminConnection& connection : connections_) Serve(&connection);
    std::erase_if(connections_, [](const AdminConnection& c) { return c.socket < 0; });
    for (int i = 0; i < ACCEPTED_MOST && Accept(); ++i) continue;
}

// --- Frames

void AdminConsole::ProcessFrame(AdminConnection* connection) {
    std::string& received = connection->received;
    if (received.size() < HEADER) return;
    uint32_t length = FrameLength(received);
    if (!received.starts_with(MARK) || length <= HEADER || length > FRAME_MOST) {
        connection->closing = true;
        return;
    }
    if (received.size() < length) return;
    std::string payload = received.substr(HEADER, length - HEADER);
    bool asksStatus = !connection->logged_in && name_Same(payload.c_str(), "QUERY");
    if (!connection->logged_in && !asksStatus && failed_.Has(connection->address)) return;   // who guesses has to wait
    received.erase(0, length);
    if (asksStatus)
        connection->closing = true, SendText(connection, admin_StatusPage());
    else if (!connection->logged_in)
        Login(connection, payload);
    else if (payload.back() != '\0')
        connection->closing = true;
    else
        ExecuteCommand(connection, payload.c_str());
}

// Name and password are scrambled as one run of 64 bytes. Whoever sends fewer means zeros.
void AdminConsole::Login(AdminConnection* connection, std::string_view payload) {
    connection->closing = true;
    if (payload.size() > LOGIN_MOST) return;
    char login[LOGIN_MOST + 1] = {};   // with a zero byte behind them in any case
    payload.copy(login, payload.size());

    txtscr_Descramble(login, static_cast<int>(payload.size()), connection->key);
    auto field = [&login](size_t at) { return std::string(login + at, strnlen(login + at, FIELD - 1)); };
    std::string name = field(0);
    const AdminAccount* account = accounts_.Find(name, field(FIELD));
    log_.Line("User %s (%s/****)", account ? "logged in" : "failed log in", text_Printable(name).c_str());
    if (!account) return failed_.Note(connection->address);
    connection->logged_in = true;
    connection->user = account->name;
    connection->rights = account->rights;
    connection->closing = false;
    SendText(connection, "OK - User: " + account->name + " successfully logged in.");
}

void AdminConsole::ExecuteCommand(AdminConnection* connection, std::string_view line) {
    std::vector<std::string> words = admin_Split(line);
    log_.Line("User command (%s) - %s", connection->user.c_str(), admin_HidePasswords(line, words).c_str());
    if (!words.empty() && name_Same(words[0], "QUIT")) {
        connection->closing = true;
        return;
    }
    for (const std::string& reply : admin_Execute(words, connection->rights)) SendText(connection, reply);
}
