// Reads "ammo.def":
//
//     ammo RIFLE_556                    ; the definition's name
//         velocity 900                  ; metres a second
//         kztype rounds_kz_Bullets
//         effects_table                 ; what happens where the round hits: tag, particle effect, sound, a number
//             dirt  Effect_DirtHit  IMP_DIRT  0
//             metal none            IMP_METAL 0
//         end
//     end
//
// Keywords stand in the tables below; case does not count. Times are seconds, angles degrees, lengths metres. What a
// definition leaves out keeps its default, velocity and max_age those of the file's first definition.
// A line "debug" reports every definition that was read.
#include "audio/game/sound.h"
#include "combat/weapons/ammo/ammotable.h"
#include "combat/weapons/words.h"
#include "core/bytes/scramble.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "world/objects/items/itemdef.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <utility>

static constexpr size_t NAME_LENGTH = 31, NOT_ARMED_LENGTH = 34;
static constexpr Fixed WHIZ_MOST = 50 * FIXED_ONE;
static constexpr int SHORT_LIGHT = 10;   // ticks

static constexpr WordRow FLAGS[] = {
    {"ignoredmg", AMMO_IGNORE_DAMAGE},
    {"ignore", AMMO_IGNORE},
    {"shrapnel", AMMO_SHRAPNEL},
    {"silenced", AMMO_SILENCED},
    {"water", AMMO_WATER},
    {"Detonatesatchels", AMMO_DETONATES_SATCHELS},
    {"nosmoke", AMMO_NO_SMOKE},
    {"nocollide", AMMO_NO_COLLIDE},
    {"nogravity", AMMO_NO_GRAVITY},
    {"hasitem", AMMO_HAS_ITEM},
    {"instantkillzone", AMMO_INSTANT_KILL_ZONE},
    {"ownerimmune", AMMO_OWNER_IMMUNE},
    {"useownmove", AMMO_OWN_MOVE},
    {"noage", AMMO_NO_AGE},
    {"forcetracer", AMMO_FORCE_TRACER},
    {"shotgun", AMMO_SHOTGUN},
    {"claymore", AMMO_CLAYMORE},
    {"NoOItems", AMMO_NO_O_ITEMS},
    {"NoMItems", AMMO_NO_M_ITEMS},
    {"NoDItems", AMMO_NO_D_ITEMS},
    {"IgnorFoilage", AMMO_IGNORE_FOLIAGE},
    {"Priority", AMMO_PRIORITY},
    {"ClipWater", AMMO_CLIP_WATER},
    {"ClipWaterFx", AMMO_CLIP_WATER_EFFECT},
    {"DesignateTarget", AMMO_DESIGNATE_TARGET},
    {"lawr", AMMO_LAWR},
    {"fgrenade", AMMO_GRENADE},
    {"internal", AMMO_INTERNAL},
};
static constexpr WordRow KILL_ZONES[] = {
    {"rounds_kz_Knife", KZ_KNIFE}, {"rounds_kz_Standard", KZ_STANDARD},
    {"rounds_kz_Medic", KZ_MEDIC}, {"rounds_kz_RadiusBlast", KZ_RADIUS_BLAST},
    {"rounds_kz_C4", KZ_C4},       {"rounds_kz_Bullets", KZ_BULLETS},
    {"rounds_kz_Slash", KZ_SLASH},
};
static constexpr WordRow TRACERS[] = {
    {"stdred", 1},     {"stdgreen", 2},  {"rocket", 3},       {"at4", 4},     {"grenade", 5},   {"rapidred", 6},
    {"rapidgreen", 7}, {"sniperred", 9}, {"snipergreen", 10}, {"qf1red", 11}, {"qf1green", 12},
};
static constexpr const char* TAGS[EFFECT_TAGS] = {
    "",        "move",      "player", "zip",        "obj",        "dirt",          "grass",
    "snow",    "cement",    "sand",   "packeddirt", "water",      "railroad",      "mud",
    "ice",     "quicksand", "stone",  "wood",       "metal",      "glass",         "cloth",
    "foliage", "hmetal",    "flesh",  "bodyarmor",  "uwaterdeep", "uwatershallow", "uwatersurface",
};

