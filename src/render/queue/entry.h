// Render queue entries: what waits in the queue's lists. For the files of this folder.
#pragma once
#include "core/lists/dynlist.h"
#include "gfx/effects/effects.h"
#include "render/lights/lights.h"
#include "render/models/graphics.h"
#include "render/queue/queue.h"

inline constexpr int ENTRY_LIGHTS = 3;

struct DrawEntry {
    const RModelStrip* strip;
    const GpmMaterial* material;
    const LevelGraphics* graphics;
    uint32_t key;     // lists are drawn by rising keys
    float distance;   // from the camera; of two with one key the nearer comes first, and hides much of the other
    int transform;    // its number in the transform list; of a skin: the first bone's
    uint8_t type;     // EffectType: which of the effect's techniques draws it
    bool skinned, indoors, firstPassOnly, noDepthTest;
    uint8_t lightCount;
    uint16_t value;   // the caller's own; nothing here reads it
    LightHandle lights[ENTRY_LIGHTS];
    float lightFactor, lightTransfer;
    int32_t registers[4];   // of the control registers that the material reads, when it was submitted
    GTexture *replacement, *normals;
};

struct QueueState {
    DynList<DrawEntry> lists[4];   // opaque, above water, below water, glow
    DynList<Mat4> transforms;
    QueueStats now, last;
    SceneLighting lighting;
    DrawState states[DRAW_STATES];
    int state = 0;
    Mat4 waterMatrix{};
    float waterHeight = 0;
    float depthMaskPlane[4] = {};
    bool mirrored = false;
    bool lightingDirty = true;   // effects still have the values of an earlier flush
    bool collectGlow = true;
    bool skinnedPath = true, segmentedPath = true;
};
extern QueueState renderQueue;

void queue_DrawList(std::span<const DrawEntry> list, bool opaque);

// The effect's own values: from the material, the graphics system and the camera.
void gsys_BindEffectParams(const EffectRecord& effect, const GpmMaterial* material, const Mat4* world,
                           GTexture* replacement, GTexture* normals);
