// The report of a game that is over comes in pieces, each asked for once the one before it is there.
#include "game/game.h"
#include "game/role.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/session/send.h"

static struct {
    Bytes data;
    size_t total = 0;
} pieces;

void client_BeginReport() {
    pieces = {};
    client_Players.report = {};
    if (game_Role.network_game) net_SendToServer(ReportRequest{0});
}

void client_OnReport(const ReportMessage& message) {
    auto offset = static_cast<size_t>(message.offset), total = static_cast<size_t>(message.total);
    if (!game_Session.game_over || offset != pieces.data.size() || message.piece.empty()) return;
    if (offset && total != pieces.total) return;
    pieces.total = total;
    pieces.data.insert(pieces.data.end(), message.piece.begin(), message.piece.end());
    if (pieces.data.size() < total) {
        net_SendToServer(ReportRequest{static_cast<int>(pieces.data.size())});
        return;
    }
    ByteReader body(pieces.data);
    client_Players.report = net_ReadMessage<GameOverReport>(&body);
    pieces = {};
}
