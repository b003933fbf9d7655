// Takeover points on the HUD: a marker on each in the world, rows of panels, and a dialog for the one that the player
// stands in. A numbered point has a camp, which its holders set up and others clear.
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "hud/toolkit/project.h"
#include "net/client/world/takeovers.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

static float Fraction(int value, int limit) {
    return limit > 0 ? std::clamp(static_cast<float>(value) / static_cast<float>(limit), 0.0f, 1.0f) : 0;
}

float hud_CampFraction(const TakeoverStatus& row) {
    return row.hold_running ? Fraction(row.hold_progress, row.hold_target) : 0;
}

static std::string Title(const DCB* point) {
    if (point->zone) return txt_Fill(hud_Text("STROVER_OBJECTIVEPOINT_SHORT"), {hud_PointName(point)});
    return txt_Fill(hud_Text("STROVER_PSP"), {int{hud_PointLetter(point)[0]}});
}

static std::vector<const DCB*> PointsWithStatus() {
    std::vector<const DCB*> points = hud_ShownTakeoverPoints();
    std::erase_if(points, [](const DCB* point) { return !takeover_FindStatus(point); });
    return points;
}

// --- Markers and panels

void hud_DrawTakeoverMarkers() {
    constexpr FixedVec ABOVE = {0, 0, 2 * FIXED_ONE};
    for (const DCB* point : PointsWithStatus()) {
        const TakeoverStatus& row = *takeover_FindStatus(point);
        bool own = hud_IsOwnPoint(point), binoculars = player_State.binoculars;
        bool alarm = own && row.owner_team == point->team && row.hold_rate < 0 && !hud_InLongBlink(game_WorldTicks);
        HudWorldMarker marker{.position = point->pose.position + ABOVE,
                              .style = own ? MARKER_OWN_POINT : MARKER_OTHER_POINT,
                              .colour = alarm ? 0xFFFFFF00 : hud_TeamColour(point->team),
                              .top_label = hud_PointLetter(point),
                              .upper_label = binoculars ? Title(point) : ""};
        if (!hud_DrawWorldMarker(marker) || !binoculars) continue;
        auto [x, y] = hud_ToVirtual(hud_ProjectToScreen(marker.position).pixel);
        hud_DrawProgressBar(hud_ToPixels(ScreenRect{x - 18, y + 20, x + 18, y + 28}), marker.colour, marker.colour,
                            Fraction(row.hold_progress, row.hold_target));
    }
}

// A row for each zone, ending at the layout's place.
void hud_DrawTakeoverPanels() {
    constexpr int PANEL_STEP = 98, ROW_STEP = 86;
    std::vector<const DCB*> points = PointsWithStatus();
    int y = hud_Layout.takeover_panels.y;
    for (auto first = points.begin(); first != points.end(); y += ROW_STEP) {
        auto end = std::find_if(first + 1, points.end(), [first](const DCB* next) {
            return game_Start.game_type == GAMETYPE_CAC || hud_ZoneNumber(next) != hud_ZoneNumber(*first);
        });
        int left = hud_Layout.takeover_panels.x - PANEL_STEP * static_cast<int>(end - first);
        TakeoverReport report;
        for (int x = left; first != end; ++first, x += PANEL_STEP)
            report = hud_DrawTakeoverPanel({x, y}, *takeover_FindStatus(*first));
        if (report.notice == NOTICE_NONE) continue;
        const char* text = report.notice == NOTICE_UNDER_ATTACK
                               ? hud_Text("STROVER_UNDERATTACK", "!Under\nAttack!!")
                               : hud_Text("STROVER_READYFORTAKEOVER", "!Ready for\nTakeover!");
        hud_DrawText({left - 4, y + 12}, text, hud_Font, report.colour, ALIGN_RIGHT);
    }
}

// --- The dialog

