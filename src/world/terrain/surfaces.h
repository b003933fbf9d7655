// Surface types: what the ground is made of, and the marks that fire and explosions leave on it.
// Types and marks belong to the simulation; their pictures are painted by the drawing of the terrain.
#pragma once
#include "core/math/fixed.h"
#include <string_view>
#include <vector>

// Footsteps, impacts, tracks and effects key on these. Surface maps, tile data and ammunition store the numbers.
enum SurfaceType {
    TSD_NULL,
    TSD_DIRT,
    TSD_GRASS,
    TSD_SNOW,
    TSD_CEMENT,
    TSD_SAND,
    TSD_PACKEDDIRT,
    TSD_UNDERWATER,
    TSD_RAILROAD,
    TSD_MUD,
    TSD_ICE,
    TSD_QUICKSAND,
    TSD_STONE,
    TSD_WOOD,
    TSD_METAL,
    TSD_GLASS,
    TSD_CLOTH,
    TSD_FOLIAGE,
    TSD_HMETAL,
    TSD_FLESH,
    SURFACE_TYPES
};
int polytrn_FindSurfaceType(std::string_view name);   // "TSD_GRASS" in any case; -1: no such type

// "INDEX_5 TSD_MUD" lines: which surface an override tile of type 5 has.
void polytrn_LoadSurfaceDefinitions(std::string_view fileName);

// A picture burnt into the ground, over a rectangle of the world.
struct Scorch {
    int texture;   // 0 to 2 scorches, 4 a long burn
    Fixed west, south, east, north;
};
inline constexpr size_t SCORCH_MOST = 4096;
extern std::vector<Scorch> polytrn_Scorches;

// What burns the ground; other kinds leave no mark. Ammunition names its own ("scorch_id").
enum ScorchKind { SCORCH_CHARGE = 1, SCORCH_EXPLOSION = 2, SCORCH_WRECK = 7, SCORCH_CRASH = 8 };
void polytrn_AddScorch(Fixed x, Fixed y, int kind);
void polytrn_AddScorchSized(Fixed x, Fixed y, int kind, Fixed halfSize);
void polytrn_AddScorchRect(int texture, Fixed x, Fixed y, Fixed halfWidth, Fixed halfDepth);
// As rounds and wrecks call it.
inline void polytrn_AddScorchStub(Fixed x, Fixed y, int kind) { polytrn_AddScorch(x, y, kind); }
