// A report:
//
//     METPROTOCOL 1
//     BLOCK "SERVER"
//         LABEL "..."
//     ENDBLOCK
#include "server/stats/reports.h"
#include "core/bytes/scramble.h"
#include "core/lists/lists.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "vexa/service/ping.h"
#include <span>

static constexpr size_t PING_REPORT_MOST = 32768;   // bytes; the last entry may go beyond

static const std::string VERSION_TEXT = std::string("V") + NET_VERSION_TEXT;

// Each call is a line.
class Report {
public:
    explicit Report(const char* block) {
        text_ = text_Format("METPROTOCOL 1\r\nBLOCK \"%s\"\r\n", block);
        Text("LABEL", lobby_Gate.statistics_label);
    }
    void Text(const char* key, const std::string& value) {
        text_ += text_Format("\t%s \"%s\"\r\n", key, text_Quotable(value).c_str());
    }
    void Number(const char* key, int64_t value, const char* indent = "\t") {
        text_ += text_Format("%s%s %lld\r\n", indent, key, static_cast<long long>(value));
    }
    void Word(const char* word) { text_ += text_Format("\t%s\r\n", word); }
    size_t Size() const { return text_.size(); }

    void Send() {
        text_ += "ENDBLOCK\r\n";
        txtscr_Scramble(text_.data(), static_cast<int>(text_.size()), KEY_STATISTICS);
        net_SendRawDatagram(lobby_Gate.statistics_address, lobby_Gate.statistics_port,
                            {reinterpret_cast<const uint8_t*>(text_.data()), text_.size()});
    }

private:
    std::string text_;
};

static bool IsWanted() {
    return game_Role.network_game && net_Manager.game_type == NET_ONLINE && lobby_Gate.statistics_address;
}

// --- Groups of lines

static void AddGame(Report* report) {
    report->Text("LOBBY", lobby_Gate.lobby_name);
    report->Text("GAMETYPE", game_GetGameTypeName(game_Start.game_type, /*form=*/1));
}

static void AddTimes(Report* report, const StatsTimes& times) {
    report->Number("RUNNING", (time_TickMs() - times.start) / 1000);
    report->Number("LOADINGMISSION", times.spent[STATS_LOADING] / 1000);
    report->Number("WAITINGTOBEGIN", times.spent[STATS_WAITING] / 1000);
    report->Number("PLAYING", times.spent[STATS_PLAYING] / 1000);
    report->Number("GAMEOVERSTATS", times.spent[STATS_GAME_OVER] / 1000);
}

static void AddCounts(Report* report, const StatsTimes& times) {
    report->Number("NUMMISSIONCOMPLETES", times.completions);
    report->Number("NUMCYCLES", times.cycles);
}

static void AddVersion(Report* report, const std::string& countryCode) {
    report->Text("GCC", countryCode);
    report->Text("GV", VERSION_TEXT);
}

static void AddPlayers(Report* report, const ServerStats& stats) {
    report->Number("MAXPLAYERS", stats.max_players);
    report->Number("MOSTPLAYERS", stats.most_players);
}

enum Prefix { OWN, GAME };   // of the keys
static void AddLocale(Report* report, Prefix prefix = OWN) {
    if (!lobby_Gate.extended_metrics) return;
    report->Text(prefix == GAME ? "GCOUNTRYNAME" : "COUNTRYNAME", machine_CountryName());
    report->Text(prefix == GAME ? "GLANG" : "LANG", machine_LanguageName());
    report->Number(prefix == GAME ? "GTZB" : "TZB", machine_TimeZoneBias());
}

static void AddPlayer(Report* report, const NetJoinInfo& info, const std::string& gameCountryCode) {
    report->Text("PCC", info.country_code);
    report->Text("GCC", gameCountryCode);
    report->Text("PV", info.version_text);
    report->Text("GV", VERSION_TEXT);
    report->Text("PID", info.pc_id);
    AddLocale(report, GAME);
    if (!lobby_Gate.extended_metrics) return;
    report->Text("PCOUNTRYNAME", info.country);
    report->Text("PLANG", info.language);
    report->Number("PTZB", info.time_zone_bias);
}

// --- The reports

void stats_SendServerReport() {
    if (!IsWanted()) return;
    Report report("SERVER");
    AddGame(&report);
    AddTimes(&report, stats_Server);
    AddCounts(&report, stats_Server);
    AddVersion(&report, stats_Server.country_code);
    AddPlayers(&report, stats_Server);
    AddLocale(&report);
    report.Send();
}

void stats_SendServerMissionReport() {
    if (!IsWanted()) return;
    Report report("SERVERMISSION");
    AddGame(&report);
    AddTimes(&report, stats_Mission);
    report.Text("MISSIONFILENAME", stats_Mission.mission_file);
    AddVersion(&report, stats_Mission.country_code);
    AddPlayers(&report, stats_Mission);
    AddLocale(&report);
    report.Send();
}

void stats_SendSlotReport(const ServerPlayerSlot& slot) {
    if (!IsWanted() || slot.isHostSlot || !slot.connection) return;
    const StatsTimes& times = slot.slotStats[RECORD_SESSION];
    Report report("PLAYER");
    AddGame(&report);
    AddTimes(&report, times);
    AddCounts(&report, times);
    AddPlayer(&report, slot.connection->info, stats_Server.country_code);
    report.Send();
}

void stats_SendPlayerMissionReport(const ServerPlayerSlot& slot) {
    bool played = slot.inUse && (slot.state == SLOT_IN_GAME || slot.state == SLOT_AFTER_GAME);
    if (!IsWanted() || !played || slot.isHostSlot || !slot.connection) return;
    Report report("PLAYERMISSION");
    AddGame(&report);
    AddTimes(&report, slot.slotStats[RECORD_MISSION]);
    report.Text("MISSIONFILENAME", stats_Mission.mission_file);
    AddPlayer(&report, slot.connection->info, stats_Mission.country_code);
    report.Send();
}

void stats_SendIdReport() {
    if (!IsWanted()) return;
    Report report("ID");
    AddVersion(&report, net_Manager.country_code);
    AddLocale(&report);
    report.Send();
}

// Pairs of a round trip and the address.
static void SendPings(std::span<const Pair> pings) {
    Report report("PING");
    AddVersion(&report, net_Manager.country_code);
    AddLocale(&report);
    for (Pair ping : pings) {
        if (report.Size() >= PING_REPORT_MOST) break;
        report.Word("ENTRY");
        for (int part = 0; part < 4; ++part)
            report.Number(text_Format("BIP%d", part + 1).c_str(), ping.value >> (8 * part) & 255, "\t\t");
        report.Number("MS", ping.key, "\t\t");
        report.Word("ENDENTRY");
    }
    report.Send();
}

void stats_SendPingReport() {
    if (!lobby_Gate.statistics_address || lobby_Gate.statistics_ping <= 0 || !net_Manager.pings) return;
    const std::list<VexaPingEntry>& targets = net_Manager.pings->Targets();
    PairList* answered = pairs_New(static_cast<int>(targets.size()));
    if (!answered) return;
    for (const VexaPingEntry& entry : targets)
        if (entry.state == VexaPingEntry::ANSWERED)
            pairs_Add(answered, static_cast<int32_t>(entry.roundTrip), static_cast<int32_t>(entry.address));
    pairs_SortShell(answered);
    if (answered->count > 0) SendPings({answered->pairs, static_cast<size_t>(answered->count)});
    pairs_Free(&answered);
}
