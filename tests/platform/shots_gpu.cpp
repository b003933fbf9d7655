// What the graphics device draws, without any part of the game.
#include "platform/gpu_canvas.h"
#include <cmath>

// Text-book patterns that show an error at a glance: lines, squares and texels that must fall on single pixels.
SHOT(gpu_sharp) {
    GpuCanvas c(320, 200);
    // Without a device the shot is a single pixel, as all that follows needs one.
    if (!c.device) return Picture(1, 1);
    c.device->Clear(nullptr, CLEAR_TARGET, 0xff203040, 1, 0);
    c.Stage(0, TOP_SELECTARG1, TA_DIFFUSE);
    for (int i = 0; i < 20; ++i) {   // combs of one-pixel lines, upright and lying
        float at = 10.0f + static_cast<float>(i) * 2;
        // One line upright from y 10 to 50 and one lying from x 60 to 100. The next ones are two
        // pixels on, which leaves gaps as wide as the lines.
        Vertex2D v[4] = {{at, 10}, {at, 50}, {60, at}, {100, at}};
        c.device->DrawPrimitiveUP(PT_LINELIST, 2, v, sizeof v[0]);
        float s = static_cast<float>(i);
        // Bar 0 is 1 by 1, bar 2 is 2 by 3. The odd bars end exactly on pixel centres, where the
        // fill rule leaves the right edge out: bar 1 is 1.5 wide and fills one column.
        c.Quad(110 + s * 10, 10, 110 + s * 10 + s / 2 + 1, 11 + s, 0xffffc040);   // bars that grow by single pixels
    }
    for (int i = 0; i <= 32; ++i) {   // a fan of slanted lines
        float a = static_cast<float>(i) * 3.14159265f / 32;
        // The ends lie on half an ellipse, from (110, 180) over (60, 80) to (10, 180), and are
        // rounded so that each falls on a pixel centre.
        Vertex2D v[2] = {{60, 180}, {std::round(60 + 50 * std::cos(a)), std::round(180 - 100 * std::sin(a))}};
        c.device->DrawPrimitiveUP(PT_LINELIST, 1, v, sizeof v[0]);
    }
    std::vector<uint32_t> checks;
    // Column plus row decides the colour. Adding the row is what shifts each line by one: texel 0
    // is black and texel 32, right below it, is white. With i alone there would be stripes.
    for (uint32_t i = 0; i < 32 * 32; ++i) checks.push_back((i + i / 32) % 2 ? 0xffffffff : 0xff000000);
    c.Stage(0, TOP_SELECTARG1, TA_TEXTURE);
    c.device->SetTexture(0, c.Texture(32, 32, checks));
    c.device->SetSamplerState(0, SAMP_MINFILTER, TEXF_LINEAR);
    c.device->SetSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
    c.Quad(130, 80, 162, 112);   // one texel a pixel: sharp although the filter is linear
    c.Quad(180, 80, 308, 144);   // enlarged: smooth
    c.device->SetSamplerState(0, SAMP_MAGFILTER, TEXF_POINT);
    c.Quad(130, 150, 194, 182);   // twice as wide
    return c.Shot();
}

namespace {

// Must match the format that DrawBall sets, with the colour between the normal and the texture
// coordinates. Floor uses it too and sets no format itself, so a ball has to be drawn before it.
struct Corner {
    Vec3 at, normal;
    uint32_t color;
    float u, v;
};

// A ball of radius 1, drawn as triangle strips from pole to pole.
void DrawBall(GpuCanvas& c, Vec3 at, float size) {
    // The scale also stretches the normals, so lighting is right only while RS_NORMALIZENORMALS is
    // on, as Scene sets it.
    Mat4 world = math_FloatScale(size, size, size);
    world.m[3][0] = at.x, world.m[3][1] = at.y, world.m[3][2] = at.z;
    c.device->SetTransform(TS_WORLD, world);
    c.device->SetFVF(FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX1);
    constexpr int slices = 32, rows = 20;
    // One strip for each slice, with two corners in each of 21 rows, which makes 40 triangles.
    for (int s = 0; s < slices; ++s) {
        std::vector<Corner> strip;
        for (int r = 0; r <= rows; ++r)
            for (int side : {0, 1}) {   // clockwise as seen from outside
                // Neighbouring slices compute their common edge from the same s + side, so no gap
                // opens between them.
                float u = static_cast<float>(s + side) / slices, v = static_cast<float>(r) / rows;
                float around = u * 6.2831853f, down = v * 3.14159265f;
                // On a ball of radius 1 round the origin a point is its own normal. In the first
                // row both corners fall on the pole, so the triangle there has no area.
                Vec3 n{std::sin(down) * std::cos(around), std::cos(down), std::sin(down) * std::sin(around)};
                strip.push_back({n, n, 0xffffffff, u * 4, v * 2});
            }
        c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, rows * 2, strip.data(), sizeof(Corner));
    }
}

