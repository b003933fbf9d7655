// The scripts' vocabulary: what a script can name. Three fixed tables, whose order is part of the protocol: a keyword
// goes to the clients under its number.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct DCB;

// How an argument is written, read and shown.
enum WacType : uint8_t {
    TYPE_NONE,
    TYPE_VALUE,   // of any kind
    TYPE_NUMBER,
    TYPE_RED,
    TYPE_GREEN,
    TYPE_BLUE,
    TYPE_DISTANCE,   // 16.16 metres
    TYPE_HEADING,    // degrees of the compass
    TYPE_SECONDS,
    TYPE_HOUR,   // in minutes
    TYPE_METERS,
    TYPE_SSN,     // an object's handle
    TYPE_GROUP,   // a script group's number
    TYPE_TEAM,
    TYPE_AREA,
    TYPE_TARGET,   // key of an effect marker
    TYPE_WPLIST,   // route
    TYPE_TEXT,
    TYPE_FILENAME,
    TYPE_SOUNDSET,
    TYPE_TEXTTOKEN,
    TYPE_FACE,
    TYPE_FX,
    TYPE_AMMO,
    TYPE_ANIM,
    TYPE_CHEAT,   // on or off
    TYPE_IFNAME,
    TYPE_VARIABLE,
    WAC_TYPES,
};
extern const char* const wac_TypeNames[WAC_TYPES];
constexpr bool wac_IsText(int type) { return type == TYPE_TEXT || type == TYPE_FILENAME; }

// The arguments of a call. What a text or a variable is passed as stands beside the values.
inline constexpr int WAC_ARGUMENTS = 4;
struct WacCall {
    int32_t value[WAC_ARGUMENTS] = {};
    std::string_view text;
    int32_t* variable = nullptr;
};
using WacHandler = int32_t (*)(const WacCall& call);

enum WacKind : uint8_t {
    KIND_TRIGGER = 1,
    KIND_ACTION = 2,
    KIND_DEBUG = 4,
    KIND_ALL_CLIENTS = 8,    // runs on the host and on every client
    KIND_LOOP_PLAYER = 16,   // runs where the player of the loop plays
};

struct WacKeyword {
    uint8_t kind;   // WacKind; the compiler takes each in any place
    const char* name;
    WacHandler handler;
    WacType types[WAC_ARGUMENTS];   // those that are used come first

    constexpr int Count() const {
        int count = 0;
        while (count < WAC_ARGUMENTS && types[count] != TYPE_NONE) ++count;
        return count;
    }
};
std::span<const WacKeyword> wac_Keywords();

int wac_FindKeyword(std::string_view name);   // -1: no such
int wac_FirstRowOfHandler(int number);        // the number that clients know it by
std::string wac_KeywordUsage(int number);     // "  elapse (seconds)"

struct WacSystemVariable {
    const char* name;
    WacType type;
    int32_t* cell;   // where the value itself lives
};
std::span<const WacSystemVariable> wac_SystemVariables();
int wac_FindSystemVariable(std::string_view name);   // -1: no such
