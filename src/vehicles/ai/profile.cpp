// The grammar of ".aip" files
//
//     type HELO                        ; or GROUND, ORGANIC. First: it decides which lines count
//     subtype PLANE                    ; STD, PLANE; of ground vehicles STD, BOAT, TRAIN
//     patrol_speed 80                  ; km/h
//     view_fov 359                     ; degrees; distances are metres, times seconds
//     COMBAT_FLAGS FOLLOW_WP NO_CAP    ; as many as one likes
//     primary_weap AI_ROCKET           ; from "ammo.def"; "secondary_..." likewise
//
// Case does not count. A faulty line is named in the log and left out.
#include "vehicles/ai/profile.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/words.h"
#include "core/bytes/scramble.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "vehicles/ai/states/states.h"
#include <algorithm>
#include <cstring>
#include <deque>
#include <iterator>
#include <limits>

static std::deque<AiProfile> cache;   // records point at them

void ai_ResetProfiles() { cache.clear(); }

// --- Values. Conversions truncate, and end at the limits of the field.

template <typename T = int32_t> static T Truncate(double value) {
    constexpr double LOW = std::numeric_limits<T>::min(), HIGH = std::numeric_limits<T>::max();
    return static_cast<T>(std::clamp(value, LOW, HIGH));
}
static double Real(const char* text) {
    double value = std::strtod(text, nullptr);
    return std::isfinite(value) ? value : 0;
}
static int Skill(const char* text) { return std::clamp(word_Int(text), 0, 4); }
static Fixed WholeMetres(const char* text) { return Truncate(double{FIXED_ONE} * word_Int(text)); }
static Fixed Metres(const char* text) { return Truncate(Real(text) * FIXED_ONE); }
static Fixed Percent(const char* text) { return Truncate(Real(text) * 655.36); }
static int32_t Ticks(const char* text) { return Truncate(Real(text) * TICKS_PER_REAL_SECOND); }
static int32_t WholeTicks(const char* text) { return Truncate(double{TICKS_PER_SECOND} * word_Int(text)); }
static FieldOfView Opening(const char* text) { return Truncate<FieldOfView>(Real(text) * ANGLE_DEGREE); }
static Angle TurnRate(const char* text) { return Truncate(word_Int(text) * double{ANGLE_DEGREE} / TICKS_PER_SECOND); }
// From km/h. This factor, and no exacter one: 225 gives 65535.
static Fixed Speed(const char* text) { return Truncate(Real(text) * 1000 * 4.444444444444444e-6 * FIXED_ONE); }
static Fixed ClimbingSpeed(const char* text) {
    return Truncate(Real(text) * 0.016 * FIXED_ONE);
}   // from metres a second

// --- Keywords

struct Keyword {
    const char* name;
    void (*read)(AiProfile& profile, const char* value);
};
static constexpr Keyword KEYWORDS[] = {
    {"aim_skill", [](AiProfile& p, const char* v) { p.aim_skill = Skill(v); }},
    {"flight_skill", [](AiProfile& p, const char* v) { p.drive_skill = Skill(v); }},
    {"drive_skill", [](AiProfile& p, const char* v) { p.drive_skill = Skill(v); }},
    {"use_waypoint_z", [](AiProfile& p, const char* v) { p.use_waypoint_z = word_Int(v); }},
    {"default_state", [](AiProfile& p, const char* v) { p.default_state = ai_StateFromName(v); }},
    {"rank", [](AiProfile& p, const char* v) { p.rank = word_Int(v); }},
    {"view_fov", [](AiProfile& p, const char* v) { p.view_fov = Opening(v); }},
    {"view_dist", [](AiProfile& p, const char* v) { p.view_dist = WholeMetres(v); }},
    {"radar_fov", [](AiProfile& p, const char* v) { p.radar_fov = Opening(v); }},
    {"radar_dist", [](AiProfile& p, const char* v) { p.radar_dist = WholeMetres(v); }},
    {"priority_air", [](AiProfile& p, const char* v) { p.priority[TARGET_AIR] = word_Int(v); }},
    {"priority_ground", [](AiProfile& p, const char* v) { p.priority[TARGET_GROUND] = word_Int(v); }},
    {"priority_organics", [](AiProfile& p, const char* v) { p.priority[TARGET_ORGANICS] = word_Int(v); }},
    {"priority_decorations", [](AiProfile& p, const char* v) { p.priority[TARGET_DECORATIONS] = word_Int(v); }},
    {"react_time", [](AiProfile& p, const char* v) { p.react_time = Ticks(v); }},
    {"check_six_rate", [](AiProfile& p, const char* v) { p.check_six_rate = Percent(v); }},
    {"target_eval_rate", [](AiProfile& p, const char* v) { p.target_eval_rate = Percent(v); }},
    {"tether_dist", [](AiProfile& p, const char* v) { p.tether_dist = WholeMetres(v); }},
    {"min_chase_dist", [](AiProfile& p, const char* v) { p.min_chase_dist = Metres(v); }},
    {"max_chase_dist", [](AiProfile& p, const char* v) { p.max_chase_dist = Metres(v); }},
    {"patrol_speed", [](AiProfile& p, const char* v) { p.patrol_speed = Speed(v); }},
    {"combat_speed", [](AiProfile& p, const char* v) { p.combat_speed = Speed(v); }},
    {"turn_rate", [](AiProfile& p, const char* v) { p.turn_rate = TurnRate(v); }},
    {"accel_time", [](AiProfile& p, const char* v) { p.accel_time = WholeTicks(v); }},
    {"radio_distance", [](AiProfile& p, const char* v) { p.radio_distance = word_Int(v); }},
    {"radio_delay", [](AiProfile& p, const char* v) { p.radio_delay = word_Int(v); }},
};
static constexpr Keyword AIRCRAFT_KEYWORDS[] = {
    {"hunt_limit", [](AiProfile& p, const char* v) { p.hunt_limit = Ticks(v); }},
    {"patrol_altitude", [](AiProfile& p, const char* v) { p.patrol_altitude = WholeMetres(v); }},
    {"patrol_climb", [](AiProfile& p, const char* v) { p.patrol_climb = ClimbingSpeed(v); }},
    {"combat_altitude", [](AiProfile& p, const char* v) { p.combat_altitude = WholeMetres(v); }},
    {"combat_climb", [](AiProfile& p, const char* v) { p.combat_climb = ClimbingSpeed(v); }},
    {"min_agl", [](AiProfile& p, const char* v) { p.min_agl = Metres(v); }},
    {"min_speed", [](AiProfile& p, const char* v) { p.min_speed = Speed(v); }},
};

