// What a model source describes, and the file that is made of it. source.cpp reads sources, shapes.cpp makes their
// polygons, write3di.cpp writes the file. Model axes as in mesh.h.
#pragma once
#include "../maker.h"
#include "mesh.h"
#include "world/models/gpm.h"
#include <string>

struct SolidPiece {   // convex: bodies and rounds stop at it
    Mesh faces;
    int surface;     // SurfaceType
    uint32_t kind;   // VOLUME_...
};

struct PlanPart {
    std::string name;
    int parent;   // its own number for the first part and for parts that hang on nothing
    Vec3 pivot;
    std::vector<Mesh> levels;
    std::vector<SolidPiece> solids;
    RModelSubObjAnim animation{};   // registers by their number in the plan's list
};

struct PlanPoint {
    std::string name;
    int part;
    Vec3 at, direction;
};
struct PlanOccluder {
    int kind, rooms[2];
    float weight;
    Mesh faces;   // closed for an occluder, one for a portal
};

struct ModelPlan {
    std::string name;
    uint32_t transformTag;
    std::vector<int> levelSizes;   // the radius on the screen, in pixels, above which each level is drawn
    std::vector<GpmMaterial> materials;
    std::vector<PlanPart> parts;
    std::vector<PlanPoint> points;
    std::vector<PlanOccluder> occluders;
    std::vector<ModelLight> lights;   // positions in model axes
    std::vector<std::string> registers;
};

ModelPlan model_Read(const MakeSource& source, std::string_view model);   // one of a source's models
Bytes model_Write(const ModelPlan& plan);                                 // empty: too large
void model_CutWalls(ModelPlan* plan);                                     // so that shade can change along them
