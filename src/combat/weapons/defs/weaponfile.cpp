// Reads "weapon.def":
//
//     ammoclass_max_carry 556 300       ; so many rounds of a class may be carried; unknown classes are made
//
//     weapon WPN_RIFLE                  ; the weapon's name
//         category 3                    ; its place among the weapons: 1 knife, 2 sidearm, 3 primary ...
//         flags Scoped                  ; a line for each
//         round_type RIFLE_556          ; from ammo.def
//         action fire                   ; one of wpn_StateNames; the lines up to its end are the action's
//             delay 5
//         end
//     end
//
// Keywords stand in the tables below; case does not count. What a weapon leaves out keeps its default. A second block
// with the same name starts the weapon anew.
#include "audio/game/sound.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/carryitems.h"
#include "combat/weapons/defs/weapontable.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/words.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/files/lastextension.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "core/text/textres.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include <algorithm>
#include <utility>

static constexpr const char* FILE_NAME = "weapon.def";
static constexpr size_t NAME_LENGTH = 32, SOUND_LENGTH = 24, TOKEN_LENGTH = 16;
static constexpr uint32_t LOAD_NO_CHECK_DEPTH = 0x300000;

static constexpr WordRow FLAGS1[] = {
    {"Scoped", WF_SCOPED},
    {"Sighted", WF_SIGHTED},
    {"Underwater", WF_UNDERWATER},
    {"ShowComander", WF_SHOW_COMMANDER},
    {"NoClipsNoDraw", WF_NO_CLIPS_NO_DRAW},
    {"Burst", WF_BURST},
    {"NotDropable", WF_NOT_DROPABLE},
    {"Emplaced", WF_EMPLACED},
    {"Auto", WF_AUTO},
    {"norangecheck", WF_NO_RANGE_CHECK},
    {"ShowRange", WF_SHOW_RANGE},
    {"ShowElevation", WF_SHOW_ELEVATION},
    {"Armor", WF_ARMOR},
    {"OkWhileJumping", WF_OK_WHILE_JUMPING},
    {"OnlyFireScoped", WF_ONLY_FIRE_SCOPED},
    {"LollyPop", WF_LOLLYPOP},
    {"AbsorbPitch", WF_ABSORB_PITCH},
    {"NoMove", WF_NO_MOVE},
    {"ForceCrouch", WF_FORCE_CROUCH},
    {"OnlyScoped", WF_ONLY_SCOPED},
    {"2DImpact", WF_2D_IMPACT},
    {"UseDesignator", WF_USE_DESIGNATOR},
    {"UseSpreadTwo", WF_USE_SPREAD_TWO},
    {"ShowImpactDist", WF_SHOW_IMPACT_DIST},
    {"WhileSwimming", WF_WHILE_SWIMMING},
    {"NoCardSwitch", WF_NO_CARD_SWITCH},
    {"HandGunUp", WF_HAND_GUN_UP},
    {"QuickSwitch", WF_QUICK_SWITCH},
    {"OnlyFireLocked", WF_ONLY_FIRE_LOCKED},
    {"ForceScoped", WF_FORCE_SCOPED},
    {"LaserBeam", WF_LASER_BEAM},
    {"PowerThrow", WF_POWER_THROW},
};
static constexpr WordRow FLAGS2[] = {
    {"NoSelect", WF2_NO_SELECT},
    {"Parachute", WF2_PARACHUTE},
    {"Thermal", WF2_THERMAL},
    {"Monitor", WF2_MONITOR},
    {"ViewLock", WF2_VIEW_LOCK},
    {"onlylockscoped", WF2_ONLY_LOCK_SCOPED},
    {"NoAmmoTypes", WF2_NO_AMMO_TYPES},
    {"showhudpip", WF2_SHOW_HUD_PIP},
    {"FixVerticalOfst", WF2_FIX_VERTICAL_OFFSET},
    {"Inset", WF2_INSET},
    {"NoAutoZero", WF2_NO_AUTO_ZERO},
};
// Who may have it, and the place in classrounds.
static constexpr WordRow CHARACTERS[] = {{"medic", 1}, {"sniper", 2}, {"gunner", 3}, {"rifleman", 5}, {"engineer", 6}};
// Four sides carry the weapons of two.
static constexpr WordRow TEAMS[] = {{"red", 0x1}, {"blue", 0x2}, {"violet", 0x1}, {"yellow", 0x2}};
static constexpr WordRow CLASSES[] = {
    {"primary", WC_PRIMARY}, {"secondary", WC_SECONDARY}, {"grenade", WC_GRENADE}, {"accessory", WC_ACCESSORY}};
static constexpr WordRow SIGHT_MODES[] = {{"blend", 0x631},     {"add", 0x632},     {"multiply", 0x608},
                                          {"blendat", 0x40631}, {"addat", 0x40632}, {"multiplyat", 0x40638}};

