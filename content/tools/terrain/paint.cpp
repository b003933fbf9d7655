// What covers the ground: colours, the weights of the three detail pictures, what it is made of, what grows on it.
#include "island.h"
#include "world/terrain/surfaces.h"

struct Colour {
    float r, g, b;
};
static Colour Mix(Colour a, Colour b, float t) { return {Mix(a.r, b.r, t), Mix(a.g, b.g, t), Mix(a.b, b.b, t)}; }

static constexpr Colour SAND{206, 187, 142}, WET_SAND{150, 131, 98}, WRACK{96, 84, 56}, SEA_FLOOR{92, 116, 104},
    DEEP{34, 62, 72};
static constexpr Colour GRASS{92, 118, 58}, LUSH{64, 98, 46}, DRY{142, 140, 82}, HEATHER{122, 98, 98},
    FOREST{66, 76, 38};
static constexpr Colour SOIL{134, 110, 78}, TREAD{164, 140, 104}, STONE{158, 151, 139}, DARK_STONE{116, 111, 104},
    LICHEN{160, 156, 118};

// A plant is a group of tufts round its place, and the game looks at the map only there.
static void KeepPlantsOffBareGround(Cover* cover) {
    constexpr int REACH = 2;   // metres
    for (int row = REACH; row < SIDE - REACH; ++row)
        for (int column = REACH; column < SIDE - REACH; ++column) {
            uint8_t surface = cover->surface[row * SIDE + column];
            if (surface != TSD_PACKEDDIRT && surface != TSD_DIRT && surface != TSD_STONE) continue;
            for (int r = row - REACH; r <= row + REACH; ++r)
                std::fill_n(&cover->plants[r * SIDE + column - REACH], 2 * REACH + 1, PLANTS_NONE);
        }
}

