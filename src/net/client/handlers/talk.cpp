// What the player reads and hears from the server: text lines, canned notices and sounds.
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/markers.h"
#include "missions/events/dialogue.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/client/talk/debuglist.h"
#include "world/objects/dcb/pools.h"
#include <cctype>

static constexpr char SOUND_MARK = 7;   // before two hexadecimal digits
static constexpr int PLAYERS_COLOUR = -1;

// Plays the sounds that the text holds, and gives it back without them.
static std::string TakeSounds(std::string_view text) {
    auto isDigit = [&](size_t at) { return at < text.size() && std::isxdigit(static_cast<unsigned char>(text[at])); };
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != SOUND_MARK || !isDigit(i + 1) || !isDigit(i + 2)) {
            plain += text[i];
            continue;
        }
        int code = std::stoi(std::string(text.substr(i + 1, 2)), nullptr, 16);
        i += 2;
        if (i + 1 < text.size() && code <= 2) snd_Play2D(code ? snd_Named.mp_command1 : snd_Named.pu_statmessage);
    }
    return text_Printable(plain);
}

static int ColourOf(int channel) {
    switch (channel) {
    case CHANNEL_ALL:
    case CHANNEL_RED:
    case CHANNEL_BLUE:
        return static_cast<int>(COLOUR_TEAM_1);
    case CHANNEL_TEAM:
        return static_cast<int>(COLOUR_GREEN);
    case CHANNEL_PRIVATE:
        return static_cast<int>(COLOUR_YELLOW);
    case CHANNEL_BROADCAST:
        return static_cast<int>(COLOUR_OFF_SCREEN);
    case CHANNEL_COMMAND:
        return static_cast<int>(COLOUR_TEAM_2);
    case CHANNEL_VEHICLE:
        return static_cast<int>(COLOUR_CYAN);
    case CHANNEL_SQUAD:
        return static_cast<int>(COLOUR_MAGENTA);
    default:
        return PLAYERS_COLOUR;
    }
}

void client_ShowChannelMessage(int sender, int channel, std::string_view text) {
    const ClientPlayerEntry* entry = client_GetPlayer(sender);
    if (entry && ((entry->mute & MUTE_CHAT) || (entry->spectator && !game_Session.game_over))) return;
    std::string line = sender == NOBODY ? TakeSounds(text) : text_Literal(TakeSounds(text));
    if (channel == CHANNEL_DEBUG)
        client_AddDebugMessage(line);
    else if (channel == CHANNEL_LOG)
        hud_AddThirdLogMessage(line, PLAYERS_COLOUR, LOG_TICKS);
    else if (channel == CHANNEL_SERVER || channel > CHANNEL_LOG)
        hud_AddChatMessage(line, PLAYERS_COLOUR, LOG_TICKS);
    else
        hud_AddSystemMessage(line, ColourOf(channel), LOG_TICKS);
    if (channel == CHANNEL_NEAR && entry && entry->object) hud_SetTargetInfo(entry->object);
}

void client_OnText(const TextMessage& message) {
    if (message.channel == CHANNEL_NOTICE && message.sender == NOBODY) {
        client_State.server_notice = message.text;
        client_State.server_notice_until = game_TickCount + LOG_TICKS;
    }
    client_ShowChannelMessage(message.sender, message.channel, message.text);
}

// --- Who comes and goes

static const char* JoinText(int team) {
    static constexpr const char* OF_TEAMS[] = {"STRCLI22", "STRCLI12", "STRCLI13", "STRCLI14", "STRCLI15"};
    if (team && !game_IsTeamGame()) return "STRCLI11";
    return team < std::ssize(OF_TEAMS) ? OF_TEAMS[team] : "";
}

void client_OnListChange(const ListChangeMessage& change) {
    static constexpr uint32_t COLOUR_LIST = 0xFFAFAFAF;
    std::string text;
    if (change.kind == ListChangeMessage::SQUAD_JOINED)
        text = "\"$A\" squadron has entered.";
    else if (change.kind == ListChangeMessage::JOINED)
        text = text_GetGameString("Client", JoinText(change.team));
    else if (change.kind == ListChangeMessage::LEFT)
        text = text_GetGameString("Client", "STRCLI16");
    else if (change.kind == ListChangeMessage::SPECTATES)
        text = text_GetGameString("Client", "STRCLI24");
    if (!text.empty())
        hud_AddChatMessage(main_ExpandPlaceholders(text, text_Literal(text_Printable(change.name))),
                           static_cast<int>(COLOUR_LIST), LOG_TICKS);
}

// --- Sounds and dialogue

void client_OnSound(const SoundMessage& message) {
    if (message.kind == SoundMessage::EVERYWHERE) snd_Play2D(snd_FindSound(message.name));
    if (message.kind == SoundMessage::PLACED) snd_Play3DAt(snd_FindSound(message.name), message.position);
}

void client_OnDialog(const DialogMessage& message) {
    if (player_Local) dlgmgr_PlayLineFor(player_Local->character_class, message.key, message.line);
}
