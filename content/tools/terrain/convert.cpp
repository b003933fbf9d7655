// terrain/NAME.island becomes the files that terrain/NAME.trn names:
//     NAME.pdt     heights, normals, meshes      NAME_c.tga   colours of the ground
//     NAME_s.pcx   what it is made of            NAME_b.tga   where sand, grass and rock show
//     NAME_p.pcx   which plants grow             NAME.til     the tiles laid on it
//     NAME_t.tga   pictures of the tiles         NAME_d.tga   sand, grass and rock close by, in grey;
//                                                NAME_d1.tga to NAME_d3.tga: each in colour; NAME_d4.tga: cobbles
//     NAME_r.tga   rock as it is seen, for models
#include "island.h"
#include "pictures/pictures.h"
#include <future>
#include <set>
#include <sstream>

static MakeSource Beside(const MakeSource& source, const std::string& name) {
    return {source.path.substr(0, source.path.rfind('/') + 1) + name, source.file.parent_path() / name};
}

static IslandPlan ReadPlan(const MakeSource& source) {
    static const std::set<std::string> FEATURES = {"land",  "bay",  "beach", "cliff", "hill",
                                                   "shoal", "flat", "pond",  "wood"};
    static const std::set<std::string> MASKS = {"wood", "flat", "cliff", "path", "wet"};
    IslandPlan plan;
    int number = 0;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::istringstream in(line.substr(0, line.find(';')));
        std::string kind;
        if (!(in >> kind)) continue;
        if (kind == "seed")
            in >> plan.seed;
        else if (kind == "sea")
            in >> plan.seaDepth;
        else if (kind == "tile") {
            Tile tile{};
            in >> tile.type >> tile.x >> tile.y >> tile.orientation;
            plan.tiles.push_back(tile);
        } else if (kind == "heights" || kind == "mask") {
            std::string shown = kind, picture;
            if (kind == "mask")
                in >> shown >> picture;
            else
                in >> picture >> plan.lowest >> plan.highest;
            if (in && kind == "mask" && !MASKS.count(shown))
                make_Fail(source, number, "no such mask: %s", shown.c_str());
            if (in) plan.pictures.insert_or_assign(shown, island_ReadPicture(Beside(source, picture)));
        } else if (kind == "path" || kind == "channel") {
            Path path{};
            in >> path.width;
            for (float x, y; in >> x >> y;) path.points.emplace_back(x, y);
            if (path.points.size() < 2)
                make_Fail(source, number, "a %s needs a width and two points or more", kind.c_str());
            (kind == "path" ? plan.paths : plan.channels).push_back(path);
            continue;
        } else if (FEATURES.count(kind)) {
            Feature f{};
            in >> f.name >> f.x >> f.y >> f.radius;
            if (kind == "hill" || kind == "shoal" || kind == "flat" || kind == "pond") in >> f.value;
            if (in && f.radius <= 0) make_Fail(source, number, "%s: the radius must be above 0", f.name.c_str());
            plan.features[kind].push_back(f);
        } else
            make_Fail(source, number, "no such word: %s", kind.c_str());
        if (!in) make_Fail(source, number, "%s: numbers are missing", kind.c_str());
    }
    if (std::max(plan.lowest, plan.highest) + plan.seaDepth > 255)
        make_Fail(source, 0, "heights reach up to 255 m above the ground of the sea");
    return plan;
}

// Every second sample of every second row: maps of 2 m are fine enough.
template <class T> static std::vector<T> Half(const std::vector<T>& full) {
    std::vector<T> half;
    for (int row = 0; row < SIDE; row += 2)
        for (int column = 0; column < SIDE; column += 2) half.push_back(full[row * SIDE + column]);
    return half;
}