struct WeaponKeyword {
    const char* name;   // after "primary_" or "secondary_"
    void (*read)(AiWeapon& weapon, const char* value);
};
static constexpr WeaponKeyword WEAPON_KEYWORDS[] = {
    {"ammo", [](AiWeapon& w, const char* v) { w.ammo = word_Int(v); }},
    {"rate", [](AiWeapon& w, const char* v) { w.rate = Ticks(v); }},
    {"fov", [](AiWeapon& w, const char* v) { w.fov = Opening(v); }},
    {"range", [](AiWeapon& w, const char* v) { w.range = WholeMetres(v); }},
    {"facing", [](AiWeapon& w, const char* v) { w.facing = word_Degrees(v); }},
    {"pitch", [](AiWeapon& w, const char* v) { w.pitch = word_Degrees(v); }},
};

static constexpr WordRow TYPES[] = {{"HELO", PROFILE_HELO}, {"GROUND", PROFILE_GROUND}, {"ORGANIC", PROFILE_ORGANIC}};
static constexpr WordRow AIRCRAFT_SUBTYPES[] = {{"STD", SUBTYPE_STD}, {"PLANE", SUBTYPE_PLANE}};
static constexpr WordRow GROUND_SUBTYPES[] = {{"STD", SUBTYPE_STD}, {"BOAT", SUBTYPE_BOAT}, {"TRAIN", SUBTYPE_TRAIN}};
static constexpr WordRow ALERTS[] = {{"GREEN", 0}, {"YELLOW", 1}, {"RED", 2}};
static constexpr WordRow EVADE_FLAGS[] = {{"FOLLOW_WP", AI_FOLLOW_WP},
                                          {"NO_ACTION", AI_NO_ACTION},
                                          {"FLEE", AI_FLEE},
                                          {"NO_CAP", AI_NO_CAP},
                                          {"COUNTER", AI_COUNTER}};
static constexpr WordRow COMBAT_FLAGS[] = {
    {"FOLLOW_WP", AI_FOLLOW_WP},   {"NO_ACTION", AI_NO_ACTION}, {"FLEE", AI_FLEE},
    {"NO_CAP", AI_NO_CAP},         {"COUNTER", AI_COUNTER},     {"ATEAM", AI_ATEAM},
    {"ATEAM_LOCK", AI_ATEAM_LOCK}, {"RC_FIRE", AI_RC_FIRE}};
static constexpr WordRow WEAPON_FLAGS[] = {{"WEAPON_TURRET", WEAPON_TURRET},
                                           {"WEAPON_SLOW", WEAPON_SLOW},
                                           {"WEAPON_FAST", WEAPON_FAST},
                                           {"WEAPON_PITCHLOCKED", WEAPON_PITCHLOCKED},
                                           {"WEAPON_PITCHLOCKED_MINUS45", WEAPON_PITCHLOCKED_MINUS45}};
static constexpr WordRow HUNT_FLAGS[] = {{"MAINTAIN_SPEED", 1}};

// --- Lines

namespace {

struct ProfileReader {
    AiProfile& profile;
    std::string file;
    int number = 0;

