// Actions: what happens while a weapon is in one of its states, or when a powerup is taken. Which function runs, what
// is heard and seen, how long it takes. They are declared in blocks within "weapon.def" and the powerups' file, and
// belong to one table for the whole program: a file that is read again finds its actions by name.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct ActionDef;
struct AsciiLine;
struct DCB;
struct SndTrigSet;
struct WeaponSlot;

// Runs for a slot or, without one, for the owner alone.
using ActionFunction = void (*)(ActionDef* action, WeaponSlot* slot, DCB* owner);
using PowerupFunction = void (*)(ActionDef* action, DCB* powerup, DCB* picker);

inline constexpr int ACTIONS_MOST = 9360;
inline constexpr int DELAY_AUTO = -1;

struct ActionDef {
    std::string name;                             // "WPN_M4AUTO_fire"; 63 characters
    ActionFunction function = nullptr;            // null: "null", the generic one
    PowerupFunction powerup_function = nullptr;   // in its place, for the action of a powerup
    int32_t param = 0;                            // packed from the "function" line
    int delaystart = 0;                           // ticks before the main effect
    int delay = 0;                                // ... and after it
    std::string anim_name;                        // 63 characters
    int anim = -1;                                // state of the weapon's animation map
    SndTrigSet* soundset = nullptr;
    SndTrigSet* soundsetend = nullptr;
    int dup_count = 0, dup_interval = 0;          // how often the end sound plays, and every how many ticks
    int particle = 0;                             // stock effect, at the userpoint of this name
    std::string particleuserpoint;                // 17 characters
    uint8_t userpoint_1p = 0, userpoint_3p = 0;   // 1-based, of the first- and the third-person model
    std::string text;                             // for the local player
    int ctrlreg = 0;                              // control register that it pulses, 0 = none ...
    int ctrlreginc = 8192;                        // ... and by how much a tick
    int action_value = 0;                         // for the function: the recoil of a tank's gun
};

// The line handler of action blocks, from "action NAME" to "end". The action's name becomes PREFIX_NAME. Not 0: the
// line was wrong, as a line in the log says; a weapon is read on all the same.
int act_ParseLine(const AsciiLine& line, int lineNumber, std::string_view file, std::string_view prefix);
ActionDef* act_GetOpen();   // the one that the lines fill; null between blocks
void act_CloseOpen();

ActionDef* act_FindByName(std::string_view name);   // in any case; null: none
ActionDef* act_FindOrAdd(std::string_view name);    // a new one is fresh; null: the table is full
void act_ResetDef(ActionDef* action);               // all but its name
void act_ResetAll();                                // before the files are read: nothing is left of other ones

ActionFunction act_FindFunction(const char* name);   // the functions that action blocks name; null: unknown, or "null"
