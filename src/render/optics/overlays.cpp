// What the optics lay over the frame.
#include "combat/player/player.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/image/tiledimage.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/optics/optics.h"
#include "render/optics/record.h"
#include "render/screen/screen.h"
#include "render/weapon/weaponview.h"
#include <cmath>

namespace {

constexpr uint32_t RING_FLAGS = MODE_OVER_ALL | MODE_NO_CULL;
constexpr uint32_t TUBE_INNER = 0xFF181820, TUBE_OUTER = 0xFF040408;
constexpr float TUBE = 0.71f, TUBE_END = 1.5f;   // where the tube begins and ends, in ring radii

GhwRectF WholeScreen() {
    return {static_cast<float>(scr_Main.clipLeft), static_cast<float>(scr_Main.clipTop),
            static_cast<float>(scr_Main.clipRight), static_cast<float>(scr_Main.clipBottom)};
}

// A picture without a material is skipped, so an overlay that is not loaded leaves the frame as it
// is.
void DrawPicture(const OverlayPicture& picture, const GhwRectF& rect) {
    if (!picture.material) return;
    Ghw::SetDrawDepth(0.5f);
    Ghw::SelectMaterial(picture.material, MODE_OVER_ALL);
    Ghw::DrawQuad({0, 0, 1, 1}, rect);
}

// The circle that scopes are laid out by: five eighths of the screen's height.
struct ScopeCircle {
    float x, y, radius;
    ScopeCircle() {
        // The shifts keep centre and radius in whole pixels: a clip height of 600 gives half = 300
        // and a radius of 300 + 75 = 375.
        int half = (scr_Main.clipBottom - scr_Main.clipTop) >> 1;
        x = static_cast<float>((scr_Main.clipLeft + scr_Main.clipRight) >> 1);
        y = static_cast<float>((scr_Main.clipTop + scr_Main.clipBottom) >> 1);
        radius = static_cast<float>(half + (half >> 2));
    }
    // `part` counts in ring radii. The sine is subtracted because y grows downwards on the screen,
    // so angles run anticlockwise. The scales stretch the circle about its centre, and s and t are
    // written to both pairs of texture coordinates.
    GhwVertex2D At(Angle a, float part, uint32_t color, float s = 0, float t = 0, float scaleX = 1,
                   float scaleY = 1) const {
        float r = radius * part;
        return {x + r * optics_Cos(a) * scaleX, y - r * optics_Sin(a) * scaleY, 0.5f, 1, color, 0, s, t, s, t};
    }
};

// --- The reticle: four posts that end in thin lines towards the middle, with dots to measure by

class Reticle {
public:
    // Holds a reference to the circle, which must outlive the reticle.
    Reticle(const ScopeCircle& circle, float scaleX, float scaleY)
        : circle_(circle), scaleX_(scaleX), scaleY_(scaleY) {}
    void Draw() {
        for (int direction = 0; direction < 4; ++direction) Post(direction);
        for (int direction : {2, 0, 3, 1})
            for (int k = 1; k <= 4; ++k) Dot(direction, static_cast<float>(k));
    }

private:
    const ScopeCircle& circle_;
    float scaleX_, scaleY_;
    // Read when the reticle is built. At a width of 1280 a unit is 2 pixels, so a dot has a radius
    // of 4 pixels and the dots stand 20 apart.
    const float unit_ = static_cast<float>(scr_Main.width) * 0.0015625f;   // 1/640 of the width
    static constexpr int WAYS[4][2] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};

    static void Send(const GhwVertex2D* v, int count, std::initializer_list<uint16_t> indices) {
        Ghw::DrawIndexedPrimitive(PT_TRIANGLELIST, v, count, indices.begin(), static_cast<int>(indices.size()));
    }
    static GhwVertex2D Vertex(float x, float y, uint32_t color) { return {x, y, 0.5f, 1, color, 0, 0, 0, 0, 0}; }

