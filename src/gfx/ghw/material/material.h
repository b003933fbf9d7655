// Materials: up to six textures and one mode word that says how texture, vertex colour and texture factor combine
// and how the result is blended. Selecting one sends all of it; what the device has already is not sent again.
//
// Colours are half range: 0x7f or 0x80 a channel is full intensity wherever a texture is modulated.
// Freeing a texture takes it out of every material and slot.
// The game itself does not call SetSlots, SetStencilMode, DisableTexCoordGen, CreateSlotMaterial2,
// CreateCustomMaterial3 and SetMaterialOption, and does not read `combineCode`.
#pragma once
#include "gfx/ghw/material/stages.h"
#include "gfx/ghw/texture/texture.h"

// The mode word: how the result meets the target, where its alpha and its colour come from, and flags. The tables in
// formulas.cpp hold some more of the first three kinds.
enum GhwMode : uint32_t {
    MODE_BLENDED = 0x1,   // by its alpha. 0: it replaces the target
    MODE_ADDED = 0x2,
    MODE_MULTIPLIED = 0x6,
    MODE_UNSEEN = 0x7,   // only its depth counts
    MODE_MULTIPLIED_2X = 0x8,

    MODE_ALPHA_VERTEX = 0x20,   // 0: the texture factor's
    MODE_ALPHA_TEXTURE = 0x30,
    MODE_ALPHA_PRODUCT = 0x50,   // texture x vertex

    MODE_COLOR_VERTEX = 0x200,
    MODE_COLOR_TEXTURE = 0x400,
    MODE_COLOR_PRODUCT = 0x600,   // texture x vertex x 2
    MODE_COLOR_VERTEX_2X = 0xa00,
    MODE_PERMUTATION = 0x3fff,   // all above: what chooses the stage setup; the rest is applied at each selection

    MODE_SPECULAR = 0x10000,
    MODE_FOG = 0x20000,
    MODE_ALPHATEST = 0x40000,
    MODE_NO_DEPTH_WRITE = 0x100000,
    MODE_NO_DEPTH_TEST = 0x200000,
    MODE_NO_CULL = 0x400000,
    MODE_CLAMP0 = 0x1000000,
    MODE_CLAMP1 = 0x2000000,
    MODE_NO_LIGHTING = 0x10000000,   // as an extra flag of Select

    MODE_PICTURE = MODE_BLENDED | MODE_ALPHA_PRODUCT | MODE_COLOR_PRODUCT,   // with its own alpha, and tinted
    MODE_OVER_ALL = MODE_NO_DEPTH_WRITE | MODE_NO_DEPTH_TEST,
};

// How a material with two textures joins them.
enum GhwCombine {
    COMBINE_PRODUCT = 2,   // and every other code
    COMBINE_DIFFERENCE = 6,
    COMBINE_SECOND_ALPHA = 7,   // the product's colour with one texture's alpha
    COMBINE_FIRST_ALPHA = 8,
};

// Without a texture, in the vertices' colour.
enum GhwDefaultMaterial {
    MATERIAL_OPAQUE = 1,
    MATERIAL_BLENDED = 2,
    MATERIAL_MULTIPLIED = 3,
    MATERIAL_MULTIPLIED_2X = 4,
    MATERIAL_BLENDED_NO_DEPTH_TEST = 5,
    MATERIAL_ADDED = 6,
};

struct GhwPermutation {
    int mode = 0;   // of MODE_PERMUTATION; -1: an explicit setup
    int combineCode = 0;
    GhwStageSetup setup{};
};

struct GhwLighting {
    uint8_t on, diffuse, emissive, ambient;   // sources: GpuColorSource
};

struct GMaterial : GObject {
    GMaterial();
    ~GMaterial();

