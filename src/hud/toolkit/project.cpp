/*
 * Projects places of the world into the picture being drawn and stands markers on them.
 * hud_ProjectToScreen turns a point into view space, divides by its depth, flags each edge it lies
 * beyond and clamps it to the screen. hud_DrawWorldMarker gives up when a flag is set; otherwise
 * it builds stem, head and labels upwards from the foot's pixel. Both read render_Camera and
 * scr_Main, which must already hold this frame's values.
 */
#include "hud/toolkit/project.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "hud/toolkit/draw.h"
#include "render/frame/frame.h"
#include "world/objects/dcb/dcb.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cmath>

HudProjection hud_ProjectToScreen(FixedVec world) {
    const CameraFrustum& camera = render_Camera;
    FixedVec view = geo_ToView(camera, world);
    float left = math_ToFloat(view.y), up = math_ToFloat(view.z) / gsys_GetAspectScale();
    // The depth is held at the near plane at least, so a point level with the eye or behind it
    // neither divides by zero nor turns the signs round.
    float scale = math_ToFloat(camera.focalX) / std::max(math_ToFloat(view.x), gsys_State.nearPlane);
    auto width = static_cast<float>(scr_Main.width), height = static_cast<float>(scr_Main.height);
    float x = static_cast<float>(camera.centerX) - left * scale, y = static_cast<float>(camera.centerY) - up * scale;

    HudProjection out{.exact_x = x, .exact_y = y, .depth = view.x};
    // Sideways the point goes one pixel past an edge, so the tests below set a left or right flag
    // beside EDGE_BEHIND. Its height is divided by the level distance instead of the depth: 3 to
    // the left and 4 behind gives 5.
    if (math_ToFloat(view.x) < gsys_State.nearPlane) {   // on the side to which one would turn
        out.edges = EDGE_BEHIND;
        x = left > 0 ? -1 : width + 1;
        float away = std::max(std::hypot(left, math_ToFloat(view.x)), gsys_State.nearPlane);
        y = static_cast<float>(camera.centerY) - up * math_ToFloat(camera.focalX) / away;
    }
    out.edges |= (x < 0 ? EDGE_LEFT : 0) | (x > width ? EDGE_RIGHT : 0);
    out.edges |= (y < 0 ? EDGE_TOP : 0) | (y > height ? EDGE_BOTTOM : 0);
    out.pixel = {static_cast<int>(std::lround(std::clamp(x, 0.0f, width))),
                 static_cast<int>(std::lround(std::clamp(y, 0.0f, height)))};
    return out;
}

FixedVec hud_AsDrawn(const DCB* object, FixedVec point) {
    // Adds only how far the drawn position is from the tick's position; a turn between the two is
    // not applied.
    return point + sim_GetDrawPose(object).position - object->pose.position;
}

// --- World markers

static void DrawLogoHead(const HudWorldMarker& m, HudPoint stemTop, Fixed depth) {
    const HudImage& logo = m.style == MARKER_HELICOPTER ? hud_Textures.helicopter_logo
                           : m.style == MARKER_CAR      ? hud_Textures.car_logo
                                                        : hud_Textures.boat_logo;
    // Raw fixed-point values: a depth of 0x600000 gives 42, 0x400000 or nearer gives 64, 0x800000
    // or farther 32. The depth cannot be zero, since the caller has turned away feet nearer than
    // the near plane.
    int size = std::clamp(0x10000000 / depth, 32, 64);   // never so large that it hides what one drives to
    int radius = static_cast<int>(0.66f * static_cast<float>(size / 2));
    // Raised by the radius, so that the ring's lowest point rests on the stem. A size of 64 gives
    // a radius of 21.
    HudPoint middle = hud_ToVirtual(stemTop) + HudPoint{0, -radius};
    ScreenRing ring{static_cast<float>(middle.x),
                    static_cast<float>(middle.y),
                    0.5f,
                    static_cast<float>(radius),
                    2,
                    m.fill,
                    m.colour};
    scr_DrawRingVirtual(scr_Main, ring, HUD_OVER_ALL);
    hud_DrawSprite(middle, size, size / 2, logo, hud_Opaque(hud_HalfBright(m.colour)));
}

static void DrawFlagHead(const HudWorldMarker& m, HudPoint stemTop, int unit) {
    const HudImage& flag = m.style == MARKER_OWN_POINT ? hud_Textures.own_point : hud_Textures.other_point;
    HudPoint size = hud_ToVirtual({2 * unit, 2 * unit});
    HudPoint middle = hud_ToVirtual(stemTop) + HudPoint{0, -size.y / 2};
    hud_DrawSprite(middle, size.x, size.y, flag, hud_Opaque(hud_HalfBright(m.colour)));
}

bool hud_DrawWorldMarker(const HudWorldMarker& m) {
    int plainUnit = static_cast<int>(hud_SignPixels(20));
    HudProjection foot = hud_ProjectToScreen(m.position);
    if (foot.edges) return false;
    auto [x, y] = foot.pixel;
    // The first letter's height sets the unit that stem, head and labels are measured in. The cast
    // keeps letters above 127 from becoming negative.
    int unscaled = m.top_label.empty() ? plainUnit : font_CharHeight(static_cast<uint8_t>(m.top_label[0]), hud_Font);
    int unit = static_cast<int>(static_cast<float>(unscaled) * m.scale);
    scr_DrawLineAlpha(scr_Main, x, y, x, y - unit, m.colour, static_cast<int>(m.colour >> 24));

    bool flag = m.style == MARKER_OWN_POINT || m.style == MARKER_OTHER_POINT;
    if (flag) {
        DrawFlagHead(m, {x, y - unit}, unit);
    } else if (m.style >= MARKER_HELICOPTER && m.style <= MARKER_BOAT) {
        DrawLogoHead(m, {x, y - unit}, foot.depth);
    } else if (m.style == MARKER_RING) {
        // Two units up with a radius of one: the ring's bottom meets the stem's top at one unit.
        ScreenRing ring{static_cast<float>(x),
                        static_cast<float>(y - 2 * unit),
                        0.5f,
                        static_cast<float>(unit),
                        2,
                        m.fill,
                        m.colour};
        scr_DrawRing(ring, HUD_OVER_ALL);
    }

    // Heights are counted in units above the foot; with a unit of 20 the upper label goes 80
    // pixels up. Empty labels are skipped.
    auto label = [&](const std::string& text, float units) {
        int above = static_cast<int>(units * static_cast<float>(unit));
        if (!text.empty())
            font_DrawTextCentred(hud_Font, foot.pixel.x - 2, foot.pixel.y - above, text.c_str(), m.colour);
    };
    label(m.top_label, flag ? 2.3f : 2.6f);
    label(m.foot_label, 0);
    label(m.upper_label, 4);
    return true;
}
