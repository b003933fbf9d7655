// Messages that are read or heard: text lines, canned notices and sounds.
#pragma once
#include "net/messages/message.h"
#include <array>

// Chooses the log and the colour.
enum TextChannel : uint8_t {
    CHANNEL_SERVER = 0,
    CHANNEL_ALL = 1,
    CHANNEL_TEAM = 2,
    CHANNEL_PRIVATE = 3,
    CHANNEL_RED = 4,
    CHANNEL_BLUE = 5,
    CHANNEL_NOTICE = 6,
    CHANNEL_BROADCAST = 7,
    CHANNEL_DEBUG = 8,
    CHANNEL_COMMAND = 9,
    CHANNEL_LOBBY = 10,
    CHANNEL_VEHICLE = 11,
    CHANNEL_SQUAD = 12,
    CHANNEL_NEAR = 13,
    CHANNEL_LOG = 14,
};

inline constexpr uint32_t LINE_PERIOD = 1000;   // milliseconds; who writes faster waits

// | TextChannel, 1 | text |
struct TextRequest {
    static constexpr uint8_t ID = 13;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    int channel = CHANNEL_ALL;
    std::string text;

    void Describe(auto& fields) {
        fields.U8(channel);
        fields.Text(text, PAGE_MOST);
    }
};

// | TextChannel, 1 | sender's slot, NOBODY for the server | text |
struct TextMessage {
    static constexpr uint8_t ID = 20;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    int channel = CHANNEL_SERVER, sender = NOBODY;
    std::string text;

    void Describe(auto& fields) {
        fields.U8(channel);
        fields.U8(sender);
        fields.Text(text, PAGE_MOST);
    }
};

// "1 of 3" is the first of three wordings; "blue, red" the first of a pair, for teams 1 and 2.
// Our server never sends those marked with a star: it says a change of sides in a text, and tells whom it moves when
// they come in; no medic promises to come, and no rule rewards long shots. Others may, and the client has words for
// them.
enum CannedCode : uint8_t {
    CANNED_SUICIDE = 1,        // 1 of 3
    CANNED_KILL = 4,           // 1 of 3
    CANNED_TEAM_KILL = 7,      // 1 of 3
    CANNED_HEAD_SHOT = 10,     // 1 of 3
    CANNED_KNIFE = 13,         // 1 of 3
    CANNED_OUT_OF_GAME = 16,   // 1 of 3
    CANNED_FLAG_CAPTURED = 19,
    CANNED_FLAG_TAKEN = 20,
    CANNED_FLAG_SAVED = 21,
    CANNED_DIED = 22,   // 1 of 2
    CANNED_CARRIER_KILLED = 24,
    CANNED_FELL = 25,
    CANNED_DROWNED = 26,
    CANNED_CHANGED_SIDES = 27,   // *, to blue, red, yellow, violet
    CANNED_SIDES_EVENED = 31,    // *
    CANNED_MULTIPLE_KILL = 32,   // 1 of 3
    CANNED_FLAG_RETURNED = 35,   // blue, red, neutral
    CANNED_REVIVED = 38,
    CANNED_MEDIC_COMES = 39,      // *
    CANNED_TEAM_KILLS = 40,       // a warning, to who has done it
    CANNED_POINT_ATTACKED = 41,   // blue, red
    CANNED_POINT_TAKEN = 43,      // blue, red
    CANNED_HEALED = 45,
    CANNED_LONG_SHOT = 46,       // *, x: the points that it earned
    CANNED_OWN_LONG_SHOT = 47,   // *, likewise, for whoever fired it
    CANNED_TARGET_MARKED = 48,
    CANNED_SPECIAL_KILL = 49,
    CANNED_ZONE_LOST = 50,
    CANNED_ZONE_WON = 51,
    CANNED_LEVEL_LOST = 52,   // a whole zone
    CANNED_LEVEL_WON = 53,
    CANNED_ZONE_ATTACKED = 54,   // blue, red
    CANNED_ZONE_TAKEN = 56,      // blue, red
    CANNED_NEXT_ZONE = 58,
    CANNED_ZONE_SECURED = 59,
    CANNED_ZONE_WEAKENED = 60,
    CANNED_FLAG_DROPPED = 61,   // c: the side that carried it. Ours alone sends it, and it is only heard
};

