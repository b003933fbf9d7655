#include "input/console/console.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "net/client/talk/calls.h"
#include "net/client/talk/console.h"
#include "net/session/send.h"
#include "server/admin/commands.h"
#include "server/talk/talk.h"
#include <charconv>
#include <vector>

static std::vector<std::string_view> Words(std::string_view line) {
    std::vector<std::string_view> words;
    while (true) {
        size_t start = line.find_first_not_of(" \t,");
        if (start == line.npos) return words;
        size_t end = line.find_first_of(" \t,", start);
        words.push_back(line.substr(start, end == line.npos ? end : end - start));
        line = end == line.npos ? std::string_view() : line.substr(end);
    }
}

int console_ParseLine(std::string_view line, std::string* word, int arguments[3]) {
    auto words = Words(line);
    if (words.empty() || words.size() > 4) return 0;
    *word = words[0];
    for (size_t i = 1; i < words.size(); ++i) {
        auto [end, error] = std::from_chars(words[i].data(), words[i].data() + words[i].size(), arguments[i - 1]);
        if (error != std::errc() || end != words[i].data() + words[i].size()) return 0;
    }
    return static_cast<int>(words.size());
}

// For the authors of mission scripts: "wac" and a line of their language, "wacoff" and "wacon".
static bool RunScriptLine(std::string_view line) {
    std::vector<std::string_view> words = Words(line);
    if (game_Role.network_game || words.empty()) return false;
    bool stops = name_Same(words[0], "wacoff");
    if (stops || name_Same(words[0], "wacon")) {
        wac_SetPaused(stops);
        return true;
    }
    if (words.size() < 2 || !name_Same(words[0], "wac")) return false;
    wac_ConsoleCommand(line.substr(static_cast<size_t>(words[1].data() - line.data())));
    return true;
}

bool console_ExecuteLine(std::string_view line, std::string* problem) {
    if (RunScriptLine(line)) return true;
    if (game_Role.network_game && !game_Role.host) {
        if (!client_RunOwnCommand(line)) client_SendConsoleLine(line);   // an unknown one comes back
        return true;
    }
    if (game_Role.network_game &&
        (server_ClientTextCommand(line, /*slot=*/nullptr) || server_AdminCommand(/*issuer=*/nullptr, line, problem)))
        return true;
    return client_ExecConsoleText(line);
}

static void Complain(std::string_view text) { hud_AddThirdLogMessage(text, static_cast<int>(COLOUR_GREY), LOG_TICKS); }

void console_SayUnknown() { Complain("Unknown command"); }

void console_SubmitLine(std::string_view text) {
    if (text.empty()) return;
    hud_AddThirdLogMessage(text, -1, LOG_TICKS);
    std::string problem;
    if (!console_ExecuteLine(text, &problem)) return console_SayUnknown();
    if (!problem.empty()) Complain(problem);
}

bool chat_HandleCommand(std::string_view text) {
    bool taken = false;
    for (std::string_view word : Words(text)) taken |= wac_ToggleCheat(word);
    return taken;
}

// In a network game the player's own words come back from the server, like everybody's.
static bool SendChat(int channel, std::string_view text) {
    if (!game_Role.network_game) return false;
    if (client_State.spectator && !game_Session.game_over)   // the server would drop it without a word
        hud_AddChatMessage(text_GetGameString("Client", "WATCHERS_WAIT"), static_cast<int>(COLOUR_GREY), LOG_TICKS);
    else if (game_Role.client)
        client_Say(channel, text);
    else
        server_Say(text);
    return true;
}

void inp_SendChatLine(std::string_view text) {
    if (text.empty() || client_State.chat_blocked || chat_HandleCommand(text) || SendChat(CHANNEL_ALL, text)) return;
    hud_AddChatMessage(text_Literal(game_Start.player_name + ": " + std::string(text)), -1, LOG_TICKS);
}

void inp_SendChannelLine(int channel, std::string_view text) {
    if (!text.empty() && !client_State.chat_blocked) SendChat(channel, text);
}

void inp_SendTeamChatLine(std::string_view text) {
    if (text.empty() || client_State.chat_blocked || SendChat(CHANNEL_TEAM, text)) return;
    hud_AddSystemMessage(text_Literal(game_Start.player_name + ": " + std::string(text)),
                         static_cast<int>(COLOUR_TEAM_1), LOG_TICKS);
}