static Fixed ReadFixed(const char* text) { return math_ParseFixed(text); }
static int ReadMagnitude(const char* text) { return static_cast<int>(std::abs(static_cast<int64_t>(word_Int(text)))); }

// Keywords with one plain value.
namespace {
// Fixed and Angle values fit a pointer to an int member too, so one table serves them all. A row
// without a reader takes the plain integer.
struct IntWord {
    const char* word;
    int WeaponDef::*field;
    int (*read)(const char* text) = word_Int;
};
}   // namespace
// A new keyword with one number needs just a row here. targetpitchmin is written in the file as a
// positive angle and negated while it is read, so 10 in the file is 10 degrees downwards.
static constexpr IntWord INT_WORDS[] = {
    {"statid", &WeaponDef::statid},
    {"clipsize", &WeaponDef::clipsize},
    {"startrounds", &WeaponDef::startrounds},
    {"maxclips", &WeaponDef::maxclips},
    {"special_hold", &WeaponDef::special_hold},
    {"attack_anim", &WeaponDef::attack_anim},
    {"run_anim", &WeaponDef::run_anim},
    {"emplacedstance", &WeaponDef::emplacedstance},
    {"splash", &WeaponDef::splash},
    {"loadout_selectable", &WeaponDef::loadout_selectable},
    {"loadout_subclasses", &WeaponDef::loadout_subclasses},
    {"scope_min_mag", &WeaponDef::mag_min},
    {"ammobucket", &WeaponDef::ammobucket, ReadMagnitude},
    {"designation_time", &WeaponDef::designation_time, word_Ticks},
    {"error_hipTheta", &WeaponDef::error_hipTheta, ReadFixed},
    {"error_upTheta", &WeaponDef::error_upTheta, ReadFixed},
    {"clipweight", &WeaponDef::clipweight, ReadFixed},
    {"weaponweight", &WeaponDef::weaponweight, ReadFixed},
    {"targetpitchmax", &WeaponDef::targetpitchmax, word_Degrees},
    {"targetyawrange", &WeaponDef::targetyawrange, word_Degrees},
    {"targetpitchmin", &WeaponDef::targetpitchmin, [](const char* t) { return -word_Degrees(t); }},
};
// What is longer than `length` is cut off without a message.
struct TextWord {
    const char* word;
    std::string WeaponDef::*field;
    size_t length;
};
static constexpr TextWord TEXT_WORDS[] = {
    {"sameas", &WeaponDef::sameas, NAME_LENGTH},
    {"vmacrotoken", &WeaponDef::vmacrotoken, TOKEN_LENGTH},
    {"launchuserpoint", &WeaponDef::launchuserpoint, TOKEN_LENGTH},
    {"soundfireloop", &WeaponDef::soundfireloop, SOUND_LENGTH},
    {"soundtrailoff", &WeaponDef::soundtrailoff, SOUND_LENGTH},
    {"soundhead", &WeaponDef::soundhead, SOUND_LENGTH},
    {"soundlockedtone", &WeaponDef::soundlockedtone, SOUND_LENGTH},
};
struct ImageWord {
    const char* word;
    HudImage WeaponDef::*field;
};
static constexpr ImageWord IMAGE_WORDS[] = {
    {"crosshair", &WeaponDef::crosshair},
    {"hudicon", &WeaponDef::hudicon},
    {"commandersX", &WeaponDef::commanders},
    {"hud_loadout_select", &WeaponDef::loadout_select},
};

static struct {
    WeaponDef* open = nullptr;
    bool inAction = false;
    bool reports = false;
    int line = 0;
    std::string animationMap;
} loader;

// Problems go to whoever writes weapons; notes, which every file causes, only to the error log.
static std::string Describe(const char* message, const std::string& weapon, const char* keyword = nullptr,
                            const char* param = nullptr) {
    std::string line = FILE_NAME;
    if (!weapon.empty()) line += ": " + weapon;
    if (keyword) line += std::string(" in item ") + keyword;
    if (param && *param) line += std::string(" with param ") + param;
    line += std::string(": ") + message;
    return loader.line ? line + " (line " + std::to_string(loader.line) + ")" : line;
}
static std::string OpenName() { return loader.open ? loader.open->name : std::string(); }

static void Report(const char* message, const char* keyword = nullptr, const char* param = nullptr) {
    if (loader.reports) log_Problem("%s", Describe(message, OpenName(), keyword, param).c_str());
}
static void Note(const char* message, const char* keyword, const char* param = nullptr) {
    if (loader.reports) err_Log(Describe(message, OpenName(), keyword, param));
}

// --- Keywords with several values, or with words -------------------------------------------------------------

static int InRange(const char* word, const char* text, int most, const char* problem) {
    // Both ends are allowed: with `most` at 11, the value 11 stays and 12 becomes 0 with a report.
    int value = word_Int(text);
    if (value >= 0 && value <= most) return value;
    Report(problem, word, text);
    return 0;
}

