// What the player reads and hears from the server: text lines, canned notices and sounds.
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "core/log/log.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/markers.h"
#include "missions/events/dialogue.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "world/objects/dcb/pools.h"
#include <cctype>

static constexpr char SOUND_MARK = 7;   // before two hexadecimal digits
static constexpr int PLAYERS_COLOUR = -1;
static constexpr uint32_t COLOUR_ALERT = 0xFFFF8000;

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
    if (entry && ((entry->mute & MUTE_CHAT) || (entry->spectator && !game_Session.gameOver))) return;
    std::string line = TakeSounds(text);
    if (channel == CHANNEL_DEBUG)
        err_Log(line);   // PENDING: the list of debug messages
    else if (channel == CHANNEL_LOG)
        hud_AddThirdLogMessage(line, PLAYERS_COLOUR, LOG_TICKS);
    else if (channel == CHANNEL_SERVER || channel > CHANNEL_LOG)
        hud_AddChatMessage(line, PLAYERS_COLOUR, LOG_TICKS);
    else
        hud_AddSystemMessage(line, ColourOf(channel), LOG_TICKS);
    if (channel == CHANNEL_NEAR && entry && entry->object) hud_SetTargetInfo(entry->object);
}

void client_OnText(const TextMessage& message) {
    client_ShowChannelMessage(message.sender, message.channel, message.text);
}

static std::string NameOf(int subject) {
    const DCB* person = subject == NOBODY ? nullptr : dcb_GetObjectChecked(POOL_PEOPLE, subject);
    if (const ClientPlayerEntry* entry = client_FindPlayer(person)) return entry->DisplayName();
    return person && person->name[0] ? person->name : text_GetGameString("Client", "STRCLI01");
}

// PENDING: the other codes, which show only in network games
void client_OnCanned(const CannedMessage& message) {
    if (message.code != CANNED_TARGET_MARKED) return;
    hud_AddChatMessage(main_ExpandPlaceholders(text_GetGameString("Canned Msg", "STRCND46"), NameOf(message.a)),
                       static_cast<int>(COLOUR_ALERT), LOG_TICKS);
    snd_Play2D(snd_Named.mortar_req);
}

void client_OnSound(const SoundMessage& message) {
    if (message.kind == SoundMessage::EVERYWHERE) snd_Play2D(snd_FindSound(message.name));
    if (message.kind == SoundMessage::PLACED) snd_Play3DAt(snd_FindSound(message.name), message.position);
}

void client_OnDialog(const DialogMessage& message) {
    if (player_Local) dlgmgr_PlayLineFor(player_Local->character_class, message.key, message.line);
}
