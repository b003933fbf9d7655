/*
 * Turns a profile's bindings into a sorted list for display and back again, and supplies the steps
 * in between: finding clashes, making texts, assigning and clearing. Nothing is kept here between
 * calls; the caller owns the list and hands it in each time. Every entry carries its original
 * position, so the list can be written back in the profile's order however it was sorted.
 * Throughout, a key, mouse or joystick code of 0 means that nothing is bound.
 */
#include "menu/screens/options/bindings.h"
#include "combat/weapons/defs/carryitems.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/text/gametext.h"
#include <algorithm>

// Indexed by the low 16 bits of a binding's section, so the order of these names must follow the
// section numbers.
static constexpr const char* SECTION_KEYS[] = {"HS_NULL", "HS_MOVE",  "HS_WEAP",    "HS_CAM",      "HS_MAP",
                                               "HS_COMM", "HS_SRVR",  "HS_JQ",      "HS_CINE",     "HS_CHEAT",
                                               "HS_SYS",  "HS_DEBUG", "HS_WINGMAN", "HS_SPECTATOR"};

// ---- The copy ----

ControlList ctrl_BuildWorkingCopy(const std::vector<ProfileBinding>& bindings) {
    ControlList list;
    // The size before the push is the entry's index in the profile: 0, 1, 2 and so on.
    for (const ProfileBinding& binding : bindings) list.push_back({binding, list.size()});
    auto rank = [](const ControlEntry& entry) {
        uint32_t order = entry.binding.order;
        // An order of 0 counts as none and goes last: orders 0, 2, 1 within a section come out as
        // 1, 2, 0.
        return std::pair(entry.binding.section & 0xFFFF, order ? order : UINT32_MAX);
    };
    // Stable, so entries of equal rank stay in the profile's order.
    std::ranges::stable_sort(list, {}, rank);
    return list;
}

std::vector<ProfileBinding> ctrl_WriteBack(const ControlList& list) {
    // Relies on the places being exactly 0 to size - 1. Were an entry dropped from the list, the
    // highest place would index past the end.
    std::vector<ProfileBinding> bindings(list.size());
    for (const ControlEntry& entry : list) bindings[entry.place] = entry.binding;
    return bindings;
}

// ---- Clashes ----

static bool IsRebindable(const ProfileBinding& b) {
    return b.flags & (AF_BINDABLE | AF_BINDABLE_SPECTATOR) && wpn_IsKeyListed(b.id, b.flags);
}

// Two actions that can never be meant at the same moment may share a key. The flags are tried both
// ways round, so the order of the arguments does not matter.
static bool AreExclusive(const ProfileBinding& a, const ProfileBinding& b) {
    auto parts = [&](uint32_t one, uint32_t other) {
        return ((a.flags & one) && (b.flags & other)) || ((a.flags & other) && (b.flags & one));
    };
    return parts(AF_NEVER_ON_FOOT, AF_ON_FOOT) || parts(AF_PLAYING, AF_SPECTATING);
}

static bool ShareKey(const ProfileBinding& a, const ProfileBinding& b) {
    // Either slot of one may match either slot of the other, but the modifier has to match as
    // well: a key with Ctrl does not clash with the same key alone.
    for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 2; ++j)
            if (b.key[j] && b.key[j] == a.key[i] && b.modifier[j] == a.modifier[i]) return true;
    return false;
}

bool ctrl_Clash(const ProfileBinding& a, const ProfileBinding& b) {
    // Both must have the same one of the two flags; one action on foot and one in a vehicle do not
    // meet.
    bool sameContext = a.flags & b.flags & (AF_ON_FOOT | AF_IN_VEHICLE);
    if (!IsRebindable(a) || !IsRebindable(b) || !sameContext || AreExclusive(a, b)) return false;
    return ShareKey(a, b) || (b.mouse && b.mouse == a.mouse && b.mouseModifier == a.mouseModifier) ||
           (b.joystick && b.joystick == a.joystick && b.joystickModifier == a.joystickModifier);
}

