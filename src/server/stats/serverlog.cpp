#include "server/stats/serverlog.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "net/session/peers.h"
#include "platform/files/diskfile.h"
#include "platform/system/timer.h"
#include "server/slots/slots.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <ctime>
#include <string>
#include <vector>

static constexpr const char* FILE_NAME = "_svrlog.txt";
static constexpr size_t LINES = 20, LINE_MOST = 511;

static struct {
    bool on = false;
    std::vector<std::string> lines;   // not yet written, each with the time when it came
} serverLog;

static struct {
    struct Line {
        uint32_t address, time;   // milliseconds
    };
    std::vector<Line> lines;   // that have told of one lately
    int untold = 0;            // since the last of them
} refusals;

static std::string Stamp() {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    return text_Format(" - %i/%i/%i, %i:%02i:%02i\n", t.tm_mon + 1, t.tm_mday, t.tm_year + 1900, t.tm_hour, t.tm_min,
                       t.tm_sec);
}

// Lines that cannot be written are lost.
static void Write() {
    if (std::FILE* file = disk_Open(FILE_NAME, "ab")) {
        for (const std::string& line : serverLog.lines) std::fputs(line.c_str(), file);
        std::fclose(file);
    }
    serverLog.lines.clear();
}

void server_EnableLog(bool on) {
    server_DeleteLog();
    refusals = {};
    serverLog.on = on;
}

void server_Log(std::string_view text) {
    if (!serverLog.on) return;
    serverLog.lines.push_back(std::string(text.substr(0, LINE_MOST)) + Stamp());
    if (serverLog.lines.size() == LINES) Write();
}

void server_LogEvent(std::string_view text) {
    if (!serverLog.on) return;
    server_Log(text);
    char when[32] = "";
    std::time_t now = std::time(nullptr);
    std::tm local{};
    if (localtime_r(&now, &local)) std::strftime(when, sizeof when, "%F %T", &local);
    log_Info("%s  %s", when, std::string(text).c_str());
}

void server_LogPlayer(const ServerPlayerSlot& slot, std::string_view what) {
    if (!slot.connection || slot.isHostSlot) return;
    std::string address = VexaNet::AddrToText(slot.connection->address);
    server_LogEvent("Player " + slot.name + "(" + address + ") " + std::string(what));
}

// --- Who may not come in

// A client asks at most once for each click of its player; the rest do it on purpose, and may name addresses that are
// not theirs.
static constexpr uint32_t REFUSAL_WINDOW = 10 * 60000, SAME_ADDRESS = 20000;   // milliseconds
static constexpr size_t REFUSALS_MOST = 60;                                    // in a window

static bool MayTellRefusal(uint32_t address) {
    uint32_t now = time_TickMs();
    std::erase_if(refusals.lines, [now](const auto& line) { return now - line.time >= REFUSAL_WINDOW; });
    auto isSame = [&](const auto& line) { return line.address == address && now - line.time < SAME_ADDRESS; };
    if (refusals.lines.size() == REFUSALS_MOST || std::ranges::any_of(refusals.lines, isSame)) return false;
    refusals.lines.push_back({address, now});
    return true;
}

void server_LogRefusal(uint32_t address, std::string_view name, const std::string& why) {
    if (!serverLog.on) return;
    if (!MayTellRefusal(address)) {
        ++refusals.untold;
        return;
    }
    std::string who = VexaNet::AddrToText(address);
    if (!name.empty()) who = text_Printable(name) + "(" + who + ")";
    std::string others = refusals.untold ? text_Format(" Before, %d more were refused.", refusals.untold) : "";
    refusals.untold = 0;
    server_LogEvent(who + " may not come in: \"" + why + "\"" + others);
}

void server_FlushLog() {
    if (serverLog.on && !serverLog.lines.empty()) Write();
}

void server_DeleteLog() {
    disk_Delete(FILE_NAME);
    serverLog.lines.clear();
}
