// Textures from picture files, as everybody asks for them: plain, or worked out from the pixels (a mask, a normal map
// from heights, what shades what). Each result is kept by the graphics layer under a name that tells how it was made,
// so that the work is done once; who loads first decides a shared name.
//
// Pictures are TGA, PCX, MDT (a TGA that holds a map rather than a look) or a ".dds" beside them, which is preferred
// except where loose files are. `variant` (0 to 8) only keeps apart what is loaded with other flags.
// Flags: GhwTextureFlags. Null: no such picture, or a damaged one. Called while things load.
// The game itself does not call gsys_LoadTextureAlphaFromColor and gsys_LoadTextureAC.
#pragma once
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/image.h"

GTex2D* gsys_LoadTexture(std::string_view file, int variant, uint32_t flags);
GTex2D* gsys_LoadTextureMask(std::string_view file, int variant, uint32_t flags);   // a PCX: white, its blue as alpha
// A PCX takes its alpha from the greys of another one, which may be itself; "" for none.
GTex2D* gsys_LoadTextureWithAlpha(std::string_view file, std::string_view alphaFile, int variant, uint32_t flags);

inline constexpr uint32_t INVERT_ALPHA = 0x100;                                               // only for the next one
GTex2D* gsys_LoadTextureAlphaFromColor(std::string_view file, int variant, uint32_t flags);   // white, blue as alpha
GTex2D* gsys_LoadTextureAC(std::string_view file, std::string_view alphaFile, int variant,
                           uint32_t flags);   // alpha as grey

// Normal maps from heights: in the blue, or in the alpha (of a PCX: the greys of `heightFile`).
GTex2D* gsys_LoadTextureB(std::string_view file, int variant, uint32_t flags, float scale);
GTex2D* gsys_LoadTextureBA(std::string_view file, std::string_view heightFile, int variant, uint32_t flags,
                           float scale);
// From the heights in the alpha: white, for what nothing shades yet; and how high the horizon is in 16 directions.
GTex2D* gsys_LoadTextureAO(std::string_view file, int variant, uint32_t flags);
GTex3D* gsys_LoadTextureHZ(std::string_view file, int variant, uint32_t flags);
int gsys_LoadHeightSource(GImageRecord* image, std::string_view file);   // 1: read

// The same maps made beforehand and stored in chunk files.
GTex2D* gsys_LoadNormalMap(std::string_view file, uint32_t flags);
GTex3D* gsys_LoadHorizonMap(std::string_view file, uint32_t flags);
GTex2D* gsys_LoadOcclusionMap(std::string_view file, uint32_t flags);

// The arithmetic behind them.
std::vector<uint32_t> gsys_NormalMapOf(const uint32_t* pixels, int width, int height, float scale);
std::vector<uint32_t> gsys_HorizonMapOf(const uint32_t* pixels, int width,
                                        int height);   // a quarter the size, 16 slices
