// How fast the graphics device draws.
#include "platform/gpu_canvas.h"
#include <benchmark/benchmark.h>
#include <thread>

// Waits until the device has drawn everything, so that its work counts too.
static void Finish(GpuCanvas& c) {
    GpuFenceRef fence;
    c.device->CreateFence(&fence);
    // The fence is issued after the draws, so the device reaches it only when they are done. Any
    // answer other than GPU_NOT_YET ends the wait, and between two questions the thread gives its
    // processor away.
    fence->Issue();
    while (fence->Poll() == GPU_NOT_YET) std::this_thread::yield();
}

// The texels depend on the seed alone, so each run draws the same picture; another seed gives
// another texture. The smaller levels are filled from the first by FilterLevels, so the first has
// to be written before.
static GpuTextureRef Noise(GpuCanvas& c, uint32_t seed) {
    std::vector<uint32_t> texels;
    // The step wraps modulo 2^32. The upper 24 bits become the colour and the top byte is 0x80,
    // about half transparent: seed 0 gives 0x80000000, then seed 0x3C6EF35F gives 0x803C6EF3.
    for (uint32_t i = 0; i < 256 * 256; ++i, seed = seed * 1664525 + 1013904223)
        texels.push_back(0x80000000 | seed >> 8);
    GpuTextureRef t = c.Texture(256, 256, texels, 0);
    c.device->FilterLevels(t);
    return t;
}

// Linear within a level but the nearest level only, so a sample never mixes two levels.
static void Smooth(GpuCanvas& c, int stage) {
    c.device->SetSamplerState(stage, SAMP_MINFILTER, TEXF_LINEAR);
    c.device->SetSamplerState(stage, SAMP_MAGFILTER, TEXF_LINEAR);
    c.device->SetSamplerState(stage, SAMP_MIPFILTER, TEXF_POINT);
}

// A whole frame at 1024 x 768: three full-screen layers of two textures each, the upper two blended.
static void GpuTwoTextureLayers(benchmark::State& state) {
    GpuCanvas c(1024, 768);
    // The stage number is also the seed, so the two stages read different textures.
    for (int stage : {0, 1}) c.device->SetTexture(stage, Noise(c, static_cast<uint32_t>(stage))), Smooth(c, stage);
    // The grey 0x80 of the quads times two is about 1, so stage 0 passes the first texture on
    // almost unchanged. Stage 1 multiplies it by the second and doubles the result. Alpha stays
    // that of the first texture, 128 of 255, which the upper layers blend with.
    c.Stage(0, TOP_MODULATE2X, TA_TEXTURE, TA_DIFFUSE, TOP_SELECTARG1, TA_TEXTURE);
    c.Stage(1, TOP_MODULATE2X, TA_CURRENT, TA_TEXTURE, TOP_SELECTARG1, TA_CURRENT);
    c.device->SetRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    c.device->SetRenderState(RS_DESTBLEND, BLEND_INVSRCALPHA);
    for (auto _ : state) {
        c.device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER, 0, 1, 0);
        for (uint32_t layer = 0; layer < 3; ++layer) {
            c.device->SetRenderState(RS_ALPHABLENDENABLE, layer > 0);
            c.Quad(0, 0, 1024, 768, 0xff808080);
        }
        c.device->Present();
        // Waiting in each round keeps the work of one frame out of the time of the next.
        Finish(c);
    }
    // kIsRate divides by the measured time, so the counter reads as frames per second.
    state.counters["frames"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}
