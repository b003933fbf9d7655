// The weapon table: up to 255 weapons, read from "weapon.def" at every new mission after the ammunition. A weapon's
// number is its row; peers and saves carry it, and 255 means none. The grammar of the file stands in weaponfile.cpp.
//
// Units, unless a field says otherwise: angles binary, times ticks, distances whole metres.
// The game itself does not call wpn_DescribeTable.
#pragma once
#include "combat/weapons/defs/actiondef.h"
#include "core/math/fixed.h"
#include <array>
#include <string>
#include <string_view>
#include <vector>

struct AnimChannel;
struct GMaterial;
struct GTexture;
struct GpmModel;
struct SndTrigSet;

inline constexpr int WEAPONS_MOST = 255;
inline constexpr int WEAPON_NONE = 255;
inline constexpr int CATEGORIES = 12, RANKS = 65;
inline constexpr int ZERO_STEPS = 40;   // with the first, which is none

enum WeaponState {
    WS_IDLE,
    WS_EMPTY_IDLE,
    WS_FIRE,
    WS_RECOIL,
    WS_RELOAD,
    WS_EMPTY,
    WS_SWITCH_TO,
    WS_SWITCH_FROM,
    WS_SWITCH_RANK,
    WS_SCOPE_UP,
    WS_SCOPE_DOWN,
    WS_OVERHEATED,
    WEAPON_STATES,
};
extern const char* const wpn_StateNames[WEAPON_STATES];   // "idle", "emptyidle" ...

enum WeaponFlag : uint32_t {   // of flags1
    WF_SCOPED = 0x1,
    WF_SIGHTED = 0x2,
    WF_UNDERWATER = 0x4,   // works with the head under water
    WF_SHOW_COMMANDER = 0x8,
    WF_NO_CLIPS_NO_DRAW = 0x10,
    WF_BURST = 0x20,
    WF_NOT_DROPABLE = 0x40,
    WF_EMPLACED = 0x80,
    WF_AUTO = 0x100,
    WF_NO_RANGE_CHECK = 0x200,
    WF_SHOW_RANGE = 0x400,
    WF_SHOW_ELEVATION = 0x800,
    WF_ARMOR = 0x1000,
    WF_OK_WHILE_JUMPING = 0x2000,
    WF_ONLY_FIRE_SCOPED = 0x4000,
    WF_LOLLYPOP = 0x8000,
    WF_ABSORB_PITCH = 0x10000,
    WF_NO_MOVE = 0x20000,
    WF_FORCE_CROUCH = 0x40000,
    WF_ONLY_SCOPED = 0x80000,
    WF_2D_IMPACT = 0x100000,
    WF_USE_DESIGNATOR = 0x200000,
    WF_USE_SPREAD_TWO = 0x400000,
    WF_SHOW_IMPACT_DIST = 0x800000,
    WF_WHILE_SWIMMING = 0x1000000,
    WF_NO_CARD_SWITCH = 0x2000000,   // keeps the gun in view while the player aims
    WF_HAND_GUN_UP = 0x4000000,
    WF_QUICK_SWITCH = 0x8000000,
    WF_ONLY_FIRE_LOCKED = 0x10000000,
    WF_FORCE_SCOPED = 0x20000000,
    WF_LASER_BEAM = 0x40000000,
    WF_POWER_THROW = 0x80000000,
};
enum WeaponFlag2 : uint32_t {
    WF2_NO_SELECT = 0x1,
    WF2_PARACHUTE = 0x2,
    WF2_THERMAL = 0x4,
    WF2_MONITOR = 0x8,
    WF2_VIEW_LOCK = 0x10,
    WF2_ONLY_LOCK_SCOPED = 0x20,
    WF2_NO_AMMO_TYPES = 0x40,
    WF2_SHOW_HUD_PIP = 0x80,
    WF2_FIX_VERTICAL_OFFSET = 0x100,
    WF2_INSET = 0x200,
    WF2_NO_AUTO_ZERO = 0x400,
};

enum WeaponClass { WC_ACCESSORY, WC_PRIMARY, WC_SECONDARY, WC_GRENADE };

// A picture of the HUD. Definitions name it; whoever draws it first loads it.
struct HudImage {
    std::string file;
    GTexture* texture = nullptr;
    GMaterial* material = nullptr;
    int width = 0, height = 0;
};
// A part of what one sees through the scope, on a screen of 1024 x 768.
struct SightElement {
    HudImage image;
    uint32_t material_mode = 0;
    int x = 0, y = 0, w = 0, h = 0;
    bool scales = false;   // with the size of the sights' dot
    bool slides = false;   // down by `slide` for each zeroing step
    int slide = 0;
};

// Where the first-person model is held, from the eyes: forward, left, up.
struct GunPose {
    float position[3] = {};   // 1/65536 metre; files have 1/256
    Angle angles[3] = {};     // yaw, pitch, roll
    bool operator==(const GunPose&) const = default;
};

struct WeaponDef {
    std::string name;     // 32 characters; empty: the row is free
    std::string sameas;   // the weapon whose slot and animations it shares
    int category = 0, rank = 0;
    uint32_t flags1 = 0, flags2 = 0;
    int weapon_class = WC_ACCESSORY;
    int statid = 0;
    uint32_t charfilter = 0;   // bits 0 to 4: medic, sniper, gunner, rifleman, engineer; 0: everybody
    uint32_t teamfilter = 0;   // bit 0 red, bit 1 blue
    int switchcategory = -1;   // taken once this one is empty; -1: none

