// The row of the stored normal, occlusion and horizon maps, whose readers need a device: a recorded one.
#include "core/chunks/chunkfile.h"
#include "fuzz/readers.h"
#include "gfx/ghw/device/device.h"
#include "gfx/variants/variants.h"
#include "support/gpu/gpu_recorder.h"

bool fuzz_TextureMaps(const FuzzInput& input) {
    GpuRecorder gpu;
    int window = 0;   // the recorder only hands its address on
    Ghw::Startup();
    Ghw::Init(reinterpret_cast<Window*>(&window), /*adapter=*/0, 640, 480, /*depth=*/1, /*windowed=*/true,
              /*depthClass=*/3, /*aa=*/0, /*vsync=*/false);
    bool loaded = gsys_LoadNormalMap(input.file, 0);
    gsys_LoadOcclusionMap(input.file, 0);
    gsys_LoadHorizonMap(input.file, 0);
    Ghw::Shutdown();
    Ghw::Close();
    Ghw::device = {};
    Ghw::state = {};
    return loaded;
}

Bytes fuzz_TextureMapsSeed() {
    constexpr uint32_t WIDTH = 4, HEIGHT = 2, DEPTH = 2;
    ByteWriter map;
    map.Zeros(12);
    for (uint32_t word : {WIDTH, HEIGHT, DEPTH, 0u}) map.U32(word);
    map.Zeros(WIDTH * HEIGHT * 4);
    ChunkFile file;
    file.SetType(ChunkId("TMAP"), 1);
    for (uint32_t tag : {ChunkId("NQ8B"), ChunkId("AOC8"), ChunkId("HRZ8")})
        file.AddChild(nullptr, tag)->data.Set(map.Data().data(), static_cast<int>(map.Position()));
    return file.Write();
}
