// What a token means: numbers, variables, and the names of everything that a mission has.
#include "core/text/names.h"
#include "audio/game/sound.h"
#include "combat/weapons/ammo/ammodef.h"
#include "game/text/gametext.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "render/faces/faces.h"
#include "world/models/animmap.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr size_t NUMBERS_MOST = 512, TEXT_BYTES = 4096;
constexpr double FOOT = 21501;   // as the scripts' authors have always had it

struct Parser {
    std::string_view token;
    WacType wanted;
    const WacPlace& place;

    void Report(std::string_view message) const {
        if (wanted != TYPE_NONE) wac_ReportError(place, message);
    }
};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

double Decimal(std::string_view text) {
    double value = 0;
    // Reads as far as the number goes: "12.5M" gives 12.5, and "1E3" gives 1, as the fixed format
    // takes no exponent. Text without a number leaves the 0.
    std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    return std::isfinite(value) ? value : 0;   // it knows "-inf", too
}

// Clamped first, because a double beyond the range of int32_t must not be cast. The cast cuts
// towards zero: 2.9 gives 2.
int32_t Whole(double value) { return static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

uint32_t AddNumber(int32_t value, const Parser& parser) {
    std::vector<int32_t>& numbers = wac_Program.numbers;
    // Equal numbers share one entry.
    auto known = std::find(numbers.begin(), numbers.end(), value);
    if (known == numbers.end() && numbers.size() == NUMBERS_MOST) {
        parser.Report("Out of num space");
        // The last entry gives way: the reference stays in range, but earlier words that point to
        // this entry now read the new value.
        known = numbers.end() - 1;
        *known = value;
    } else if (known == numbers.end()) {
        known = numbers.insert(known, value);
    }
    return wac_MakeReference(STORE_NUMBER, static_cast<size_t>(known - numbers.begin()));
}

uint32_t AddText(std::string_view text, const Parser& parser) {
    std::string& texts = wac_Program.texts;
    if (texts.size() + text.size() + 1 > TEXT_BYTES) {
        parser.Report("Out of string space");
        return NO_TEXT;
    }
    // The reference is the byte where the text starts. When "HELLO" stands at 0, its zero byte is
    // at 5 and the next text starts at 6.
    size_t start = texts.size();
    texts.append(text).push_back('\0');
    return wac_MakeReference(STORE_TEXT, start);
}

// --- Variables

template <typename List> std::optional<size_t> FindByName(const List& list, std::string_view name) {
    for (size_t i = 0; i < list.size(); ++i)
        if (!list[i].name.empty() && name_Same(list[i].name, name)) return i;
    return {};
}

// "V12", "G12" and "M12"
std::optional<WacArgument> Numbered(const Parser& parser) {
    std::string_view token = parser.token;
    // The digit keeps names such as "G_X" from being read as a numbered variable.
    if (token.size() < 2 || !IsDigit(token[1])) return {};
    uint32_t number = UINT32_MAX;   // stays so when it is too long
    std::from_chars(token.data() + 1, token.data() + token.size(), number);
    if (token[0] == 'M') return WacArgument{wac_MakeReference(STORE_MUSIC, std::min(number, 0xFFFFu)), true};
    if (token[0] != 'V' && token[0] != 'G') return {};
    // Reported, then clamped, so that the reference stays in range. A music number is cut to 65535
    // without a report.
    if (number >= WAC_VARIABLES) parser.Report(token[0] == 'V' ? "V# too big" : "G# too big");
    number = std::min<uint32_t>(number, WAC_VARIABLES - 1);
    return WacArgument{wac_MakeReference(token[0] == 'V' ? STORE_V : STORE_G, number), true};
}

std::optional<WacArgument> Variable(const Parser& parser) {
    if (auto place = FindByName(wac_Program.variables, parser.token))
        return WacArgument{wac_MakeReference(STORE_DECLARED, *place), true};
    // Where an IF is wanted its name stands for its number, elsewhere for its STORE_FIRED
    // reference; neither can be assigned. With a single pass, only IFs that were named further up
    // are found.
    if (auto number = FindByName(wac_Program.ifs, parser.token)) {
        if (parser.wanted == TYPE_VARIABLE) return {};
        if (parser.wanted == TYPE_IFNAME) return WacArgument{AddNumber(static_cast<int32_t>(*number), parser), false};
        return WacArgument{wac_MakeReference(STORE_FIRED, *number), false};
    }
    if (int number = wac_FindSystemVariable(parser.token); number >= 0)
        return WacArgument{wac_MakeReference(STORE_SYSTEM, static_cast<size_t>(number)), true};
    return Numbered(parser);
}

// --- Names

int32_t Group(std::string_view name) {
    auto place = FindByName(wac_Groups, name);
    return place ? static_cast<int32_t>(*place) : -1;
}

// NameRow wants a negative number for an unknown name, so 1 is taken off here and `first` puts it
// back: effect 7 becomes 6 and then 7 again, while 0 becomes -1.
int32_t Effect(std::string_view name) { return ptl_GetEffectNumber(name) - 1; }
int32_t Sound(std::string_view name) { return snd_GetSetNumber(snd_FindSound(name)) - 1; }

int32_t Translation(std::string_view key) {
    const char* text = text_FindMissionOrGameString(key);
    if (!text || !*text) return -1;
    // Adds an entry even for a key that was seen before. Its place plus 1 becomes the value, which
    // leaves 0 for an unknown key.
    wac_Program.translations.push_back(text);
    return static_cast<int32_t>(wac_Program.translations.size()) - 1;
}

// Named has cut off a prefix by now, so "X" and "ANIM_X" both lead to "anim_X".
int32_t Animation(std::string_view name) { return animmap_FindStateByName("anim_" + std::string(name)); }

int32_t Object(std::string_view number) {
    DcbHandle handle = wac_FindObjectBySsn(Whole(Decimal(number)));
    // Only a number below 0 counts as unknown; the row then turns it into DCB_NONE again.
    return handle == DCB_NONE ? -1 : handle;
}

int32_t Ammo(std::string_view name) {
    int number = ammo_FindByName(name);
    return (number ? number : ammo_FindByName("ammo_" + std::string(name))) - 1;
}

struct NameRow {
    WacType type;
    const char* prefix;
    int32_t (*find)(std::string_view name);   // below 0: unknown
    int32_t first;                            // added to what was found
    int32_t unknown;                          // the value instead
    const char* message;
    bool (*is_loaded)() = nullptr;   // a server without particles or sounds cannot tell whether a name is right
};
constexpr NameRow NAMES[] = {
    {TYPE_GROUP, "G_", Group, 0, 0, "Unknown Group"},
    {TYPE_FX, "FX_", Effect, 1, 0, "Unknown FX", ptl_IsReady},
    {TYPE_FACE, "FACE_", face_FindExpression, 0, 0, "Unknown FACE"},
    {TYPE_SOUNDSET, "SS_", Sound, 1, 0, "Unknown SOUNDSET", snd_HasBanks},
    {TYPE_TEXTTOKEN, "TT_", Translation, 1, 0, "Unknown TextTool Token"},
    {TYPE_ANIM, "ANIM_", Animation, 0, 0, "Unknown ANIM"},
    {TYPE_SSN, "SSN_", Object, 0, DCB_NONE, "Unknown SSN"},
    {TYPE_AMMO, "AMMO_", Ammo, 1, 0, "Unknown AMMO"},
};

struct Value {
    int32_t number;
    WacType type;   // TYPE_NONE: a plain number, which suits every parameter
};

std::optional<Value> Named(const Parser& parser) {
    for (const NameRow& row : NAMES) {
        bool hasPrefix = parser.token.starts_with(row.prefix);
        // The wanted type's row takes a token even without the prefix, so "3" for a group is
        // looked up as a group's name and doesn't get to Number. Otherwise the prefix picks the
        // row, and the first row that fits wins.
        if (parser.wanted != row.type && !hasPrefix) continue;
        int32_t found = row.find(parser.token.substr(hasPrefix ? std::string_view(row.prefix).size() : 0));
        if (found < 0 && (!row.is_loaded || row.is_loaded())) parser.Report(row.message);
        return Value{found < 0 ? row.unknown : found + row.first, row.type};
    }
    return {};
}

std::optional<Value> Number(const Parser& parser) {
    std::string_view token = parser.token;
    if (token.empty() || (!IsDigit(token[0]) && token[0] != '-' && token[0] != '.')) return {};
    double number = Decimal(token);
    // The suffixes are capitals because the reader raises words. A distance without a suffix is
    // scaled like one with "M".
    if (token.back() == 'F') return Value{Whole(number * FOOT), TYPE_DISTANCE};
    if (token.back() == 'M' || parser.wanted == TYPE_DISTANCE) return Value{Whole(number * FIXED_ONE), TYPE_DISTANCE};
    // "2:30" gives 2 * 60 + 30 = 150, as Decimal stops at the colon. A plain "2" gives 120 where
    // an hour is wanted.
    if (size_t colon = token.find(':'); colon != token.npos)
        return Value{Whole(number * 60 + Decimal(token.substr(colon + 1))), TYPE_HOUR};
    return Value{Whole(parser.wanted == TYPE_HOUR ? number * 60 : number), TYPE_NONE};
}

}   // namespace

std::optional<WacArgument> wac_ParseArgument(std::string_view token, WacType wanted, const WacPlace& place) {
    Parser parser{token, wanted, place};
    std::optional<WacArgument> variable = Variable(parser);
    if (wac_IsText(wanted)) {
        // A bare word that already has a meaning is refused as a text. A quoted one still has its
        // opening quote, which hides a prefix such as "G_". Number isn't asked, so a bare 12
        // becomes the text "12".
        if (!variable && !Named(parser)) return WacArgument{AddText(token.substr(token.starts_with('"')), parser)};
        parser.Report("Wrong Parameter");
        return WacArgument{NO_TEXT};
    }
    if (variable || wanted == TYPE_VARIABLE) return variable;
    std::optional<Value> value = Named(parser);
    if (!value) value = Number(parser);
    if (!value) return {};
    // A wrong type is reported, but the value still goes into the program. TYPE_VALUE takes every
    // kind.
    if (value->type != TYPE_NONE && wanted != TYPE_VALUE && wanted != value->type) parser.Report("Wrong Parameter");
    return WacArgument{AddNumber(value->number, parser)};
}
