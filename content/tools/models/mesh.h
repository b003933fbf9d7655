// Polygons on their way into a model. Model axes, in metres: x forward, y left, z up; corners run anticlockwise
// as seen from outside.
#pragma once
#include "core/math/floatmath.h"
#include <vector>

struct MeshCorner {
    Vec3 at;
    float u = 0, v = 0;
};
struct MeshFace {
    std::vector<MeshCorner> corners;
    int material = 0;
    float crease = 0;   // degrees: light flows over edges that bend less
    bool isBall = false;
    Vec3 middle;   // light falls as on a ball round this point
};
using Mesh = std::vector<MeshFace>;

Vec3 mesh_Normal(const MeshFace& face);   // its length is twice the area

struct MeshVertex {
    Vec3 at, normal;
    float u, v;
};
// Corners that agree in everything are one vertex; three indices a triangle.
struct MeshStrip {
    int material;
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
};
std::vector<MeshStrip> mesh_Build(const Mesh& mesh);   // one strip a material, in the order of their numbers

// For each vertex, the directions in its surface in which the texture coordinates grow.
struct MeshTangents {
    Vec3 alongU, alongV;
};
std::vector<MeshTangents> mesh_Tangents(const MeshStrip& strip);

// The corner numbers of a simple polygon's triangles.
std::vector<int> mesh_Triangulate(const std::vector<MeshCorner>& corners);
