// What covers the ground: colours, the weights of the three detail pictures, what it is made of, what grows on it.
#include "island.h"
#include "world/terrain/surfaces.h"

using Colour = Tint;   // 0 to 255

static constexpr Colour SAND{206, 187, 142}, WET_SAND{150, 131, 98}, WRACK{96, 84, 56}, SEA_FLOOR{92, 116, 104},
    DEEP{34, 62, 72};
static constexpr Colour GRASS{92, 118, 58}, LUSH{64, 98, 46}, DRY{142, 140, 82}, HEATHER{122, 98, 98},
    FOREST{66, 76, 38};
static constexpr Colour SOIL{122, 98, 68}, TREAD{168, 146, 112}, MUD{84, 70, 46}, FOAM{238, 241, 232},
    NEEDLES{84, 74, 46}, STONE{138, 131, 119}, DARK_STONE{104, 99, 92}, LICHEN{160, 156, 118};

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

// What decides how the ground looks at a place. Where no unit is named: 0 to 1, how much there is of it.
struct Spot {
    float x, y;   // metres from the north-west corner
    Slope slope;
    float height, steep, raised;   // metres; the slope; metres above its surroundings
    float fine, broad, spots;      // noise, about -1 to 1: 9 m wide, 60 m and 2.6 m
    float ledge;                   // rock: 0 on the face of a bed, 1 on the ledge above it
    float wet, wood, heather;
    float tread, worn;   // paths, and the village's ground
    float rock, sand, bare;
};

// Rock lies in beds, a little tilted: thick ones, which show from afar, and thin ones within them.
struct Bed {
    int number;
    float within;   // 0 at its foot, 1 at its upper edge
};
constexpr float THICK = 9.5f, THIN = 3.1f;   // metres

static Bed FindBed(const Spot& s, float thickness) {
    float bent = 5 * s.broad + 2.4f * s.fine + 0.6f * s.spots;
    float level = (s.height + 0.16f * s.x + 0.09f * s.y + bent) / thickness, number = std::floor(level);
    return {static_cast<int>(number), level - number};
}

// The slope that the sun sees, since rock is rougher than the ground's heights: ledges with steep faces between them,
// and pieces that lean every way.
static Slope FindFaces(const Spot& s) {
    float stone = std::max(s.rock, 0.5f * Smooth(0.6f, 0.9f, s.steep)), thin = FindBed(s, THIN).within;
    float beds = 1 + stone * (Mix(0.45f, -0.5f, s.ledge) + (thin < 0.5f ? 0.08f : -0.08f));
    Slope seen{s.slope.x * beds, s.slope.y * beds};
    for (auto [cells, strength] : {std::pair(80, 0.75f), {210, 0.25f}}) {
        DetailSlab piece = detail_FindSlab(s.x + 4 * s.fine, s.y + 4 * s.spots, cells, 43);
        seen.x += stone * strength * piece.leanX, seen.y += stone * strength * piece.leanY;
    }
    return seen;
}

static void FindCover(float cliffs, Spot* s) {
    float shore = cliffs * Smooth(0.25f, 0.6f, cliffs);
    float bare = s->steep - 0.2f * s->ledge;   // turf holds on ledges
    s->rock = std::max(Smooth(0.62f, 0.88f, bare + 0.3f * s->fine + 0.2f * s->broad + 0.12f * s->spots),
                       shore * (1 - Smooth(0.6f, 3.2f, s->height + 2 * s->fine)));
    float dune = s->height + 1.6f * s->broad + 0.9f * s->fine + 0.5f * s->spots;
    s->sand = (1 - Smooth(1.7f, 2.8f, dune)) * (1 - s->rock);
    float scuffed = 0.45f * Smooth(0.17f, 0.30f, s->spots + 0.35f * s->broad) * (1 - s->wood);
    float slipped = 0.5f * Smooth(0.45f, 0.7f, s->steep + 0.3f * s->fine);
    s->bare = std::max({s->tread, 0.9f * s->worn, slipped, scuffed}) * (1 - s->rock);
}