// The world is moved first, so that the eye is at the origin, and turned after. The other way
// round the eye would swing about the world's origin.
void LookFrom(GpuCanvas& c, Vec3 from, float pitch) {
    c.device->SetTransform(
        TS_VIEW, math_MulFloatMatrix4(math_FloatTranslation(-from.x, -from.y, -from.z), math_FloatRotationX(pitch)));
    // Depth is 0 at 0.5 and 1 at 200. The aspect is fixed at 4:3, so the target must have that
    // shape, as 640 x 480 and 320 x 240 do.
    float near = 0.5f, far = 200, aspect = 4 / 3.0f, zoom = 1.6f;
    c.device->SetTransform(TS_PROJECTION, {{{zoom / aspect, 0, 0, 0},
                                            {0, zoom, 0, 0},
                                            {0, 0, far / (far - near), 1},
                                            {0, 0, -near * far / (far - near), 0}}});
}

void Floor(GpuCanvas& c) {
    c.device->SetTransform(TS_WORLD, math_FloatIdentity());
    Vec3 up{0, 1, 0};
    // The far corners come first, which is clockwise from above, so culling keeps the floor. The
    // texture repeats every 4 units, which makes tiles of 2.
    Corner v[4] = {{{-60, 0, 120}, up, 0xffffffff, 0, 0},
                   {{60, 0, 120}, up, 0xffffffff, 30, 0},
                   {{-60, 0, 0}, up, 0xffffffff, 0, 30},
                   {{60, 0, 0}, up, 0xffffffff, 30, 30}};
    c.device->DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
}

GpuTextureRef Tiles(GpuCanvas& c, uint32_t light, uint32_t dark) {
    std::vector<uint32_t> texels;
    // Four squares of 32 texels: the halves of column and row are added, and an odd sum is light.
    // Texel 32 gives 1 and is light, texel 2080 gives 1 + 1 and is dark.
    for (uint32_t i = 0; i < 64 * 64; ++i) texels.push_back((i % 64 / 32 + i / 64 / 32) % 2 ? light : dark);
    GpuTextureRef t = c.Texture(64, 64, texels, 0);
    c.device->FilterLevels(t);
    return t;
}

// Leaves its states, its matrices and the vertex format of DrawBall behind. Who draws flat
// rectangles afterwards must first undo what would spoil them.
void Scene(GpuCanvas& c) {
    c.device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER, 0xff9db4c8, 1, 0);
    c.device->SetRenderState(RS_CULLMODE, CULL_CCW);
    c.device->SetRenderState(RS_LIGHTING, 1);
    c.device->SetRenderState(RS_SPECULARENABLE, 1);
    c.device->SetRenderState(RS_NORMALIZENORMALS, 1);
    c.device->SetRenderState(RS_AMBIENT, 0x404850);
    c.device->SetRenderState(RS_FOGENABLE, 1);
    // The same colour as the background, so far things fade into it. With density 0.02 about 37
    // percent of a thing's own colour is left at distance 50.
    c.device->SetRenderState(RS_FOGCOLOR, 0x9db4c8);
    c.device->SetRenderState(RS_FOGTABLEMODE, FOG_EXP);
    c.device->SetRenderStateF(RS_FOGDENSITY, 0.02f);
    c.device->SetMaterial({.diffuse = {1, 1, 1, 1}, .ambient = {1, 1, 1, 1}, .specular = {1, 1, 1, 0}, .power = 40});
    c.device->SetLight(
        0, {.diffuse = {0.7f, 0.68f, 0.6f, 0}, .specular = {0.6f, 0.6f, 0.5f, 0}, .direction = {0.6f, -1, 0.5f}});
    // A reddish light beside the ball at (1, 1, 9), whose nearest point is 1 away and gets 1 / 1.3
    // of it. At distance 2 it is 1 / 2.2, and beyond 8 nothing.
    c.device->SetLight(1, {.type = LIGHT_POINT,
                           .diffuse = {1, 0.2f, 0.1f, 0},
                           .position = {-1, 1, 9},
                           .range = 8,
                           .attenuation0 = 1,
                           .attenuation2 = 0.3f});
    c.device->LightEnable(0, true), c.device->LightEnable(1, true);
    for (uint32_t s : {SAMP_MINFILTER, SAMP_MAGFILTER, SAMP_MIPFILTER}) c.device->SetSamplerState(0, s, TEXF_LINEAR);
    LookFrom(c, {0, 3.5f, 0}, -0.18f);
    c.device->SetTexture(0, Tiles(c, 0xffe8d8b0, 0xff8c6a48));
    // Each ball is as high above the floor as its radius, so it rests on it.
    DrawBall(c, {-3, 1.5f, 12}, 1.5f);
    DrawBall(c, {1, 1, 9}, 1);
    DrawBall(c, {9, 3, 26}, 3);
    DrawBall(c, {-14, 5, 50}, 5);
    c.device->SetTexture(0, Tiles(c, 0xffa0b090, 0xff607858));
    // Drawn after the balls, so only the depth buffer keeps it from covering them.
    Floor(c);
}

}   // namespace

