// The island with things on it: models in object records, drawn with the render queue and throwing shadows.
#pragma once
#include "core/memory.h"
#include "gfx/effects/effects.h"
#include "gfx/pools.h"
#include "gfx/system/cubes.h"
#include "island_scene.h"
#include "render/lights/lights.h"
#include "render/models/graphics.h"
#include "render/queue/queue.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "world/models/models.h"
#include "world/models/pose/subobjects.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/shadows/shadows.h"

// Adds objects to the island and draws them over its finished frame. Add takes a record from the
// object pools, gives it an item and a model, sets it on the ground and registers it as a shadow
// caster; Show then draws the island, queues each object's first level of detail, flushes the
// queue and lays the decals on top. The base class is built first and destroyed last, so the
// device outlives the buffers and textures made here.
class PeopledScene : public IslandScene {
public:
    explicit PeopledScene(int shadowLevel = 2, int w = 1024, int h = 768) : IslandScene(w, h) {
        // A static initialiser runs once per process, so a second scene does not initialise memory
        // again.
        static bool ready = (mem_Init(), true);
        (void)ready;
        dcb_CreatePools();
        pool_Configure({.systemVertices = {1, 1 << 20},
                        .vertices = {2, 4 << 20},
                        .indices = {2, 1 << 20},
                        .systemIndices = {1, 1 << 18}});
        pool_CreateBuffers();
        RenderQueue::ReserveLists();
        modelgpm_CreateDeviceObjects();
        fx_LoadAll("", "");
        gsys_CreateCubeMaps();
        gsys_CreateLookupTextures();
        shadow_StartMission(shadowLevel);
        shadow_CreateTargets();
        shadow_CreateBuffers();
        shadow_LoadTextures();
    }
    ~PeopledScene() {
        shadow_StartMission(0);
        shadow_UnloadTextures();
        shadow_ReleaseBuffers();
        shadow_DestroyTargets();
        modelgpm_FreeAll();
        light_Reset();
        gsys_Shutdown();
        fx_ReleaseAll();
        modelgpm_ReleaseDeviceObjects();
        pool_ReleaseBuffers();
        RenderQueue::FreeLists();
        dcb_FreePools();
    }

    // On the ground, or so far above it.
    DCB* Add(const char* modelName, int kind, float x, float y, float heading, float above = 0) {
        int pool = obj_PoolOfKind(kind);
        DCB* object = dcb_AllocObject(pool, 0);
        // Objects keep a pointer to their item. A deque leaves existing elements in place on
        // push_back; a vector could move them and leave those pointers dangling.
        items.push_back({});
        ItemDef& item = items.back();
        item.kind = kind;
        object->item = &item;
        object->item_index = 1;
        object->model = modelgpm_GetModel(modelName);
        // Without a model the object is returned but never joins objects, so Show passes it by.
        // Its pose, bounds and shadow stay unset, and callers should check model.
        if (!object->model) return object;
        for (RModel& level : object->model->levels) level.draw = DrawWhole;
        Fixed fx = math_ToFixed(x), fy = math_ToFixed(y);
        object->pose = {{fx, fy, polytrn_GetGroundHeight(fx, fy) + math_ToFixed(above)},
                        static_cast<Angle>(static_cast<int64_t>(heading * 11930464.7)),
                        0,
                        0};
        // Equal poses mean the object has not moved since the last frame.
        object->previous = object->pose;
        render_UpdateObjectBounds(object);
        // Needs the bounds brought up to date just above, which in turn need the pose; the shadow
        // caster is added once all three are set.
        object->size = object->bounds_radius;
        object->shadow = shadow_AddCaster(object);
        objects.push_back(object);
        return object;
    }

    void Show(const Eye& eye) {
        CameraFrustum camera = Look(eye);
        RenderQueue::Reset();
        Draw(camera);
        // Draw has already closed its own scene, so the objects need a second one. The picture is
        // not cleared in between, which keeps the island behind them.
        Ghw::BeginScene();
        SceneLighting l;
        l.on = true;
        Vec3 d = env_GetLightDirection();
        l.direction = d * -1;
        for (int i = 0; i < 3; ++i) {
            // Shifts of 16, 8 and 0 take red, green and blue in turn: 0xFF8000 becomes 1, 0.502
            // and 0.
            int shift = 16 - 8 * i;
            l.sun[i] = static_cast<float>(envState.Sun.current >> shift & 255) / 255;
            l.sky[i] = static_cast<float>(envState.Sky.current >> shift & 255) / 255;
            l.ambient[i] = static_cast<float>(envState.Ground.current >> shift & 255) / 255;
        }
        gsys_SetCameraFov(camera.viewMatrix, math_ToFloat(camera.view.fov));
        RenderQueue::SetLighting(&l);
        light_BeginFrame();
        for (DCB* object : objects)
            if (object->model) DrawWhole(&object->model->levels[0], 0, object, 0);
        RenderQueue::Flush(QUEUE_ALL);
        for (DCB* object : objects)
            if (object->item->kind == KIND_BUILDING) render_SetRoomMask(object, ROOMS_ALL);
        // Decals come after the flush, so the models they fall on are already drawn.
        scar_BuildDecalLists(&camera);
        scar_DrawDecals();
        RenderQueue::EndFrame();
        pool_Tick();
        Ghw::EndScene();
    }

    // Pointers into the object pools, which dcb_FreePools releases; the vector itself owns
    // nothing.
    std::vector<DCB*> objects;
    std::deque<ItemDef> items;

private:
    // Has the signature of a level's draw callback, so Add can install it and Show can call it
    // directly. One matrix serves the whole model, so its parts are drawn without any pose of
    // their own.
    static int DrawWhole(RModel* level, uint32_t flags, DCB* object, int) {
        Mat4 place = math_FixedMatrixToFloat(sim_GetObjectMatrix(object));
        render_QueueModel(level, gsys_SameMatrix(*level, place), nullptr, flags);
        return 0;
    }
};
