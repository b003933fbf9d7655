// What the texture loaders make of the starter content's crate: as it is, white with its blue as alpha, its alpha as
// grey, normals from its blue and from its alpha; and the lookup textures.
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "ghw_scenes.h"
#include "support/support.h"

SHOT(gfx_variants) {
    RealGhw layer(640, 480);
    if (!layer.ok) return Picture(1, 1);
    test_UseContent();
    Ghw::SetShaderLimits(0x101, 0x104);
    gsys_Init(1000);
    gsys_CreateLookupTextures();
    const char* crate = "crate.tga";
    GTexture* textures[] = {gsys_LoadTexture(crate, 0, 0),
                            gsys_LoadTextureAlphaFromColor(crate, 0, 0),
                            gsys_LoadTextureAC(crate, "", 0, 0),
                            gsys_LoadTextureB(crate, 0, 0, 0.03125f),
                            gsys_LoadTextureBA(crate, "", 0, 0, 0.03125f),
                            gsys_LoadTextureAO(crate, 0, 0),
                            gsys_State.phongTexture,
                            gsys_State.clipTexture,
                            gsys_State.grayTexture};
    Ghw::SetClearColor(0xff304050);
    Ghw::BeginScene();
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    Ghw::SetColor(0xff7f7f7f);
    Ghw::SetDrawDepth(0.5f);
    for (int i = 0; i < 9; ++i) {
        if (!textures[i]) continue;
        Ghw::SelectMaterial(Ghw::CreateMaterial(textures[i], 0x651), MODE_NO_DEPTH_TEST | MODE_NO_CULL | MODE_NO_LIGHTING);
        float x = 14 + static_cast<float>(i % 4) * 156, y = 14 + static_cast<float>(i / 4) * 156;
        Ghw::DrawQuad({0, 0, 1, 1}, {x, y, x + 144, y + 144});
    }
    Ghw::EndScene();
    Picture picture = TakePicture();
    gsys_Shutdown();
    return picture;
}
