// The conditions and actions of mission events in words. In a phrase "group.A" stands for the name of a group, which
// becomes the first value; "number.B" is a number, the second value. The same phrases read plans and describe events.
#include "missionplan.h"
#include "missions/events.h"
#include "world/objects/mission/airecord.h"
#include <algorithm>
#include <cstring>

namespace {

struct Phrase {
    int32_t type, subtype;
    const char* words;
    int32_t values[5] = {};   // those that the words do not give
};

constexpr Phrase CONDITIONS[] = {
    {1, 1, "group.A targeted group.B"},
    {1, 2, "group.A spotted group.B"},
    {1, 3, "group.A fights"},
    {1, 4, "group.A is dead"},
    {1, 5, "group.A lives"},
    {1, 6, "group.A lost number.B"},
    {1, 7, "group.A reached number.C of route.B"},
    {1, 9, "group.A is whole"},
    {1, 10, "group.A is in area.B"},
    {1, 11, "group.A carries group.B"},
    {1, 12, "group.A has number.B left"},
    {1, 13, "group.A hit group.B"},
    {1, 14, "group.A is alarmed"},
    {1, 15, "group.A spotted object.B"},
    {1, 16, "group.A targeted object.B"},
    {1, 17, "group.A hit object.B"},
    {2, 1, "object.A targeted group.B"},
    {2, 2, "object.A spotted group.B"},
    {2, 3, "object.A fights"},
    {2, 4, "object.A is gone"},   // dead or removed
    {2, 5, "object.A lives"},
    {2, 6, "object.A lost number.B health"},
    {2, 7, "object.A reached number.C of route.B"},
    {2, 9, "object.A is unhurt"},
    {2, 10, "object.A is in area.B"},
    {2, 11, "object.A carries group.B"},
    {2, 12, "object.A has number.B health"},
    {2, 13, "object.A hit group.B"},
    {2, 14, "object.A is alarmed"},
    {2, 15, "object.A spotted object.B"},
    {2, 16, "object.A targeted object.B"},
    {2, 17, "object.A hit object.B"},
    {2, 42, "object.A is on object.B"},
    {2, 43, "object.A is within number.C of object.B"},
    {2, 44, "object.A is open to object.B within number.C"},
    {2, 45, "object.A sees object.B within number.C"},
    {3, 0, "event.A happened"},
    {4, 1, "variable.A = number.B"},
    {4, 2, "variable.A < number.B"},
    {4, 3, "variable.A > number.B"},
    {4, 4, "variable.A <= number.B"},
    {4, 5, "variable.A >= number.B"},
    {6, 2, "an airlift runs"},
    {7, 32, "the player gives command number.A"},
    {7, 34, "dialogue number.A is silent"},
    {7, 35, "dialogue number.A was said"},
    {7, 36, "the player is outside for number.A"},   // rounds of 64 ms
    {7, 37, "a satchel is in area.A"},
    {7, 38, "the player sits in object.A"},
    {7, 39, "the player rides object.A"},
    {7, 40, "the player drives object.A"},
    {7, 41, "the player mans object.A"},
};

constexpr Phrase ACTIONS[] = {
    {1, 0, "group.A takes route.B from number.C"},
    {1, 0, "group.A takes route.B", {0, 0, -1}},
    {2, 0, "group.A dies"},
    {4, 0, "group.A vanishes"},
    {5, 1, "variable.A = number.B"},
    {5, 2, "variable.A + number.B"},
    {5, 3, "variable.A - number.B"},
    {6, 0, "text number.A"},
    {7, 0, "say number.A"},
    {8, 0, "mission won"},
    {10, 0, "mission lost"},
    {11, 0, "group.A walks number.B"},   // km/h
    {14, 0, "met win.A"},
    {15, 0, "met lose.A"},
    {16, 0, "group.A changes to team number.B"},
    {17, 0, "group.A joins group.B"},
    {18, 0, "group.A moves to marker.B"},
    {19, 0, "object.A takes route.B from number.C"},
    {20, 0, "object.A dies"},
    {22, 0, "object.A vanishes"},
    {24, 0, "object.A changes to team number.B"},
    {25, 0, "object.A joins group.B"},
    {26, 0, "object.A moves to marker.B"},
    {27, 0, "effect marker.A"},
    {30, 0, "group.A opens"},
    {31, 0, "group.A closes"},
    {34, 0, "rearm event.A"},
    {35, 0, "show win.A", {0, 1}},
    {35, 0, "hide win.A"},
    {36, 0, "show lose.A", {0, 1}},
    {36, 0, "hide lose.A"},
    {37, 0, "object.A uses"},
    {38, 0, "lights number.A on", {0, 1}},
    {38, 0, "lights number.A off"},
    {39, 1, "escorts fetch object.A at marker.B"},
    {39, 2, "helicopter fetches object.A at marker.B"},
    {3, -1, "set group.A setting.S number.B"},
    {21, -1, "set object.A setting.S number.B"},
    {12, -1, "set enemies in area.A setting.S number.B"},
    {13, -1, "set friends in area.A setting.S number.B"},
};

struct SettingWord {
    const char* word;
    AiSetting setting;
};
constexpr SettingWord SETTINGS[] = {
    {"guard", AI_SETTING_GUARD},       {"red", AI_SETTING_ALERT_RED},       {"yellow", AI_SETTING_ALERT_YELLOW},
    {"green", AI_SETTING_ALERT_GREEN}, {"miss", AI_SETTING_MISS_CHANCE},    {"accuracy", AI_SETTING_ACCURACY},
    {"fire", AI_SETTING_FIRE_TIMER},   {"search", AI_SETTING_SEARCH_TIMER}, {"react", AI_SETTING_REACTION_TIMER},
    {"heading", AI_SETTING_HEADING},   {"coward", AI_SETTING_COWARD},       {"blind", AI_SETTING_BLIND},
    {"order", AI_SETTING_ORDER},       {"speed", AI_SETTING_PATROL_SPEED},  {"combat_speed", AI_SETTING_COMBAT_SPEED},
};

std::vector<std::string> Split(const char* phrase) {
    std::vector<std::string> words;
    for (const char* at = phrase; *at;) {
        size_t length = std::strcspn(at, " ");
        words.emplace_back(at, length);
        at += length + (at[length] == ' ');
    }
    return words;
}

// "group.B" gives "group" and 1; -1: a plain word. "setting.S" gives the subtype's place, 5.
int PlaceOf(const std::string& word, std::string* kind) {
    size_t point = word.find('.');
    if (point == word.npos) return -1;
    *kind = word.substr(0, point);
    return word[point + 1] == 'S' ? 5 : word[point + 1] - 'A';
}

int32_t* At(PlannedAct* act, int place) { return place == 5 ? &act->subtype : &act->values[place]; }

bool ReadValue(Words& line, const std::string& kind, const PlanNames& names, int32_t* out) {
    if (kind == "number") {
        if (!line.NumberFollows()) return false;
        *out = static_cast<int32_t>(line.Number());
        return true;
    }
    if (!line.More()) return false;
    std::string name = line.Name();
    if (kind != "setting") {
        if (!names.Has(kind, name)) return false;
        *out = names.Find(line, kind, name);
        return true;
    }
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
    std::copy(std::begin(phrase.values), std::end(phrase.values), act->values);
    for (const std::string& word : Split(phrase.words)) {
        std::string kind;
        int place = PlaceOf(word, &kind);
        if (place < 0 ? !line.Take(word) : !ReadValue(line, kind, names, At(act, place))) return false;
    }
    return !line.More();
}

PlannedAct Read(std::span<const Phrase> phrases, Words& line, const PlanNames& names) {
    PlannedAct act;
    for (const Phrase& phrase : phrases)
        if (Matches(line, phrase, names, &act)) {
            while (line.More()) line.Name();
            return act;
        }
    line.Fail("no phrase reads like this, or a name is not one of its kind: see phrases.cpp");
}

std::string SayValue(const std::string& kind, int32_t value, const PlanNames& names) {
    if (kind != "setting") return names.NameOf(kind, value);
    const SettingWord* row = std::ranges::find(SETTINGS, value, &SettingWord::setting);
    return row == std::end(SETTINGS) ? std::to_string(value) : row->word;
}

// Empty: the phrase says something else.
std::string Say(const Phrase& phrase, PlannedAct act, const PlanNames& names) {
    std::string text;
    PlannedAct said{phrase.type, phrase.subtype};
    std::copy(std::begin(phrase.values), std::end(phrase.values), said.values);
    for (const std::string& word : Split(phrase.words)) {
        std::string kind;
        int place = PlaceOf(word, &kind);
        if (place >= 0) *At(&said, place) = *At(&act, place);
        text += (text.empty() ? "" : " ") + (place < 0 ? word : SayValue(kind, *At(&act, place), names));
    }
    return said == act ? text : "";
}

std::string Say(std::span<const Phrase> phrases, const PlannedAct& act, const PlanNames& names) {
    for (const Phrase& phrase : phrases)
        if (std::string text = Say(phrase, act, names); !text.empty()) return text;
    return "type " + std::to_string(act.type) + ", subtype " + std::to_string(act.subtype);
}

}   // namespace

PlannedAct plan_ReadCondition(Words& line, const PlanNames& names) {
    PlannedAct act = Read(CONDITIONS, line, names);
    static constexpr int RELATIONS[] = {1, 2, 7, 13, 15, 16, 17};
    bool remembered = act.type <= 2 && std::ranges::count(RELATIONS, act.subtype);
    bool namesObject = act.subtype >= 15;
    if (remembered && ((act.type == 2 && act.values[0] > 127) || (namesObject && act.values[1] > 127)))
        line.Fail("who did what is only remembered of SSNs below 128");
    return act;
}
PlannedAct plan_ReadAction(Words& line, const PlanNames& names) { return Read(ACTIONS, line, names); }

std::string plan_SayCondition(const PlannedAct& act, const PlanNames& names) { return Say(CONDITIONS, act, names); }
std::string plan_SayAction(const PlannedAct& act, const PlanNames& names) { return Say(ACTIONS, act, names); }
