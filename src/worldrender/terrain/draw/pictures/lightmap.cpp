#include "worldrender/terrain/draw/pictures/lightmap.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/queue/queue.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/terrain/ground.h"
#include "worldrender/terrain/draw/pictures/detailarea.h"
#include <algorithm>
#include <cmath>

static constexpr size_t OBJECTS_MOST = 1024;
static constexpr Fixed LOWEST_SUN = FIXED_ONE / SHADOW_LENGTH_MOST;

static GTexRT* target;

void lightmap_Create(int edge) {
    lightmap_Release();
    target = Ghw::CreateTarget(edge, edge);
    target->SetFlags(TEX_CLAMP);
}

void lightmap_Release() {
    if (target) Ghw::FreeTarget(target);
    target = nullptr;
}

// From as far as such a tile is seen, it isn't drawn at all: its shadow alone would be a stain.
static bool IsTooSmall(const GpmModel& model, int tileSize) {
    constexpr int FAR_TILE = GROUND_SIDE / 8;
    return tileSize >= FAR_TILE && !model.levels.empty() && model.levels.back().strips.empty();
}

// What stands so near that its shadow may fall on the square.
static std::vector<DCB*> GatherObjects(int u, int v, int size) {
    FixedVec light = env_GetLightPosition();
    light.z = std::max(light.z, LOWEST_SUN);
    int64_t runX = int64_t{light.x} * 0x8000 / light.z, runY = int64_t{light.y} * 0x8000 / light.z;
    int64_t west = int64_t{v} << 16, east = west + (int64_t{size} << 16), north = -(int64_t{u} << 16),
            south = north - (int64_t{size} << 16);
    std::vector<DCB*> objects;
    auto take = [&](DCB& object) {
        const GpmModel* model = sim_GetShownModel(&object);
        if (!model || object.flags & (DCB_HIDDEN | DCB_NO_TERRAIN_SHADOW) || object.item->attrib & ITEM_NO_SHADOW ||
            IsTooSmall(*model, size))
            return;
        int64_t radius = object.bounds_radius ? object.bounds_radius : object.size;
        int64_t reachX = -radius * runX >> 16, reachY = -radius * runY >> 16;   // away from the light
        FixedVec p = object.pose.position;
        bool touches = p.x - radius + std::min<int64_t>(reachX, 0) <= east &&
                       p.x + radius + std::max<int64_t>(reachX, 0) >= west &&
                       p.y - radius + std::min<int64_t>(reachY, 0) <= north &&
                       p.y + radius + std::max<int64_t>(reachY, 0) >= south;
        if (touches && objects.size() < OBJECTS_MOST) objects.push_back(&object);
    };
    for (StaticDcb& object : dcb_Static())
        if (object.item_index && object.item) take(object);
    for (VehicleDcb& object : dcb_Moving())
        if (object.item_index && object.item && object.item->attrib2 & ITEM2_STATIC_SHADOW) take(object);
    return objects;
}

// Sheared along the light, so that a point above the ground lands where its shadow falls.
static void DrawShadow(DCB* object, int u, int v, int size, Vec3 light) {
    auto* model = const_cast<GpmModel*>(sim_GetShownModel(object));
    if (model->levels.empty()) return;
    int index = size >= GROUND_SIDE / 8 && model->levels.size() > 1 ? 1 : 0;   // far tiles take coarser models
    // From the middle of the first pixel to that of the last, as in all pictures of tiles.
    auto edge = static_cast<float>(target->width);
    float half = static_cast<float>(size) / 2 * edge / (edge - 1),
          ground = math_ToFloat(polytrn_GetGroundHeight(object->pose.position.x, object->pose.position.y));
    gsys_SetObliqueCamera(light, half);
    gsys_SetViewProjection(math_MulFloatMatrix(math_FloatTranslation(-static_cast<float>(u) - half, -ground,
                                                                     -static_cast<float>(v) - half),
                                               gsys_Camera.view),
                           gsys_Camera.projection);
    RModel& level = model->levels[static_cast<size_t>(index)];
    DrawFunction draw = object->item->draw ? object->item->draw : level.draw;
    if (draw) draw(&level, 0, object, index);
    RenderQueue::Flush(QUEUE_ALL);
}

GTexRT* polytrn_RenderTileLightMap(int u, int v, int size, void (*paintGround)(float edge, const void* tile),
                                   const void* tile) {
    if (!target) return nullptr;
    std::vector<DCB*> objects = GatherObjects(u, v, size);
    if (objects.empty() || Ghw::SelectTarget(target, 0xffffffff, 0.99995f) != 0) return nullptr;
    bool opened = Ghw::BeginScene() == 0;
    paintGround(static_cast<float>(target->width), tile);

    Vec3 light = env_GetLightDirection();
    light = {-light.x, std::max(light.y, 0.25f), -light.z};
    GsysCamera kept = gsys_Camera;
    Ghw::ResetStateCache();
    RenderQueue::SetCollectGlow(false);
    render_PushState().flags = STATE_SUN_SHADOW;
    for (DCB* object : objects) DrawShadow(object, u, v, size, light);
    render_PopState();
    RenderQueue::SetCollectGlow(true);
    gsys_SetViewProjection(kept.view, kept.projection);
    Ghw::ResetStateCache();
    if (opened) Ghw::EndScene();
    Ghw::DeselectTarget(target);
    return target;
}