// | CannedCode, 1 | subjects, 3 x 1: mostly indexes among the people | x, y in whole metres, 2 each |
struct CannedMessage {
    static constexpr uint8_t ID = 30;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int code = 0;
    int a = NOBODY, b = NOBODY, c = NOBODY;
    int x = 0, y = 0;

    void Describe(auto& fields) {
        for (int* byte : {&code, &a, &b, &c}) fields.U8(*byte);
        fields.I16(x);
        fields.I16(y);
    }
};

// | kind, 1 | name of the sound | with PLACED: place |
struct SoundMessage {
    static constexpr uint8_t ID = 52;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Kind : uint8_t { EVERYWHERE, PLACED };
    uint8_t kind = PLACED;
    std::string name;
    FixedVec position;

    void Describe(auto& fields) {
        fields.U8(kind);
        fields.Text(name, LINE_MOST);
        if (kind == PLACED) fields.Place(position);
    }
};

// --- What is called out

// | 1 to 10, 2 |
struct CallBody {
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    int code = 0;
    void Describe(auto& fields) { fields.U16(code); }
};
struct RadioRequest : CallBody {
    static constexpr uint8_t ID = 19;
};
struct EmoteRequest : CallBody {
    static constexpr uint8_t ID = 20;
};
// | code, 1 | speaker's index among the people, 1 | index of the place where they are, -1 for none; 2 |
struct RadioCallMessage {
    static constexpr uint8_t ID = 109;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    int code = 0, person = NOBODY, location = -1;
    void Describe(auto& fields) {
        fields.U8(code);
        fields.U8(person);
        fields.I16(location);
    }
};
// | code, 1 | speaker's index among the people, 1 | 0, 2 |
struct EmoteMessage {
    static constexpr uint8_t ID = 45;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    int code = 0, person = NOBODY;
    void Describe(auto& fields) {
        fields.U8(code);
        fields.U8(person);
        fields.Zeros(2);
    }
};
// | the caller's handle, 4 |
struct MedicRequest {
    static constexpr uint8_t ID = 46;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    uint32_t player = NO_HANDLE;
    void Describe(auto& fields) { fields.U32(player); }
};

// --- The console

// | line, text |
struct LineBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string line;
    void Describe(auto& fields) { fields.Text(line, PAGE_MOST); }
};
struct ConsoleRequest : LineBody {   // as typed
    static constexpr uint8_t ID = 4;
};
struct ConsoleMessage : LineBody {   // the server has no such command: the client runs the line itself
    static constexpr uint8_t ID = 6;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
};
struct AdminRequest : LineBody {   // for the server's administration
    static constexpr uint8_t ID = 36;
};
struct ClientCommandMessage : LineBody {   // of the few that a client takes from its server
    static constexpr uint8_t ID = 36;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
};

// A command of the server that clients know only once it tells them. Word and arguments travel scrambled.
// | key, 1 | length, 1 | word, 8 |
struct CommandWordMessage {
    static constexpr uint8_t ID = 42;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr uint8_t MASK = 0x9B;   // over each character
    uint8_t key = 0, length = 0;
    std::array<uint8_t, 8> word = {};
    void Describe(auto& fields) {
        fields.U8(key);
        fields.U8(length);
        for (uint8_t& character : word) fields.U8(character);
    }
};
// | key, 1 | rest of the line, text |
struct CommandWordRequest {
    static constexpr uint8_t ID = 7;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    static constexpr uint8_t MASK = 0xC1;   // over each character, its halves swapped; never gives a NUL for text
    uint8_t key = 0;
    std::string arguments;
    void Describe(auto& fields) {
        fields.U8(key);
        fields.Text(arguments, LINE_MOST);
    }
};

// --- Two input actions whose number a server is told; ours does nothing with it

// | the action's number, 4 |
struct SystemBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int value = 0;
    void Describe(auto& fields) { fields.U32(value); }
};
struct SystemRequestA : SystemBody {
    static constexpr uint8_t ID = 57;
};
struct SystemRequestB : SystemBody {
    static constexpr uint8_t ID = 62;
};