Cover island_Paint(const IslandPlan& plan, const Island& island) {
    Cover cover;
    constexpr int CELLS = SIDE * SIDE;
    cover.colour.resize(CELLS), cover.blend.resize(CELLS), cover.surface.resize(CELLS), cover.plants.resize(CELLS);
    Grid around = Blur(island.height, 6);
    const uint32_t seed = plan.seed + 200;

    for (int row = 0; row < SIDE; ++row)
        for (int column = 0; column < SIDE; ++column) {
            const Grid& g = island.height;
            float h = g.At(column, row), x = column, y = row;
            if (h < -9.5f) {   // too deep for a difference
                cover.colour[row * SIDE + column] = 0xff000000 | static_cast<uint32_t>(DEEP.r) << 16 |
                                                    static_cast<uint32_t>(DEEP.g) << 8 | static_cast<uint32_t>(DEEP.b);
                cover.blend[row * SIDE + column] = 0xffff0000;
                cover.surface[row * SIDE + column] = TSD_UNDERWATER;
                continue;
            }
            float dx = (g.Clamped(column + 1, row) - g.Clamped(column - 1, row)) / 2;
            float dy = (g.Clamped(column, row + 1) - g.Clamped(column, row - 1)) / 2;
            float steep = std::hypot(dx, dy);
            float fine = Layers(x / 9, y / 9, 3, seed), broad = Layers(x / 60, y / 60, 3, seed + 10);
            float grain = Random(column, row, seed) - 0.5f;
            float raised = h - around.At(column, row);   // on a crest, or in a hollow
            float wet = island.wet.At(column, row),
                  wood = Smooth(0.25f, 0.6f, island.wood.At(column, row) + 0.3f * fine);
            float tread = Smooth(0.25f, 0.75f, island.path.At(column, row) + 0.5f * fine);
            float worn = Smooth(0.75f, 1.1f, island.village.At(column, row) + 1.5f * broad + 0.5f * fine);

            float rock = Smooth(0.62f, 0.92f, steep + 0.35f * fine + 0.2f * broad);
            rock = std::max(rock, island.rock.At(column, row) * (1 - Smooth(0.6f, 3.2f, h + 2 * fine)) *
                                      Smooth(0.25f, 0.6f, island.rock.At(column, row)));
            float sand = (1 - Smooth(1.6f, 3.0f, h + 1.6f * broad + 0.9f * fine)) * (1 - rock);
            float bare = std::max({tread, 0.85f * worn, 0.5f * Smooth(0.45f, 0.7f, steep + 0.3f * fine)}) * (1 - rock);

            Colour c = Mix(GRASS, LUSH, std::clamp(wet * 0.8f - 1.2f * raised * 0.2f, 0.0f, 1.0f));
            c = Mix(c, DRY, std::clamp(0.25f + 1.3f * broad + 0.25f * raised + 0.4f * Smooth(15, 70, h), 0.0f, 0.85f));
            float heather = Smooth(0.05f, 0.3f, Layers(x / 34, y / 34, 3, seed + 20) + 0.1f) * Smooth(12, 26, h) *
                            (1 - Smooth(58, 72, h));
            c = Mix(c, HEATHER, 0.65f * heather);
            c = Mix(c, FOREST, 0.8f * wood);
            c = Mix(c, Mix(SOIL, TREAD, std::max(tread, worn)), bare);
            c = Mix(c,
                    Mix(Mix(SAND, WET_SAND, 1 - Smooth(0.15f, 0.7f, h)), WRACK,
                        0.35f * Smooth(0.12f, 0.3f, fine) * (1 - Smooth(0.1f, 0.35f, std::abs(h - 0.95f)))),
                    sand);
            Colour stone = Mix(Mix(STONE, DARK_STONE, std::clamp(0.5f + 1.6f * fine, 0.0f, 1.0f)), LICHEN,
                               std::clamp(broad * 1.6f, 0.0f, 0.6f));
            c = Mix(c, Mix(stone, DARK_STONE, 0.7f * (1 - Smooth(0.3f, 1.5f, h))), rock);
            if (h < 0) c = Mix(Mix(c, SEA_FLOOR, Smooth(0, -2, h)), DEEP, Smooth(-1.5f, -9, h));
            float light = std::clamp(1 + 0.05f * raised, 0.72f, 1.14f) * (1 + 0.10f * fine + 0.07f * grain);

            int i = row * SIDE + column;
            auto byte = [light](float v) { return static_cast<uint32_t>(std::clamp(v * light, 0.0f, 255.0f)); };
            cover.colour[i] = 0xff000000 | byte(c.r) << 16 | byte(c.g) << 8 | byte(c.b);
            float soil = std::max(sand, bare) * (1 - rock);
            auto red = static_cast<uint32_t>(255 * soil), blue = static_cast<uint32_t>(255 * rock * (1 - soil));
            cover.blend[i] = 0xff000000 | red << 16 | (255 - red - blue) << 8 | blue;

            bool isSand = sand > 0.5f, isRock = rock > 0.5f, isBare = bare > 0.5f;
            cover.surface[i] = h < -0.4f                     ? TSD_UNDERWATER
                               : isRock                      ? TSD_STONE
                               : isSand                      ? TSD_SAND
                               : tread > 0.5f || worn > 0.6f ? TSD_PACKEDDIRT
                               : isBare                      ? TSD_DIRT
                               : h < 1.2f && wet > 0.5f      ? TSD_MUD
                                                             : TSD_GRASS;
            cover.plants[i] = PLANTS_NONE;
            if (h > 0.3f && !isRock && !isBare && steep < 0.8f) {
                if (wood > 0.5f)
                    cover.plants[i] = PLANTS_FERN;
                else if (!isSand && heather > 0.5f)
                    cover.plants[i] = PLANTS_HEATHER;
                else if (isSand && h > 1.6f && fine > 0.05f)
                    cover.plants[i] = PLANTS_REED;
                else if (!isSand)
                    cover.plants[i] = PLANTS_GRASS;
            }
        }
    KeepPlantsOffBareGround(&cover);
    return cover;
}
