// The quads of one pass. They are collected in memory and go to the device in batches: when the page changes, when
// the shared buffer is full, and at the end. Without a device they are built and dropped.
#pragma once
#include "worldrender/particles/systems/system.h"
#include <memory>

struct ParticleTexturePage;

struct ParticleVertex {
    float x, y, z;
    uint32_t diffuse, specular;
    float u, v;
};
static_assert(sizeof(ParticleVertex) == 28);

inline constexpr int PTL_BATCH_QUADS = 10000;

bool ptl_InitQuadBuffers();   // false: no device, or it refused
void ptl_ReleaseQuadBuffers();

struct QuadPass {
    void Begin(const Mat4& view, float detailScale, bool thermalView);
    // Space for four corners, anticlockwise from the lower left.
    ParticleVertex* AddQuad(const ParticleTexturePage* onPage) {
        if (onPage != page || quads == PTL_BATCH_QUADS) Flush();
        page = onPage;
        return &vertices[static_cast<size_t>(4 * quads++)];
    }
    void Flush();

    ParticleFrame camera;   // right, up, forward
    Vec3 eye;
    unsigned divisor = 1;   // particles whose serial it divides are drawn
    bool thermal = false;

    const ParticleTexturePage* page = nullptr;   // of the batch
    std::unique_ptr<ParticleVertex[]> vertices;
    int quads = 0;
    int draw_calls = 0, quads_drawn = 0;   // since Begin
};
