// Input actions: everything that a player can do with a key or a button, 768 of them, numbered.
// The numbers go into recordings and over the network, so they never change. action_list.cpp has them all with their
// default keys; a player's profile replaces those.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr int INPUT_ACTIONS = 768;

// Numbers that other modules name. The rest of the list is in action_list.cpp.
enum ActionId : int {
    ACTION_MENU = 1,
    ACTION_CHAT = 2,
    ACTION_LEAVE = 3,
    ACTION_TEAM_CHAT = 4,
    ACTION_CONSOLE = 5,
    ACTION_TOGGLE_SCOPE = 6,
    ACTION_SCREENSHOT = 7,
    ACTION_TEXT_SCREEN = 8,
    ACTION_FILM = 9,
    ACTION_KILL_LIST = 10,
    ACTION_HISTORY = 11,
    ACTION_RESPAWN = 12,
    ACTION_CROSSHAIR = 13,
    ACTION_HIDE_GUN = 14,
    ACTION_RADIO = 15,
    ACTION_EMOTES = 16,
    ACTION_INFO_PAGES = 17,
    ACTION_PAUSE = 18,
    ACTION_HUD_DETAIL = 19,
    ACTION_OBJECTIVES = 20,
    ACTION_BRIEFING = 21,
    ACTION_KEY_HELP = 22,
    ACTION_PAGE_UP = 23,
    ACTION_PAGE_DOWN = 24,
    ACTION_FRIENDLY_TAGS = 25,
    ACTION_BINOCULARS = 26,
    ACTION_TEXT_COLOUR = 27,
    ACTION_MAP = 28,
    ACTION_VERBOSE = 29,
    ACTION_NEXT_WAYPOINT = 30,
    ACTION_FRAME_RATE = 31,
    ACTION_SAVE = 32,
    ACTION_LOAD = 33,
    ACTION_SCORE_PANEL = 34,
    ACTION_CHASE_VIEW = 35,
    ACTION_GAME_ENDED = 36,
    ACTION_NEAR_CHAT = 37,
    ACTION_CREW_CHAT = 38,
    ACTION_SQUAD_CHAT = 39,
    ACTION_ASK_TO_LEAVE = 40,
    ACTION_NIGHT_VISION = 41,
    ACTION_GIVE_UP = 42,
    ACTION_SCOPE_SCALE = 49,
    ACTION_NVG_GAIN_UP = 56,
    ACTION_NVG_GAIN_DOWN = 57,
    ACTION_LAST_GAME = 108,
    ACTION_PUNT_COUNTERS = 109,
    ACTION_BAN_PLAYER = 110,
    ACTION_LOCK_SERVER = 111,
    ACTION_PLAYER_PANEL = 112,
    ACTION_END_GAME = 113,
    ACTION_NETWORK_DELAY = 114,
    ACTION_PUBLISH_PLAYERS = 115,
    ACTION_RESET_AMMO = 120,
    ACTION_UNLIMITED_AMMO = 121,
    ACTION_FULL_HEALTH = 122,
    ACTION_HIDDEN_TOGGLE = 123,
    ACTION_FULL_MANA = 125,
    ACTION_SHOW_PARTICLES = 130,
    ACTION_SKINNED_PATH = 131,
    ACTION_SYSTEM_A = 132,
    ACTION_SYSTEM_B = 133,
    ACTION_DEBUG_PAGE = 134,
    ACTION_CINE_EDITOR = 135,
    ACTION_DEBUG_SWITCH = 136,
    ACTION_LEAN_RIGHT = 147,
    ACTION_LEAN_LEFT = 148,
    ACTION_FIRE = 149,
    ACTION_THROW = 150,
    ACTION_BACK = 151,
    ACTION_FORWARD = 152,
    ACTION_JUMP = 153,
    ACTION_LOOK_DOWN = 154,
    ACTION_LOOK_UP = 155,
    ACTION_STRAFE_LEFT = 156,
    ACTION_STRAFE_RIGHT = 157,
    ACTION_TURN_LEFT = 158,
    ACTION_TURN_RIGHT = 159,
    ACTION_LOOK_AHEAD = 161,
    ACTION_LOOK_PITCH = 164,
    ACTION_LOOK_PITCH_BACK = 165,
    ACTION_LOOK_HEADING = 166,
    ACTION_LOOK_HEADING_BACK = 167,
    ACTION_CROUCH = 169,
    ACTION_PRONE = 170,
    ACTION_STAND = 172,
    ACTION_FREE_LOOK = 176,
    ACTION_USE = 177,
    ACTION_LOOK_AROUND_UP = 178,
    ACTION_LOOK_AROUND_DOWN = 179,
    ACTION_LOOK_AROUND_LEFT = 180,
    ACTION_LOOK_AROUND_RIGHT = 181,
    ACTION_SEAT_1 = 182,
    ACTION_WEAPONS = 200,
    ACTION_RELOAD = 211,
    ACTION_CYCLE_PREVIOUS = 212,
    ACTION_CYCLE_NEXT = 214,
    ACTION_MAGNIFICATION = 215,
    ACTION_SIGHTS_DOT = 216,
    ACTION_MEDIC = 217,
    ACTION_SPECIAL_WEAPON = 220,
    ACTION_COMMAND_MAP = 221,
    ACTION_ZERO_UP = 222,
    ACTION_ZERO_DOWN = 223,
    ACTION_SPECTATOR_MODE = 401,
    ACTION_SPECTATOR_NEXT = 402,
    ACTION_SPECTATOR_PREVIOUS = 403,
    ACTION_CAMERA_LEFT = 405,
    ACTION_CAMERA_RIGHT = 406,
    ACTION_CAMERA_UP = 407,
    ACTION_CAMERA_DOWN = 408,
    ACTION_CAMERA_FORWARD = 409,
    ACTION_CAMERA_BACK = 410,
    ACTION_LAST_MOVE = 425,
};

