// The ground's pictures: what the terrain's files give, the materials and shaders that combine them, and the colours
// of the light. The graphics modules load them with a mission and free them with it.
//
// How a tile looks: its own small picture (detailcache.h) holds the colour of the ground, and in its alpha how much
// sun falls on it. Over it lie pictures of sand, grass and rock that repeat every few metres; a map of weights says
// which of the three shows, or a fourth, of paved ground.
#pragma once
#include "core/math/floatmath.h"
#include "gfx/ghw/material/material.h"
#include "render/lights/lights.h"
#include "world/terrain/data/description.h"
#include <optional>
#include <span>

// Slots of Ghw::textureSlots that tile materials read.
enum TerrainSlot {
    SLOT_TILE = 1,
    SLOT_DETAIL = 2,
    SLOT_BLEND = 3,
    SLOT_DETAIL2 = 4,
    SLOT_DETAIL_B = 5,
    SLOT_DETAIL_C = 6,
    SLOT_NORMALS = 8,
};
// Numbers of Ghw::textureMatrices.
enum TerrainMatrix { MATRIX_BLEND = 8, MATRIX_DETAIL2 = 9, MATRIX_CAMERA = 10 };

// From the player's settings; taken at mission start.
struct TerrainOptions {
    float detail = 0.75f;   // 0 to 1: how far out the ground is finely divided
    int shadows = 0;        // buildings throw shadows on the ground
    int textures = 2;       // 0 to 3: size of the pictures; above 1 three coloured details instead of greys
};
extern TerrainOptions polytrn_Options;
void polytrn_SetOptions(const TerrainOptions& options);

struct TerrainTextures {
    // One for each quarter of the store, in the order of the blocks.
    GTexture* colours[4] = {};
    GTexture* normals[4] = {};
    GTexture* blends[4] = {};
    GTexture* details[3] = {};   // sand, grass, rock; only the first without colour details
    GTexture* detail2 = nullptr;
    GTexture* farDetail = nullptr;   // the detail map as normals, for the light of lamps
    GTexture* depths = nullptr;      // heights in metres, as alpha
    GTexture* strip = nullptr;
    GMaterial* stripMaterial = nullptr;
    GMaterial* paintColour = nullptr;     // a quarter's colours into a tile's picture, from SLOT_TILE ...
    GMaterial* paintSunlight = nullptr;   // ... and its normals, lit, from SLOT_NORMALS
    GMaterial* paintShadows = nullptr;    // what lightmap.h has drawn, from SLOT_TILE: its blue becomes alpha
    GMaterial* scorches[5] = {};          // by Scorch::texture
    GMaterial* maps[4] = {};              // the overhead map's, by block
    GMaterial* mapDepths = nullptr;
    int stripColumns = 1;
    Vec3 averageDetail{0.5f, 0.5f, 0.5f};   // what plants take for the ground's grain
    bool Ready() const { return colours[0] != nullptr; }
};
extern TerrainTextures polytrn_Textures;

// Byte sums of what was loaded, for the debug panel: two machines with the same ground show the same. What peers send
// is polytrn_GetMapCrcs.
struct TerrainChecks {
    uint32_t details, colours, strip, scale;
};
extern TerrainChecks polytrn_Checks;

void polytrn_LoadTextures();   // may run twice in a mission start
void polytrn_FreeTextures();

// Sun and sky as 0x00RRGGBB, half range.
void polytrn_SetLightColors(uint32_t sun, uint32_t sky);
struct TerrainLight {
    Vec3 sun, sky;   // 0 to 1
    Vec3 depth;      // on level ground with the sun half way up; for tools
};
extern TerrainLight polytrn_Light;

// Makes the material for drawing tiles current: their textures come from the slots. With a height, nothing below it is
// drawn.
void polytrn_SelectTileMaterial(bool underwater, std::optional<float> clipHeight);
// The same for a tile over water and up to TILE_LAMPS lights, which it adds in the same pass. False: the ground has a
// second detail or no map of weights, and its shaders can't do that.
inline constexpr size_t TILE_LAMPS = 3;
bool polytrn_CanAddLamps();
void polytrn_SelectLitTileMaterial(std::span<const LightHandle> lamps);

// Cuts a square picture into four, one after the other in the order of the blocks.
void polytrn_SplitQuadrants(const uint32_t* image, uint32_t* out, int side);
