#include "net/client/talk/console.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/states/states.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "input/console/console.h"
#include "input/input.h"
#include "missions/events/guests.h"
#include "missions/report.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/client/talk/debuglist.h"
#include "net/messages/players.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "vexa/wire/manager.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <cctype>
#include <charconv>
#include <deque>

ClientConsole client_Console;

static constexpr size_t COMMAND_WORDS = 16, SENT_LINES = 4;

static struct {
    CommandWordMessage words[COMMAND_WORDS];   // length 0: free
    std::deque<std::string> sent;              // lines that the server may send back, each once
    uint32_t sent_time = 0;
} state;

void client_ResetConsole() {
    state = {};
    client_WorsenLine(0);
}

void client_WorsenLine(int level) {
    static constexpr int LOSS = 5;   // percent
    VexaNPManager* line = net_Manager.manager;
    if (!line) return;
    bool leaving = client_Console.upstream_mode == UPSTREAM_PRE;
    line->sendLoss = leaving ? level * LOSS : 0;
    line->receiveLoss = leaving ? 0 : level * LOSS;
}

// --- Lines

static std::string_view SkipBlanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
}

// Takes the first word off.
static std::string_view TakeWord(std::string_view* line) {
    *line = SkipBlanks(*line);
    std::string_view word = line->substr(0, line->find_first_of(" \t"));
    *line = SkipBlanks(line->substr(word.size()));
    return word;
}

static bool ReadNumber(std::string_view word, int* value) {
    auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), *value);
    return !word.empty() && error == std::errc() && end == word.data() + word.size();
}

static void Reply(const std::string& text) { hud_AddChatMessage(text, /*colour=*/-1, LOG_TICKS); }

// --- The client's own commands

static void SetUpstream(std::string_view argument) {
    ClientConsole& c = client_Console;
    int level = 0;
    bool pre = name_Same(argument, "PRE");
    if (pre || name_Same(argument, "POST")) {
        c.upstream_mode = pre ? UPSTREAM_PRE : UPSTREAM_POST;
        Reply(text_Format("DIRTYUPSTREAM set to %s mode", pre ? "PRE" : "POST"));
    } else if (ReadNumber(argument, &level)) {
        c.upstream_level = std::clamp(level, 0, UPSTREAM_MOST);
        Reply(c.upstream_level ? text_Format("DIRTYUPSTREAM set to %i", c.upstream_level) : "DIRTYUPSTREAM turned off");
    } else {
        Reply("Usage:  DIRTYUPSTREAM [ PRE | POST | 0....5 ]");
    }
}

static void Ban(std::string_view line) {
    if (!game_Role.network_game || net_Manager.game_type != NET_ONLINE)
        Reply("BAN only works in multiplayer skyharbor games.");
    else if (game_Role.host)
        net_SendToServer(AdminRequest{{std::string(line)}});
    else
        Reply("You must be the server to BAN a player.");
}

bool client_RunOwnCommand(std::string_view line) {
    std::string_view rest = line, word = TakeWord(&rest);
    if (name_Same(word, "CLIENTDEBUGMESSAGELIST"))
        Reply(text_Format("CLIENTDEBUGMESSAGELIST:  %s", client_ToggleDebugList() ? "Enabled" : "Disabled"));
    else if (name_Same(word, "DIRTYUPSTREAM"))
        SetUpstream(TakeWord(&rest));
    else if (name_Same(word, "BAN"))
        Ban(line);
    else if (name_Same(word, "SERVER"))
        net_SendToServer(AdminRequest{{std::string(rest)}});
    else if (name_Same(word, "GETPLAYERLIST"))
        client_AskForPlayers();
    else if (name_Same(word, "SAVENFO"))
        mission_WriteUsageReport("debug.nfo");
    else
        return false;
    return true;
}

// --- The server's words

void client_StoreCommandWord(const CommandWordMessage& word) {
    if (!word.length || word.length > word.word.size()) return;
    auto place = std::ranges::find_if(state.words, [&](const auto& old) { return old.length && old.key == word.key; });
    if (place == std::end(state.words)) place = std::ranges::find(state.words, 0, &CommandWordMessage::length);
    if (place != std::end(state.words)) *place = word;
}

static bool Begins(std::string_view line, const CommandWordMessage& word) {
    if (!word.length || line.size() < word.length) return false;
    for (size_t i = 0; i < word.length; ++i) {
        int typed = std::toupper(static_cast<unsigned char>(line[i]));
        if (typed != (word.word[i] ^ CommandWordMessage::MASK)) return false;
    }
    return true;
}

