// The conditions and actions of mission events in words. In a phrase "group.A" stands for the name of a group, which
// becomes the first value; "number.B" is a number, the second value. The same phrases read plans and describe events.
#include "missionplan.h"
#include "missions/events/vocabulary.h"
#include "world/objects/mission/airecord.h"
#include <algorithm>
#include <cstring>

namespace {

// One row of the tables below. The preset values tell rows apart that share a type and subtype:
// "show win.A" has 1 as its second value, "hide win.A" has 0. Reading starts from them, and
// describing demands that they are equal.
struct Phrase {
    int32_t type, subtype;
    const char* words;
    int32_t values[5] = {};   // those that the words do not give
};

// Only holds the place: both reading and describing overwrite it as soon as they come to
// "setting.S", so a row with it needs that word.
constexpr int32_t ANY_SETTING = -1;   // its word gives the subtype

// The letter says where a value is stored, not where it stands in the phrase. "scout reached 4 of
// patrol" puts the scout group into the first value, the route into the second and 4 into the
// third. Rows with the same words differ by the kind of a name: "spotted" followed by a group or
// by an object gives another subtype.
constexpr Phrase CONDITIONS[] = {
    {CONDITION_GROUP, HAS_TARGETED_GROUP, "group.A targeted group.B"},
    {CONDITION_GROUP, HAS_SPOTTED_GROUP, "group.A spotted group.B"},
    {CONDITION_GROUP, IS_ENGAGED, "group.A fights"},
    {CONDITION_GROUP, IS_DEAD, "group.A is dead"},
    {CONDITION_GROUP, IS_ALIVE, "group.A lives"},
    {CONDITION_GROUP, HAS_LOST, "group.A lost number.B"},
    {CONDITION_GROUP, HAS_REACHED, "group.A reached number.C of route.B"},
    {CONDITION_GROUP, IS_WHOLE, "group.A is whole"},
    {CONDITION_GROUP, IS_IN_AREA, "group.A is in area.B"},
    {CONDITION_GROUP, CARRIES, "group.A carries group.B"},
    {CONDITION_GROUP, HAS_LEFT, "group.A has number.B left"},
    {CONDITION_GROUP, HAS_HIT_GROUP, "group.A hit group.B"},
    {CONDITION_GROUP, IS_ALERTED, "group.A is alarmed"},
    {CONDITION_GROUP, HAS_SPOTTED_SSN, "group.A spotted object.B"},
    {CONDITION_GROUP, HAS_TARGETED_SSN, "group.A targeted object.B"},
    {CONDITION_GROUP, HAS_HIT_SSN, "group.A hit object.B"},
    {CONDITION_SSN, HAS_TARGETED_GROUP, "object.A targeted group.B"},
    {CONDITION_SSN, HAS_SPOTTED_GROUP, "object.A spotted group.B"},
    {CONDITION_SSN, IS_ENGAGED, "object.A fights"},
    {CONDITION_SSN, IS_DEAD, "object.A is gone"},   // dead or removed
    {CONDITION_SSN, IS_ALIVE, "object.A lives"},
    {CONDITION_SSN, HAS_LOST, "object.A lost number.B health"},
    {CONDITION_SSN, HAS_REACHED, "object.A reached number.C of route.B"},
    {CONDITION_SSN, IS_WHOLE, "object.A is unhurt"},
    {CONDITION_SSN, IS_IN_AREA, "object.A is in area.B"},
    {CONDITION_SSN, CARRIES, "object.A carries group.B"},
    {CONDITION_SSN, HAS_LEFT, "object.A has number.B health"},
    {CONDITION_SSN, HAS_HIT_GROUP, "object.A hit group.B"},
    {CONDITION_SSN, IS_ALERTED, "object.A is alarmed"},
    {CONDITION_SSN, HAS_SPOTTED_SSN, "object.A spotted object.B"},
    {CONDITION_SSN, HAS_TARGETED_SSN, "object.A targeted object.B"},
    {CONDITION_SSN, HAS_HIT_SSN, "object.A hit object.B"},
    {CONDITION_SSN, IS_ON_SSN, "object.A is on object.B"},
    {CONDITION_SSN, IS_NEAR_SSN, "object.A is within number.C of object.B"},
    {CONDITION_SSN, HAS_SIGHT_OF_SSN, "object.A is open to object.B within number.C"},
    {CONDITION_SSN, SEES_SSN, "object.A sees object.B within number.C"},
    {CONDITION_EVENT, 0, "event.A happened"},
    {CONDITION_VARIABLE, IS_EQUAL, "variable.A = number.B"},
    {CONDITION_VARIABLE, IS_LESS, "variable.A < number.B"},
    {CONDITION_VARIABLE, IS_GREATER, "variable.A > number.B"},
    {CONDITION_VARIABLE, IS_AT_MOST, "variable.A <= number.B"},
    {CONDITION_VARIABLE, IS_AT_LEAST, "variable.A >= number.B"},
    {CONDITION_START, AIRLIFT_UNDER_WAY, "an airlift runs"},
    {CONDITION_GAME, ASKED_BIT, "the player gives command number.A"},
    {CONDITION_GAME, DIALOGUE_SILENT, "dialogue number.A is silent"},
    {CONDITION_GAME, DIALOGUE_DONE, "dialogue number.A was said"},
    {CONDITION_GAME, OUT_OF_BOUNDS, "the player is outside for number.A"},   // rounds of 64 ms
    {CONDITION_GAME, SATCHEL_IN_AREA, "a satchel is in area.A"},
    {CONDITION_GAME, PLAYER_IN_SEAT, "the player sits in object.A"},
    {CONDITION_GAME, PLAYER_RIDES, "the player rides object.A"},
    {CONDITION_GAME, PLAYER_DRIVES, "the player drives object.A"},
    {CONDITION_GAME, PLAYER_ON_GUN, "the player mans object.A"},
};

// Where a phrase leaves something out, the row presets it. "scouts takes patrol" fails the first
// row for want of "from" and fits the second, which gives -1 as the third value. "lights 3 on"
// gives 3 and 1, "lights 3 off" gives 3 and 0.
constexpr Phrase ACTIONS[] = {
    {ACT_GROUP_TAKE_ROUTE, 0, "group.A takes route.B from number.C"},
    {ACT_GROUP_TAKE_ROUTE, 0, "group.A takes route.B", {0, 0, -1}},
    {ACT_GROUP_KILL, 0, "group.A dies"},
    {ACT_GROUP_REMOVE, 0, "group.A vanishes"},
    {ACT_VARIABLE, VARIABLE_SET, "variable.A = number.B"},
    {ACT_VARIABLE, VARIABLE_ADD, "variable.A + number.B"},
    {ACT_VARIABLE, VARIABLE_SUBTRACT, "variable.A - number.B"},
    {ACT_TEXT, 0, "text number.A"},
    {ACT_DIALOGUE, 0, "say number.A"},
    {ACT_GAME_OVER_1, 0, "mission won"},
    {ACT_GAME_OVER_0, 0, "mission lost"},
    {ACT_GROUP_SPEED, 0, "group.A walks number.B"},   // km/h
    {ACT_WIN_CONDITION, 0, "met win.A"},
    {ACT_LOSE_CONDITION, 0, "met lose.A"},
    {ACT_GROUP_TEAM, 0, "group.A changes to team number.B"},
    {ACT_GROUP_JOIN, 0, "group.A joins group.B"},
    {ACT_GROUP_MOVE, 0, "group.A moves to marker.B"},
    {ACT_SSN_TAKE_ROUTE, 0, "object.A takes route.B from number.C"},
    {ACT_SSN_KILL, 0, "object.A dies"},
    {ACT_SSN_REMOVE, 0, "object.A vanishes"},
    {ACT_SSN_TEAM, 0, "object.A changes to team number.B"},
    {ACT_SSN_JOIN, 0, "object.A joins group.B"},
    {ACT_SSN_MOVE, 0, "object.A moves to marker.B"},
    {ACT_EFFECT, 0, "effect marker.A"},
    {ACT_OPEN_DOORS, 0, "group.A opens"},
    {ACT_CLOSE_DOORS, 0, "group.A closes"},
    {ACT_REARM, 0, "rearm event.A"},
    {ACT_SHOW_WIN, 0, "show win.A", {0, 1}},
    {ACT_SHOW_WIN, 0, "hide win.A"},
    {ACT_SHOW_LOSE, 0, "show lose.A", {0, 1}},
    {ACT_SHOW_LOSE, 0, "hide lose.A"},
    {ACT_SSN_USE, 0, "object.A uses"},
    {ACT_LAMPS, 0, "lights number.A on", {0, 1}},
    {ACT_LAMPS, 0, "lights number.A off"},
    {ACT_AIRLIFT, 1, "escorts fetch object.A at marker.B"},
    {ACT_AIRLIFT, 2, "helicopter fetches object.A at marker.B"},
    {ACT_GROUP_AI, ANY_SETTING, "set group.A setting.S number.B"},
    {ACT_SSN_AI, ANY_SETTING, "set object.A setting.S number.B"},
    {ACT_AREA_AI_TEAM_2, ANY_SETTING, "set enemies in area.A setting.S number.B"},
    {ACT_AREA_AI_TEAM_1, ANY_SETTING, "set friends in area.A setting.S number.B"},
};

struct SettingWord {
    const char* word;
    AiSetting setting;
};
// The number of the setting becomes the subtype of the four actions that begin with "set". A new
// setting needs only a row here to be both read and described.
constexpr SettingWord SETTINGS[] = {
    {"guard", AI_SETTING_GUARD},       {"red", AI_SETTING_ALERT_RED},       {"yellow", AI_SETTING_ALERT_YELLOW},
    {"green", AI_SETTING_ALERT_GREEN}, {"miss", AI_SETTING_MISS_CHANCE},    {"accuracy", AI_SETTING_ACCURACY},
    {"fire", AI_SETTING_FIRE_TIMER},   {"search", AI_SETTING_SEARCH_TIMER}, {"react", AI_SETTING_REACTION_TIMER},
    {"heading", AI_SETTING_HEADING},   {"coward", AI_SETTING_COWARD},       {"blind", AI_SETTING_BLIND},
    {"order", AI_SETTING_ORDER},       {"speed", AI_SETTING_PATROL_SPEED},  {"combat_speed", AI_SETTING_COMBAT_SPEED},
};

// Phrases need single spaces: a second one in a row would give an empty word, which the line would
// then have to match.
std::vector<std::string> Split(const char* phrase) {
    std::vector<std::string> words;
    for (const char* at = phrase; *at;) {
        size_t length = std::strcspn(at, " ");
        words.emplace_back(at, length);
        // Steps over the space only if there is one, so that after the last word the pointer stays
        // on the terminating zero and the loop ends.
        at += length + (at[length] == ' ');
    }
    return words;
}

// "group.B" gives "group" and 1; -1: a plain word. "setting.S" gives the subtype's place, 5.
int PlaceOf(const std::string& word, std::string* kind) {
    // A point marks a placeholder, so a plain word of a phrase cannot contain one.
    size_t point = word.find('.');
    if (point == word.npos) return -1;
    *kind = word.substr(0, point);
    // 'A' gives 0 and 'E' gives 4, the last of the five values. 'F' would give 5 and so be taken
    // for the subtype.
    return word[point + 1] == 'S' ? 5 : word[point + 1] - 'A';
}

// Reading and describing both find a value through this, so they agree on where each letter
// belongs.
int32_t* At(PlannedAct* act, int place) { return place == 5 ? &act->subtype : &act->values[place]; }

// False means only that this phrase does not fit, and the next is tried. So what follows is tested
// before it is taken.
bool ReadValue(Words& line, const std::string& kind, const PlanNames& names, int32_t* out) {
    if (kind == "number") {
        // The cast below cuts off a fraction: 2.7 is stored as 2.
        if (!line.NumberFollows()) return false;
        *out = static_cast<int32_t>(line.Number());
        return true;
    }
    if (!line.More()) return false;
    std::string name = line.Name();
    if (kind != "setting") {
        // The kind decides here. If "truck" was declared as an object, the rows with "group.A" are
        // passed over and one with "object.A" can still fit.
        if (!names.Has(kind, name)) return false;
        *out = names.Find(line, kind, name);
        return true;
    }
    // These words are fixed by the table and do not come from the names of the plan.
    for (const SettingWord& row : SETTINGS)
        if (name == row.word) {
            *out = row.setting;
            return true;
        }
    return false;
}

// A copy of the line, so that the next phrase can be tried.
bool Matches(Words line, const Phrase& phrase, const PlanNames& names, PlannedAct* act) {
    *act = {phrase.type, phrase.subtype};
    // The presets go in first, and the words then overwrite the places they name.
    std::copy(std::begin(phrase.values), std::end(phrase.values), act->values);
    for (const std::string& word : Split(phrase.words)) {
        std::string kind;
        int place = PlaceOf(word, &kind);
        // A plain word must stand in the line as it is, while a placeholder takes whatever is of
        // its kind. The first that does not fit ends the attempt and may leave the act half
        // filled, which does no harm as the next attempt sets it anew.
        if (place < 0 ? !line.Take(word) : !ReadValue(line, kind, names, At(act, place))) return false;
    }
    // Words left over mean that the phrase does not fit. Without this, "scouts takes patrol form
    // 4" would pass as the shorter phrase and lose its misspelt end.
    return !line.More();
}

PlannedAct Read(std::span<const Phrase> phrases, Words& line, const PlanNames& names) {
    PlannedAct act;
    // The first row that fits wins. The attempts use copies, so the caller's line is still full
    // after a match and is emptied here, as its words have been dealt with.
    for (const Phrase& phrase : phrases)
        if (Matches(line, phrase, names, &act)) {
            while (line.More()) line.Name();
            return act;
        }
    // Nothing is returned after this, so Fail must not come back.
    line.Fail("no phrase reads like this, or a name is not one of its kind: see phrases.cpp");
}

// The reverse of ReadValue. A setting that has no word in the table is written as its number.
std::string SayValue(const std::string& kind, int32_t value, const PlanNames& names) {
    if (kind != "setting") return names.NameOf(kind, value);
    const SettingWord* row = std::ranges::find(SETTINGS, value, &SettingWord::setting);
    return row == std::end(SETTINGS) ? std::to_string(value) : row->word;
}

// Empty: the phrase says something else.
std::string Say(const Phrase& phrase, PlannedAct act, const PlanNames& names) {
    std::string text;
    // This becomes the act that the phrase would give if it were read: its own type, subtype and
    // presets, with only the places that its words name taken from the act.
    PlannedAct said{phrase.type, phrase.subtype};
    std::copy(std::begin(phrase.values), std::end(phrase.values), said.values);
    for (const std::string& word : Split(phrase.words)) {
        std::string kind;
        int place = PlaceOf(word, &kind);
        // The act is passed by value because At needs one that it may write to.
        if (place >= 0) *At(&said, place) = *At(&act, place);
        text += (text.empty() ? "" : " ") + (place < 0 ? word : SayValue(kind, *At(&act, place), names));
    }
    // Anything that the words do not express must be equal too. For a win condition 2 with 0 as
    // the second value, the "show" row builds 2 and 1 and is refused; the "hide" row builds 2 and
    // 0 and gives the text.
    return said == act ? text : "";
}

std::string Say(std::span<const Phrase> phrases, const PlannedAct& act, const PlanNames& names) {
    for (const Phrase& phrase : phrases)
        if (std::string text = Say(phrase, act, names); !text.empty()) return text;
    // For the report only: this is no phrase, so a plan cannot use it, and the values are left
    // out.
    return "type " + std::to_string(act.type) + ", subtype " + std::to_string(act.subtype);
}

}   // namespace

