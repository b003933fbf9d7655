// The rows of textures, and of stored normal, occlusion and horizon maps. Their readers need a device: a recorded one.
#include "core/chunkfile.h"
#include "fuzz/readers.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/variants/variants.h"
#include "support/gpu/gpu_recorder.h"

static bool WithDevice(const std::function<bool()>& read) {
    GpuRecorder gpu;
    int window = 0;   // the recorder only hands its address on
    Ghw::Startup();
    Ghw::Init(reinterpret_cast<Window*>(&window), /*adapter=*/0, 16, 16, /*depth=*/1, /*windowed=*/true,
              /*depthClass=*/3, /*aa=*/0, /*vsync=*/false);
    bool loaded = read();
    Ghw::Shutdown();
    Ghw::Close();
    Ghw::device = {};
    Ghw::state = {};
    return loaded;
}

bool fuzz_TextureMaps(const FuzzInput& input) {
    return WithDevice([&] {
        bool loaded = gsys_LoadNormalMap(input.file, 0);
        gsys_LoadOcclusionMap(input.file, 0);
        gsys_LoadHorizonMap(input.file, 0);
        return loaded;
    });
}

// As the game's quality settings have textures stored, and as a reflected surrounding.
bool fuzz_Texture(const FuzzInput& input) {
    return WithDevice([&] {
        bool loaded = false;
        for (uint32_t flags :
             {0u, uint32_t{TEX_AS_FILE}, TEX_AS_FILE | TEX_HALF, TEX_AS_FILE | TEX_QUARTER | TEX_MAX_128}) {
            GTex2D texture("input");
            texture.InitFromMemory(input.bytes.data(), input.bytes.size(), flags);
            loaded |= texture.texture != nullptr;
        }
        GTexCube cube(/*edge=*/4, PIXELS_A8R8G8B8, /*hasDepth=*/false);
        return cube.LoadFromMemory(input.bytes.data(), input.bytes.size()) == 0 || loaded;
    });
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
