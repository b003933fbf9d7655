// An island from a short description, or from a picture of its heights and a few masks (drawn.cpp): shape.cpp raises
// and erodes its ground, paint.cpp decides what covers it.
// The description's words are explained at the head of content/terrain/tarn.island.
#pragma once
#include "detail.h"
#include "grid.h"
#include "maker.h"
#include <map>
#include <string>

inline constexpr int SIDE = 1024;         // metres and samples
inline constexpr int COARSE = SIDE / 2;   // the ground is shaped in steps of 2 m

struct Feature {
    std::string name;
    float x, y, radius;   // metres; x east, y north, 0 0 the middle of the island
    float value;          // a height or a depth
};
struct Path {   // or a channel
    float width;
    std::vector<std::pair<float, float>> points;
};

struct Tile {
    int type;   // a cell of the tile strip
    int x, y;   // south-west corner
    int orientation;
};

struct IslandPlan {
    uint32_t seed = 1;
    float seaDepth = 12;                                    // of the open sea
    std::map<std::string, std::vector<Feature>> features;   // by kind: "land", "hill" ...
    std::vector<Path> paths, channels;
    std::vector<Tile> tiles;
    std::map<std::string, Grid> pictures;   // 0 to 1: "heights", and masks by what they show
    float lowest = 0, highest = 0;          // of the picture of heights: its black and its white
};

// All grids have the store's rows and columns: row 0 is the north edge.
struct Island {
    Grid height{SIDE};    // above the water, negative below it
    Grid wet{SIDE};       // 0 to 1: where rain water runs and gathers
    Grid path{SIDE};      // 0 to 1
    Grid village{SIDE};   // 0 to 1
    Grid wood{SIDE};      // 0 to 1
    Grid rock{SIDE};      // 0 to 1: sand or cliffs where the land meets the sea
};

struct Slope {
    float x = 0, y = 0;   // metres up for each along the columns and the rows
};

// What covers the ground.
struct Cover {
    std::vector<uint32_t> colour;   // 0xffRRGGBB for each sample
    std::vector<uint32_t> blend;    // red sand and soil, green grass, blue rock; together 255. Alpha 0: paved
    std::vector<uint8_t> surface;   // SurfaceType for each sample
    std::vector<uint8_t> plants;    // PLANTS_ for each sample
    std::vector<Slope> faces;       // what light falls on: rock is rougher than its heights
};
enum Plants { PLANTS_NONE, PLANTS_GRASS, PLANTS_REED, PLANTS_FERN, PLANTS_HEATHER };

Grid island_ReadPicture(const MakeSource& source);
Island island_Shape(const IslandPlan& plan);
Cover island_Paint(const IslandPlan& plan, const Island& island);
Bytes island_PolyData(const IslandPlan& plan, const Island& island, const std::vector<Slope>& faces);

// Pictures that repeat over the ground: sand, grass, rock and cobbles, seen from close by. Their mean is 1, so that
// they only add grain and a little colour: the rest comes from the island's own map.
inline constexpr int DETAIL_SIDE = 512;
enum Detail { DETAIL_SAND, DETAIL_GRASS, DETAIL_ROCK, DETAIL_PAVING, DETAILS };
std::vector<Tint> island_Detail(Detail kind);
enum TileType { TILE_COBBLES, TILE_CONCRETE, TILE_LANDING, TILE_PLANKS };
std::vector<uint32_t> island_TileStrip();   // four cells of 64 x 64 beside each other
// How much of the ground a tile covers, 0 to 1, at a place in metres from its picture's upper left corner.
float island_TileCover(int type, float right, float down);
