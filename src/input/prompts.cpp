// What the player types or answers over a running mission: chat, the console, the place of a saved game, and the digits
// of the radio and the emote menu.
#include "core/input/keyboard.h"
#include "core/system.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/overlays/radio.h"
#include "input/commands.h"
#include "input/console/console.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "input/recording.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "net/client/talk/calls.h"
#include "server/rules/missionscore.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cctype>

static void OpenChat(PromptKind kind, const char* title, void (*send)(const std::string&)) {
    if (client_State.chat_blocked) return;
    prompt_Open({.mode = PROMPT_MODE_BOX,
                 .kind = kind,
                 .title = text_GetGameStringOr("Overlays", title, "Chat"),
                 .done = send});
}

// The key that has brought the console up takes it away, unless it writes what commands are made of.
static bool CloseConsole(uint32_t event) {
    const InputAction& console = inp_GetAction(ACTION_CONSOLE);
    int code = key_Code(event), character = key_Character(event);
    bool writes = character == ' ' || (character < 128 && std::isalnum(character));
    if (writes || !code || std::ranges::find(console.key, code) == std::end(console.key)) return false;
    if (!(event & KEYEVENT_REPEAT)) prompt_Close();   // it may still be held from opening
    return true;
}

static void OpenConsole() {
    prompt_Open({.mode = PROMPT_MODE_CONSOLE,
                 .kind = PROMPT_CONSOLE,
                 .console = true,
                 .title = text_GetGameStringOr("Overlays", "STROVR_CONSOLE", "Console"),
                 .done = [](const std::string& text) { console_SubmitLine(text); },
                 .onKey = CloseConsole});
}

static constexpr int LOAD_SLOTS = 10;
static int saveSlot = 0;

// The digits one to nine and the character after nine; 0 for any other.
static int SlotOf(uint32_t event, int most) {
    int slot = key_Character(event) == '9' + 1 ? 10 : std::max(key_Digit(event), 0);
    return slot <= most ? slot : 0;
}

static void ingame_SaveLabelled(const std::string& label) { save_SaveToSlot(saveSlot, label); }

// Y leaves the mission, N stays, and a digit of the list that is shown goes back to that saved game.
static bool AnswerQuitConfirm(uint32_t event) {
    if (!game_Session.quit_confirm) return false;
    int key = key_Code(event);   // a Russian keyboard types neither letter
    int slot = game_Role.network_game ? 0 : SlotOf(event, LOAD_SLOTS);
    if (key != 'Y' && key != 'N' && !slot) return false;
    game_Session.quit_confirm = false;
    if (key == 'Y') inp_ExecuteCommand(ACTION_LEAVE);
    if (slot) save_RequestLoadSlot(slot);
    return true;
}

static bool ingame_SavePromptKey(uint32_t event) {
    saveSlot = SlotOf(event, mission_Score.saves_allowed);   // the list shows no others
    if (!saveSlot) return false;
    prompt_Open({.mode = PROMPT_MODE_BOX,
                 .kind = PROMPT_SAVE,
                 .title = text_GetGameStringOr("Overlays", "STROVR_SAVE_LABEL", "Name of the saved game"),
                 .most = 23,
                 .done = ingame_SaveLabelled});
    return true;
}

static bool ingame_LoadPromptKey(uint32_t event) {
    int slot = SlotOf(event, LOAD_SLOTS);
    if (!slot) return false;
    prompt_Close();
    save_RequestLoadSlot(slot);
    return true;
}

static void OpenSlots(PromptKind kind, const char* title, const char* text, bool (*onKey)(uint32_t)) {
    if (game_Role.network_game || rec_IsPlaying()) return;
    std::string asked = txt_Fill(text_GetGameStringOr("Overlays", title, text), {int{mission_Score.saves_allowed}});
    prompt_Open({.mode = PROMPT_MODE_BOX, .kind = kind, .title = asked, .most = 0, .onKey = onKey});
}

// Who plays alone and goes to another window would come back dead. A playback is asked nothing: it learns from the
// recording when the world stood still.
void command_HoldForPlayer() {
    PromptKind kind = prompt_Get().kind;
    bool asksForPlace = prompt_IsOpen() && (kind == PROMPT_SAVE || kind == PROMPT_LOAD);
    bool holds =
        (asksForPlace || game_Session.quit_confirm || sys_IsLeft()) && !game_Role.network_game && !rec_IsPlaying();
    if (holds == ((game_Flags & GAME_HELD) != 0)) return;
    if (!(game_Flags & GAME_PAUSED)) rec_WriteAction({ACTION_PAUSE, game_TickCount});
    game_Flags ^= GAME_HELD;
}

bool command_OnKey(uint32_t event) {
    if (AnswerQuitConfirm(event)) return true;
    bool radio = game_Session.radio_menu;
    int digit = key_Digit(event);
    if ((!radio && !game_Session.emote_menu) || digit < 0) return false;
    game_Session.radio_menu = game_Session.emote_menu = false;
    int code = digit ? digit : MESSAGE_NUMBERS;
    radio ? client_SendRadio(code) : client_SendEmote(code);
    return true;
}

// Under the radio and the emote menu one plays on; they know their digits by the keys.
bool command_ReadsText() { return prompt_IsOpen() || game_Session.quit_confirm; }

bool command_OpenPrompt(int command) {
    switch (command) {
    case ACTION_CHAT:
        OpenChat(PROMPT_CHAT, "STROVR_CHAT", [](const std::string& text) { inp_SendChatLine(text); });
        break;
    case ACTION_TEAM_CHAT:
        OpenChat(PROMPT_TEAM_CHAT, "STROVR_TEAMCHAT", [](const std::string& text) { inp_SendTeamChatLine(text); });
        break;
    case ACTION_NEAR_CHAT:
        OpenChat(PROMPT_GROUP_CHAT, "STROVR_NEARCHAT",
                 [](const std::string& t) { inp_SendChannelLine(CHANNEL_NEAR, t); });
        break;
    case ACTION_CREW_CHAT:
        OpenChat(PROMPT_GROUP_CHAT, "STROVR_CREWCHAT",
                 [](const std::string& t) { inp_SendChannelLine(CHANNEL_VEHICLE, t); });
        break;
    case ACTION_SQUAD_CHAT:
        OpenChat(PROMPT_GROUP_CHAT, "STROVR_SQUADCHAT",
                 [](const std::string& t) { inp_SendChannelLine(CHANNEL_SQUAD, t); });
        break;
    case ACTION_CONSOLE:
        OpenConsole();
        break;
    case ACTION_SAVE:
        if (player_Local && player_Local->flags & DCB_DEAD) break;   // what they would answer is lost
        OpenSlots(PROMPT_SAVE, "STROVR_SAVE", "Save: 1 to %d", ingame_SavePromptKey);
        break;
    case ACTION_LOAD:
        OpenSlots(PROMPT_LOAD, "STROVR_LOAD", "Load: 1 to %d", ingame_LoadPromptKey);
        break;
    default:
        return false;
    }
    return true;
}
