// Models drawn with the render queue on the real device, for pictures and tests of what is seen.
#pragma once
#include "core/files/pff.h"
#include "core/math/fixed.h"
#include "core/memory.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/pools.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "render/lights/lights.h"
#include "render/models/graphics.h"
#include "render/models/materials.h"
#include "render/queue/queue.h"
#include "support/support.h"
#include "world/models/models.h"
#include "world/models/pose/subobjects.h"

// Stands up the real graphics layer and everything the render queue needs, then draws queued
// models into a picture. The constructor brings up maths, memory, content, pools, effects and
// system state, and the destructor releases them. A caller aims the camera with LookAt, then
// passes Draw a callable that queues models through Submit. Render runs that callable between
// resetting the queue and flushing it, and Draw reads the picture back afterwards. The camera
// persists from one draw to the next, and the material clock is shared by every scene.
class ModelScene {
public:
    explicit ModelScene(int width = 640, int height = 480) : layer(width, height), width_(width), height_(height) {
        // A local static is initialised once, so memory and maths are set up by the first scene
        // and later scenes skip it.
        static bool ready = (mem_Init(), math_Init(), true);
        (void)ready;
        test_UseContent();
        // The lambda captures nothing and reads the static counter, so animated materials stand
        // still until a shot changes it.
        render_Clock = [] { return milliseconds; };
        Ghw::SetShaderLimits(0x101, 0x104);
        pool_Configure({.systemVertices = {1, 1 << 20},
                        .vertices = {2, 2 << 20},
                        .indices = {2, 1 << 19},
                        .systemIndices = {1, 1 << 18}});
        pool_CreateBuffers();
        RenderQueue::ReserveLists();
        modelgpm_UnloadAll(0);
        modelgpm_CreateDeviceObjects();
        fx_SetFilterLevel(1);
        fx_LoadAll("", "");
        gsys_Init(1000);
        gsys_CreateCubeMaps();
        gsys_CreateLookupTextures();
        gsys_SetFog(0, 0, FOG_TYPE_LINEAR, 0);
    }
    ~ModelScene() {
        // The layer is a member and dies after this body, so the device still exists while the
        // things made on it are released.
        modelgpm_FreeAll();
        light_Reset();
        gsys_Shutdown();
        fx_ReleaseAll();
        modelgpm_ReleaseDeviceObjects();
        pool_ReleaseBuffers();
        RenderQueue::FreeLists();
    }

    // A clear day: the sun over the left shoulder of who looks ahead.
    static SceneLighting Day() {
        SceneLighting l;
        l.on = true;
        l.direction = math_Normalize({0.55f, -0.75f, 0.5f});
        float sun[4] = {0.42f, 0.40f, 0.34f, 0}, sky[4] = {0.26f, 0.29f, 0.34f, 0},
              ground[4] = {0.13f, 0.12f, 0.10f, 0};
        for (int i = 0; i < 4; ++i) {
            // The ceiling repeats the sky colour and the floor repeats the ambient one.
            l.sun[i] = sun[i], l.sky[i] = l.ceiling[i] = sky[i], l.ambient[i] = l.floor[i] = ground[i];
        }
        return l;
    }

    // Turned round the target by degrees: yaw 0 looks ahead (along z), 90 to the right.
    void LookAt(Vec3 target, float distance, float yaw, float pitch, float fieldOfView = 40) {
        constexpr float DEGREE = 3.14159265f / 180;
        // The left factor acts first: the target goes to the origin, the world turns round it, and
        // the last step pushes it `distance` along z, which leaves the target in the middle of the
        // picture.
        Mat4 view = math_FloatTranslation(-target.x, -target.y, -target.z);
        view = math_MulFloatMatrix(view, math_FloatRotationY(-yaw * DEGREE));
        view = math_MulFloatMatrix(view, math_FloatRotationX(-pitch * DEGREE));
        view_ = math_MulFloatMatrix(view, math_FloatTranslation(0, 0, distance));
        fieldOfView_ = fieldOfView;
    }

    // Draws what `submit` queues.
    template <class F>
    Picture Draw(F&& submit, uint32_t background = 0xff8fa3b3, const SceneLighting& lighting = Day()) {
        Render(submit, background, lighting);
        return TakePicture();
    }
    template <class F>
    void Render(F&& submit, uint32_t background = 0xff8fa3b3, const SceneLighting& lighting = Day()) {
        Ghw::SetClearColor(background);
        Ghw::SetFogColor(background);
        Ghw::BeginScene();
        RenderQueue::Reset();
        gsys_ResetFog();
        gsys_ResetRenderState();
        gsys_SetViewport(0, 0, width_, height_);
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        gsys_SetCamera(view_, fieldOfView_, 1, 1);
        // The queue gets an address. Even the default Day() temporary lives until the call to
        // Render ends, which is after the flush.
        RenderQueue::SetLighting(&lighting);
        light_BeginFrame();
        // This just fills the queue; Flush draws it. Light queries made in here need
        // light_BeginFrame to have run.
        submit();
        RenderQueue::Flush(QUEUE_ALL);
        RenderQueue::EndFrame();
        light_EndFrame();
        pool_Tick();
        Ghw::EndScene();
    }

    static void Submit(GpmModel* model, const Mat4& place = math_FloatIdentity(), size_t level = 0,
                       uint32_t flags = 0) {
        if (!model) return;
        // Too high a level falls back to the last: level 5 of a model with two gives index 1. The
        // model needs at least one level.
        RModel& l = model->levels[std::min(level, model->levels.size() - 1)];
        render_QueueModel(&l, gsys_SameMatrix(l, place), nullptr, flags);
    }

    static inline uint32_t milliseconds = 0;   // of animated materials
    RealGhw layer;

private:
    int width_, height_;
    Mat4 view_ = math_FloatIdentity();
    float fieldOfView_ = 40;
};