static bool FindFile(const char* word, const char* file) {
    if (file_ExistsAny(file)) return true;
    Report("could not find file", word, file);
    return false;
}

// A missing file leaves the old image as it was. A found one replaces the whole struct, so
// texture, material and size are back at their defaults for whoever draws it first.
static bool ReadImage(const char* word, const char* file, HudImage* image) {
    if (!FindFile(word, file)) return false;
    *image = {.file = file};
    return true;
}

static void ReadSight(const AsciiLine& l, WeaponDef& w) {
    // A missing picture takes none of the four places, as the count goes up only after both
    // checks.
    if (!FindFile(l.token[0], l.token[1])) return;
    if (w.sights_count >= static_cast<int>(w.sights.size()))
        return Report("a weapon has four sights at most", l.token[0], l.token[1]);
    SightElement& s = w.sights[static_cast<size_t>(w.sights_count++)];
    const WordRow* mode = word_Find(SIGHT_MODES, l.token[6]);
    HudImage image;
    image.file = l.token[1];
    // An unknown mode falls back to the first row, "blend". The eighth word is either "scale" or
    // "slide", so a part does one or the other, and the ninth word is read for "slide" alone.
    s = {.image = image,
         .material_mode = mode ? mode->value : SIGHT_MODES[0].value,
         .x = word_Int(l.token[2]),
         .y = word_Int(l.token[3]),
         .w = word_Int(l.token[4]),
         .h = word_Int(l.token[5]),
         .scales = name_Same(l.token[7], "scale"),
         .slides = name_Same(l.token[7], "slide"),
         .slide = name_Same(l.token[7], "slide") ? word_Int(l.token[8]) : 0};
}

// Another weapon or an item may have brought the model already; then it is used as it is.
static void ReadModel(const AsciiLine& l, GpmModel** model) {
    bool loose = name_Same(l.token[2], "nocheckdepth"), isNew = false;
    // The load flags are a global setting of the model loader. They go back to 0 right after this
    // one load, whether it worked or not, or the models that follow would be loaded with them too.
    if (loose) modelgpm_SetLoadFlags(LOAD_NO_CHECK_DEPTH, 0);
    GpmModel* loaded = modelgpm_GetModel(l.token[1], &isNew);
    if (loose) modelgpm_SetLoadFlags(0, 0);
    if (!loaded) return Report("load failed", l.token[0], l.token[1]);
    // Bones are bound once, when the model is first loaded. A model that was there before is
    // shared, which is worth a note but is no error.
    if (isNew)
        animmap_BindModelBones(loaded);
    else
        Note("gfx already loaded", l.token[0], l.token[1]);
    *model = loaded;
}

static void ReadPose(const AsciiLine& l, GunPose* pose) {
    // Six numbers follow the keyword. With fewer of them the pose is left untouched, not half
    // filled.
    if (l.count < 7) return Report("too few params", l.token[0]);
    for (size_t i = 0; i < 3; ++i) {
        pose->position[i] = word_Float(l.token[i + 1]) * 256;
        // A full turn is 2^32. 90 degrees is 5898240 as a fixed-point number; times 65536 and
        // divided by 360 that makes 1073741824, a quarter of the turn. The product needs 64 bits,
        // and adding 180, half of the divisor, rounds it.
        pose->angles[i] = static_cast<Angle>((int64_t{math_ParseFixed(l.token[i + 4])} * 65536 + 180) / 360);
    }
}

static int ReadClass(const char* word, const char* name) {
    int id = ammoclass_Add(name);
    if (!id) Report("unrecognized ammo class", word, name);
    return id;
}

static void ReadZeroing(const AsciiLine& l, WeaponDef& w) {
    // The table of elevations has 40 places, and the first belongs to step 0, so 39 is the highest
    // count. A count of 60 is reported and then becomes 39, a negative one becomes 0; the other
    // values of the line are read all the same.
    w.zero_count = word_Int(l.token[1]);
    if (w.zero_count < 0 || w.zero_count >= ZERO_STEPS) {
        Report("a scope has 39 zeroing steps at most", l.token[0], l.token[1]);
        w.zero_count = std::clamp(w.zero_count, 0, ZERO_STEPS - 1);
    }
    w.zero_step = word_Int(l.token[2]);
    w.zero_default = word_Int(l.token[3]);
    if (l.count > 4) w.zero_extra = word_Int(l.token[4]);
}

// Looks up the second word of the line in a table of words. Null means that the problem has been
// reported already, so callers just skip the assignment.
template <size_t N> static const WordRow* Choose(const WordRow (&rows)[N], const AsciiLine& l, const char* problem) {
    const WordRow* row = word_Find(rows, l.token[1]);
    if (!row) Report(problem, l.token[0], l.token[1]);
    return row;
}

