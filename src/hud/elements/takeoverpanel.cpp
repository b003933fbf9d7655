// One takeover point's panel, 102 units square: its side, its letter, a flag that rises with its camp, who is in it
// and how far away it is.
#include "game/role.h"
#include "game/ticks.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "net/client/world/takeovers.h"
#include <algorithm>
#include <cstdlib>

enum PanelFrame { FRAME_NORMAL, FRAME_IN_RANGE, FRAME_UNDER_ATTACK, FRAME_READY };

// Bright triangles on their dim shadows.
struct ShadowedShapes {
    uint32_t bright, dim;
    std::vector<GhwVertex2D> list = {};

    explicit ShadowedShapes(uint32_t colour)
        : bright(hud_Opaque(colour)), dim(hud_WithAlpha(colour >> 2 & 0x3F3F3F, 0x80)) {}
    void Add(std::initializer_list<GhwPointF> corners, uint32_t colour) {
        for (auto [x, y] : corners) list.push_back(hud_Vertex(x, y, colour, 0.5f));
    }
    void Draw(uint32_t type) {
        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), HUD_OVER_ALL);
        Ghw::DrawPrimitive(type, list.data(), static_cast<int>(list.size()));
        list.clear();
    }
};

static GhwPointF Pixel(HudPoint corner, float x, float y) {
    GhwPointF at{static_cast<float>(corner.x) + x, static_cast<float>(corner.y) + y};
    scr_VirtualToScreenF(scr_Main, &at.x, &at.y);
    return at;
}

static void DrawFlagPole(HudPoint corner, float raised, uint32_t colour) {
    auto [left, top] = Pixel(corner, 56, 30);
    auto [right, bottom] = Pixel(corner, 76, 82);
    float w = right - left, h = bottom - top, pole = left + w / 2, foot = top + 0.9f * h;
    float upper = top + (1 - raised) * 0.7f * h, tip = upper + 0.075f * h, lower = upper + 0.15f * h;
    ShadowedShapes s(colour);
    s.Add({{pole - 1, upper - 1}, {left - 2, tip}, {pole - 1, lower + 1}}, s.dim);
    s.Add({{pole, foot - 1}, {left + 0.1f * w - 2, bottom + 1}, {right - 0.1f * w + 2, bottom + 1}}, s.dim);
    s.Add({{pole - 1, upper}, {left, tip}, {pole - 1, lower}}, s.bright);
    s.Add({{pole, foot}, {left + 0.1f * w, bottom}, {right - 0.1f * w, bottom}}, s.bright);
    s.Draw(PT_TRIANGLELIST);
    for (float side : {0.0f, 1.0f, -1.0f})
        s.Add({{pole + side, foot}, {pole + side, top}}, side == 0 ? s.bright : s.dim);
    s.Draw(PT_LINELIST);
}

// One for each man that its holders have more, or fewer.
static void DrawArrows(HudPoint corner, int lead, uint32_t colour) {
    constexpr int MOST = 5, HEIGHT = 5, STEP = 7;
    int count = std::min(std::abs(lead), MOST);
    if (count == 0) return;
    ShadowedShapes s(colour);
    float up = lead > 0 ? 1 : -1;
    for (int n = 0; n < count; ++n) {
        float middle = static_cast<float>(57 - count * STEP / 2 + n * STEP) + HEIGHT / 2.0f;
        for (float more : {1.0f, 0.0f}) {
            float reach = up * (HEIGHT / 2.0f + more);
            s.Add({Pixel(corner, 83, middle - reach), Pixel(corner, 76 - 2 * more, middle + reach),
                   Pixel(corner, 90 + 2 * more, middle + reach)},
                  more > 0 ? s.dim : s.bright);
        }
    }
    s.Draw(PT_TRIANGLELIST);
}

static void DrawCounts(HudPoint corner, const DCB* point) {
    if (point->team == 0 || (point->zone_own == 0 && point->zone_others == 0)) return;
    int team = player_Local->team;
    bool own = point->team == team;
    hud_DrawText(corner + HudPoint{16, 66}, std::to_string(own ? point->zone_own : point->zone_others),
                 text_Fonts.plain, hud_TeamColour(team));
    hud_DrawText(corner + HudPoint{47, 66}, std::to_string(own ? point->zone_others : point->zone_own),
                 text_Fonts.plain, hud_TeamColour(3 - team), ALIGN_RIGHT);
}

TakeoverReport hud_DrawTakeoverPanel(HudPoint corner, const TakeoverStatus& row) {
    constexpr int SIZE = 102, FLAG_SIZE = 36;
    const DCB* point = row.object;
    FixedVec way = point->pose.position - player_Local->pose.position;
    Fixed radius = point->zone_radius * FIXED_ONE, outside = math_Length2D(way.x, way.y) - radius;
    bool inRange = outside <= 0 && std::abs(way.z) <= radius / 2;
    bool own = hud_IsOwnPoint(point);
    bool attacked = own && row.hold_rate < 0 && row.owner_team == player_Local->team;
    bool ready = !own && row.hold_progress == 0;
    bool longPhase = hud_InLongBlink(game_StepTicks);

    uint32_t colour = hud_TeamColour(point->team);
    if (!inRange && point->zone_own == point->zone_others) colour = (colour >> 3 & 0x1F1F1F) + hud_HalfBright(colour);
    if (!longPhase && attacked) colour = 0xFFFFFF00;
    if (!longPhase && ready) colour = hud_HalfBright(colour);
    PanelFrame frame = longPhase && ready       ? FRAME_READY
                       : !longPhase && attacked ? FRAME_UNDER_ATTACK
                       : inRange                ? FRAME_IN_RANGE
                                                : FRAME_NORMAL;

    hud_DrawStripFrame(hud_Textures.point_icons[point->team == 1 || point->team == 2 ? point->team : 0],
                       {corner.x, corner.y, corner.x + SIZE, corner.y + SIZE}, frame);
    hud_DrawSprite(corner + HudPoint{34, 52}, FLAG_SIZE, FLAG_SIZE,
                   own ? hud_Textures.own_point : hud_Textures.other_point, hud_Opaque(hud_HalfBright(colour)));
    hud_DrawText(corner + HudPoint{32, 44}, hud_PointLetter(point), hud_Font, colour, ALIGN_CENTRED);
    DrawFlagPole(corner, hud_CampFraction(row), colour);
    DrawArrows(corner, point->zone_own - point->zone_others, colour);
    DrawCounts(corner, point);
    hud_DrawText(corner + HudPoint{16, 18}, hud_FormatDistance(std::max(outside, 0) / FIXED_ONE, "%1dm"),
                 text_Fonts.plain, colour);
    return {attacked ? NOTICE_UNDER_ATTACK : ready ? NOTICE_READY : NOTICE_NONE, colour};
}