// The processor time is that of the whole process, with threads the driver may start, while the
// rate and the number of rounds go by the clock on the wall.
BENCHMARK(GpuTwoTextureLayers)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// Small 2D quads, each with another texture, blend and stage setup than the one before, appended to one buffer.
static void GpuQuadsWithChangingStates(benchmark::State& state) {
    GpuCanvas c(1024, 768);
    constexpr int quads = 2000;
    GpuTextureRef textures[2] = {Noise(c, 1), Noise(c, 2)};
    Smooth(c, 0);
    GpuBufferRef buffer;
    // Room for 1600 vertices, which is 400 quads, so the 2000 quads of a round go through the
    // buffer five times.
    c.device->CreateVertexBuffer(1600 * sizeof(Vertex2D), USAGE_DYNAMIC, &buffer);
    c.device->SetRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    c.device->SetStreamSource(buffer, 0, sizeof(Vertex2D));
    for (auto _ : state) {
        int at = 0;
        for (int i = 0; i < quads; ++i) {
            if (at + 4 > 1600) at = 0;
            void* data = nullptr;
            int size = static_cast<int>(sizeof(Vertex2D));
            // At the start of the buffer the old contents are discarded, so the device may go on
            // reading them elsewhere. Further on, the lock promises to leave alone the vertices
            // already handed over, and need not wait for them.
            buffer->Lock(at * size, 4 * size, at ? LOCK_NOOVERWRITE : LOCK_DISCARD, &data);
            // x stays below 1000 and y below 750, so quads of 8 pixels never leave the canvas.
            float x = static_cast<float>(i * 7 % 1000), y = static_cast<float>(i * 13 % 750);
            Vertex2D v[4] = {{x, y}, {x + 8, y}, {x, y + 8}, {x + 8, y + 8}};
            std::memcpy(data, v, sizeof v);
            buffer->Unlock();
            c.device->SetTexture(0, textures[i & 1]);
            c.device->SetTextureStageState(0, TSS_COLOROP, i & 1 ? TOP_MODULATE2X : TOP_MODULATE);
            c.device->SetRenderState(RS_ALPHABLENDENABLE, i & 1);
            // The texture, the operation and the blending alternate; this value differs for each
            // quad of a round, so no two draws in it share all their states.
            c.device->SetRenderState(RS_TEXTUREFACTOR, static_cast<uint32_t>(i));
            c.device->DrawPrimitive(PT_TRIANGLESTRIP, at, 2);
            at += 4;
        }
        Finish(c);
    }
    state.counters["draws"] =
        benchmark::Counter(static_cast<double>(state.iterations()) * quads, benchmark::Counter::kIsRate);
}
BENCHMARK(GpuQuadsWithChangingStates)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// Lit, textured boxes of a static buffer, each with its own place and material colour.
static void GpuLitBoxes(benchmark::State& state) {
    GpuCanvas c(1024, 768);
    constexpr int boxes = 2000;
    struct Corner {
        Vec3 at, normal;
        float u, v;
    };
    std::vector<Corner> corners;
    std::vector<uint16_t> indices;
    // Two faces for each axis: even ones lie at +1, odd ones at -1. Each has four corners of its
    // own, because corners at an edge share a place but not a normal.
    for (int face = 0; face < 6; ++face) {
        float s = face & 1 ? -1.0f : 1.0f;
        int axis = face / 2;
        // Puts the two directions in the face and the one out of it on x, y and z. The three cases
        // are rotations of one another, so the winding is the same for all axes.
        auto turn = [&](float a, float b, float n) {
            return axis == 0 ? Vec3{n, a, b} : axis == 1 ? Vec3{b, n, a} : Vec3{a, b, n};
        };
        // The second direction changes sign together with the side. Without that the faces at -1
        // would be mirrored, wound the other way and culled from outside.
        for (int i = 0; i < 4; ++i)
            corners.push_back({turn(i & 1 ? 1.0f : -1.0f, i & 2 ? s : -s, s), turn(0, 0, s), static_cast<float>(i & 1),
                               static_cast<float>(i >> 1)});
        for (int i : {0, 1, 2, 2, 1, 3}) indices.push_back(static_cast<uint16_t>(face * 4 + i));
    }
    GpuBufferRef vertices, order;
    void* data = nullptr;
    c.device->CreateVertexBuffer(static_cast<int>(corners.size() * sizeof(Corner)), 0, &vertices);
    vertices->Lock(0, 0, 0, &data), std::memcpy(data, corners.data(), corners.size() * sizeof(Corner)),
        vertices->Unlock();
    c.device->CreateIndexBuffer(static_cast<int>(indices.size() * 2), 0, &order);
    order->Lock(0, 0, 0, &data), std::memcpy(data, indices.data(), indices.size() * 2), order->Unlock();

    // The format has to follow the order of Corner: place, normal, one pair of texture
    // coordinates.
    c.device->SetFVF(FVF_XYZ | FVF_NORMAL | FVF_TEX1);
    c.device->SetStreamSource(vertices, 0, sizeof(Corner));
    c.device->SetIndices(order);
    c.device->SetTexture(0, Noise(c, 1));
    Smooth(c, 0);
    c.device->SetRenderState(RS_LIGHTING, 1);
    c.device->SetRenderState(RS_CULLMODE, CULL_CCW);
    c.device->SetLight(0, {.diffuse = {1, 1, 1, 1}, .direction = {0.5f, -0.5f, 1}});
    c.device->LightEnable(0, true);
    // Depth comes out as 1 - 0.1 / z: 0 at a distance of 0.1, 0.999 at 100, and never quite 1. The
    // factor 1.33 makes up for the 4:3 shape of the canvas.
    c.device->SetTransform(TS_PROJECTION, {{{1, 0, 0, 0}, {0, 1.33f, 0, 0}, {0, 0, 1, 1}, {0, 0, -0.1f, 0}}});
    for (auto _ : state) {
        c.device->Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER, 0, 1, 0);
        for (int i = 0; i < boxes; ++i) {
            Mat4 world = math_FloatRotationY(static_cast<float>(i));
            // A grid of 50 columns and 40 rows, 4 apart, at distance 100. Box 51 is in column 1
            // and row 1, so it stands at (-96, -76). The boxes are 2 wide and do not touch,
            // however they are turned.
            world.m[3][0] = static_cast<float>(i % 50 * 4 - 100), world.m[3][1] = static_cast<float>(i / 50 * 4 - 80),
            world.m[3][2] = 100;
            c.device->SetTransform(TS_WORLD, world);
            c.device->SetMaterial({.diffuse = {static_cast<float>(i % 7) / 7, 1, 1, 1}});
            // 24 corners and 36 indices make the 12 triangles of one box.
            c.device->DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, static_cast<int>(corners.size()), 0, 12);
        }
        Finish(c);
    }
    state.counters["draws"] =
        benchmark::Counter(static_cast<double>(state.iterations()) * boxes, benchmark::Counter::kIsRate);
}
BENCHMARK(GpuLitBoxes)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