static Spot LookAt(const IslandPlan& plan, const Island& island, const Grid& around, int column, int row) {
    const uint32_t seed = plan.seed + 200;
    const Grid& g = island.height;
    auto x = static_cast<float>(column), y = static_cast<float>(row);
    Spot s{};
    s.x = x, s.y = y;
    s.height = g.At(column, row);
    s.slope = {(g.Clamped(column + 1, row) - g.Clamped(column - 1, row)) / 2,
               (g.Clamped(column, row + 1) - g.Clamped(column, row - 1)) / 2};
    s.steep = std::hypot(s.slope.x, s.slope.y);
    s.raised = s.height - around.At(column, row);
    s.fine = Layers(x / 9, y / 9, 4, seed);
    s.broad = Layers(x / 60, y / 60, 3, seed + 10);
    s.spots = Layers(x / 2.6f, y / 2.6f, 3, seed + 40);
    s.wet = island.wet.At(column, row);
    s.wood = Smooth(0.25f, 0.6f, island.wood.At(column, row) + 0.3f * s.fine);
    s.heather = Smooth(0.05f, 0.3f, Layers(x / 34, y / 34, 3, seed + 20) + 0.1f) * Smooth(12, 26, s.height) *
                (1 - Smooth(58, 72, s.height));
    s.tread = Smooth(0.2f, 0.55f, island.path.At(column, row) + 0.4f * s.fine + 0.2f * s.spots);
    s.ledge = Smooth(0.5f, 0.6f, FindBed(s, THICK).within);
    float used = island.village.At(column, row) + 1.5f * s.broad + 0.5f * s.fine + 0.25f * s.spots;
    s.worn = Smooth(0.8f, 1.05f, used);
    FindCover(island.rock.At(column, row), &s);
    return s;
}

static Colour Meadow(const Spot& s) {
    Colour c = Mix(GRASS, LUSH, std::clamp(0.8f * s.wet - 0.24f * s.raised - 0.5f * s.spots, 0.0f, 1.0f));
    float dry = 0.22f + 1.3f * s.broad + 0.9f * s.fine + 0.9f * s.spots + 0.25f * s.raised;
    c = Mix(c, DRY, std::clamp(dry + 0.4f * Smooth(15, 70, s.height), 0.0f, 0.85f));
    c = Mix(c, HEATHER, s.heather * std::clamp(0.65f + s.spots, 0.3f, 0.9f));
    // Slopes are dry, and turf that has slid lies in steps with earth between them.
    float slope = Smooth(0.28f, 0.62f, s.steep), step = std::sin(4.2f * s.height + 7 * s.fine + 3 * s.broad);
    c = Mix(c, DRY, 0.35f * slope);
    c = Mix(c, SOIL, slope * (1 - s.wood) * 0.55f * Smooth(0.25f, 0.95f, step + 1.2f * s.spots));
    c = Mix(c, FOREST, 0.8f * s.wood);
    return Mix(c, NEEDLES, 0.7f * s.wood * Smooth(-0.05f, 0.35f, s.spots + 0.6f * s.fine));
}

static Colour Earth(const Spot& s) {
    float dust = std::max(s.tread, s.worn) * (0.7f + 0.9f * s.fine + 0.6f * s.spots);
    return Mix(SOIL, TREAD, std::clamp(dust, 0.0f, 1.0f));
}

static Colour Beach(const Spot& s) {
    Colour c = Mix(SAND, WET_SAND, 1 - Smooth(0.15f, 0.7f, s.height));
    float washedUp = Smooth(0.05f, 0.25f, s.spots + s.fine) * (1 - Smooth(0.08f, 0.3f, std::abs(s.height - 0.95f)));
    return Mix(c, WRACK, 0.6f * washedUp);
}

// Each bed has its own grey, an edge above that the light catches, and the next one's shade at its foot; clefts run
// through them all.
static float Beds(const Spot& s) {
    Bed thick = FindBed(s, THICK), thin = FindBed(s, THIN);
    float own = (0.92f + 0.3f * Random(thick.number, 0, 41)) * (0.95f + 0.1f * Random(thin.number, 1, 41));
    auto shade = [](const Bed& bed) {
        return 1 - 0.3f * (1 - Smooth(0.0f, 0.22f, bed.within)) + 0.14f * Smooth(0.7f, 0.97f, bed.within);
    };
    float cleft = std::abs(Layers(s.x / 17, s.y / 17, 4, 42));
    float joint = detail_FindSlab(s.x + 4 * s.fine, s.y + 4 * s.spots, 80, 43).joint;
    return own * shade(thick) * Mix(1, shade(thin), 0.35f) * (1 - 0.35f * (1 - Smooth(0.01f, 0.05f, cleft))) *
           (1 - 0.35f * (1 - Smooth(0.4f, 2.0f, joint)));
}

static Colour Stone(const Spot& s) {
    Colour c = Mix(STONE, DARK_STONE, std::clamp(0.35f + 1.2f * s.fine + 0.7f * s.spots, 0.0f, 1.0f));
    c = Mix(c, LICHEN, std::clamp(s.broad * 1.6f, 0.0f, 0.6f));
    return Mix(c, DARK_STONE, 0.7f * (1 - Smooth(0.3f, 1.5f, s.height))) * Beds(s);
}

