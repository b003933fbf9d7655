// The pictures of marks and which kind of mark uses them.
#include "core/math/random.h"
#include "gfx/ghw/material/material.h"
#include "gfx/variants/variants.h"
#include "worldrender/effects/marks/marks.h"

// Turns a kind of mark into a picture, a size and a material for drawing. A kind's row in TYPES
// gives a range of positions in TEXTURES, and the same position finds the loaded picture in
// `materials`, so the order of TEXTURES must agree with those ranges. The materials exist between
// scar_CreateTextures and scar_FreeTextures; outside that time, or where a picture failed to load,
// scar_GetMaterial gives null.
struct MarkTexture {
    const char* file;
    uint32_t flags;   // GhwTextureFlags, beside TEX_CLAMP
    int mode;         // GhwMode
};
// Blended pictures leave the depth buffer alone; cut-out ones drop texels by their alpha and show
// from both sides.
static constexpr int BLENDED = MODE_PICTURE | MODE_FOG | MODE_NO_DEPTH_WRITE,
                     CUT_OUT = MODE_PICTURE | MODE_FOG | MODE_ALPHATEST | MODE_NO_CULL;
static constexpr MarkTexture TEXTURES[MARK_TEXTURES] = {
    {"scorch1.tga", 0, BLENDED},
    {"scorch2.tga", 0, BLENDED},
    {"scorch3.tga", 0, BLENDED},
    {"scorch4.tga", 0, BLENDED},
    {"bigscar.tga", TEX_THREE_LEVELS, BLENDED},
    {"brkglsa.tga", TEX_ONE_LEVEL, BLENDED},
    {"brkglsb.tga", TEX_ONE_LEVEL, BLENDED},
    {"brkglsc.tga", TEX_ONE_LEVEL, BLENDED},
    {"brkglsd.tga", TEX_ONE_LEVEL, BLENDED},
    {"eurgls1.tga", TEX_ONE_LEVEL, BLENDED},
    {"eurgls2.tga", TEX_ONE_LEVEL, BLENDED},
    {"cglas1a.tga", TEX_ONE_LEVEL, BLENDED},
    {"cglas1b.tga", TEX_ONE_LEVEL, BLENDED},
    {"cglas2a.tga", TEX_ONE_LEVEL, BLENDED},
    {"cglas2b.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls1a.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls1b.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls2a.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls2b.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls3a.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls3b.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls4a.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls4b.tga", TEX_ONE_LEVEL, BLENDED},
    {"cglwd1.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls5a.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls5b.tga", TEX_ONE_LEVEL, BLENDED},
    {"atgls6a.tga", TEX_ONE_LEVEL, BLENDED},
    {"bhole1.tga", 0, CUT_OUT},
};
static GMaterial* materials[MARK_TEXTURES];

// `last` is included in the range. `half` is 16.16 metres: 0x2000 is 0.125 and 0x140000 is 20.
// Several kinds may share pictures at different sizes, as 10 and 14 do.
struct MarkType {
    int type, first, last;   // textures
    Fixed half;
};
static constexpr MarkType TYPES[] = {
    {MARK_SCORCH, 0, 3, 0x2000}, {2, 4, 4, 0x20000},    {3, 5, 8, 0x3cccc},    {4, 9, 10, 0x29999},
    {7, 11, 12, 0x79999},        {8, 13, 14, 0x33333},  {9, 15, 16, 0x23333},  {10, 17, 18, 0x46666},
    {11, 19, 20, 0x140000},      {12, 21, 22, 0xccccc}, {13, 23, 23, 0xb3333}, {14, 17, 18, 0x4b851},
    {15, 24, 25, 0x10cccc},      {16, 24, 25, 0xe147a}, {17, 26, 26, 0x40000}, {MARK_BULLET_HOLE, 27, 27, 0x1000},
};

static const MarkType* Find(int type) {
    for (const MarkType& row : TYPES)
        if (row.type == type) return &row;
    return nullptr;
}

int scar_GetDecalType(int type) {
    const MarkType* row = Find(type);
    if (!row) return -1;
    // Kind 3 has pictures 5 to 8, so count is 4, and a random 10 gives 5 + 2 = 7. Kinds with one
    // picture draw no random number.
    int count = row->last - row->first + 1;
    return count == 1 ? row->first : row->first + static_cast<int>(math_Random()) % count;
}

Fixed scar_GetDecalSize(int type) {
    const MarkType* row = Find(type);
    return row ? row->half : FIXED_ONE;
}

GMaterial* scar_GetMaterial(int texture) {
    return texture >= 0 && texture < MARK_TEXTURES ? materials[texture] : nullptr;
}

void scar_CreateTextures() {
    // Lets a repeated call replace the old set instead of leaking it.
    scar_FreeTextures();
    for (int i = 0; i < MARK_TEXTURES; ++i) {
        // Clamping matters for scars, whose triangles may reach past the picture's edge; otherwise
        // it would repeat there.
        GTexture* texture = gsys_LoadTexture(TEXTURES[i].file, 0, TEXTURES[i].flags | TEX_CLAMP);
        materials[i] = texture ? Ghw::CreateMaterial(texture, TEXTURES[i].mode) : nullptr;
    }
}

void scar_FreeTextures() {
    for (GMaterial*& material : materials) {
        // The texture is reached through its material, so it has to be freed first.
        if (material) Ghw::FreeTexture(material->texture[0]), Ghw::FreeMaterial(material);
        material = nullptr;
    }
}