    int Read(const AsciiLine* line, int lineNumber) {
        number = lineNumber;
        if (line) ReadLine(*line);
        return 0;
    }

private:
    void Report(const char* what, const char* word) {
        log_Problem("%s(%i): %s \"%s\"", file.c_str(), number, what, text_Printable(word).c_str());
    }
    template <size_t N> uint32_t Word(const WordRow (&rows)[N], const char* word, uint32_t otherwise) {
        if (const WordRow* row = word_Find(rows, word)) return row->value;
        Report("unknown value", word);
        return otherwise;
    }
    template <size_t N> uint32_t Flags(const WordRow (&rows)[N], const AsciiLine& line) {
        uint32_t flags = 0;
        for (int i = 1; i < line.count; ++i) flags |= Word(rows, line.token[static_cast<size_t>(i)], 0);
        return flags;
    }
    template <size_t N> bool Plain(const Keyword (&rows)[N], const AsciiLine& line) {
        for (const Keyword& row : rows)
            if (name_Same(row.name, line.token[0])) {
                row.read(profile, line.token[1]);
                return true;
            }
        return false;
    }

    void ReadLine(const AsciiLine& line) {
        const char* word = line.token[0];
        const char* value = line.token[1];
        bool aircraft = profile.type == PROFILE_HELO;
        if (name_Same(word, "type")) {
            profile.type = static_cast<AiProfileType>(Word(TYPES, value, profile.type));
            return;
        }
        if (!aircraft && profile.type != PROFILE_GROUND) return;   // nobody knows yet what the line is about
        if (Plain(KEYWORDS, line) || (aircraft && Plain(AIRCRAFT_KEYWORDS, line))) return;
        if (name_Same(word, "subtype")) {
            auto subtype = static_cast<uint32_t>(profile.subtype);
            subtype = aircraft ? Word(AIRCRAFT_SUBTYPES, value, subtype) : Word(GROUND_SUBTYPES, value, subtype);
            profile.subtype = static_cast<AiProfileSubtype>(subtype);
        } else if (name_Same(word, "alert")) {
            profile.alert = static_cast<int32_t>(Word(ALERTS, value, 0));
        } else if (name_Same(word, "EVADE_FLAGS")) {
            profile.evade_flags |= Flags(EVADE_FLAGS, line);
        } else if (name_Same(word, "COMBAT_FLAGS")) {
            profile.combat_flags |= Flags(COMBAT_FLAGS, line);
        } else if (aircraft && name_Same(word, "hunt_flags")) {
            profile.maintain_speed = Flags(HUNT_FLAGS, line);
        } else if (name_Begins(word, "primary_")) {
            ReadWeapon(&profile.primary, word + std::strlen("primary_"), line);
        } else if (name_Begins(word, "secondary_")) {
            ReadWeapon(&profile.secondary, word + std::strlen("secondary_"), line);
        } else {
            Report("unknown keyword", word);
        }
    }

    void ReadWeapon(AiWeapon* weapon, const char* word, const AsciiLine& line) {
        for (const WeaponKeyword& row : WEAPON_KEYWORDS)
            if (name_Same(row.name, word)) return row.read(*weapon, line.token[1]);
        if (name_Same(word, "flags")) {
            weapon->flags |= Flags(WEAPON_FLAGS, line);
        } else if (name_Same(word, "weap")) {
            weapon->weap = static_cast<uint8_t>(ammo_FindByName(line.token[1]));
            if (!weapon->weap) Report("unknown ammunition", line.token[1]);
        } else {
            Report("unknown keyword", line.token[0]);
        }
    }
};

}   // namespace

// The highest priority first. Equal ones keep the order that missions were made for: air, decorations, organics,
// ground.
static void OrderCategories(AiProfile* profile) {
    int32_t order[TARGET_CATEGORIES] = {TARGET_AIR, TARGET_GROUND, TARGET_ORGANICS, TARGET_DECORATIONS};
    auto lower = [profile](int32_t a, int32_t b) { return profile->priority[a] < profile->priority[b]; };
    for (int32_t* last = std::end(order) - 1; last > order; --last)
        std::iter_swap(std::max_element(order, last + 1, lower), last);
    std::reverse_copy(std::begin(order), std::end(order), profile->category_order);
}

void ai_ParseProfile(AiProfile* profile, std::string_view text, std::string_view fileName) {
    ProfileReader reader{*profile, std::string(fileName)};
    ascii_ParseText(text, [&](const AsciiLine* line, int number) { return reader.Read(line, number); });
    OrderCategories(profile);
}

const AiProfile* ai_LoadProfile(std::string_view fileName) {
    for (const AiProfile& profile : cache)
        if (name_Same(profile.name, fileName)) return &profile;
    if (cache.size() >= AI_PROFILES_MOST || fileName.size() >= AI_PROFILE_NAME) return nullptr;
    AiProfile& profile = cache.emplace_back();
    fileName.copy(profile.name, AI_PROFILE_NAME - 1);

    ProfileReader reader{profile, profile.name};
    auto read = [&](const AsciiLine* line, int number) { return reader.Read(line, number); };
    if (ParseASCIIFile(fileName, read, KEY_AI_PROFILES) != 0)
        log_Problem("%s: there is no such behaviour profile", text_Printable(fileName).c_str());
    else if (profile.type == PROFILE_NONE)
        log_Problem("%s: the profile names no type", profile.name);
    OrderCategories(&profile);
    return &profile;
}
