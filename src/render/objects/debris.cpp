#include "render/objects/debris.h"
#include "render/frame/world.h"
#include "render/objects/draw.h"
#include "render/objects/transforms.h"
#include "render/queue/queue.h"
#include "render/visible/sets.h"
#include "world/env/environment.h"
#include "world/objects/debris.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cstdlib>
#include <vector>

static struct {
    struct Entry {
        const Debris* piece;
        Fixed screenRadius;
    };
    std::vector<Entry> visible;
} debris;

void debris_Gather(CameraFrustum* camera) {
    debris.visible.clear();
    FixedVec eye = camera->view.pose.position;
    for (const Debris& piece : dcb_Debris) {
        if (!piece.model || !piece.drawn || piece.model->levels.empty()) continue;
        int64_t range = int64_t{geo_ViewRange} + piece.radius;
        const FixedVec& at = piece.pose.position;
        if (std::abs(int64_t{at.x} - eye.x) > range || std::abs(int64_t{at.y} - eye.y) > range) continue;
        FixedVec p = geo_ToView(*camera, at);
        if (geo_FrustumTest(camera, &p, piece.radius) == FRUSTUM_OUTSIDE || camera->screenRadius <= TOO_SMALL) continue;
        debris.visible.push_back({&piece, camera->screenRadius});
    }
}

// The part turns about its own pivot.
static Mat4 PlaceOf(const Debris& piece, Vec3 pivot) {
    Mat4 place = math_ObjectToFloatMatrix(sim_GetDrawPose(piece.previous, piece.pose));
    place = math_MulFloatMatrix(math_FloatScale(piece.scale, piece.scale, piece.scale), place);
    return math_MulFloatMatrix(math_FloatTranslation(-pivot.x, -pivot.y, -pivot.z), place);
}

void debris_Draw() {
    static Mat4 parts[MODEL_SUB_OBJECTS];
    for (auto [piece, screenRadius] : debris.visible) {
        auto lod = static_cast<size_t>(render_SelectLod(*piece->model, screenRadius));
        RModel& level = piece->model->levels[lod];
        if (piece->part >= level.subObjects.size()) continue;
        std::fill_n(parts, level.subObjects.size(), PlaceOf(*piece, level.subObjects[piece->part].pivot));
        for (int i = 0; i < static_cast<int>(level.subObjects.size()); ++i)
            if (i != piece->part) render_HidePart(parts, i);
        bool below = envState.waterLevel && piece->pose.position.z < envState.waterLevel;
        uint32_t flags = below ? uint32_t{SUBMIT_UNDERWATER} : 0;
        if (render_View.reflection) flags |= SUBMIT_CLIPPED;
        render_QueueModel(&level, parts, /*world=*/nullptr, flags);
    }
}