    // Vertex 0 is the centre of the circle, 1 to 3 lie across the post at 0.4 radii and 4 to 6 at
    // TUBE, where the tube begins. The first two triangles form the thin line, the other four the
    // post. The side vertices have no alpha, so both edges fade out.
    void Post(int direction) {
        auto dx = static_cast<float>(WAYS[direction][0]), dy = static_cast<float>(WAYS[direction][1]);
        GhwVertex2D v[7] = {Vertex(circle_.x, circle_.y, 0x20000000)};
        int count = 1;
        for (float part : {0.4f, TUBE})
            for (int side = -1; side <= 1; ++side) {
                float along = part * circle_.radius, across = static_cast<float>(side) * 2 * unit_;
                float x = circle_.x + dx * along * scaleX_, y = circle_.y + dy * along * scaleY_;
                // `across` goes to the axis along which the post does not run, and the other
                // coordinate is cut to a whole pixel. For direction 2, x is truncated while y is
                // moved by -2, 0 or 2 units.
                v[count++] = Vertex(dx != 0 ? std::trunc(x) : x + across, dy != 0 ? std::trunc(y) : y + across,
                                    side ? 0 : 0xFF000000);
            }
        Send(v, 7, {0, 1, 2, 0, 2, 3, 2, 1, 4, 2, 4, 5, 3, 2, 5, 3, 5, 6});
    }
    // A diamond of four triangles, opaque in the middle and nearly clear at its corners. The
    // mask's scales do not enter here: the spacing depends on unit_ alone.
    void Dot(int direction, float k) {
        float x = circle_.x + static_cast<float>(WAYS[direction][0]) * k * 10 * unit_,
              y = circle_.y + static_cast<float>(WAYS[direction][1]) * k * 10 * unit_;
        float r = 2 * unit_;
        const GhwVertex2D v[] = {Vertex(x, y, 0xFF000000), Vertex(x + r, y, 0x10000000), Vertex(x, y + r, 0x10000000),
                                 Vertex(x - r, y, 0x10000000), Vertex(x, y - r, 0x10000000)};
        Send(v, 5, {0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 1});
    }
};

void DrawReticle(const ScopeCircle& circle, float scaleX, float scaleY) {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), RING_FLAGS);
    Reticle(circle, scaleX, scaleY).Draw();
}

// --- The picture of a night scope

// The night scope bends the picture as a lens does: the middle is enlarged, the edge pressed together. Rings from the
// middle out, with their radius on the screen and in the picture, and how far the later passes smear them inwards.
struct LensRing {
    float screen, texture, pull;
};
// The last ring reads at 0.48 of a picture whose edge lies at 0.5, which leaves room for the half
// texel that DrawLens adds. On the screen it ends at TUBE, so DrawTube joins on without a gap.
constexpr LensRing LENS[] = {
    {0, 0, 0}, {0.5f, 0.324f, 8}, {0.7f, 0.475f, 26}, {0.705f, 0.4775f, 32}, {TUBE, 0.48f, 36}};

// Draws four bands, each between two neighbours of LENS. `pass` chooses the half texel by which
// the picture is moved, `smear` how far it is pulled inwards and turned; with smear 0 the rings of
// LENS are used unchanged.
void DrawLens(const ScopeCircle& circle, int pass, int smear, uint32_t color, bool fade) {
    // Bit 0 of the pass moves the picture sideways, bit 1 up or down, so passes 0 to 3 take the
    // four diagonal directions and pass 4 repeats that of pass 0.
    float du = 0.5f / static_cast<float>(optics.width) * (pass & 1 ? 1.0f : -1.0f);
    float dv = 0.5f / static_cast<float>(optics.height) * (pass & 2 ? 1.0f : -1.0f);
    for (int ring = 0; ring < 4; ++ring)
        optics_DrawRing([&](Angle a, int, int outer) {
            const LensRing& l = LENS[ring + outer];
            // For smear 3 the outermost ring reads at 0.48 - 0.00018 * 3 * 36 = 0.46056. The
            // middle has a pull of 0 and stays where it is, so the radius cannot become negative.
            float radius = l.texture - 0.00018f * static_cast<float>(smear) * l.pull;
            // The turn grows with the pull: 36 * 0x20000 is about 0.4 degrees, as a full circle is
            // 2^32. Smears 2 and 3 turn opposite ways.
            Angle twist = static_cast<Angle>(l.pull) * 0x20000;
            Angle seen = smear == 2 ? a + twist : smear == 3 ? a - twist : a;
            // Rings 0 and 1 lose their alpha, so a fading pass rises from nothing at half the
            // radius to its full alpha at 0.7.
            uint32_t c = fade && ring + outer < 2 ? color & 0xFFFFFF : color;
            return circle.At(a, l.screen, c, 0.5f + du + radius * optics_Cos(seen),
                             0.5f + dv - radius * optics_Sin(seen));
        });
}

// s runs once round the circle and t from the inner to the outer edge, which is how DrawRim lays
// out its strip. Part 64 has s = 1 and closes the ring.
void DrawTube(const ScopeCircle& circle, float scaleX, float scaleY) {
    optics_DrawRing([&](Angle a, int part, int outer) {
        float s = static_cast<float>(part) / RING_PARTS;
        return circle.At(a, outer ? TUBE_END : TUBE, outer ? TUBE_OUTER : TUBE_INNER, s, static_cast<float>(outer),
                         scaleX, scaleY);
    });
}

// The goggles' rubber, and how far they are turned up.
void DrawScale() {
    DrawPicture(optics.goggles, WholeScreen());
    if (!optics.scale) return;
    // Given in virtual coordinates and converted in place; the gain then serves directly as the
    // frame number.
    ScreenRect r{960, 32, 1008, 64};
    scr_VirtualRectToScreen(scr_Main, &r);
    Ghw::DrawImageFrame(optics.scale, {r.left, r.top, r.right, r.bottom}, 0xFF7F7F7F, player_State.night_vision_gain);
}

}   // namespace

