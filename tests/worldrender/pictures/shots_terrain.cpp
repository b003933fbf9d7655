// Pictures of the ground as the simulation knows it, drawn without the graphics device.
#include "core/math/floatmath.h"
#include "gfx/image/image.h"
#include "support/shots.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include "worldrender/terrain/draw/view.h"
#include <algorithm>
#include <cmath>

static constexpr int SIZE = 1024;

// Looks down on the kilometre round the world's middle, north up; a pixel is a metre. The answers come from the
// ground queries, so that a mistake in sectors or blocks shows as a torn island.
template <class Colour> static Picture Map(Colour colourAt) {
    test_UseContent();
    Picture picture(SIZE, SIZE);
    if (!polytrn_LoadDescription("tarn", "tarn")) return picture;
    polytrn_Start(0, "", true);
    polytrn_BuildQuadTree();
    for (int row = 0; row < SIZE; ++row)
        for (int column = 0; column < SIZE; ++column)
            picture.pixels[row * SIZE + column] =
                colourAt((column - SIZE / 2) * FIXED_ONE, (SIZE / 2 - row) * FIXED_ONE);
    polytrn_FreeQuadTree();
    polytrn_Free();
    return picture;
}

static uint32_t Scale(uint32_t colour, float light) {
    uint32_t result = 0xff000000;
    for (int shift : {0, 8, 16})
        result |= static_cast<uint32_t>(std::clamp((colour >> shift & 255) * light, 0.0f, 255.0f)) << shift;
    return result;
}

SHOT(terrain_relief) {
    GImageRecord colours;
    test_UseContent();
    ImportTGAFromPff32(&colours, "tarn_c.tga");
    return Map([&colours](Fixed x, Fixed y) {
        int32_t dx = 0, dy = 0;
        polytrn_GetSlope(x, y, &dx, &dy);
        Vec3 normal = math_Normalize({-dx / 512.0f, 1, -dy / 512.0f});
        float light = 0.45f + 0.95f * std::max(0.0f, math_Dot(normal, math_Normalize({-0.55f, 0.62f, -0.56f})));
        int column = (x >> 16) + SIZE / 2, row = SIZE / 2 - (y >> 16);
        uint32_t colour = Scale(colours.pixels[row * SIZE + column], light);
        Fixed depth = envState.waterLevel - polytrn_GetSampleHeight(x, y);
        if (depth <= 0) return colour;
        float water = std::min(1.0f, 0.25f + depth / 65536.0f / 7);
        return 0xff000000 | (Scale(colour, 1 - water) + (Scale(0xff1e556e, water) & 0xffffff));
    });
}

SHOT(terrain_surfaces) {
    return Map([](Fixed x, Fixed y) {
        static constexpr uint32_t COLOURS[] = {0,        0x8a6a48, 0x6a8c3c, 0xffffff, 0xa8a8a8, 0xdcc890, 0xb08c60,
                                               0x2c5a80, 0x604848, 0x6a5030, 0,        0,        0x787470, 0x906030};
        int type = polytrn_GetSurfaceType(x, y);
        return Scale(COLOURS[type % 14], 1.0f - 0.1f * (polytrn_GetFoliageValue(x, y) != 0));
    });
}