// Keywords with one plain value.
namespace {
struct IntWord {
    const char* word;
    int AmmoDef::*field;
    int (*read)(const char* text) = word_Int;
};
}   // namespace
static int ReadByte(const char* text) { return word_Int(text) & 0xFF; }
static int ReadShort(const char* text) { return static_cast<int16_t>(word_Int(text)); }
static int ReadWhole(const char* text) { return math_ParseFixed(text) >> 16; }
static int ReadTurn(const char* text) {
    return static_cast<int>((int64_t{math_ParseFixed(text)} * DEGREE_PER_SECOND + 0x8000) >> 16);
}
static int ReadEffect(const char* text) { return ptl_FindStockEffect(text); }

static constexpr IntWord INT_WORDS[] = {
    {"velocity", &AmmoDef::velocity},
    {"min_stable_velocity", &AmmoDef::min_stable_velocity},
    {"weight_in_grains", &AmmoDef::weight_in_grains},
    {"min_damage", &AmmoDef::min_damage},
    {"max_damage", &AmmoDef::max_damage},
    {"penetration_impact", &AmmoDef::penetration_impact},
    {"penetration_kz", &AmmoDef::penetration_kz},
    {"spread_count", &AmmoDef::spread_count},
    {"fragments", &AmmoDef::fragments},
    {"dopplerdiv", &AmmoDef::doppler_div, ReadByte},
    {"tracerRate", &AmmoDef::tracer_rate, ReadByte},
    {"secondary_anim", &AmmoDef::secondary_anim, ReadByte},
    {"kz_physics", &AmmoDef::kz_physics, ReadByte},
    {"kz_damage", &AmmoDef::kz_damage, ReadShort},
    {"scorch_id", &AmmoDef::scorch_id, ReadShort},
    {"scar_type", &AmmoDef::scar_type, ReadShort},
    {"heat_det_range", &AmmoDef::heat_det_range, ReadWhole},
    {"radar_det_range", &AmmoDef::radar_det_range, ReadWhole},
    {"max_age", &AmmoDef::max_age, word_Ticks},
    {"arm_age", &AmmoDef::arm_age, word_Ticks},
    {"climb_time", &AmmoDef::climb_time, word_Ticks},
    {"bullet_radius", &AmmoDef::bullet_radius, [](const char* t) { return math_ParseFixed(t); }},
    {"drag", &AmmoDef::drag, [](const char* t) { return math_ParseFixed(t); }},
    {"error", &AmmoDef::error, [](const char* t) { return math_ParseFixed(t); }},
    {"tumble_error", &AmmoDef::tumble_error, [](const char* t) { return math_ParseFixed(t); }},
    {"kz_minradius", &AmmoDef::kz_minradius, [](const char* t) { return math_ParseFixed(t); }},
    {"kz_maxradius", &AmmoDef::kz_maxradius, [](const char* t) { return math_ParseFixed(t); }},
    {"turnrate_maxpit", &AmmoDef::turnrate_maxpit, ReadTurn},
    {"turnrate_maxyaw", &AmmoDef::turnrate_maxyaw, ReadTurn},
    {"boresight_maxang", &AmmoDef::boresight_maxang, word_Degrees},
    {"climb_angle", &AmmoDef::climb_angle, word_Degrees},
    {"ai_launcheffect", &AmmoDef::launch_effect, ReadEffect},
    {"secondary_effect", &AmmoDef::secondary_effect, ReadEffect},
};

static struct {
    std::string file;
    int line = 0;
    bool debug = false;
    AmmoDef* open = nullptr;
    bool inEffects = false, hadEffects = false;
    std::map<int, AmmoEffect> collected;
} loader;

static void Report(const char* message, const char* keyword = nullptr, const char* param = nullptr) {
    std::string line =
        text_Format("%s(%i): %s", loader.file.c_str(), loader.line, loader.open ? loader.open->name.c_str() : "");
    if (keyword) line += std::string(loader.open ? " at " : "") + keyword;
    if (param && *param) line += std::string(" with param ") + param;
    log_Problem("%s: %s", line.c_str(), message);
}