static bool SendCommandWord(std::string_view line) {
    line = SkipBlanks(line);
    auto word = std::ranges::find_if(state.words, [line](const auto& known) { return Begins(line, known); });
    if (word == std::end(state.words)) return false;
    CommandWordRequest request{word->key, std::string(SkipBlanks(line.substr(word->length)))};
    for (char& c : request.arguments) {
        auto byte = static_cast<uint8_t>(c);
        c = static_cast<char>((byte << 4 | byte >> 4) ^ CommandWordRequest::MASK);
    }
    net_SendToServer(std::move(request));
    return true;
}

bool client_ExecConsoleText(std::string_view line) {
    if (client_RunOwnCommand(line) || SendCommandWord(line)) return true;
    std::string word;
    int a[3] = {};
    int command = console_ParseLine(line, &word, a) ? inp_FindAction(word) : -1;
    return command >= 0 && inp_QueueAction(command, a[0], a[1], a[2]);
}

void client_SendConsoleLine(std::string_view line) {
    uint32_t now = std::max(time_TickMs(), 1u);
    if (state.sent_time && now - state.sent_time < LINE_PERIOD) return;
    state.sent_time = now;
    if (state.sent.size() == SENT_LINES) state.sent.pop_front();
    state.sent.emplace_back(line.substr(0, PAGE_MOST));
    net_SendToServer(ConsoleRequest{{state.sent.back()}});
}

// --- What the server sends

// A line can do whatever its player can, so only their own is run.
void client_OnConsoleLine(const ConsoleMessage& message) {
    auto own = std::ranges::find(state.sent, message.line);
    if (own == state.sent.end()) return;
    state.sent.erase(own);
    if (!client_ExecConsoleText(message.line)) console_SayUnknown();
}

static void GoTo(const int (&place)[3]) {
    if (player_Local) player_Local->pose.position = {place[0], place[1], place[2]};
}

static DCB* FindObject(int handle) {
    DCB* object = handle >= 0 && handle <= UINT16_MAX ? dcb_FromHandle(static_cast<DcbHandle>(handle)) : nullptr;
    return object && object->item ? object : nullptr;
}

static void WatchObject(int handle) {
    DCB* object = FindObject(handle);
    if (object && client_State.spectator) spectator_FollowAny(object);
}

// Of the gun that they have taken, or that is being filled up.
static void TakeGunRounds(int handle, int loaded, int carried) {
    WeaponSlot* gun = wpn_GetVehicleWeaponState(FindObject(handle));
    if (!gun || !gun->weapon) return;
    gun->carried = static_cast<int16_t>(carried);
    bool fires = gun->owner == player_Local && gun->state != WS_IDLE && gun->state != WS_EMPTY_IDLE;
    if (fires) return;   // their own count is newer
    gun->loaded = static_cast<uint16_t>(loaded);
    if (loaded && gun->state == WS_EMPTY_IDLE) gun->next_state = WS_IDLE;
}

// "NEXTGAME 45 The Mission's Title"
static bool TakeNextGame(std::string_view line) {
    static constexpr std::string_view WORD = "NEXTGAME ";
    static constexpr int LONGEST_WAIT = 3600;
    if (!line.starts_with(WORD)) return false;
    line.remove_prefix(WORD.size());
    int seconds = 0;
    const char* end = std::from_chars(line.data(), line.data() + line.size(), seconds).ptr;
    line.remove_prefix(static_cast<size_t>(end - line.data()));
    client_State.next_game = text_Printable(SkipBlanks(line));
    client_State.next_game_due = time_TickMs() + static_cast<uint32_t>(std::clamp(seconds, 0, LONGEST_WAIT)) * 1000;
    return true;
}

void client_OnCommand(const ClientCommandMessage& message) {
    if (TakeNextGame(message.line)) return;
    static constexpr int STRIKE_TICKS = 16;
    std::string word;
    int a[3] = {};
    int words = console_ParseLine(message.line, &word, a);
    if (name_Same(word, "SETFLASH1") && words)
        envState.nearStrikeTicks = words > 1 ? std::clamp(a[0], 0, STRIKE_TICKS) : STRIKE_TICKS;
    else if (words == 2 && name_Same(word, "SETCEASEFIRE"))
        client_State.cease_fire = a[0] != 0;
    else if (words == 2 && name_Same(word, "TIMELEFT") && !game_Role.host)
        game_Session.time_left = std::max(a[0], NO_TIME_LIMIT);
    else if (words == 2 && name_Same(word, "SU"))
        client_Console.shows_extra_scores = a[0] != 0;
    else if (words == 4 && name_Same(word, "GOTO"))
        GoTo(a);
    else if (words == 2 && name_Same(word, "SPECTATORTARGET"))
        WatchObject(a[0]);
    else if (words == 4 && name_Same(word, "GUNROUNDS"))
        TakeGunRounds(a[0], a[1], a[2]);
    else
        evt_TakeLine(word, a);
}
