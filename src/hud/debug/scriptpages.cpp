/*
 * Prints the debug panel's pages on mission scripts: keyword lists, the IF rows and groups, and a
 * summary of the running script. Each page fills a PageLines of its own, and the three keyword
 * pages share one lister. Names, levels and types come from wac_Program, while current values come
 * from wac_State under the same index, so the two must stay in step.
 */
#include "hud/debug/scriptpages.h"
#include "audio/music/script/script.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/debug/lines.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/values.h"
#include "missions/wac/wac.h"
#include "render/faces/faces.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/tables.h"

// --- Keywords

static void ListKeywords(const char* title, uint8_t kind) {
    static constexpr uint32_t ON_CLIENTS = 0xFFFFE0E0;
    PageLines page(title);
    std::span<const WacKeyword> keywords = wac_Keywords();
    // Kinds are bits, so a keyword with several of them can stand on more than one page. The usage
    // text is looked up by the index in the whole table, not by the row on the page.
    for (size_t i = 0; i < keywords.size(); ++i)
        if (keywords[i].kind & kind)
            page.Line(wac_KeywordUsage(static_cast<int>(i)),
                      keywords[i].kind & (KIND_ALL_CLIENTS | KIND_LOOP_PLAYER) ? ON_CLIENTS : DEBUG_LINE);
}

void wac_TriggersPage() { ListKeywords("WAC Triggers", KIND_TRIGGER); }
void wac_ActionsPage() { ListKeywords("WAC Events", KIND_ACTION); }
void wac_DebugCommandsPage() { ListKeywords("WAC Debug Commands", KIND_DEBUG); }

// --- What the program remembers

void wac_IfsPage() {
    PageLines page("WAC IF Status");
    for (size_t i = 0; i < wac_Program.ifs.size(); ++i) {
        const WacIf& row = wac_Program.ifs[i];
        // Each level indents by two spaces: row 7 without a name at level 1 starts with "
        // 007[---] = ".
        std::string text = std::string(2 * row.level, ' ') + text_Format("%03i", static_cast<int>(i)) + "[" +
                           (row.name.empty() ? "---" : row.name) + "] = ";
        page.Line(text + (wac_State.fired[i] ? text_Format("(%i seconds)", wac_State.last_fire[i]) : "(never)"));
    }
}

void wac_GroupsPage() {
    PageLines page("WAC Groups");
    for (size_t i = 0; i < wac_Groups.size(); ++i)
        page.Line(text_Format("[%03i] %s (%i)", static_cast<int>(i), wac_Groups[i].name.c_str(),
                              static_cast<int>(wac_Groups[i].members.size())));
}

// --- The script as a whole

static std::string ScriptStatus() {
    // The first reason that holds is the one shown, so an error hides any pause, and the tick
    // count appears only when nothing stops the script.
    if (!wac_GetError().empty()) return wac_GetError();
    if (wac_Values.paused) return "Script Paused (WACON/WACOFF)";
    if (game_Flags & GAME_FROZEN) return "Script Paused (STOPAI)";
    if (!wac_Values.humans) return "Script Paused (NO PLAYERS)";
    return text_Format("Script Loaded OK (%d)", wac_State.ticks);
}

static void PrintPlace(PageLines* page) {
    const MissionZone* location = mission_FindZone(ZONE_LOCATION, player_Local->pose.position);
    uint32_t fog = envState.Fog.current;
    page->Number("Loc", location ? location->value1 : 0);
    // The colour is unpacked from its high byte to its low one: 0x804020 prints as (128, 64, 32).
    page->Line(text_Format("  Fog: %im  (%u, %u, %u)", envState.FogDist.current / FIXED_ONE, fog >> 16 & 255,
                           fog >> 8 & 255, fog & 255));
    page->Text("Plyr", anim_GetStateName(player_Local->forced_animation));
    const FaceInstance* face = face_Get(player_Local->face);
    // Without a face the lookup gets -1, and a null name prints as dashes.
    const char* expression = face_GetExpressionName(face ? face->current : -1);
    page->Line(std::string("  face_") + (expression ? expression : "---"));
}

void wac_ScriptPage() {
    // The headings and the rows below share these two offsets, which keeps the columns aligned.
    static constexpr int SHOWN = 16, GLOBALS = 140, MUSIC = 270;
    PageLines page("Mission: " + game_Start.mission_file);
    page.Line(ScriptStatus());
    PrintPlace(&page);
    page.Line("  Vars");
    page.Beside(GLOBALS, "  Globals");
    page.Beside(MUSIC, "  Music");
    for (int i = 0; i < SHOWN; ++i) {
        page.Line(text_Format("  V%i: %i", i, *wac_GetVariable(i)));
        page.Beside(GLOBALS, text_Format("  G%i: %i", i, wac_State.g[static_cast<size_t>(i)]));
        page.Beside(MUSIC, text_Format("  M%i: %i", i, Music_GetVar(i)));
    }
    page.Line("Named Variables");
    for (size_t i = 0; i < wac_Program.variables.size(); ++i)
        page.Text(wac_Program.variables[i].name, wac_FormatValue(wac_State.declared[i], wac_Program.variables[i].type));
    page.Line("System Variables");
    // Each system variable points to its live cell, so this reads the value of the moment.
    for (const WacSystemVariable& variable : wac_SystemVariables())
        page.Text(variable.name, wac_FormatValue(*variable.cell, variable.type));
}