// The first list is searched with word_Find, which leaves the report to the second one: a flag is
// unknown only when neither list has it. Flags add up over several lines.
static void ReadFlag(const AsciiLine& l, WeaponDef& w) {
    if (const WordRow* first = word_Find(FLAGS1, l.token[1]))
        w.flags1 |= first->value;
    else if (const WordRow* second = Choose(FLAGS2, l, "unrecognized flag"))
        w.flags2 |= second->value;
}

static std::string GameText(const char* section, const char* key) {
    // A std::string must not be made from a null pointer, so a text that is not found becomes an
    // empty one. Callers test for that to put in a name instead.
    const char* text = txt_FindLabelAll(section, key);
    return text ? text : "";
}

using WordReader = void (*)(const AsciiLine& l, WeaponDef& w);
struct ReaderWord {
    const char* word;
    WordReader read;
};
static const ReaderWord READER_WORDS[] = {
    {"category",
     [](const AsciiLine& l, WeaponDef& w) {
         w.category = InRange(l.token[0], l.token[1], CATEGORIES - 1, "category out of range, reset to zero");
     }},
    {"rank",
     [](const AsciiLine& l, WeaponDef& w) {
         w.rank = InRange(l.token[0], l.token[1], RANKS - 1, "rank out of range, reset to zero");
     }},
    {"flags", ReadFlag},
    {"weapon_class",
     [](const AsciiLine& l, WeaponDef& w) {
         if (const WordRow* row = Choose(CLASSES, l, "unrecognized weapon class"))
             w.weapon_class = static_cast<int>(row->value);
     }},
    {"switchcategory",
     [](const AsciiLine& l, WeaponDef& w) {
         int category = word_Int(l.token[1]);
         // A wrong value is refused here and not set to 0 as for "category", because 0 would be a
         // real category to switch to; the default, -1, means none.
         if (category < 0 || category >= CATEGORIES) return Report("category out of range", l.token[0], l.token[1]);
         w.switchcategory = category;
     }},
    {"classrounds",
     [](const AsciiLine& l, WeaponDef& w) {
         if (const WordRow* row = Choose(CHARACTERS, l, "unrecognized character type"))
             w.classrounds[row->value] = word_Int(l.token[2]);
     }},
    {"charfilter",
     [](const AsciiLine& l, WeaponDef& w) {
         // The bit comes from the row's position and not from its value: "rifleman" is at position
         // 3 and sets bit 3, that is 8, while its value 5 is the place in classrounds. Changing
         // the order of the rows would change who may have a weapon.
         if (const WordRow* row = Choose(CHARACTERS, l, "unrecognized character type"))
             w.charfilter |= 1u << (row - CHARACTERS);
     }},
    {"teamfilter",
     [](const AsciiLine& l, WeaponDef& w) {
         if (const WordRow* row = Choose(TEAMS, l, "unrecognized team")) w.teamfilter |= row->value;
     }},
    {"round_type",
     [](const AsciiLine& l, WeaponDef& w) {
         int index = ammo_FindByName(l.token[1]);
         // The name of the found round is compared with the one asked for, so an index that
         // belongs to another round is refused and round_type keeps its old value.
         if (!name_Same(ammo_GetDef(index)->name, l.token[1])) return Report("unknown round", l.token[0], l.token[1]);
         w.round_type = index;
     }},
    {"ammoclass",
     [](const AsciiLine& l, WeaponDef& w) {
         w.ammoclass = ReadClass(l.token[0], l.token[1]);
         // A negative number loses its sign. A 0 is turned into 1 by FinishWeapon if the weapon
         // has a class.
         w.ammo_per_shot = ReadMagnitude(l.token[2]);
     }},
    {"error",
     [](const AsciiLine& l, WeaponDef& w) {
         for (size_t i = 0; i < w.error.size(); ++i) w.error[i] = math_ParseFixed(l.token[i + 1]);
     }},
    {"stability",
     [](const AsciiLine& l, WeaponDef& w) {
         for (size_t i = 0; i < w.stability.size(); ++i) w.stability[i] = math_ParseFixed(l.token[i + 1]);
     }},
    {"farpinfo",
     [](const AsciiLine& l, WeaponDef& w) {
         w.farpinfo = {word_Int(l.token[1]), word_Int(l.token[2])};
     }},
    {"heat_effect",
     [](const AsciiLine& l, WeaponDef& w) {
         w.heat_effect = std::string(l.token[1]).substr(0, TOKEN_LENGTH);
         w.heat_threshold = math_ParseFixed(l.token[2]);
     }},
    {"heat_sound", [](const AsciiLine& l, WeaponDef& w) { w.heat_sound = snd_FindSound(l.token[1]); }},
    {"heat_values",
     [](const AsciiLine& l, WeaponDef& w) {
         // "heat_values 25 50" gives 25 * 65536 / 100 = 16384 for a shot, so four shots in a row
         // reach the most, and 50 * 65536 / 6200 = 528 for a tick of cooling.
         w.heat_per_shot = math_ParseFixed(l.token[1]) / 100;
         w.heat_cool = math_ParseFixed(l.token[2]) / 6200;
         if (w.heat_per_shot && !w.heat_cool)
             Report("a weapon that never cools down does not heat up", l.token[0], l.token[2]);
         // Integer division turns very small cooling into 0: 0.09 is 5898 and less than 6200. Heat
         // that never went away would build up for good, so such a weapon gets no heat at all.
         if (!w.heat_cool) w.heat_per_shot = 0;
     }},
    {"pos",
     [](const AsciiLine& l, WeaponDef& w) {
         ReadPose(l, &w.pos);
         // The copy is made after the reading, so both poses agree once the line is done.
         w.pos_copy = w.pos;
     }},
    {"tpos", [](const AsciiLine& l, WeaponDef& w) { ReadPose(l, &w.tpos); }},
    {"renderfov", [](const AsciiLine& l, WeaponDef& w) { w.renderfov = static_cast<float>(word_Int(l.token[1])); }},
    {"gfx1", [](const AsciiLine& l, WeaponDef& w) { ReadModel(l, &w.gfx1); }},
    {"gfx3", [](const AsciiLine& l, WeaponDef& w) { ReadModel(l, &w.gfx3); }},
    {"gfx1a", [](const AsciiLine&, WeaponDef&) {}},
    {"gfx1b", [](const AsciiLine&, WeaponDef&) {}},
    {"animadm", [](const AsciiLine& l, WeaponDef&) { loader.animationMap = l.token[1]; }},
    {"animcal", [](const AsciiLine& l, WeaponDef&) { loader.animationMap = l.token[1]; }},
    {"sights", ReadSight},
    {"hudclipgfx",
     [](const AsciiLine& l, WeaponDef& w) {
         // The picture is the last word of the line, and the numbers before it are taken only when
         // its file exists. Otherwise the old values stay. The line for rounds below works the
         // same way.
         if (ReadImage(l.token[0], l.token[3], &w.clip_image))
             w.clip_values = {word_Int(l.token[1]), word_Int(l.token[2])};
     }},
    {"hudrndgfx",
     [](const AsciiLine& l, WeaponDef& w) {
         if (!ReadImage(l.token[0], l.token[6], &w.round_image)) return;
         for (size_t i = 0; i < w.round_values.size(); ++i) w.round_values[i] = word_Int(l.token[i + 1]);
         // The fifth value is kept to one byte: 256 becomes 0, and -1 becomes 255.
         w.round_values[4] &= 0xFF;
     }},
    {"loadout_menu_icon",
     [](const AsciiLine& l, WeaponDef& w) {
         if (FindFile(l.token[0], l.token[1])) w.loadout_menu_icon = std::string(l.token[1]).substr(0, NAME_LENGTH);
     }},
    {"loadout_menu_textid", [](const AsciiLine& l, WeaponDef& w) { w.loadout_text = GameText("WepDes", l.token[1]); }},
    {"attachtextid", [](const AsciiLine& l, WeaponDef& w) { w.attach_text = GameText("overlays", l.token[1]); }},
    {"scope_paralax_distance",
     [](const AsciiLine& l, WeaponDef& w) {
         // The limits keep the product within an int: 32000 * 65535 is 2097120000, just below the
         // highest value of 2147483647. A larger float could not be converted.
         w.parallax = static_cast<int>(std::clamp(word_Float(l.token[1]), -32000.0f, 32000.0f) * 65535);
     }},
    {"scope_max_zero", ReadZeroing},
    {"scope_max_mag",
     [](const AsciiLine& l, WeaponDef& w) {
         w.mag_max = word_Int(l.token[1]);
         w.mag_default = word_Int(l.token[2]);
     }},
};