enum ActionFlag : uint32_t {
    AF_ON_FOOT = 0x1,   // neither this nor the next: everywhere
    AF_IN_VEHICLE = 0x2,
    AF_REPORT = 0x10,       // the server is told of its use
    AF_NOT_BY_KEY = 0x20,   // in no list of keys, unless there is a weapon for it (wpn_IsKeyListed)
    AF_NEVER_ON_FOOT = 0x40,
    AF_HELD = 0x100,         // runs every tick while its key is down
    AF_RELEASE = 0x200,      // runs once more when its key goes up
    AF_REVERSIBLE = 0x400,   // goes the other way with Shift
    AF_BINDABLE = 0x800,
    AF_WHILE_PAUSED = 0x1000,
    AF_TOGGLED = 0x4000,   // pressed once it runs every tick, until a movement or the next press ends it
    AF_HIDDEN = 0x2000,    // its name is not stored: whoever knows it can type it
    AF_BINDABLE_SPECTATOR = 0x4000000,
    AF_PLAYING = 0x20000000,   // only one of these two can be meant by a key
    AF_SPECTATING = 0x40000000,
};

enum ActionGroup : uint8_t {
    AG_NONE,
    AG_MOVEMENT,
    AG_WEAPONS,
    AG_VIEW,
    AG_MAP,
    AG_TALK,
    AG_SERVER,
    AG_QUEUE,
    AG_CINEMATICS,
    AG_HIDDEN,
    AG_SYSTEM,
    AG_DEBUG,
    AG_WINGMAN,
    AG_SPECTATOR,
};

struct InputAction {
    uint16_t command = 0;   // its own number
    uint32_t flags = 0;
    ActionGroup group = AG_NONE;
    uint16_t key[2] = {};        // key codes, 269 the keypad's Enter; 0: none
    uint16_t mouse = 0;          // one MouseButton
    uint8_t joystick = 0;        // button + 1
    uint16_t modifier[3] = {};   // KEY_CTRL, KEY_SHIFT, KEY_ALT: of key 1, of key 2, of the mouse button
    std::string display;         // shown when the key help has no text for it; begins with "!"
    std::string name;            // as configuration, tips and the console write it; empty for hidden ones
    uint32_t nameCrc = 0;
};

// The defaults, then those of the key list "keylist.def" where there is one. Letters are what is printed on the keys;
// but W, A, S and D change places with those that lie where a US keyboard has them.
void inp_ResetActions();
bool inp_IsKeyboardNew();                  // the defaults were made for another one
uint16_t inp_KeyHere(uint16_t key);        // that takes the part of a US keyboard's key
InputAction& inp_GetAction(int command);   // an unknown number gives action 0, which does nothing
const InputAction& inp_GetDefaultAction(int command);
int inp_FindAction(std::string_view name);   // in any case, or by the name's checksum; -1: none
void inp_BuildBindLists();                   // after any change of keys, before the next tick

inline constexpr int KEY_CODES = 270;
inline constexpr int KEY_PAD_ENTER = 269;
// "CTRL-R MOUSE3 JOY1" as the key list has it; false leaves the action as it was.
bool inp_ParseBinding(std::string_view text, InputAction* action);
// Code 1 to 269; false and two empty names for a code without a key.
bool inp_GetKeyName(int code, std::string* name, std::string* display);
int inp_FindKey(std::string_view name);                     // 0: none
std::string inp_FormatBinding(const InputAction& action);   // "Ctrl-R or Middle"; "" when it has none
std::string inp_FormatBinding(int command);
std::string inp_NameKeys(std::string_view text);   // for a text with tags: "$jump$" becomes that action's first key
