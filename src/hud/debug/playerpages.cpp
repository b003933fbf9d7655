// The debug pages of the player's gun and of what they have done.
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/rules/score/stats.h"
#include "core/input/keyboard.h"
#include "hud/debug/lines.h"
#include "hud/debug/panel.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"

// For authors who look for a weapon's "pos": "debug_page N LINE STEP" moves the gun in hand by lines 1 to 3, and turns
// it by lines 4 to 6, whose steps are degrees.
void dbginfo_GunPage() {
    PageLines page("Gun");
    WeaponDef* weapon = player_Weapon();
    if (!weapon) return;
    auto [line, step] = dbginfo_TakeChoice();
    if (key_IsDown(KEY_SHIFT)) step *= 10;
    if (key_IsDown(KEY_CTRL)) step = -step;
    GunPose& pose = weapon->pos;
    if (line >= 1 && line <= 3) pose.position[line - 1] += static_cast<float>(step) * 256;
    if (line >= 4 && line <= 6) pose.angles[line - 4] += step * ANGLE_DEGREE;
    if (step) weapon->pos_copy = pose;
    page.Line(player_GunPoseText());
    page.Number("Rounds in flight", rounds_CountActive());
}

struct TableRow {
    const char* title;
    StatTable table;
    bool of_weapons;   // else of classes, or of stances
};
static constexpr TableRow TABLES[] = {
    {"Shots", STATS_SHOTS_BY_WEAPON, true},
    {"Hits", STATS_HITS_BY_WEAPON, true},
    {"Kills", STATS_KILLS_BY_WEAPON, true},
    {"Ticks in hand", STATS_HELD_BY_WEAPON, true},
    {"Hit by", STATS_HIT_BY_WEAPON, true},
    {"Kills by the victim's class", STATS_KILLS_BY_VICTIM_CLASS, false},
    {"Kills by the own class", STATS_KILLS_BY_OWN_CLASS, false},
    {"Kills by stance", STATS_KILLS_BY_STANCE, false},
    {"Deaths by class", STATS_DEATHS_BY_CLASS, false},
    {"Ticks by class", STATS_SAMPLES_BY_CLASS, false},
};

// Only the host counts, so a guest's page stays empty.
void dbginfo_StatisticsPage() {
    PageLines page("Statistics");
    const ServerPlayerSlot* slot = server_FindSlotByDcb(player_Local);
    if (!slot) return;
    for (const TableRow& row : TABLES) {
        page.Line(row.title);
        for (const StatEntry& entry : *stats_GetArray(&slot->stats, row.table)) {
            const WeaponDef* weapon = row.of_weapons ? wpn_FindByStatId(entry.key) : nullptr;
            if (entry.count)
                page.Number(weapon ? weapon->name.c_str() : std::to_string(entry.key).c_str(), entry.count);
        }
    }
}
