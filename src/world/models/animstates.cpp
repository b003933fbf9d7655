#include "world/models/animstates.h"
#include <array>
#include <string>

namespace {

// In the order of their numbers; the deaths by bullet (180 to 239) follow from parts and directions.
constexpr const char* NAMES[] = {"reset",
                                 "walk_forward",
                                 "walk_forwardright",
                                 "walk_right",
                                 "walk_backright",
                                 "walk_back",
                                 "walk_backleft",
                                 "walk_left",
                                 "walk_forwardleft",
                                 "run_2",
                                 "run_3",
                                 "walk_crouch_forward",
                                 "walk_crouch_forwardright",
                                 "walk_crouch_right",
                                 "walk_crouch_backright",
                                 "walk_crouch_back",
                                 "walk_crouch_backleft",
                                 "walk_crouch_left",
                                 "walk_crouch_forwardleft",
                                 "walk_prone_forward",
                                 "walk_prone_forwardright",
                                 "walk_prone_right",
                                 "walk_prone_backright",
                                 "walk_prone_back",
                                 "walk_prone_backleft",
                                 "walk_prone_left",
                                 "walk_prone_forwardleft",
                                 "wash_idle",
                                 "wash_walk",
                                 "wash_run",
                                 "jump_start",
                                 "jump_loop",
                                 "climb_idle",
                                 "climb_up",
                                 "climb_down",
                                 "climb_top",
                                 "swim_idle",
                                 "swim_forward",
                                 "swim_left",
                                 "swim_right",
                                 "swim_back",
                                 "roll_left",
                                 "roll_right",
                                 "idle",
                                 "idle_2",
                                 "idle_crouch",
                                 "idle_mortar",
                                 "parachute",
                                 "idle_prone",
                                 "idle_3",
                                 "knife",
                                 "pistol",
                                 "grenade",
                                 "stinger",
                                 "designator",
                                 "designator_scoped",
                                 "P90",
                                 "P90_scoped",
                                 "MP7",
                                 "MP7_scoped",
                                 "javelin",
                                 "javelin_scoped",
                                 "knife_attack",
                                 "grenade_attack",
                                 "binoculars",
                                 "reload",
                                 "reload2",
                                 "emplaced",
                                 "emplaced_2",
                                 "emplaced_3",
                                 "emplaced_4",
                                 "emplaced_5",
                                 "emplaced_6",
                                 "emplaced_7",
                                 "emplaced_8",
                                 "emplaced_9",
                                 "sit",
                                 "sit_1",
                                 "sit_2",
                                 "sit_3",
                                 "sit_4",
                                 "sit_5",
                                 "sit_6",
                                 "sit_7",
                                 "sit_8",
                                 "sit_9",
                                 "sit_10",
                                 "sit_11",
                                 "sit_12",
                                 "sit_13",
                                 "sit_14",
                                 "sit_15",
                                 "sit_16",
                                 "sit_17",
                                 "sit_18",
                                 "sit_19",
                                 "sit_20",
                                 "sit_21",
                                 "sit_22",
                                 "sit_23",
                                 "sit_24",
                                 "sit_25",
                                 "sit_26",
                                 "sit_27",
                                 "sit_28",
                                 "sit_29",
                                 "sit_30",
                                 "sit_24_stop",
                                 "sit_24_back",
                                 "sit_24_left",
                                 "sit_24_right",
                                 "burn",
                                 "burn_2",
                                 "burn_3",
                                 "burn_4",
                                 "emote_1",
                                 "emote_2",
                                 "emote_3",
                                 "emote_4",
                                 "emote_5",
                                 "emote_6",
                                 "emote_7",
                                 "emote_8",
                                 "emote_9",
                                 "emote_10",
                                 "idle_look",
                                 "idle_2_look",
                                 "idle_4",
                                 "idle_5",
                                 "idle_6",
                                 "idle_7",
                                 "idle_8",
                                 "idle_9",
                                 "idle_10",
                                 "idle_11",
                                 "idle_12",
                                 "hover",
                                 "dragger_idle",
                                 "dragger_walk",
                                 "draggee",
                                 "guard",
                                 "guard_look",
                                 "guard_attack",
                                 "guard_cover",
                                 "guard_leave",
                                 "wounded_walk",
                                 "wounded_run",
                                 "stop",
                                 "jog_forward",
                                 "run_forward",
                                 "hold_rope",
                                 "post_attack",
                                 "pre_attack",
                                 "out_of_ground",
                                 "swim_attack",
                                 "attack",
                                 "attack_2",
                                 "attack_3",
                                 "attack_4",
                                 "grenade_1r",
                                 "grenade_2r",
                                 "grenade_1l",
                                 "grenade_2l",
                                 "cover_idle",
                                 "cover_run",
                                 "cover_attack",
                                 "cover_attack_2",
                                 "run_attack",
                                 "run_away",
                                 "run2crouch",
                                 "runl2crouch",
                                 "runr2crouch",
                                 "run2prone",
                                 "death_fire",
                                 "death_pungi",
                                 "death_drown",
                                 "death_grenade_forward",
                                 "death_grenade_right",
                                 "death_grenade_back",
                                 "death_grenade_left"};
constexpr const char* PARTS[] = {"hip",       "torso",     "head",      "rightshoulder", "leftshoulder",
                                 "rightarm",  "leftarm",   "righthand", "lefthand",      "rightthigh",
                                 "leftthigh", "rightcalf", "leftcalf",  "rightfoot",     "leftfoot"};
constexpr const char* DIRECTIONS[] = {"forward", "right", "back", "left"};
constexpr const char* WEAPON[] = {"reset", "idle",     "empty_idle", "fire",       "recoil",  "reload",
                                  "empty", "switchto", "switchfrom", "switchrank", "scopeup", "scopedown"};
static_assert(std::size(NAMES) == ANIM_DEATH_BULLET);
static_assert(ANIM_WEAPON_RESET + std::size(WEAPON) == ANIMATION_STATES);

struct FlagRange {
    uint8_t first, last;
    uint16_t flags;
};
constexpr FlagRange FLAGS[] = {
    {1, 10, 0x449},   {28, 29, 0x449},   {11, 18, 0x549},   {19, 26, 0x603},   {27, 27, 0x48},   {43, 44, 0x48},
    {76, 99, 0x48},   {101, 106, 0x48},  {100, 100, 0x448}, {107, 110, 0x448}, {30, 31, 0x441},  {40, 40, 0x441},
    {33, 34, 0x401},  {37, 39, 0x401},   {35, 35, 0x4},     {111, 114, 0x4},   {130, 136, 0x4},  {143, 144, 0x4},
    {153, 153, 0x4},  {36, 36, 0x40},    {125, 126, 0x40},  {41, 42, 0x285},   {45, 45, 0x148},  {46, 46, 0x8},
    {47, 47, 0x9},    {48, 48, 0x202},   {49, 49, 0x50},    {163, 163, 0x50},  {50, 50, 0x80},   {52, 52, 0x80},
    {54, 54, 0x80},   {64, 64, 0x80},    {62, 63, 0x94},    {65, 66, 0x84},    {67, 75, 0x10},   {115, 124, 0x20},
    {127, 129, 0x14}, {142, 142, 0x14},  {154, 162, 0x14},  {165, 166, 0x14},  {137, 137, 0x2},  {139, 139, 0x2},
    {138, 138, 0x3},  {145, 146, 0x49},  {148, 149, 0x49},  {167, 168, 0x49},  {147, 147, 0x41}, {164, 164, 0x41},
    {151, 152, 0x15}, {169, 171, 0x18D}, {172, 172, 0x28D}, {173, 239, 0x82}};

struct States {
    std::array<std::string, ANIMATION_STATES> names;
    std::array<uint32_t, ANIMATION_STATES> flags{};
    States() {
        size_t n = 0;
        for (const char* name : NAMES) names[n++] = name;
        for (const char* part : PARTS)
            for (const char* direction : DIRECTIONS) names[n++] = std::string("death_bullet_") + part + "_" + direction;
        for (const char* name : WEAPON) names[n++] = std::string("wpn_") + name;
        for (const FlagRange& r : FLAGS)
            for (size_t i = r.first; i <= r.last; ++i) flags[i] = r.flags;
    }
};

const States& Table() {
    static const States states;
    return states;
}

}   // namespace

std::string_view anim_GetStateName(int state) {
    return state >= 0 && state < ANIMATION_STATES ? std::string_view(Table().names[static_cast<size_t>(state)]) : "";
}

uint32_t anim_GetStateFlags(int state) {
    return state >= 0 && state < ANIMATION_STATES ? Table().flags[static_cast<size_t>(state)] : 0;
}
