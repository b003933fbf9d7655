#include "game/actions/actions.h"
#include "core/bytes/crc.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "game/actions/action_list.h"
#include <algorithm>
#include <array>
#include <charconv>

static constexpr const char* KEY_LIST = "keylist.def";

// Who walks has the same fingers on every keyboard: these are keys in one place, whatever is printed on them.
using WalkingKeys = std::array<uint16_t, 4>;
static constexpr WalkingKeys US_WALKING_KEYS = {'W', 'A', 'S', 'D'};

static struct {
    std::array<InputAction, INPUT_ACTIONS> current, defaults;
    WalkingKeys walking = US_WALKING_KEYS;   // of the keyboard for which the defaults were made
} actions;

InputAction& inp_GetAction(int command) {
    return actions.current[static_cast<size_t>(command >= 0 && command < INPUT_ACTIONS ? command : 0)];
}
const InputAction& inp_GetDefaultAction(int command) {
    return actions.defaults[static_cast<size_t>(command >= 0 && command < INPUT_ACTIONS ? command : 0)];
}

int inp_FindAction(std::string_view name) {
    if (name.empty()) return -1;
    for (const InputAction& action : actions.current)
        if (name_Same(action.name, name)) return action.command;
    uint32_t crc = crc_Compute(name.data(), name.size());
    for (const InputAction& action : actions.current)
        if (action.nameCrc == crc) return action.command;
    return -1;
}

// One of the words of a binding.
static bool ParseKey(std::string_view word, InputAction* action) {
    uint16_t modifier = 0;
    static constexpr struct {
        std::string_view prefix;
        uint16_t key;
    } MODIFIERS[] = {{"CTRL-", KEY_CTRL}, {"SHIFT-", KEY_SHIFT}, {"ALT-", KEY_ALT}};
    for (const auto& m : MODIFIERS)
        if (word.size() > m.prefix.size() && name_Same(word.substr(0, m.prefix.size()), m.prefix)) {
            modifier = m.key;
            word.remove_prefix(m.prefix.size());
            break;
        }

    static constexpr struct {
        std::string_view name;
        uint16_t button;
    } BUTTONS[] = {{"MOUSE1", BUTTON_LEFT},         {"MOUSE2", BUTTON_RIGHT},  {"MOUSE3", BUTTON_MIDDLE},
                   {"MOUSE4", BUTTON_SIDE_1},       {"MOUSE5", BUTTON_SIDE_2}, {"WHEELUP", BUTTON_WHEEL_UP},
                   {"WHEELDOWN", BUTTON_WHEEL_DOWN}};
    for (const auto& b : BUTTONS)
        if (name_Same(word, b.name)) {
            action->mouse = b.button;
            action->modifier[2] = modifier;
            return true;
        }
    if (word.size() > 3 && name_Same(word.substr(0, 3), "JOY")) {
        int button = 0;
        std::from_chars(word.data() + 3, word.data() + word.size(), button);
        if (button < 1 || button > PAD_BUTTONS) return false;
        action->joystick = static_cast<uint8_t>(button);
        return true;
    }
    int code = inp_FindKey(word);
    int slot = action->key[0] ? 1 : 0;
    if (!code || action->key[slot]) return false;
    action->key[slot] = static_cast<uint16_t>(code);
    action->modifier[slot] = modifier;
    return true;
}

bool inp_ParseBinding(std::string_view text, InputAction* action) {
    InputAction parsed = *action;
    parsed.key[0] = parsed.key[1] = parsed.mouse = parsed.joystick = 0;
    parsed.modifier[0] = parsed.modifier[1] = parsed.modifier[2] = 0;
    while (!text.empty()) {
        size_t end = text.find(' ');
        std::string_view word = text.substr(0, end);
        text = end == text.npos ? std::string_view() : text.substr(end + 1);
        if (!word.empty() && !ParseKey(word, &parsed)) return false;
    }
    *action = parsed;
    return true;
}

// "walk_forward W ARROWUP": an action's name and its keys. An action without a line keeps its own.
static int OnKeyListLine(const AsciiLine* line, int number) {
    if (!line) return 0;
    int command = inp_FindAction(line->token[0]);
    std::string keys;
    for (int i = 1; i < line->count; ++i) keys.append(line->token[i]).append(" ");
    if (command < 0 || !inp_ParseBinding(keys, &actions.current[static_cast<size_t>(command)]))
        log_Problem("%s line %d: no such action or key", KEY_LIST, number);
    return 0;
}

static WalkingKeys FindWalkingKeys() {
    WalkingKeys keys;
    std::ranges::transform(US_WALKING_KEYS, keys.begin(), [](int key) { return key_AtPlaceOf(key); });
    return keys;
}

bool inp_IsKeyboardNew() { return FindWalkingKeys() != actions.walking; }

uint16_t inp_KeyHere(uint16_t key) {
    const WalkingKeys &us = US_WALKING_KEYS, &here = actions.walking;
    if (auto walks = std::ranges::find(us, key); walks != us.end())
        return here[static_cast<size_t>(walks - us.begin())];
    // What lay on a key that walks here goes where that one came from; and on, if that one walks, too.
    for (auto taken = std::ranges::find(here, key); taken != here.end(); taken = std::ranges::find(here, key))
        key = us[static_cast<size_t>(taken - here.begin())];
    return key;
}

void inp_ResetActions() {
    actions.walking = FindWalkingKeys();
    for (int i = 0; i < INPUT_ACTIONS; ++i) {
        actions.current[static_cast<size_t>(i)] = {};
        actions.current[static_cast<size_t>(i)].command = static_cast<uint16_t>(i);
    }
    for (int i = 0; i < ACTION_LIST_COUNT; ++i) {
        const ActionRow& row = ACTION_LIST[i];
        InputAction& action = actions.current[static_cast<size_t>(row.command)];
        action.flags = row.flags;
        action.group = row.group;
        action.display = row.display;
        action.name = row.name;
        action.nameCrc = *row.name ? crc_Compute(row.name, action.name.size()) : row.nameCrc;
        inp_ParseBinding(row.keys, &action);
        for (uint16_t& key : action.key) key = inp_KeyHere(key);
    }
    DiskFirst beside;
    if (file_ExistsAny(KEY_LIST)) ParseASCIIFile(KEY_LIST, OnKeyListLine, KEY_DEFINITIONS);
    actions.defaults = actions.current;
    inp_BuildBindLists();
}