// Goes through the tables one after the other and stops at the first match, so each row writes its
// own field of the open weapon. The caller must have set loader.open; both ReadLine and
// ReadCarryWord do so before they come here.
static void ReadKeyword(const AsciiLine& l) {
    WeaponDef& w = *loader.open;
    const char* word = l.token[0];
    for (const IntWord& row : INT_WORDS)
        if (name_Same(row.word, word)) {
            w.*row.field = row.read(l.token[1]);
            return;
        }
    for (const TextWord& row : TEXT_WORDS)
        if (name_Same(row.word, word)) {
            w.*row.field = std::string(l.token[1]).substr(0, row.length);
            return;
        }
    for (const ImageWord& row : IMAGE_WORDS)
        if (name_Same(row.word, word)) {
            ReadImage(word, l.token[1], &(w.*row.field));
            // The second picture of a crosshair is optional. Its file is tested before ReadImage
            // is called, so a missing one passes without a report.
            if (name_Same(word, "crosshair") && l.count > 2 && file_ExistsAny(l.token[2]))
                ReadImage(word, l.token[2], &w.crosshair2);
            return;
        }
    for (const ReaderWord& row : READER_WORDS)
        if (name_Same(row.word, word)) return row.read(l, w);
    Report("unknown keyword", word);
}

