// Occlusion culling: what hides other things. Up to 14 of the largest occluders in sight are kept; each becomes the
// planes of its outline as seen from the camera. An object wholly behind one of them is not drawn, unless it shows
// through the building's own openings.
#pragma once
#include "render/visible/portals.h"

inline constexpr int OCCLUDERS_GATHERED = 128, OCCLUDERS_KEPT = 14, OCCLUDER_PLANES = 31;

struct KeptOccluder {
    DCB* building;
    const Occluder* occluder;
    int32_t key;                             // the larger, the more it hides
    std::vector<ViewPlane4> outline;         // positive: beside it
    std::vector<ViewPlane4> faces;           // positive: behind it
    int throughFirst = 0, throughLast = 0;   // of render_Portals.through
};
extern std::vector<KeptOccluder> render_Occluders;

void occl_Clear();
void occl_Gather(DCB* building, CameraFrustum* camera);
void occl_Choose(Vec3 camera);   // keeps the largest and works out their planes
bool occl_Hides(const DCB* object, Vec3 centre, float radius);

// The outline and the far faces of one occluder; false when it has more of either than OCCLUDER_PLANES.
bool modelgpm_BuildOccluderPlanes(const Occluder& occluder, const Mat4& world, Vec3 camera,
                                  std::vector<ViewPlane4>* outline, std::vector<ViewPlane4>* faces);
