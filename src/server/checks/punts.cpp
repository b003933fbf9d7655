#include "server/checks/punts.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/settings/switches.h"
#include "game/text/messages.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include "vexa/text/address.h"
#include "world/objects/mission/tables.h"
#include <array>
#include <ctime>
#include <deque>

static constexpr size_t RECORDS = 256;
static constexpr int PUNTED = 33;   // the code that the client is shown a text for

static constexpr const char* REASONS[] = {
    "NULL",
    "bad weapon ammo type",
    "bad weapon fire delay",
    "bad weapon scope mag",
    "bad weapon attribs",
    "bad ammo clip size",
    "player killing",
    "player being dead too long",
    "bad color map CRC",
    "bad height map CRC",
    "bad tilestrip CRC",
    "bad detail map CRC",
    "bad height scale",
    "bad water CRC",
    "bad sky CRC",
    "bad fog CRC",
    "attrib request not received",
    "attrib received doesnt match servers",
    "bad move Z",
    "bad move XY",
    "bad ammo CRC",
    "bad weapon CRC",
    "bad Z Prolonged flight",
    "bad Z Prolonged paraglide",
    "timestamp request not received",
    "timestamp error",
    "squirrely things afoot",
    "crc mismatch",
    "need a quicker CRC response",
    "bad weapon fire rate",
    "bad game frame number",
    "mole",
    "skin",
    "CPT",
    "need a quicker skin response",
    "no insertion point chosen",
};

namespace {

struct PuntRecord {
    PuntReason reason = PUNT_NO_REASON;
    std::time_t time = 0;
    std::string name;
    uint32_t address = 0;
    uint32_t client_value = 0, server_value = 0;
    const char* file = "";
    std::string mission;
};

// One punt may count twice. Counters 1 and 2 are for weapons and ammunition, which no check finds fault with; 5 is
// free.
struct Counter {
    int number;
    PuntReason reason;
};
constexpr Counter COUNTERS[] = {{0, PUNT_HEIGHTS},       {0, PUNT_COLOURS}, {3, PUNT_TEAM_KILLS},
                                {4, PUNT_DEAD_TOO_LONG}, {6, PUNT_HEIGHTS}, {7, PUNT_COLOURS}};

}   // namespace

static struct {
    std::deque<PuntRecord> records;   // the oldest gives way
    std::array<int, 8> counters = {};
} punts;

void server_ClearPunts() { punts = {}; }

static const char* TextOf(PuntReason reason) {
    return reason >= 0 && reason < std::ssize(REASONS) ? REASONS[reason] : REASONS[0];
}

// --- Records

static std::string DescribePlayer(const PuntRecord& r) {
    return text_Format("Player %s(%s) was punted from mission %s for %s", r.name.c_str(),
                       VexaNet::AddrToText(r.address).c_str(), r.mission.c_str(), TextOf(r.reason));
}

static std::string DescribeValues(const PuntRecord& r) {
    return text_Format("Player CRC = %X, Server CRC = %X, Filename = %s", r.client_value, r.server_value, r.file);
}

// Once: until they are gone, the checks go on finding the same.
static bool MayPunt(const ServerPlayerSlot* slot) {
    return slot && slot->inUse && !slot->isHostSlot && !slot->noPunt && !net_IsPeerClosing(slot->connection);
}

void server_LogPunt(const ServerPlayerSlot* slot, PuntReason reason, uint32_t clientValue, uint32_t serverValue) {
    if (!MayPunt(slot)) return;
    PuntRecord record{.reason = reason,
                      .time = std::time(nullptr),
                      .name = slot->name,
                      .address = slot->connection ? slot->connection->address : 0,
                      .client_value = clientValue,
                      .server_value = serverValue,
                      .file = reason == PUNT_HEIGHTS   ? "Elev"
                              : reason == PUNT_COLOURS ? "Detail"
                                                       : "",
                      .mission = text_Printable(mission_Header.name)};
    for (const Counter& counter : COUNTERS)
        punts.counters[static_cast<size_t>(counter.number)] += reason == counter.reason;
    if (reason != PUNT_DEAD_TOO_LONG) server_LogEvent(DescribePlayer(record) + "\n" + DescribeValues(record));
    if (punts.records.size() == RECORDS) punts.records.pop_front();
    punts.records.push_back(std::move(record));
    if (main_Switches.puntLog) server_WritePuntLog();
}

void LogPuntEvent(ServerPlayerSlot* slot, PuntReason reason, uint32_t clientValue, uint32_t serverValue) {
    if (!MayPunt(slot)) return;
    server_LogPunt(slot, reason, clientValue, serverValue);
    slot->Disconnect(text_Format("t%d", reason), PUNTED, "LogPuntEvent");
}

bool server_WritePuntLog() {
    if (punts.records.empty()) return true;   // that of an earlier run stays
    std::string text;
    for (const PuntRecord& record : punts.records) {
        if (!record.reason) continue;
        char when[64] = "";
        std::tm local{};
        if (localtime_r(&record.time, &local)) std::strftime(when, sizeof when, "%a %b %e %H:%M:%S %Y", &local);
        text += DescribePlayer(record) + " on " + when + "\n" + DescribeValues(record) + "\n\n";
    }
    return file_Replace("punt.log", Bytes(text.begin(), text.end()));
}

void server_ShowPuntCounters() {
    std::string line;
    for (size_t i = 0; i < punts.counters.size(); ++i)
        line += text_Format(i ? " %zu:%i" : "%zu:%i", i + 1, punts.counters[i]);
    hud_AddChatMessage(line, /*colour=*/-1, LOG_TICKS);
}

// --- Text logs

static std::string Who(const ServerPlayerSlot* slot) {
    return slot ? text_Format("%2.2d : \"%s\" : ", slot->number, slot->name.c_str()) : std::string();
}

void server_LogPuntText(const ServerPlayerSlot* slot, std::string_view label, std::string_view text) {
    static TextLog log("_PUNT.TXT");
    if (!main_Switches.puntLog) return;
    if (!log.On()) log.Enable(true);
    log.Stamped("%s%s : %s", Who(slot).c_str(), std::string(label).c_str(), std::string(text).c_str());
}

void server_LogCheatText(const ServerPlayerSlot* slot, std::string_view text) {
    static TextLog log("_CHEAT.TXT");
    if (!main_Switches.cheatLog) return;
    if (!log.On()) log.Enable(true);
    std::string line = Who(slot) + std::string(text);
    log.Stamped("%s", line.c_str());
    hud_AddSystemMessage(line, /*colour=*/-1, LOG_TICKS);
}
