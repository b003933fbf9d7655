// Two blocks that clients fetch in pieces: the mission's summary and the server's options.
//
// The summary is a list of fields: name, text | length, 4 | value. The options are 180 bytes, of which these are used:
//     44   rules, 4 (MatchRuleBits)
//     48   vehicles without limits, 4
//     52   server's name, 84 mission file, 116 server's second name: 32 each
//    148   maps hide what moves, 1: servers without this rule send 0
//    149   enemies have names, 1
//    152   GameSession::wreck_dice, 4: likewise
#include "combat/rules/score/scoretable.h"
#include "game/game.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "platform/system/machine.h"
#include "server/senders.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"

static constexpr size_t PIECE = 200, OPTIONS = 180;

static struct {
    uint32_t version = 0;
    Bytes summary, options;
} downloads;

static void PutField(ByteWriter* out, const char* name, std::span<const uint8_t> value) {
    out->TextZ(name);
    out->U32(static_cast<uint32_t>(value.size()));
    out->Put(value);
}

static void PutText(ByteWriter* out, const char* name, const std::string& text, size_t most) {
    ByteWriter value;
    value.TextZ(std::string_view(text).substr(0, most));
    PutField(out, name, value.Data());
}

static Bytes DescribeMission() {
    ByteWriter out, type, fanfare;
    type.I32(game_Start.game_type);
    const ScoreTable* table = score_GetTable();
    fanfare.U8(static_cast<uint32_t>(table ? table->fanfare_low : 0));
    fanfare.U8(static_cast<uint32_t>(table ? table->fanfare_high : 0));
    PutText(&out, "SERVERNAME", net_Manager.session.name, 31);
    PutText(&out, "MISSIONNAME", server_GetMissionTitle(), 63);
    PutField(&out, "GAMETYPE", type.Data());
    PutText(&out, "CUSTOMTEXT", cfg_Settings.servermsg, 511);
    PutText(&out, "MISSIONFILENAME", game_Start.mission_file, 63);
    PutField(&out, "EXP_FANFARE", fanfare.Data());
    return out.Release();
}

static Bytes DescribeOptions() {
    ByteWriter out;
    out.Zeros(44);
    out.I32(game_Match.mpattrib);
    out.U32(game_Match.unlimited_vehicles);
    out.Text(net_Manager.session.name, 32);
    out.Text(game_Start.mission_file, 32);
    out.Text(net_Manager.session.name, 32);
    out.U8(!game_Match.mp_gpsicons);
    out.U8(game_Match.enemy_tags);
    out.Zeros(2);
    out.U32(game_Session.wreck_dice);
    out.Zeros(OPTIONS - out.Position());
    return out.Release();
}

void server_BuildDownloads() {
    if (!game_Session.wreck_dice) game_Session.wreck_dice = machine_Random32();
    downloads = {downloads.version + 1, DescribeMission(), DescribeOptions()};
}

// They fit into one piece.
void server_SendOptions() {
    server_BuildDownloads();
    net_Send(TO_REMOTE_SLOTS, SessionRecordPieceMessage{{downloads.version, OPTIONS, 0, downloads.options}});
}

// Who has begun with an older version starts again.
template <typename Message>
static void SendPiece(const ServerPlayerSlot* slot, const PieceRequest& request, const Bytes& block) {
    size_t offset = request.version == downloads.version ? std::min<size_t>(request.offset, block.size()) : 0;
    size_t length = std::min(block.size() - offset, PIECE);
    auto from = block.begin() + static_cast<ptrdiff_t>(offset);
    net_Send(ToSlot(slot),
             Message{{downloads.version, static_cast<uint32_t>(block.size()), static_cast<uint32_t>(offset),
                      Bytes(from, from + static_cast<ptrdiff_t>(length))}});
}

void server_OnServerInfoPiece(ServerPlayerSlot* slot, const ServerInfoPieceRequest& request) {
    SendPiece<ServerInfoPieceMessage>(slot, request, downloads.summary);
}
void server_OnSessionRecordPiece(ServerPlayerSlot* slot, const SessionRecordPieceRequest& request) {
    SendPiece<SessionRecordPieceMessage>(slot, request, downloads.options);
}