PlannedAct plan_ReadCondition(Words& line, const PlanNames& names) {
    PlannedAct act = Read(CONDITIONS, line, names);
    // The conditions that ask what somebody did to somebody, or which point he reached, as opposed
    // to how he is now.
    static constexpr int RELATIONS[] = {HAS_TARGETED_GROUP, HAS_SPOTTED_GROUP, HAS_REACHED, HAS_HIT_GROUP,
                                        HAS_SPOTTED_SSN,    HAS_TARGETED_SSN,  HAS_HIT_SSN};
    // The type is tested as well, since a subtype has its meaning only within its type. The
    // comparison counts on groups and objects having the lowest type numbers.
    bool remembered = act.type <= CONDITION_SSN && std::ranges::count(RELATIONS, act.subtype);
    // Counts on the relations to an object being numbered from HAS_SPOTTED_SSN upwards, and those
    // to a group or a route below it. A new one has to keep to that order.
    bool byObject = act.type == CONDITION_SSN, toObject = act.subtype >= HAS_SPOTTED_SSN;
    // Only values that are SSNs are limited. Object 130 that spotted a group fails by the first
    // value, and a group that spotted object 130 by the second. Object 20 that reached point 200
    // of a route passes, and so does object 130 "within 10 of" another, as that is not in the
    // list.
    if (remembered && ((byObject && act.values[0] > 127) || (toObject && act.values[1] > 127)))
        line.Fail("who did what is only remembered of SSNs below 128");
    return act;
}
// The limit of 127 is for conditions alone: object 200 may well take a route or vanish.
PlannedAct plan_ReadAction(Words& line, const PlanNames& names) { return Read(ACTIONS, line, names); }

std::string plan_SayCondition(const PlannedAct& act, const PlanNames& names) { return Say(CONDITIONS, act, names); }
std::string plan_SayAction(const PlannedAct& act, const PlanNames& names) { return Say(ACTIONS, act, names); }