// --- A finished weapon -----------------------------------------------------------------------------------------

static void LoadAnimations(WeaponDef* w) {
    // Runs at the weapon's end and not at its keyword, so of several "animadm" and "animcal" lines
    // the last one counts. The name is cleared afterwards, or the next weapon without a map would
    // get this one.
    if (loader.animationMap.empty()) return;
    const char* map = loader.animationMap.c_str();
    if (w->anim) Report("Bad Parser State while initializing anim object", "animadm", map);
    // A missing map would become the soldiers' own.
    if (file_ExistsAny(file_SetLastExtension(map, "adm"))) animmap_LoadMap(map, KEY_WEAPONS, &w->anim);
    if (!w->anim) Report("failed to initialiaze anim object", "animadm", map);
    loader.animationMap.clear();
}

// "auto" is as long as the animation; what comes before the main effect is taken off what comes after it.
static void SetDelays(const WeaponDef* w, ActionDef* a) {
    // The length stays 0 without an animation, or when it cannot be found, and "auto" then comes
    // out as 0 ticks.
    int length = 0;
    if (!a->anim_name.empty()) {
        if (!w->anim) {
            Report("Error, need to define a anim adm", "anim", a->anim_name.c_str());
        } else if (a->anim = animmap_FindStateByName(a->anim_name); a->anim < 0) {
            Report("could not find anim", "anim", a->anim_name.c_str());
        } else {
            length = animmap_GetLength(w->anim, a->anim);
            Note("anim for action found", "anim", a->anim_name.c_str());
        }
    }
    // delaystart has to be settled first, as the delay is worked out from it. With an animation of
    // 40 ticks and a delaystart of 10, an "auto" delay is 30. If the start takes 40 or more,
    // nothing would be left, and the delay is the whole 40.
    if (a->delaystart == DELAY_AUTO) a->delaystart = length;
    if (a->delay == DELAY_AUTO) a->delay = length > a->delaystart ? length - a->delaystart : length;
}

static ActionFunction DefaultFunction(int state) {
    // act_FindFunction has no "wpn_std_overheated", so an overheated weapon runs the function of
    // the idle state. The other states have one of their own name.
    if (state == WS_OVERHEATED) state = WS_IDLE;
    return act_FindFunction((std::string("wpn_std_") + wpn_StateNames[state]).c_str());
}

// Makes a read weapon usable: it loads the animations, corrects values that would not work, and
// sees to it that its states have an action, a function and settled delays. The animations come
// first because SetDelays measures them.
static void FinishWeapon(WeaponDef* w) {
    LoadAnimations(w);
    if (w->ammo_per_shot == 0 && w->ammoclass) w->ammo_per_shot = 1;
    // The rows after this one up to 254 are all that can come with it: for row 250 that is 254 -
    // 250 = 4. The limit keeps a walk over those rows inside the table.
    if (int left = WEAPONS_MOST - 1 - wpn_IndexOfDef(w); w->loadout_subclasses < 0 || w->loadout_subclasses > left) {
        Report("so many weapons cannot follow this one", "loadout_subclasses",
               std::to_string(w->loadout_subclasses).c_str());
        w->loadout_subclasses = std::clamp(w->loadout_subclasses, 0, left);
    }
    for (int state = 0; state < WEAPON_STATES; ++state) {
        ActionDef*& action = w->actions[static_cast<size_t>(state)];
        const char* name = wpn_StateNames[state];
        if (!action) {
            // This is the name that an "action" block within the weapon would get, as Open joins
            // prefix and word in the same way.
            action = act_FindOrAdd(w->name + "_" + name);
            if (!action) {
                // The state is skipped: see wpn_UpdateSlot.
                Report("ran out of action table space", name);
                continue;
            }
            Note("generating default action", name);
        }
        // Reached for an action without a "function" line, and also for one whose function was
        // "null" or unknown.
        if (!action->function) {
            action->function = DefaultFunction(state);
            Note("assigning default fcn", name);
        }
        SetDelays(w, action);
    }
    if (w->anim) animmap_SetAnimation(w->anim, ANIM_WEAPON_IDLE);
}

// Clearing the loader switches the reports off and forgets any animation map. It also drops a
// weapon that is being read, so this must not be called between Begin and Finish.
void wpn_FinishQuietly(WeaponDef* weapon) {
    loader = {};
    FinishWeapon(weapon);
}

static void ComputeFireCycles() {
    for (WeaponDef& w : wpn_Table.rows) {
        const ActionDef *fire = w.actions[WS_FIRE], *recoil = w.actions[WS_RECOIL];
        // Counts from the main effect of one shot to the start of the next: with a fire delay of 2
        // and a recoil of 0 + 3 it is 5 ticks. It is right only once SetDelays has replaced
        // "auto", hence the call after the last weapon. Free rows get 0.
        w.fire_cycle = fire && recoil ? fire->delay + recoil->delaystart + recoil->delay : 0;
    }
}