    // --- rounds
    int round_type = -1;   // ammunition, -1 = none
    int ammoclass = 0;     // of the carried rounds
    int ammo_per_shot = 1;
    int ammobucket = 0;   // clip class: when not 0, the loaded rounds lie in this shared clip of the owner
    int clipsize = 1;     // -1: no clip, it fires what is carried
    int startrounds = -1;
    std::array<int, 7> classrounds = {};   // medic 1, sniper 2, gunner 3, rifleman 5, engineer 6; 0: startrounds
    int maxclips = 0;
    Fixed clipweight = 0, weaponweight = 0;
    int splash = 0;

    // --- aim, and heat in 1/65536 of the most
    std::array<Fixed, 6> error = {};
    Fixed error_hipTheta = 0, error_upTheta = 0;
    std::array<Fixed, 3> stability = {FIXED_ONE, FIXED_ONE, FIXED_ONE};
    int heat_per_shot = 0, heat_cool = 0;   // the second a tick
    std::string heat_effect;   // only its threshold counts: what smokes is the particle of the action "overheated"
    Fixed heat_threshold = 0;
    SndTrigSet* heat_sound = nullptr;   // a loop, while it smokes

    // --- scope and sights
    int zero_count = 0, zero_step = 0, zero_default = 0,
        zero_extra = 0;                              // steps; metres between them; metres; lowest step
    std::array<Angle, ZERO_STEPS> zero_table = {};   // launch elevation of each step
    int parallax = 0;
    int mag_max = 0, mag_default = 0, mag_min = 2;
    Fixed range = 0;
    int designation_time = 0;
    std::array<SightElement, 4> sights = {};
    int sights_count = 0;

    // --- mounted guns
    int emplacedstance = 0;
    Angle targetpitchmax = 0, targetpitchmin = 0, targetyawrange = 0;   // the minimum is negative
    std::array<int, 2> farpinfo = {};

    // --- in the hands
    GpmModel* gfx1 = nullptr;   // as its owner sees it
    GpmModel* gfx3 = nullptr;   // as others do
    AnimChannel* anim = nullptr;
    GunPose pos, pos_copy, tpos;   // at rest, at the hip, at the eye
    float renderfov = 80;          // degrees
    int special_hold = 0, attack_anim = 0, run_anim = 0;
    std::string launchuserpoint;
    uint8_t launch_userpoint = 0;   // 1-based, of gfx3
    std::array<ActionDef*, WEAPON_STATES> actions = {};
    int fire_cycle = 0;   // ticks from one shot to the next

    // --- sounds
    std::string soundfireloop, soundtrailoff, soundhead, soundlockedtone;
    SndTrigSet* fireloop_sound = nullptr;
    SndTrigSet* trailoff_sound = nullptr;
    SndTrigSet* head_sound = nullptr;
    SndTrigSet* lockedtone_sound = nullptr;
    std::string vmacrotoken;

    // --- HUD and menus
    HudImage crosshair, crosshair2, hudicon, commanders, loadout_select;
    HudImage clip_image, round_image;
    std::array<int, 2> clip_values = {};
    std::array<int, 5> round_values = {};
    std::string loadout_menu_icon, loadout_text, attach_text;
    int loadout_selectable = 0;
    int loadout_subclasses = 0;   // so many rows after this one come with it
    int pickup_type = 0;          // item id of what lies on the ground
};

void wpn_ResetTable();                         // row 0 is "null"; the classes are the built-in ones
bool wpn_LoadDefFile(std::string_view name);   // false: there is no such file
void wpn_ParseText(std::string_view text);     // the same from memory, for tests and tools
void wpn_ResolveMissionRefs();                 // once the mission's models and sounds are there
void wpn_ResetAnimObjects();                   // in place of loading, when the same mission starts again

WeaponDef* wpn_GetDef(int id);               // null: 255, or a free row
int wpn_FindByName(std::string_view name);   // in any case; 255: none
WeaponDef* wpn_GetDefByName(std::string_view name);
WeaponDef* wpn_FindByStatId(int statid);
int wpn_IndexOfDef(const WeaponDef* weapon);   // 255: none
WeaponDef* wpn_GetRow(int id);                 // 0 to 254, free or not

// Ammunition classes: whose rounds fit whom. Ten are built in; class 1 is the owner's mana.
inline constexpr int AMMO_CLASSES = 128;
inline constexpr int CLASS_MANA = 1;
int ammoclass_FindByName(std::string_view name);   // 0: unknown
int ammoclass_Add(std::string_view name);          // finds or adds; 0: there are too many
int ammoclass_GetCount();
extern std::array<int, AMMO_CLASSES> ammoclass_max_carry;

// What both ends of a game compare, so that their weapons are the same.
uint32_t wpn_ComputeTableCrc();
uint32_t wpn_ComputeDefCrc(int id);

// Zeroing. The tables need the rounds' drag table, and slots copy from them: after rounds_Init, before any slot is
// filled.
void wpn_BuildZeroTables();
void wpn_SolveZeroTable(WeaponDef* weapon);                // its zero_table and range
Angle wpn_GetZeroElevation(int weaponId, int zeroIndex);   // 0 for step 0, and while zeroing is switched off

// The table as text, for authors: a paragraph for each weapon.
std::string wpn_DescribeTable();
