// The report of a game that is over comes in pieces, each asked for once the one before it is there.
#include "game/game.h"
#include "game/role.h"
#include "net/client/handlers/handlers.h"
#include "net/client/joining/block.h"
#include "net/client/players.h"
#include "net/session/send.h"

static BlockDownload pieces;

void client_BeginReport() {
    pieces = {};
    client_Players.report = {};
    if (game_Role.network_game) net_SendToServer(ReportRequest{0});
}

void client_OnReport(const ReportMessage& message) {
    auto offset = static_cast<size_t>(message.offset), total = static_cast<size_t>(message.total);
    if (!game_Session.game_over || !pieces.Take(/*pieceVersion=*/0, total, offset, message.piece)) return;
    if (!pieces.complete) {
        net_SendToServer(ReportRequest{static_cast<int>(pieces.Size())});
        return;
    }
    ByteReader body = pieces.Reader();
    client_Players.report = net_ReadMessage<GameOverReport>(&body);
    pieces = {};
}