void optics_DrawNightVision(bool withScale) {
    GhwRectF screen = WholeScreen();
    constexpr uint32_t FLAGS = RING_FLAGS | MODE_CLAMP0;
    Ghw::SetDrawDepth(0.5f);
    if (optics.shaders) {
        optics_Select(optics.night, optics.picture, FLAGS);
        Ghw::DrawQuad({0, 0, 1, 1}, screen);
        Ghw::SetColor(0xFF808080);
        optics_Select(optics.add, optics.afterglow, FLAGS);
        Ghw::DrawQuad({0, 0, 1, 1}, screen);
    } else {
        // The simple form first fills the screen with dark green, then lays the picture over it.
        Ghw::SetColor(0xFF084808);
        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), FLAGS);
        Ghw::DrawQuad({0, 0, 1, 1}, screen);
        // Without DOT3 the colour has full green instead of half; DrawTint leaves that case out as
        // well.
        Ghw::SetColor(optics.noDot3 ? 0xFF30FF30 : 0xFF308030);
        Ghw::SetTextureFactor(0x20E0E0E0);
        optics_Select(optics.night, optics.picture, FLAGS);
        Ghw::DrawQuad({0, 0, 1, 1}, screen);
    }
    // Puts the plain material and flags back, so that later drawing does not inherit RING_FLAGS.
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
    if (withScale) DrawScale();
}

void optics_DrawScopePicture() {
    ScopeCircle circle;
    if (optics.shaders) {
        optics_Select(optics.night, optics.picture, RING_FLAGS);
        DrawLens(circle, 0, 0, 0xFF408040, /*fade=*/false);
        optics_Select(optics.add, optics.afterglow, RING_FLAGS);
        // The first of these passes has smear 0 and lays the trails on unbent. The four greys of
        // 0x20 sum to 0x80, the grey that optics_DrawNightVision uses in one go.
        for (int pass = 1; pass < 5; ++pass) DrawLens(circle, pass, pass - 1, 0xFF202020, /*fade=*/true);
    } else {
        Ghw::SetTextureFactor(0x20B0C0B0);
        Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), RING_FLAGS);
        DrawLens(circle, 0, 0, 0xFF084808, /*fade=*/false);
        optics_Select(optics.night, optics.picture, RING_FLAGS);
        // Three smeared passes of 0x102810 sum to 0x307830, close to the 0x308030 of the
        // full-screen form.
        for (int pass = 1; pass < 4; ++pass) DrawLens(circle, pass, pass, 0xFF102810, /*fade=*/false);
    }
    optics_Select(optics.ring, optics.rim, RING_FLAGS);
    DrawTube(circle, 1, 1);
    // The call also draws, so it must be made even where its result does not matter. Its result
    // decides whether the plain reticle is needed.
    if (!player_DrawAmmoHud()) DrawReticle(circle, 1, 1);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
    gsys_DisableLighting();
}

void optics_DrawScopeOverlay(bool reticle) {
    ScopeCircle circle;
    // For a window of 1920 by 1080 from the corner, scaleX is 0.75 * 960 / 540 = 1.333; an aspect
    // of 0.5625 gives the same scaleY, so the opening stays round. Its radius is then 0.71 * 675 *
    // 1.333 = 639, more than the half height of 540, and it is cut off above and below.
    float scaleX = 0.75f * circle.x / circle.y, scaleY = 3 / (4 * gsys_GetAspect());
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), RING_FLAGS);
    DrawTube(circle, scaleX, scaleY);
    optics_DrawRing([&](Angle a, int, int outer) {   // on to the corners of a window that is higher than wide
        return circle.At(a, outer ? 4 * TUBE_END : TUBE_END, TUBE_OUTER, 0, 0, scaleX, scaleY);
    });
    if (reticle) DrawReticle(circle, scaleX, scaleY);
}

void optics_DrawBinocularOverlay() {
    GhwRectF mask = WholeScreen();
    // A wide screen cuts it off above and below; a tall one stretches it, or it would not reach that far.
    if (gsys_GetAspect() < 0.75f) scr_FitToView(scr_Main, &mask.top, &mask.bottom);
    DrawPicture(optics.binoculars, mask);
    // A square of 256 virtual units. Unlike the mask it is fitted to the view at every aspect, so
    // that the cross keeps its shape.
    GhwRectF cross{384, 256, 640, 512};
    scr_VirtualToScreenF(scr_Main, &cross.left, &cross.top);
    scr_VirtualToScreenF(scr_Main, &cross.right, &cross.bottom);
    scr_FitToView(scr_Main, &cross.top, &cross.bottom);
    DrawPicture(optics.binocularCross, cross);
}