static int Colour(const AsciiLine& l, int first) {
    return word_Int(l.token[static_cast<size_t>(first)]) << 16 |
           word_Int(l.token[static_cast<size_t>(first) + 1]) << 8 | word_Int(l.token[static_cast<size_t>(first) + 2]);
}

static int Tracer(const char* word) {
    const WordRow* row = word_Find(TRACERS, word);
    return row ? static_cast<int>(row->value) : word_Int(word);
}

static SndTrigSet* Sound(const char* name) { return name_Same(name, "none") ? nullptr : snd_FindSound(name); }

// By the item's number, else an item named like the ammunition; -1: neither.
static int TracerItem(const char* id, const char* problem) {
    int item = itm_FindById(word_Int(id));
    if (!item) item = itm_FindByName(loader.open->name);
    if (item < 0) Report(problem, /*keyword=*/nullptr, id);
    return item;
}

// Keywords with more than one value, or with words. False: it is none of them.
static bool ReadOther(const AsciiLine& l) {
    AmmoDef& a = *loader.open;
    const char *word = l.token[0], *value = l.token[1];
    if (name_Same(word, "flag")) {
        if (const WordRow* flag = word_Find(FLAGS, value))
            a.flags |= flag->value;
        else
            Report("unrecognized flag", word, value);
    } else if (name_Same(word, "kztype")) {
        if (const WordRow* zone = word_Find(KILL_ZONES, value))
            a.kz_type = static_cast<KillZone>(zone->value);
        else
            Report("bad kill zone type", word, value);
    } else if (name_Same(word, "kz_pieslice")) {
        a.kz_pieslice = static_cast<Angle>(int64_t{std::min(math_ParseFixed(value), 360 * FIXED_ONE)} * ANGLE_DEGREE /
                                           (2 * FIXED_ONE));
    } else if (name_Same(word, "tracer_type")) {
        a.tracer_colour_friend = Tracer(value);
        a.tracer_colour_foe = l.count > 2 ? Tracer(l.token[2]) : a.tracer_colour_friend;
    } else if (name_Same(word, "frndlyTrcrID")) {
        a.friendly_tracer_item = TracerItem(value, "couldn't find ammodef frndlyTrcrID");
    } else if (name_Same(word, "foeTrcrID")) {
        a.foe_tracer_item = TracerItem(value, "couldn't find ammodef type_id");
    } else if (name_Same(word, "MF_Light")) {
        a.launch_light = true;
        a.launch_light_colour = word_Int(value);
    } else if (name_Same(word, "light_move")) {
        a.move_light_radius = math_ParseFixed(value);
        a.move_light_colour = Colour(l, 2);
    } else if (name_Same(word, "light_impact")) {
        a.impact_light_radius = math_ParseFixed(value);
        a.impact_light_colour = Colour(l, 2);
        int ticks = word_Ticks(l.token[5]);
        a.impact_light_ticks = ticks ? ticks : SHORT_LIGHT;
    } else if (name_Same(word, "recoil")) {
        for (size_t i = 0; i < 3; ++i) a.recoil[i] = ReadByte(l.token[i + 1]);
    } else if (name_Same(word, "armor_density")) {
        for (size_t i = 0; i < 3; ++i) a.armor_density[i] = word_Int(l.token[i + 1]);
    } else if (name_Same(word, "ai_launch")) {
        a.launch_sound = Sound(value);
    } else if (name_Same(word, "kz_sound")) {
        a.kz_sound = Sound(value);
    } else if (name_Same(word, "notarmmedammo")) {
        a.not_armed_ammo = std::string(value).substr(0, NOT_ARMED_LENGTH);
    } else {
        return false;
    }
    return true;
}

static void ReadKeyword(const AsciiLine& l) {
    for (const IntWord& row : INT_WORDS)
        if (name_Same(row.word, l.token[0])) {
            loader.open->*row.field = row.read(l.token[1]);
            return;
        }
    if (!ReadOther(l) && !name_Same(l.token[0], "debug")) Report("unrecognized token", l.token[0]);
}

