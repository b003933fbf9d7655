// Radio messages and emotes: the name of each of the ten numbers, which depends on who speaks and where they are.
// The name is the key of its text, and with the speaker's voice before it that of its sound.
// Safe without a device.
#pragma once
#include <string>
#include <string_view>

struct DCB;

enum MessageNameFlag {
    NAME_WITH_VOICE = 0x1,
    NAME_RADIO = 0x2,   // else an emote
    NAME_FOR_MENU = 0x4,
    NAME_EMOTE_NUMBERS = 0x8,   // seven are the same for everybody
};
inline constexpr int RADIO_FIXED = 8, EMOTES_FIXED = 7, MESSAGE_NUMBERS = 10;

std::string overlay_BuildMessageName(int number, int flags, const DCB* speaker);
// The same, but a name without a recording of its own is replaced by one that has.
std::string overlay_GetMessageSoundName(int number, int flags, const DCB* speaker);
const char* overlay_GetMacroText(std::string_view key, const char* otherwise);

// Who is shown the speaker on their map.
enum RadioAction {
    RADIO_MARK_ONLY = -1,
    RADIO_NO_ACTION = 0,
    RADIO_NEEDS_RIDE = 1,
    RADIO_MEDIC = 2,
    RADIO_ENGINEER = 3,
    RADIO_BOARD_CRAFT = 4,
    RADIO_BOARD_VEHICLE = 5,
    RADIO_TO_CREW = 6,
    RADIO_TO_NEARBY = 7,
};
struct RadioMessage {
    const char* name;
    int action;           // RadioAction
    int value;            // its range, in metres
    int extra1, extra2;   // of the mark that it sets: seconds and TrackerType; 0: none
};
const RadioMessage* overlay_FindRadioMessage(int number, const DCB* speaker);   // null: it is only words