bool ctrl_IsClashing(const ControlList& list, size_t index) {
    // The entry itself is skipped, as anything bound would clash with itself.
    for (size_t other = 0; other < list.size(); ++other)
        if (other != index && ctrl_Clash(list[index].binding, list[other].binding)) return true;
    return false;
}

// ---- Texts ----

std::string ctrl_FormatBinding(const ProfileBinding& binding, ControlDevice device) {
    // Only the asked device's fields are filled in, so the text leaves out what is bound on the
    // others.
    InputAction only;
    if (device == DEVICE_KEYBOARD) {
        std::ranges::copy(binding.key, only.key);
        std::ranges::copy(binding.modifier, only.modifier);
    } else if (device == DEVICE_MOUSE) {
        only.mouse = binding.mouse;
        // The mouse's modifier comes after those of the two key slots.
        only.modifier[2] = binding.mouseModifier;
    } else {
        only.joystick = binding.joystick;
    }
    return inp_FormatBinding(only);
}

std::string ctrl_Describe(const ProfileBinding& binding) {
    return text_GetKeyHelpString("Text", binding.description, inp_GetAction(binding.action).display.c_str());
}

const char* ctrl_SectionKey(const ProfileBinding& binding) {
    uint32_t section = binding.section & 0xFFFF;
    return section < std::size(SECTION_KEYS) ? SECTION_KEYS[section] : "";
}

// ---- Changes ----

// Its place on the keyboard gives a different character on each layout, so it is left to the system.
static constexpr int KEY_NEVER_BOUND = 222;

bool ctrl_AssignKey(ProfileBinding* binding, uint32_t event) {
    int code = key_IsEnter(event) ? KEY_PAD_ENTER : key_Code(event);
    // Ctrl without its own flag is refused, which keeps the capture waiting, so that the next key
    // can be taken with Ctrl as its modifier.
    bool ctrlAsPrefix = code == KEY_CTRL && !(event & KEYEVENT_CTRL);
    if (code == 0 || code == KEY_NEVER_BOUND || ctrlAsPrefix) return false;
    auto key = static_cast<uint16_t>(code);
    // The whole upper half is compared, not a single bit: Ctrl along with another upper flag gives
    // no modifier.
    uint16_t modifier = event >> 16 == KEYEVENT_CTRL >> 16 ? uint16_t{KEY_CTRL} : uint16_t{0};

    uint16_t(&keys)[2] = binding->key, (&modifiers)[2] = binding->modifier;
    auto has = [&](int slot) { return keys[slot] == key && modifiers[slot] == modifier; };
    auto set = [&](int slot, uint16_t newKey, uint16_t newModifier) {
        keys[slot] = newKey;
        modifiers[slot] = newModifier;
    };
    // Pressing a key that is already bound makes it the only one: with A and B bound, B leaves B
    // in the first slot and empties the second.
    if (has(0)) {
        set(1, 0, 0);
    } else if (has(1)) {
        set(0, key, modifier);
        set(1, 0, 0);
    } else {
        // Starting from nothing, A goes to slot 0 and B to slot 1. With both taken, C replaces A,
        // which leaves C and B.
        bool oneIsFree = !keys[0] != !keys[1];
        set(oneIsFree ? 1 : 0, key, modifier);
    }
    return true;
}

// The modifiers go along with the codes, and the other devices' bindings stay.
void ctrl_Clear(ProfileBinding* binding, ControlDevice device) {
    if (device == DEVICE_KEYBOARD) {
        std::ranges::fill(binding->key, 0);
        std::ranges::fill(binding->modifier, 0);
    } else if (device == DEVICE_MOUSE) {
        binding->mouse = binding->mouseModifier = 0;
    } else {
        binding->joystick = binding->joystickModifier = 0;
    }
}