    void SetTexture(int stage, GTexture* t) { texture[stage] = t; }
    void SetSlots(int s0, int s1, int s2, int s3);
    void SetSlots6(const int slots[TEXTURE_STAGES]);
    void SetMode(int newMode);
    void SetMode2(int newMode, int code);
    void SetCustomStages(const GhwStageSetup* setup, int newMode);
    int SetStencilMode(int newMode);                             // 0 to 5
    void SetTexCoordGen(int stage, int coordMode, int matrix);   // GhwTexCoordMode; a number in textureMatrices
    void SetAllTexCoordGen(int coordMode, int matrix);
    void DisableTexCoordGen() { usesCoordModes = false; }
    void SetLighting(int on, int diffuse, int emissive, int ambient);
    void SetLightingPacked(const GhwLighting* packed);   // null: off
    void BindTextures();
    int Select(uint32_t extraFlags);

    bool usesSlots = false;   // `slot` names entries of Ghw::textureSlots
    bool setsLighting = false;
    bool usesCoordModes = true;
    GTexture* texture[TEXTURE_STAGES] = {};
    int slot[TEXTURE_STAGES] = {};
    int mode = 0;
    int combineCode = 0;   // 0 one texture, -1 explicit setup
    const GhwPermutation* permutation = nullptr;
    int stencilMode = 0;
    uint8_t coordMode[TEXTURE_STAGES] = {};
    uint8_t coordMatrix[TEXTURE_STAGES] = {};
    GhwLighting lighting{};
    GMaterial* next = nullptr;

private:
    void PrepareSearch(int newMode, int code);
};

namespace Ghw {

// Creation gives null without a device. TC: every stage reads its own coordinate set, whatever was set before.
GMaterial* CreateMaterial(GTexture* texture, int mode);
GMaterial* CreateMaterialTC(GTexture* texture, int mode);
GMaterial* CreateSlotMaterial(int slot, int mode);
GMaterial* CreateSlotMaterialTC(int slot, int mode);
GMaterial* CreateMaterial2(GTexture* texture0, GTexture* texture1, int mode, int code);
GMaterial* CreateMaterial2TC(GTexture* texture0, GTexture* texture1, int mode, int code);
GMaterial* CreateSlotMaterial2(int slot0, int slot1, int mode, int code);
GMaterial* CreateSlotMaterial2TC(int slot0, int slot1, int mode, int code);
GMaterial* CreateCustomMaterial1(GTexture* texture, const GhwStageSetup* setup, int mode);
GMaterial* CreateCustomMaterial2(GTexture* texture0, GTexture* texture1, const GhwStageSetup* setup, int mode);
GMaterial* CreateCustomMaterial3(GTexture* texture0, GTexture* texture1, GTexture* texture2, const GhwStageSetup* setup,
                                 int mode);
GMaterial* CreateCustomMaterial4(GTexture* texture0, GTexture* texture1, GTexture* texture2, GTexture* texture3,
                                 const GhwStageSetup* setup, int mode);
GMaterial* CreateCustomSlotMaterial(int slot0, int slot1, int slot2, int slot3, const GhwStageSetup* setup, int mode);
GMaterial* CreateCustomSlotMaterial6(const int slots[TEXTURE_STAGES], const GhwStageSetup* setup, int mode);

int SelectMaterial(GMaterial* material, uint32_t extraFlags);
int SelectMaterial2(GMaterial* material, uint32_t extraFlags);       // the same
int SetMaterialOption(GMaterial* material, int option, int value);   // option 1: stencil mode
int FreeMaterial(GMaterial* material);
void FreeAllMaterials();   // the default ones too

void CreateDefaultMaterials();
GMaterial* GetDefaultMaterial(int kind);   // GhwDefaultMaterial; null for any other

// Textures that drawing code fills in per draw, for slot materials.
inline constexpr int TEXTURE_SLOTS = 32;
extern GTexture* textureSlots[TEXTURE_SLOTS];
void ClearTextureSlots();
void ResetMaterialStates();   // after a device reset: nothing is taken for granted

void BindTexture(int stage, GTexture* texture);   // with its wishes for filter and addressing
void ForgetTexture(const GTexture* texture);      // takes it out of every material and slot

}   // namespace Ghw
