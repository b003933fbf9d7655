// The hello is a list of tagged fields (vexa/wire/fields.h):
//
//     EXP                the expansion's name, text; without one it is left out
//     VERSIONCRCSTRING   the decimal checksum of its "version.txt", text
//     GLSVSSREQUEST      what the lobby wants to hear of their character; only in online games, as the next one
//     CD                 their tickets: names and values, each with a NUL
#include "net/client/admission.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "lobby/lobby.h"
#include "menu/online.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/wire/fields.h"

ClientAdmission client_Admission;

static void Pump() {
    net_PumpClientPhase1();
    net_PumpClientPhase2();
}

// The online service hands them to the player as cookies.
static Bytes Tickets() {
    static constexpr size_t MOST = 2046;
    ByteWriter out;
    if (net_Manager.game_type != NET_ONLINE) return {};
    for (const auto& [name, value] : mnu_GetOnlineCookies("PUB*")) {
        if (out.Position() + name.size() + value.size() + 2 > MOST) continue;
        out.TextZ(name);
        out.TextZ(value);
    }
    return out.Release();
}

void client_SendHello() {
    client_Admission = {};
    HelloRequest hello;
    ByteWriter list;
    VexaNPFieldWriter fields(&list);
    fields.Text("EXP", game_Start.expansion, 32);
    fields.Text("VERSIONCRCSTRING", std::to_string(net_ExpansionCrc()), 16, fields.ALWAYS);
    if (net_Manager.game_type == NET_ONLINE) fields.Text("GLSVSSREQUEST", lobby_Gate.character_request, 512);
    if (Bytes tickets = Tickets(); !tickets.empty()) VexaNP::WriteField(&list, "CD", tickets);
    hello.list = list.Release();
    net_SendToServer(std::move(hello));
    Pump();
}

bool client_TakeAcceptance() { return std::exchange(client_Admission.accepted, false); }

void client_SendReady() {
    client_Admission.verdict = 0;
    net_SendToServer(ReadyRequest{});
    Pump();
}

uint32_t client_PollAdmission() {
    if (client_Admission.verdict) return client_Admission.verdict;
    ++client_Admission.polls;
    net_PollManager();
    Pump();
    return 0;
}

void client_SendClientSetting() {
    const PlayerProfile* profile = profile_Current();
    net_SendToServer(MedicSettingRequest{profile ? static_cast<uint32_t>(profile->noAutoMedic) : 0});
}

// --- What the server says

void client_OnHelloAccepted(const HelloAcceptedMessage&) { client_Admission.accepted = true; }
void client_OnVerdict(const VerdictMessage& message) { client_Admission.verdict = message.verdict; }

void client_OnProbe(const ProbeMessage& probe) {
    static constexpr size_t HEAD = 12;
    ProbeRequest answer{probe.time, probe.value, client_Admission.polls, {}};
    size_t size = std::min<size_t>(probe.answer_size, ProbeRequest::MOST);
    answer.filler.resize(size > HEAD ? size - HEAD : 0);
    for (uint8_t& byte : answer.filler) byte = static_cast<uint8_t>(math_Random() >> 3);
    net_SendToServer(std::move(answer));
    net_Manager.client->ClearSendHoldoff();
}

void client_OnQueue(const QueueMessage& message) {
    ClientAdmission& a = client_Admission;
    a.queued = message.queued;
    if (!message.queued) return;
    a.place = message.place;
    a.queue_length = message.length;
    if (!a.queued_since) a.queued_since = std::max(time_TickMs(), 1u);
}

void client_OnOwnSlot(const OwnSlotMessage& message) {
    if (game_Role.host) return;
    client_State.slot = message.slot;
    client_State.slot_count = message.slots;
    game_Start.difficulty = message.difficulty;
    client_CreatePlayerList(message.slots);
}

void client_OnQueueLeft(const QueueLeftMessage& message) {
    client_Admission.has_slot = message.wants_setting;
    if (!game_Role.host) lpool_Free(&client_Players.squads);
    if (message.wants_setting) net_SendToServer(NextSquadRequest{});
}

void client_OnAnswer(const AnswerMessage&) { net_SendToServer(ReadyRequest{}); }

// In an online game the server calls them by their character's name, not by their profile's.
static void TakeOwnName(const std::string& name) {
    if (!name.empty()) net_Manager.join_info.player_name = text_Printable(name);
}

void client_OnConnectionName(const ConnectionNameMessage& message) { TakeOwnName(message.name); }

void client_OnServerInfo(const ServerInfoMessage& message) {
    TakeOwnName(message.player_name);
    client_State.server_name = text_Printable(message.server_name);
    client_State.mission_title = text_Printable(message.title);
    client_Admission.record_game = message.spare;
    client_Admission.record_category = message.expansion;
}
