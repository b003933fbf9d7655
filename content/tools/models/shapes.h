// Polygons of simple bodies, with texture coordinates and everything that holds for the shapes of a block.
#pragma once
#include "flesh.h"
#include "mesh.h"

struct ShapeStyle {
    Mat4 place = math_FloatIdentity();   // from the block's axes to the part's
    int material = 0;
    float crease = 50;
    bool isBall = false;   // light falls as on a ball ...
    Vec3 middle;           // ... round this point of the part
    int solid = -1;        // SurfaceType, or -1: nothing stops at it
    bool seen = true;
    enum Mapping { TILE, REGION, PROJECT } mapping = TILE;
    float tile = 1;                   // metres that the texture covers
    bool turned = false;              // the texture's rows run upwards
    float atlas = 1;                  // pixels of the texture that regions count in
    float region[4] = {0, 0, 1, 1};   // left, top, right, bottom, in parts of the texture
    int projectAxis = 0;              // seen along x, y or z ...
    float window[4] = {};             // ... this rectangle fills the region: left, top, right, bottom
};

Mesh shape_Face(const std::vector<Vec3>& corners);

struct BoxSides {
    bool front = true, back = true, left = true, right = true, top = true, bottom = true;
};
// The upper side is `taper` times as long and wide as the lower one, and moved by `lean`.
Mesh shape_Box(Vec3 low, Vec3 high, Vec3 taper, Vec3 lean, const BoxSides& sides);

// A box whose corners and edges have broken off along `cuts` planes, by chance: convex, as a boulder is. It stays as
// long, as wide and nearly as high; the same seed makes the same one.
Mesh shape_Rock(Vec3 low, Vec3 high, int cuts, uint32_t seed);
// Frost has worked on a finished convex body: it bulges in beds, in faces of about this size.
void shape_Weather(Mesh* mesh, float size);

struct Ring {
    float along, a, b;   // radii
    float offA = 0, offB = 0;
};
// Rings round an axis (0 x, 1 y, 2 z), joined. Radii and offsets count along the two others.
// Power 2 makes ellipses, more makes rounded boxes. Rings round flesh are drawn in onto it.
struct LoftCaps {
    bool first = true, last = true;
    float from = 0, to = 1;   // of the way round, from the seam behind
    bool hollow = false;      // seen from within
    float dense = 0;          // below 1: how much closer together the corners stand in front than behind
};
Mesh shape_Loft(int axis, int sides, const std::vector<Ring>& rings, float power, LoftCaps caps, const Flesh& flesh);

Mesh shape_Flesh(const Flesh& flesh, float size);   // in faces of about this size

Mesh shape_Tube(int sides, const std::vector<Vec3>& path, float firstRadius, float lastRadius, bool roundEnd);

// An outline in the plane across an axis (coordinates as for rings), from one depth to the other.
struct PlatePoint {
    float a, b;
};
Mesh shape_Plate(int axis, float from, float to, const std::vector<PlatePoint>& outline, float bevel);

// A wall seen from outside, from left to right. Holes count from its lower left corner.
struct Hole {
    float left, right, bottom, top;
};
struct Wall {
    Vec3 from, to;   // on the floor
    float height, thickness;
    std::vector<Hole> holes;
    bool inner;   // the side that looks into the room
    bool jambs;   // the sides of the holes
};
Mesh shape_Wall(const Wall& wall);
std::vector<Mesh> shape_WallSolids(const Wall& wall);

// Into the part's axes, with texture coordinates.
void shape_Finish(Mesh* mesh, const ShapeStyle& style);
