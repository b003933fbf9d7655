/*
 * Owns the three cube maps behind gsys_Cubes: gsys_CreateCubeMaps frees the old set, allocates a
 * new one and fills it, while loading and updating skip an environment cube that is not there.
 * Creating, refilling and freeing each mark the globals dirty, because effects may still hold the
 * earlier textures.
 */
#include "gfx/system/cubes.h"
#include "core/files/files.h"
#include "gfx/ghw/device/device.h"
#include "gfx/system/gsys.h"

GsysCubes gsys_Cubes;

void gsys_CreateCubeMaps() {
    gsys_FreeCubeMaps();
    // Level 0 gives 64 and level 2 gives 64 << 2 = 256. Cubes that exist keep their edge when the
    // level changes; they have to be created again.
    int edge = 64 << gsys_State.cubeMapSizeLevel;
    gsys_Cubes.environment = new GTexCube(edge, 0, /*hasDepth=*/true);
    gsys_Cubes.specular = new GTexCube(128, PIXELS_A8R8G8B8, /*hasDepth=*/false);
    gsys_Cubes.normalizer = new GTexCube(edge, PIXELS_A8R8G8B8, /*hasDepth=*/false);
    for (GTexCube* cube : {gsys_Cubes.environment, gsys_Cubes.specular, gsys_Cubes.normalizer}) cube->CreateSurfaces();
    gsys_RefillCubeMaps();
}

void gsys_RefillCubeMaps() {
    gsys_State.globalsDirty = true;   // their textures are new
    if (!(gsys_State.caps.flags & CAPS_TRANSFORM_LIGHT) || !gsys_State.caps.cubeTextures) return;
    static constexpr GhwLightLobe SUN[] = {{0, 0, -1, 255, 255, 255, 0, 1.4f, 800},
                                           {0, 0, -1, 240, 248, 255, 0, 0.08f, 40}};
    if (gsys_Cubes.normalizer) gsys_Cubes.normalizer->FillNormalizer();
    if (gsys_Cubes.specular) gsys_Cubes.specular->FillLights(SUN, 2);
}

void gsys_FreeCubeMaps() {
    // The first four stages are unbound before the cubes go, so that none of them still refers to
    // a freed texture.
    if (GpuDevice* gpu = Ghw::GetDevice())
        for (int i = 0; i < 4; ++i) gpu->SetTexture(i, nullptr);
    for (GTexCube* cube : {gsys_Cubes.environment, gsys_Cubes.specular, gsys_Cubes.normalizer}) Ghw::FreeTexture(cube);
    gsys_Cubes = {};
    gsys_State.globalsDirty = true;
}

void gsys_LoadEnvCubeMap(std::string_view name) {
    Bytes file;
    if (gsys_Cubes.environment && file_ReadAll(name, &file))
        gsys_Cubes.environment->LoadFromMemory(file.data(), file.size());
}

void gsys_UpdateEnvCubeMap(float x, float y, float z, const GTexCube::DrawFunction& draw) {
    if (gsys_Cubes.environment) gsys_Cubes.environment->RenderNextFace(x, y, z, draw);
}