// --- Lines -----------------------------------------------------------------------------------------------------

static int OpenWeapon(const char* name) {
    if (loader.open) {
        Report("weapon didn't have an end", "weapon", name);
        return 1;
    }
    // A known name gets its old row back, so the weapon keeps its number; otherwise the first free
    // row is taken. Numbers therefore follow the order in the file.
    WeaponDef* row = wpn_GetDefByName(name);
    for (int id = 0; !row && id < WEAPONS_MOST; ++id)
        if (wpn_GetRow(id)->name.empty()) row = wpn_GetRow(id);
    if (!row) {
        Report("need more space in table", "weapon", name);
        return 1;
    }
    *row = {.name = std::string(name).substr(0, NAME_LENGTH)};
    loader.open = row;
    return 0;
}

static void EndBlock(const AsciiLine& l, int number) {
    // An "end" belongs to the innermost block, so the action is asked first. It is handed on to
    // act_ParseLine, which closes the action there; the second "end" then finishes the weapon.
    if (loader.inAction) {
        loader.inAction = false;
        if (!act_GetOpen()) log_Problem("%s", Describe("missing end with action", "unknown").c_str());
        act_ParseLine(l, number, FILE_NAME, {});
    } else if (loader.open) {
        FinishWeapon(loader.open);
        loader.open = nullptr;
    } else if (loader.reports) {
        log_Problem("%s", Describe("missing end with weapon \"name\"", "unknown").c_str());
    }
}

static void OpenAction(const AsciiLine& l, int number) {
    WeaponDef& w = *loader.open;
    auto state = std::find_if(std::begin(wpn_StateNames), std::end(wpn_StateNames),
                              [&](const char* name) { return name_Same(name, l.token[1]); });
    loader.inAction = true;   // the lines up to its end are no weapon's, whatever it is called
    // With an unknown state no action is opened. Its lines still go to act_ParseLine, which drops
    // them, and the weapon's own keywords continue after the "end".
    if (state == std::end(wpn_StateNames)) return Report("invalid action", l.token[0], l.token[1]);
    act_ParseLine(l, number, FILE_NAME, w.name);
    // The action is tied to the weapon as soon as it is opened, before its lines are read. Null,
    // when the table is full, is tried again in FinishWeapon.
    w.actions[static_cast<size_t>(state - std::begin(wpn_StateNames))] = act_GetOpen();
}

static int ReadLine(const AsciiLine* line, int number) {
    loader.line = number;
    if (!line) return 0;
    const AsciiLine& l = *line;
    // The order of the tests matters: "weapon", "end" and "ammoclass_max_carry" are recognised
    // inside a block as well, before the line goes to the action or to the weapon. Lines outside
    // of blocks are passed over.
    if (name_Same(l.token[0], "weapon") && l.count > 1) return OpenWeapon(l.token[1]);
    if (name_Same(l.token[0], "end")) {
        EndBlock(l, number);
    } else if (name_Same(l.token[0], "ammoclass_max_carry")) {
        int id = ReadClass(l.token[0], l.token[1]);
        if (id) ammoclass_max_carry[static_cast<size_t>(id)] = ReadMagnitude(l.token[2]);
    } else if (loader.inAction) {
        act_ParseLine(l, number, FILE_NAME, OpenName());
    } else if (loader.open) {
        name_Same(l.token[0], "action") ? OpenAction(l, number) : ReadKeyword(l);
    }
    return 0;
}

static void Begin() {
    // An action left open by an earlier file would make the first "action" line fail.
    act_CloseOpen();
    loader = {.reports = true};
}

// A last block without its end counts all the same: a weapon without actions could not be used.
static void Finish() {
    // The open action is closed first, as it belongs to the weapon finished next. Fire cycles need
    // the delays of all weapons, so they follow after that. Clearing the loader at the end turns
    // the reports off again.
    act_CloseOpen();
    if (loader.open) {
        Report("weapon didn't have an end");
        FinishWeapon(loader.open);
    }
    ComputeFireCycles();
    wpn_CreatePickupTypes();
    loader = {};
}

// True says that the file was there and has been read; wrong lines in it are reported but do not
// change the result.
bool wpn_LoadDefFile(std::string_view name) {
    if (!file_ExistsAny(name)) {
        log_Problem("%s is missing: there are no weapons", std::string(name).c_str());
        return false;
    }
    Begin();
    ParseASCIIFile(name, ReadLine, KEY_WEAPONS);
    Finish();
    return true;
}

void wpn_ParseText(std::string_view text) {
    Begin();
    ascii_ParseText(text, ReadLine);
    Finish();
}

// --- For the menus ---------------------------------------------------------------------------------------------

