// Chat: who hears a line, and who may write one.
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "net/client/handlers/handlers.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/admin/console/chatlog.h"
#include "server/admin/wordfilter.h"
#include "server/slots/slots.h"
#include "server/talk/talk.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/tables.h"

static constexpr int REPORTS_MOST = 3;   // a second; keys are pressed faster than anybody types
static constexpr int EARSHOT = 100;      // metres

bool server_IsListening(const ServerPlayerSlot& slot) {
    return slot.inUse && slot.connection && slot.connection->state >= JOIN_IN_GAME;
}

// Their program sends one a second (client_Say). Where a packet is lost, the lines behind it wait for it and come
// together: what could have been said since the last one counts as said in time.
bool server_MayTalk(ServerPlayerSlot* slot) {
    static constexpr uint32_t HELD_UP_MOST = 4 * LINE_PERIOD;
    uint32_t now = std::max(time_TickMs(), 1u);
    uint32_t saved = slot->lastRequestTick ? std::min(now - slot->lastRequestTick, HELD_UP_MOST) : HELD_UP_MOST;
    if (saved < LINE_PERIOD) return false;
    slot->lastRequestTick = now - saved + LINE_PERIOD;
    return true;
}

// Also those who watch, and who is never sent away.
static bool HearsTeam(const ServerPlayerSlot& slot, int team) {
    return slot.team == team || slot.isSpectator || slot.noPunt;
}

static bool Hears(const ServerPlayerSlot& slot, const ServerPlayerSlot& speaker, int channel) {
    if (!server_IsListening(slot)) return false;
    switch (channel) {
    case CHANNEL_TEAM:
        return HearsTeam(slot, speaker.team);
    case CHANNEL_RED:
        return slot.team == 2;
    case CHANNEL_BLUE:
        return slot.team == 1;
    case CHANNEL_VEHICLE:
        return slot.connection->state == JOIN_IN_GAME && server_ShareVehicle(slot.player, speaker.player);
    case CHANNEL_SQUAD:
        return speaker.squadId && slot.squadId == speaker.squadId && HearsTeam(slot, speaker.team);
    case CHANNEL_NEAR:
        return server_AreNear(slot.player, speaker.player, EARSHOT);
    }
    return true;
}

static std::string BuildLine(const ServerPlayerSlot& speaker, const TextRequest& said) {
    std::string line = speaker.name;
    if (speaker.squadId && speaker.connection && !speaker.connection->squad_tag.empty())
        line += ' ' + speaker.connection->squad_tag;
    int place = said.channel == CHANNEL_TEAM ? server_FindLocation(speaker.player) : -1;
    if (place >= 0) line += ":[" + std::string(mission_LocationNames[place]) + ']';
    return line + ": " + said.text;
}

void server_OnChat(ServerPlayerSlot* speaker, const TextRequest& request) {
    TextRequest said = request;
    said.text.resize(std::min(said.text.size(), LINE_MOST));
    bool known = said.channel >= 0 && said.channel <= CHANNEL_LOG;
    if (!known || said.text.empty() || (speaker->isSpectator && !game_Session.game_over)) return;
    bool isReport = said.channel == CHANNEL_COMMAND;   // their program sends it by itself
    if (isReport ? !speaker->reports.Take(REPORTS_MOST) : !server_MayTalk(speaker)) return;

    bool sideOnly = said.channel == CHANNEL_RED || said.channel == CHANNEL_BLUE;
    TextMessage message{sideOnly ? int{CHANNEL_TEAM} : said.channel, speaker->number,
                        BuildLine(*speaker, said).substr(0, LINE_MOST)};
    if (server_ChatIsFiltered(message.text)) {
        if (said.channel != CHANNEL_SQUAD) net_Send(ToSlot(speaker), std::move(message));
        return;
    }
    for (const ServerPlayerSlot& slot : server_Slots())
        if (Hears(slot, *speaker, said.channel)) net_Send(Relayed(ToSlot(&slot)), message);
    if (!isReport) server_KeepChatLine(text_Printable(message.text));
    if (!game_Role.client) client_ShowChannelMessage(message.sender, message.channel, message.text);
}

void server_Say(std::string_view text) {
    TextMessage message{CHANNEL_ALL, NOBODY,
                        text_GetGameString("Server", "STRSRV03") + (": " + std::string(text.substr(0, LINE_MOST)))};
    net_Send(TO_PLAYERS, message);
    server_KeepChatLine(text_Printable(message.text));
    client_ShowChannelMessage(NOBODY, message.channel, message.text);
}