static Bytes TileData(const IslandPlan& plan) {
    ByteWriter out;
    out.Put("0lit", 4);
    out.U32(static_cast<uint32_t>(plan.tiles.size()));
    out.U32(static_cast<uint32_t>(plan.tiles.size() * 12 + 16));
    out.U32(0);
    for (const Tile& tile : plan.tiles) {
        out.I32(tile.x * 0x10000);
        out.I32(-tile.y * 0x10000);
        out.U8(tile.type), out.U8(tile.orientation), out.U16(0);
    }
    return out.Release();
}

static uint32_t Byte(float v) { return static_cast<uint32_t>(std::clamp(128 * v, 0.0f, 255.0f)); }

// The detail picture in the colour that the ground has where it is rock (paint.cpp), which varies there.
static Bytes DrawBoulders(const std::vector<Tint>& rock) {
    constexpr Tint MEAN{1.22f, 1.15f, 1.04f};
    std::vector<uint32_t> colours;
    for (const Tint& t : rock)
        colours.push_back(0xff000000 | Byte(t.r * MEAN.r) << 16 | Byte(t.g * MEAN.g) << 8 | Byte(t.b * MEAN.b));
    return make_Tga(colours, DETAIL_SIDE, DETAIL_SIDE);
}

// Good machines take the first three pictures in colour. Others take one that holds their greys, and in its alpha their
// mean. The fourth is grey for both.
static void AddDetails(const std::function<void(const std::string& end, Bytes data)>& add) {
    std::vector<uint32_t> greys(DETAIL_SIDE * DETAIL_SIDE);
    std::future<std::vector<Tint>> details[DETAILS];   // all at once, as they take seconds
    for (int kind = 0; kind < DETAILS; ++kind)
        details[kind] = std::async(std::launch::async, island_Detail, static_cast<Detail>(kind));
    for (int kind = 0; kind < DETAILS; ++kind) {
        std::vector<uint32_t> colours;
        std::vector<Tint> tints = details[kind].get();
        if (kind == DETAIL_ROCK) add("_r.tga", DrawBoulders(tints));
        for (const Tint& t : tints) {
            uint32_t grey = Byte(0.3f * t.r + 0.59f * t.g + 0.11f * t.b);
            if (kind == DETAIL_PAVING) {
                colours.push_back(0xff000000 | grey * 0x010101);
                continue;
            }
            greys[colours.size()] |= grey << (16 - 8 * kind);
            colours.push_back(0xff000000 | Byte(t.r) << 16 | Byte(t.g) << 8 | Byte(t.b));
        }
        add("_d" + std::to_string(kind + 1) + ".tga", make_Tga(colours, DETAIL_SIDE, DETAIL_SIDE));
    }
    for (uint32_t& p : greys) p |= ((p >> 16 & 255) + (p >> 8 & 255) + (p & 255)) / 3 << 24;
    add("_d.tga", make_Tga(greys, DETAIL_SIDE, DETAIL_SIDE));
}

void make_Island(const MakeSource& source, MakeContent* content) {
    IslandPlan plan = ReadPlan(source);
    Island island = island_Shape(plan);
    Cover cover = island_Paint(plan, island);
    std::string name = source.Stem();
    auto add = [&](const std::string& end, Bytes data) { content->Add(source, name + end, std::move(data)); };

    add(".pdt", island_PolyData(plan, island, cover.faces));
    add(".til", TileData(plan));
    add("_c.tga", make_Tga(cover.colour, SIDE, SIDE));
    add("_b.tga", make_Tga(cover.blend, SIDE, SIDE));
    static const std::vector<uint32_t> LEGEND = {0x000000, 0x806040, 0x508030, 0xffffff, 0x909090, 0xd0c090, 0xa08060,
                                                 0x3060a0, 0x504040, 0x604020, 0xc0e0ff, 0xb0a060, 0x808080};
    add("_s.pcx", make_Pcx(Half(cover.surface), SIDE / 2, SIDE / 2, LEGEND));
    add("_p.pcx", make_Pcx(Half(cover.plants), SIDE / 2, SIDE / 2, LEGEND));
    add("_t.tga", make_Tga(island_TileStrip(), 256, 64));
    AddDetails(add);
}