static void ReadEffectLine(const AsciiLine& l) {
    const char* tagName = l.token[0];
    if (l.count < 4) return Report("wrong number of columns", tagName);
    auto tag = std::find_if(std::begin(TAGS) + 1, std::end(TAGS), [&](const char* t) { return name_Same(t, tagName); });
    if (tag == std::end(TAGS)) return Report("unknown effect tag", tagName);
    auto [entry, isNew] = loader.collected.try_emplace(static_cast<int>(tag - std::begin(TAGS)));
    if (!isNew) return Report("redefining the effect", tagName);
    if (!name_Same(l.token[1], "none")) {
        entry->second.particle = ReadEffect(l.token[1]);
        if (!entry->second.particle && ptl_IsReady()) Report("unknown particle id", tagName, l.token[1]);
    }
    entry->second.sound = Sound(l.token[2]);
}

static void CloseEffects() {
    loader.inEffects = false;
    if (std::exchange(loader.hadEffects, true)) return;
    AmmoDef& a = *loader.open;
    a.effects = std::exchange(loader.collected, {});
    a.trail_effect = a.effects.contains(TAG_MOVE) ? a.effects[TAG_MOVE].particle : 0;
    for (int tag : {TAG_MOVE, TAG_ZIP}) {
        auto heard = a.effects.find(tag);
        if (heard == a.effects.end() || !heard->second.sound) continue;
        a.whiz_range = std::min(snd_GetRange(heard->second.sound), WHIZ_MOST);
    }
    if (loader.debug) Report("fx table loaded");
}

static void CloseDefinition() {
    AmmoDef& a = *loader.open;
    AmmoDef& first = ammo_Defs[0];
    if (&a == &first) {   // there is nobody to take it from
        a.velocity = std::max(a.velocity, 0);
        a.max_age = std::max(a.max_age, 0);
    }
    for (auto field :
         {&AmmoDef::velocity, &AmmoDef::max_age, &AmmoDef::friendly_tracer_item, &AmmoDef::foe_tracer_item})
        if (a.*field == -1) a.*field = first.*field;
    if (loader.debug) Report("loaded");
    loader.open = nullptr;
    loader.hadEffects = loader.debug = false;
    loader.collected.clear();
}

static int OpenDefinition(const char* name) {
    ASSERT(ammo_Defs.capacity() >= AMMO_MOST);
    if (loader.open) {
        Report("definition missing end", "ammo", name);
        return 1;
    }
    if (ammo_Defs.size() >= AMMO_MOST) {
        Report("no more space, increase alloc", "ammo", name);
        return 0;
    }
    loader.open = &ammo_Defs.emplace_back();
    loader.open->name = std::string(name).substr(0, NAME_LENGTH);
    return 0;
}

static int ReadLine(const AsciiLine* line, int number) {
    loader.line = number;
    if (!line) {   // the end of the file
        if (loader.open) Report("definition missing end");
        return 0;
    }
    const char* word = line->token[0];
    if (name_Same(word, "debug")) loader.debug = true;
    if (name_Same(word, "ammo")) return OpenDefinition(line->token[1]);
    if (!loader.open) return 0;
    if (name_Same(word, "end"))
        loader.inEffects ? CloseEffects() : CloseDefinition();
    else if (loader.inEffects)
        ReadEffectLine(*line);
    else if (name_Same(word, "effects_table"))
        loader.inEffects = true;
    else
        ReadKeyword(*line);
    return 0;
}

static void Begin(std::string_view name) {
    loader = {};
    loader.file = name;
    ammo_Defs.clear();
    ammo_Defs.reserve(AMMO_MOST);
}

static void Finish() {
    if (loader.open) CloseDefinition();
    if (ammo_Defs.empty()) log_Problem("%s: no ammunition is defined", loader.file.c_str());
    loader = {};
}

bool ammo_LoadFile(std::string_view name) {
    Begin(name);
    int result = ParseASCIIFile(name, ReadLine, KEY_WEAPONS);
    Finish();
    for (const AmmoDef& ammo : ammo_Defs)
        for (int item : {ammo.friendly_tracer_item, ammo.foe_tracer_item})
            if (item > 0) dcb_EnableItemType(item);
    return result == 0;
}

void ammo_ParseText(std::string_view text, std::string_view name) {
    Begin(name);
    ascii_ParseText(text, ReadLine);
    Finish();
}
