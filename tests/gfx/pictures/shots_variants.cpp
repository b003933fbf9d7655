// What the texture loaders make of one picture: hills in its alpha, their look in its colours.
#include "core/files/files.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/variants/variants.h"
#include "support/support.h"

// Draws one sheet with eight variants of a single picture, four to a row, each over a checkerboard
// and under its caption. Hills makes the image, with height in its alpha, and WriteTga puts it on
// disk, because most of the loaders compared here read a file by name. The horizon map is computed
// from the pixels directly and cut down to four of its directions. Every texture is loaded before
// the scene begins.
static constexpr int SIDE = 256, GAP = 18, TOP = 30;

static std::vector<uint32_t> Hills() {
    struct Hill {
        float x, y, radius, height;
    };
    static constexpr Hill HILLS[] = {
        {80, 90, 70, 200}, {170, 70, 40, 120}, {190, 180, 60, 160}, {70, 200, 40, 90}, {125, 140, 25, 70}};
    std::vector<uint32_t> pixels;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            float h = 10;
            for (const Hill& hill : HILLS) {
                float d = std::hypot(static_cast<float>(x) - hill.x, static_cast<float>(y) - hill.y) / hill.radius;
                // The factor falls smoothly from 1 at the centre to 0 at the rim; at half the
                // radius it is 0.75 * 0.75 = 0.5625, so a hill of 200 adds 112.5. Overlapping
                // hills add up, which is why the height is capped at 255 below.
                if (d < 1) h += hill.height * (1 - d * d) * (1 - d * d);
            }
            float t = std::min(h / 200, 1.0f);
            auto mix = [&](float low, float high) { return static_cast<uint32_t>(low + (high - low) * t); };
            pixels.push_back(static_cast<uint32_t>(std::min(h, 255.0f)) << 24 | mix(70, 200) << 16 |
                             mix(110, 190) << 8 | mix(60, 170));
        }
    return pixels;
}

static void WriteTga(const char* name, const std::vector<uint32_t>& pixels) {
    ByteWriter out;
    // An uncompressed true-colour TGA: the header is 18 bytes, and its last two hold 32 bits per
    // pixel and 8 bits of alpha.
    out.U16(0), out.U16(2), out.Zeros(8);
    out.U16(SIDE), out.U16(SIDE), out.U16(8 << 8 | 32);
    // That header puts the origin at the lower left, so the bottom row is written first.
    for (int y = SIDE; y-- > 0;)
        for (int x = 0; x < SIDE; ++x) out.U32(pixels[static_cast<size_t>(y * SIDE + x)]);
    file_Replace(name, out.Data());
}

SHOT(texture_variants) {
    constexpr int WIDTH = 4 * (SIDE + GAP) + GAP, HEIGHT = 2 * (SIDE + TOP) + GAP;
    RealGhw layer(WIDTH, HEIGHT);
    test_UseContent();
    std::vector<uint32_t> hills = Hills();
    WriteTga("hills.tga", hills);
    // The loaders must find the hills.tga just written to disk. The former setting is put back
    // after loading, so that it does not carry over to other shots.
    bool preferred = file_SetPreferDisk(true);
    // One direction of 16 in each quarter, as a texture of its own.
    std::vector<uint32_t> horizon = gsys_HorizonMapOf(hills.data(), SIDE, SIDE), four(SIDE / 2 * SIDE / 2);
    for (int y = 0; y < SIDE / 2; ++y)
        for (int x = 0; x < SIDE / 2; ++x) {
            // The slices lie one below the other, each 64 by 64, and the quarters take 0, 4, 8 and
            // 12. For (70, 10) the slice is 4 and the index (4 * 64 + 10) * 64 + 6 = 17030.
            int q = SIDE / 4, slice = (y / q * 2 + x / q) * 4;
            four[static_cast<size_t>(y * SIDE / 2 + x)] =
                horizon[static_cast<size_t>((slice * q + y % q) * q + x % q)] | 0xff000000;
        }
    struct {
        const char* name;
        GTexture* texture;
    } const shown[] = {{"colours, alpha over checks", gsys_LoadTexture("hills.tga", 0, 0)},
                       {"AC: alpha as grey", gsys_LoadTextureAC("hills.tga", "", 0, 0)},
                       {"CA: blue as alpha", gsys_LoadTextureAlphaFromColor("hills.tga", 0, 0)},
                       {"CA, inverted", gsys_LoadTextureAlphaFromColor("hills.tga", 1, INVERT_ALPHA)},
                       {"B: normals of the blue", gsys_LoadTextureB("hills.tga", 0, 0, 0.25f)},
                       {"BA: normals of the alpha", gsys_LoadTextureBA("hills.tga", "", 0, 0, 0.25f)},
                       {"AO: nothing shades yet", gsys_LoadTextureAO("hills.tga", 0, 0)},
                       {"HZ: horizon in 4 of 16 directions",
                        Ghw::CreateTexture("four", four.data(), PIXELS_A8R8G8B8, SIDE / 2, SIDE / 2, 0)}};
    file_SetPreferDisk(preferred);

    Captions captions;
    Ghw::SetClearColor(0xff303840);
    Ghw::BeginScene();
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    std::vector<uint32_t> checks = Checkers(SIDE, 0xff505860, 0xff98a0a8, 16);
    GMaterial* ground =
        Ghw::CreateMaterial(Ghw::CreateTexture("checks", checks.data(), PIXELS_A8R8G8B8, SIDE, SIDE, 0), 0x430);
    int i = 0;
    for (auto& one : shown) {
        // The sixth picture, i = 5, lands at x = 18 + 274 = 292 and y = 30 + 286 = 316.
        int x = GAP + i % 4 * (SIDE + GAP), y = TOP + i / 4 * (SIDE + TOP);
        ++i;
        Ghw::SetColor(0xff808080);
        Ghw::SelectMaterial(ground, MODE_NO_DEPTH_TEST);
        DrawTexture(x, y, SIDE, SIDE);
        // i has already been advanced, so i > 4 means the second row. If a loader returned null,
        // the ground stays selected and the checks are simply drawn again.
        if (one.texture)
            Ghw::SelectMaterial(Ghw::CreateMaterial(one.texture, i > 4 ? 0x630 : 0x651), MODE_NO_DEPTH_TEST);
        DrawTexture(x, y, SIDE, SIDE);
        captions.Write(x, y - 20, one.name);
    }
    Ghw::EndScene();
    return TakePicture();
}