static const char* TakingText(const DCB* object) {
    if (object->zone) return hud_Text("STROVER_TAKINGOVERLFP", "!Taking over LFP");
    bool spawn = object->item->attrib & ITEM_SPAWN_POINT;
    if (object->item->kind == KIND_BUILDING)
        return spawn ? hud_Text("STROVER_TAKINGOVERBLDPSP", "!Taking over building PSP")
                     : hud_Text("STROVER_TAKINGOVERBLD", "!Taking over building");
    if (object->item->kind == KIND_VEHICLE)
        return spawn ? hud_Text("STROVER_TAKINGOVERVEHPSP", "!Taking over vehicle PSP")
                     : hud_Text("STROVER_TAKINGOVERVEH", "!Taking over vehicle");
    return spawn ? hud_Text("STROVER_TAKINGOVERPSP", "!Taking over spawn point")
                 : hud_Text("STROVER_TAKINGOVEROBJ", "!Taking over object");
}

static const char* CampText(const TakeoverStatus& row) {
    bool ours = row.capture_team == player_Local->team;
    if (row.hold_progress == row.hold_target) return hud_Text("STROVER_SETUPCAMP", "!Camp set up");
    if (row.hold_progress < 1) return row.capture_team ? hud_Text("STROVER_NOCAMP", "!No camp") : "";
    if (row.hold_rate == 0) return "";
    if (row.hold_rate > 0)
        return ours ? hud_Text("STROVER_SETTINGUPCAMP", "!Setting up camp")
                    : hud_Text("STROVER_SETTINGUPCAMPENEMY", "!Enemy is setting up camp");
    if (row.owner_team == 0) return hud_Text("STROVER_TAKINGNEUTRALCAMP", "!Taking down neutral camp");
    return ours ? hud_Text("STROVER_DESTROYINGCAMPENEMY", "!Enemy is destroying camp")
                : hud_Text("STROVER_DESTROYINGCAMP", "!Destroying enemy camp");
}

void hud_DrawTakeoverDialog() {
    constexpr uint32_t TITLE = 0xFFD0D0D0, RULE = 0xFFC0C0C0;
    constexpr int BAR_WIDTH = 220, BAR_HEIGHT = 14, LINE_STEP = 18;
    FixedVec position = player_Local->pose.position;
    const TakeoverStatus* row = takeover_FindNearest(position, TAKEOVER_CHANGING | TAKEOVER_INSIDE | TAKEOVER_ON_MAP);
    const DCB* point = row ? row->object : nullptr;
    if (!point || !point->item || (!point->zone && !row->running)) return;

    const FontHandle& font = text_Fonts.bold;
    const int x = hud_Layout.takeover_dialog.x;
    int y = hud_Layout.takeover_dialog.y;
    text_DrawStdBox({x - 20, y - 20, x + 260, y + 92});
    int metres = std::max(math_Length(point->pose.position - position) - point->size / 2, 0) / FIXED_ONE;
    hud_DrawText({x, y}, Title(point), font, TITLE);
    hud_DrawText({x + 230, y}, text_Format("%dm", metres), font, TITLE, ALIGN_RIGHT);
    scr_DrawLineVirtual(scr_Main, x, y + 26, x + 240, y + 26, RULE);
    y += 32;

    uint32_t colour = hud_TeamColour(row->capture_team);
    auto bar = [&](float fraction, bool withLead) {
        hud_DrawProgressBar(hud_ToPixels(ScreenRect{x, y, x + BAR_WIDTH, y + BAR_HEIGHT}), colour, colour, fraction);
        int lead = std::abs(point->zone_own - point->zone_others);
        if (withLead) hud_DrawText({x + BAR_WIDTH + 2, y - 1}, text_Format("%dx", lead), text_Fonts.plain, colour);
        y += LINE_STEP;
    };
    if (row->running) bar(Fraction(row->progress, row->target), /*withLead=*/point->zone != 0);
    bool camp = point->zone && row->hold_running;
    if (point->zone) bar(hud_CampFraction(*row), /*withLead=*/camp && row->hold_rate != 0);
    hud_DrawText({x, y}, camp ? CampText(*row) : row->running ? TakingText(point) : "", font, colour);
}