// Light, highlights, mip levels and fog in one view; nearer things hide farther ones, and no back side shows.
SHOT(gpu_scene) {
    GpuCanvas c(640, 480, 4);
    if (!c.device) return Picture(1, 1);
    Scene(c);
    return c.Shot();
}

// The same view drawn into a texture, shown upright, halved, and through each kind of blending.
SHOT(gpu_picture_in_picture) {
    GpuCanvas c(640, 480);
    if (!c.device) return Picture(1, 1);
    GpuTextureRef picture, depth;
    c.device->CreateTexture({.width = 320, .height = 240, .usage = USAGE_RENDERTARGET}, &picture);
    c.device->CreateTexture({.width = 320, .height = 240, .format = FMT_D24S8, .usage = USAGE_DEPTHSTENCIL}, &depth);
    // Kept before the targets change, as they are needed to get back to the canvas.
    GpuSurface back = c.device->GetRenderTarget(), backDepth = c.device->GetDepthStencilSurface();
    c.device->SetRenderTarget({picture});
    c.device->SetDepthStencilSurface({depth});
    Scene(c);
    // The picture must no longer be the target when it is read as a texture below.
    c.device->SetRenderTarget(back);
    c.device->SetDepthStencilSurface(backDepth);
    c.device->SetFVF(FVF_2D);
    for (uint32_t state : {RS_FOGENABLE, RS_SPECULARENABLE}) c.device->SetRenderState(state, 0);
    c.device->SetRenderState(RS_CULLMODE, CULL_NONE);
    c.device->SetTexture(0, picture);
    // Alpha comes from the vertices alone, so the blending below goes by the 0x80 of the quads and
    // not by what the scene left in the picture.
    c.Stage(0, TOP_MODULATE, TA_TEXTURE, TA_DIFFUSE, TOP_SELECTARG1, TA_DIFFUSE);
    // The dimmed backdrop is at 0.9, the picture at its true size at 0.8 and the blended ones at
    // 0.5, each nearer than what it covers.
    c.Quad(0, 0, 640, 480, 0xff506070, 0.9f);
    c.Quad(20, 20, 340, 260, 0xffffffff, 0.8f);
    c.device->SetRenderState(RS_ALPHABLENDENABLE, 1);
    struct {
        uint32_t source, target;
    } blends[] = {{BLEND_SRCALPHA, BLEND_INVSRCALPHA},
                  {BLEND_ONE, BLEND_ONE},
                  {BLEND_ZERO, BLEND_SRCCOLOR},
                  {BLEND_DESTCOLOR, BLEND_SRCCOLOR}};
    float y = 20;
    for (auto [source, target] : blends) {
        c.device->SetRenderState(RS_SRCBLEND, source);
        c.device->SetRenderState(RS_DESTBLEND, target);
        c.Quad(360, y, 480, y + 90, 0x80ffffff);
        c.Quad(500, y, 620, y + 90, 0x80ff8040);
        y += 110;
    }
    return c.Shot();
}