// A weapon that comes with another one adds its ammunition, and is no choice of its own.
static constexpr const char* AMMO_WORDS[] = {"clipsize", "clipweight", "maxclips", "startrounds"};
static constexpr const char* CHOICE_WORDS[] = {"category",           "flags",
                                               "weapon_class",       "charfilter",
                                               "teamfilter",         "weaponweight",
                                               "loadout_menu_icon",  "loadout_selectable",
                                               "loadout_subclasses", "loadout_menu_textid"};

// Ammunition words are taken for any weapon, the others only for one that is a choice of its own.
// "round_type" is in neither list and so does not reach ReadKeyword, which would look it up in the
// ammunition table; the menus need just its text.
static void ReadCarryWord(const AsciiLine& l, CarryItem* item, bool isVariant) {
    auto isWord = [&l](const char* word) { return name_Same(word, l.token[0]); };
    if (isWord("round_type")) {
        item->round_text = GameText("WepDes", l.token[1]);
        // Without a translated text the name from the file is shown.
        if (item->round_text.empty()) item->round_text = l.token[1];
    }
    if (!std::ranges::any_of(AMMO_WORDS, isWord) && (isVariant || !std::ranges::any_of(CHOICE_WORDS, isWord))) return;
    // Set anew for each line, because the items lie in a vector and move when it grows.
    loader.open = &item->weapon;
    ReadKeyword(l);
}

// Reads the file by a small parser of its own, which leaves the weapon table alone. 0 in `open`
// means that no block is open, as item 0 is always "None". Actions are skipped up to their end.
std::vector<CarryItem> wpn_ReadCarryItems() {
    std::vector<CarryItem> items(1);
    items[0].weapon.name = "None";
    size_t open = 0;
    int variantsLeft = 0;
    bool inAction = false;
    loader = {};
    ParseASCIIFile(
        FILE_NAME,
        [&](const AsciiLine* line, int) {
            if (!line) return 0;
            const AsciiLine& l = *line;
            if (name_Same(l.token[0], "weapon") && l.count > 1 && !open) {
                auto same = [&l](const CarryItem& item) { return name_Same(item.weapon.name, l.token[1]); };
                open = static_cast<size_t>(std::ranges::find_if(items, same) - items.begin());
                if (open == WEAPONS_MOST) return 1;
                if (open == items.size()) items.emplace_back();
                // A name that has come before keeps its number and is started anew, as in the
                // weapon table, so both count alike.
                items[open] = {};
                items[open].weapon.name = std::string(l.token[1]).substr(0, NAME_LENGTH);
            } else if (name_Same(l.token[0], "end")) {
                if (std::exchange(inAction, false)) return 0;
                // If a weapon brings two others, its end sets this to 2. The next two blocks are
                // read as its variants and count it down to 1 and 0, and the block after them is a
                // choice again. While it counts down, a variant's own number is not looked at.
                variantsLeft = variantsLeft > 0 ? variantsLeft - 1 : items[open].weapon.loadout_subclasses;
                open = 0;
            } else if (name_Same(l.token[0], "action")) {
                inAction = true;
            } else if (open && !inAction) {
                ReadCarryWord(l, &items[open], variantsLeft > 0);
            }
            return 0;
        },
        KEY_WEAPONS);
    // Forgets the pointer into the vector, which is about to be handed to the caller.
    loader = {};
    return items;
}

// The file is read at the first question that needs it and again when the expansion has changed. A
// list that was read is never empty, since "None" is in it, so a missing file is not searched for
// at each call.
bool wpn_IsKeyListed(int command, uint32_t actionFlags) {
    if (!(actionFlags & AF_NOT_BY_KEY)) return true;
    static std::string expansion;   // whose file was read
    static std::vector<CarryItem> items;
    if (items.empty() || expansion != game_Start.expansion) {
        expansion = game_Start.expansion;
        items = wpn_ReadCarryItems();
    }
    int category = command - ACTION_WEAPONS;
    // Category 0 is kept out, as "None" has it and would match.
    return category > 0 &&
           std::ranges::any_of(items, [&](const CarryItem& item) { return item.weapon.category == category; });
}

const CarryItem* wpn_FindSecondAmmo(const std::vector<CarryItem>& items, int index) {
    // A negative index becomes a huge number and is caught by the test below.
    size_t first = static_cast<size_t>(index);
    if (first >= items.size()) return nullptr;
    // For item 3 with two weapons that come with it, items 4 and 5 are looked at. The end is
    // limited to the list, which may be shorter than the number promises, and a negative number
    // counts as none.
    size_t end =
        std::min(items.size(), first + 1 + static_cast<size_t>(std::max(items[first].weapon.loadout_subclasses, 0)));
    for (size_t i = first + 1; i < end; ++i)
        if (!name_Same(items[i].round_text, items[first].round_text)) return &items[i];
    return nullptr;
}
