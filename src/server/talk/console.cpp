// Console lines on the server: those that clients type, and the few commands that every server knows.
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "net/messages/joining.h"
#include "net/messages/players.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "server/admin/commands.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/talk/talk.h"
#include "vexa/wire/manager.h"

static constexpr int DELAY_MOST = 100;

static std::string_view FirstWord(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    return line.substr(0, line.find(' '));
}

static void ToggleNetLog(ServerPlayerSlot* slot) {
    static bool on = false;
    on = !on;
    net_Manager.manager->netLog.Enable(on);
    if (slot) server_SendText(slot, CHANNEL_LOG, text_Format("NETLOG: SERVER SET TO %i", on));
}

// A page of numbers about themselves and their side. Who plays on the host types on the server's own console.
static void ToggleStatistics(ServerPlayerSlot* slot) {
    if (!slot) slot = server_GetHostSlot();
    if (!slot) return;
    slot->flags2 ^= SLOT_WANTS_STATISTICS;
    if (slot->flags2 & SLOT_WANTS_STATISTICS)
        server_SendStatistics(*slot);
    else
        net_Send(ToPlayer(slot), StatisticsEndMessage{});
}

bool server_ClientTextCommand(std::string_view text, ServerPlayerSlot* slot) {
    std::string_view word = FirstWord(text);
    if (name_Same(word, "STAT")) {
        ToggleStatistics(slot);
        return true;
    }
    if (!name_Same(word, "NETLOG") || (slot && !slot->isHostSlot)) return false;
    ToggleNetLog(slot);
    return true;
}

// What the server does not know may be a command of the client's own: it gets the line back.
void server_OnConsoleLine(ServerPlayerSlot* slot, const ConsoleRequest& request) {
    if (!server_MayTalk(slot) || server_ClientTextCommand(request.line, slot)) return;
    net_Send(Relayed(ToSlot(slot)), ConsoleMessage{{request.line}});
}

void server_OnAdminLine(ServerPlayerSlot* slot, const AdminRequest& request) {
    server_AdminCommand(slot, request.line);
}

void server_SetCeaseFire(bool on) {
    server_State.cease_fire = on;
    net_Send(TO_PLAYERS, ClientCommandMessage{{text_Format("SETCEASEFIRE %i", on)}}, DELIVER_ALWAYS);
    net_Send(TO_PLAYERS, TextMessage{.text = on ? CEASE_FIRE_BEGINS : CEASE_FIRE_ENDS}, DELIVER_ALWAYS);
}

bool server_SetNetworkDelay(int value) {
    if (value < 0 || value > DELAY_MOST) return false;
    net_Send(TO_REMOTE_PLAYERS, NetworkDelayMessage{value});
    int ms = value * std::max(server_State.send_interval, 1) * 1000 / TICKS_PER_SECOND;
    net_Send(TO_REMOTE_PLAYERS, TextMessage{.text = text_Format("Delay set to %ims", ms)}, DELIVER_ALWAYS);
    return true;
}
