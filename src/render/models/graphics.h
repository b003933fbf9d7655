// Model buffers, what loaded models need of the graphics device: their geometry in the buffer pools, uploaded when a
// level is first drawn and again whenever its place was taken away; the vertex layouts; the capabilities that decide
// both.
// A server never calls any of this.
// The game itself does not call modelgpm_GetVideoBufferBytes and modelgpm_GetSystemBufferBytes.
#pragma once
#include "gfx/pools.h"
#include "world/models/gpm.h"

struct LevelBinding {
    GpuBufferRef vertices, indices;   // none: nothing can be drawn now
    int baseVertex = 0, startIndex = 0;
    int stride = 0;
    GpuVertexDeclarationRef declaration;
    bool system = false;   // for techniques whose vertices the processor works on
};
struct LevelGraphics : PoolOwner {
    enum Block { SYSTEM_VERTICES, SYSTEM_INDICES, VERTICES, INDICES };
    LevelBinding bindings[2];   // for techniques without and with vertex shaders
    LevelGraphics();
    ~LevelGraphics();
};

// Option bits: ShaderOverride of gfx/system/gsys.h. Frees every model.
void modelgpm_UnloadAll(uint32_t options);
void modelgpm_CreateDeviceObjects();   // the vertex layouts and the debug views' buffers
void modelgpm_ReleaseDeviceObjects();
void modelgpm_OnDeviceLost();
void modelgpm_OnDeviceReset();
void modelgpm_CreateDebugBuffers();
void modelgpm_ReleaseDebugBuffers();

// Makes sure that the level lies in the device's buffers, and counts it as drawn.
LevelGraphics* modelgpm_UploadLod(RModel* level);
void modelgpm_GetVertexFormat(const RModel& level, int* stride, GpuVertexDeclarationRef* declaration);
void modelgpm_GetGeometryBytes(int* vertexBytes, int* indexBytes);   // of all models
// Both 0: models have no buffers of their own, they lie in the pools.
void modelgpm_GetVideoBufferBytes(int* vertexBytes, int* indexBytes);
void modelgpm_GetSystemBufferBytes(int* vertexBytes, int* indexBytes);