static Colour ColourOf(const Spot& s) {
    Colour c = Mix(Meadow(s), Earth(s), s.bare);
    c = Mix(c, MUD, 0.4f * s.bare * (1 - std::abs(2 * s.bare - 1)));   // dark where the grass gives way
    c = Mix(c, Beach(s), s.sand);
    float surf = 1 - Smooth(0.05f, 0.16f, std::abs(s.height - 0.03f + 0.12f * s.spots));   // where waves run out
    c = Mix(c, FOAM, 0.8f * s.sand * surf * Smooth(-0.2f, 0.1f, s.fine + s.spots));
    c = Mix(c, Stone(s), s.rock);
    if (s.height < 0) c = Mix(Mix(c, SEA_FLOOR, Smooth(0, -2, s.height)), DEEP, Smooth(-1.5f, -9, s.height));
    float light = std::clamp(1 + 0.05f * s.raised, 0.72f, 1.14f) * (1 + 0.12f * s.fine + 0.10f * s.spots);
    return c * light;
}

static uint32_t Pack(Colour c) {
    auto byte = [](float v) { return static_cast<uint32_t>(std::clamp(v, 0.0f, 255.0f)); };
    return 0xff000000 | byte(c.r) << 16 | byte(c.g) << 8 | byte(c.b);
}

static uint32_t BlendOf(const Spot& s) {
    float soil = std::max(s.sand, s.bare) * (1 - s.rock);
    auto red = static_cast<uint32_t>(255 * soil), blue = static_cast<uint32_t>(255 * s.rock * (1 - soil));
    return 0xff000000 | red << 16 | (255 - red - blue) << 8 | blue;
}

static uint8_t SurfaceOf(const Spot& s) {
    if (s.height < -0.4f) return TSD_UNDERWATER;
    if (s.rock > 0.5f) return TSD_STONE;
    if (s.sand > 0.5f) return TSD_SAND;
    if (s.tread > 0.5f || s.worn > 0.6f) return TSD_PACKEDDIRT;
    if (s.bare > 0.5f) return TSD_DIRT;
    return s.height < 1.2f && s.wet > 0.5f ? TSD_MUD : TSD_GRASS;
}

static uint8_t PlantsOf(const Spot& s) {
    if (s.height <= 0.3f || s.rock > 0.5f || s.bare > 0.5f || s.steep >= 0.8f) return PLANTS_NONE;
    if (s.wood > 0.5f) return PLANTS_FERN;
    if (s.sand > 0.5f) return s.height > 1.6f && s.fine > 0.05f ? PLANTS_REED : PLANTS_NONE;
    return s.heather > 0.5f ? PLANTS_HEATHER : PLANTS_GRASS;
}

// Under cobbles their own picture shows, and on concrete no grass.
static void Pave(const IslandPlan& plan, Cover* cover) {
    constexpr int METRES = 16;   // of a tile
    for (const Tile& tile : plan.tiles) {
        int top = SIDE / 2 - tile.y - METRES, left = SIDE / 2 + tile.x;
        if (std::min(top, left) < 0 || std::max(top, left) + METRES > SIDE) continue;
        for (int i = 0; i < METRES * METRES; ++i) {
            int down = i / METRES, right = i % METRES;
            uint32_t& blend = cover->blend[(top + down) * SIDE + left + right];
            if (tile.orientation & 1) right = METRES - 1 - right;
            if (tile.orientation & 2) down = METRES - 1 - down;
            float covered = island_TileCover(tile.type, right + 0.5f, down + 0.5f);
            if (tile.type == TILE_COBBLES)
                blend = (blend & 0xffffff) | static_cast<uint32_t>(255 * (1 - covered)) << 24;
            else if (tile.type != TILE_PLANKS && covered > 0.5f)
                blend = 0xffff0000;
        }
    }
}

Cover island_Paint(const IslandPlan& plan, const Island& island) {
    constexpr int CELLS = SIDE * SIDE;
    constexpr float TOO_DEEP = -9.5f;   // for a difference
    Cover cover{std::vector<uint32_t>(CELLS, Pack(DEEP)), std::vector<uint32_t>(CELLS, 0xffff0000),
                std::vector<uint8_t>(CELLS, TSD_UNDERWATER), std::vector<uint8_t>(CELLS, PLANTS_NONE),
                std::vector<Slope>(CELLS)};
    Grid around = Blur(island.height, 6);
    for (int i = 0; i < CELLS; ++i) {
        if (island.height.cells[i] < TOO_DEEP) continue;
        Spot spot = LookAt(plan, island, around, i % SIDE, i / SIDE);
        cover.colour[i] = Pack(ColourOf(spot));
        cover.blend[i] = BlendOf(spot);
        cover.surface[i] = SurfaceOf(spot);
        cover.plants[i] = PlantsOf(spot);
        cover.faces[i] = FindFaces(spot);
    }
    KeepPlantsOffBareGround(&cover);
    Pave(plan, &cover);
    return cover;
}
