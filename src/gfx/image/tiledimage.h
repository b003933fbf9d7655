// GImage: a picture of any size on screen, cut into textures that the device can take. Loading screens, icon strips,
// optics and cinematic fades draw with it, inside the frame's scene.
// All live images are on a list; leaving a mission and shutdown free every one of them, whoever still points at it.
// So they live on the heap only: Ghw::CreateImage, or new.
// The game itself does not call InitPalettized, LoadTGA, LoadTGAFrames, IsValid, DrawQuad and DrawQuadFrame, their
// twins in Ghw, nor FreeImageTiles, QuadPoint and CheckBitmapFileDepth.
#pragma once
#include "gfx/clip2d.h"
#include "gfx/ghw/resource/object.h"
#include "platform/gpu/gpu.h"
#include <string>
#include <string_view>

struct GMaterial;
struct GTex2D;

inline constexpr int IMAGE_TILES = 32;

struct GImageTile {
    int32_t width = 0, height = 0;           // of the texture
    int32_t usedWidth = 0, usedHeight = 0;   // what the picture covers, from the top left; the rest is transparent
    GTex2D* texture = nullptr;
    GMaterial* material = nullptr;
};

// Corners from the top left clockwise.
using GhwQuad = GhwPointF[4];

struct GImage : GObject {
    GImage();
    ~GImage();

    // Filling; what was there goes. Pixels: 0xAARRGGBB, rows from the top. Mode: GhwMode. Flags: GhwTextureFlags.
    // 0, or -1: no memory, or a picture of more than 32 tiles.
    int Init(const uint32_t* pixels, int pictureWidth, int pictureHeight, int mode, uint32_t textureFlags);
    int InitFrames(const uint32_t* pixels, int pictureWidth, int pictureHeight, int oneFrameHeight, int mode,
                   uint32_t textureFlags);   // a strip of equal frames, one below the other
    int InitPalettized(const uint8_t* indices, const uint32_t* palette, int pictureWidth, int pictureHeight, int mode,
                       uint32_t textureFlags);
    int LoadTGA(std::string_view path, int mode);   // from disk
    int LoadTGAFrames(std::string_view path, int oneFrameHeight, int mode);
    int SetName(std::string_view newName);   // for the report; 15 characters
    int IsValid() const { return hasPixels ? 0 : -1; }
    int FreeTiles();

    // Drawing. Colour: ARGB, half range. -1: an empty image; GHW_BAD_ARGUMENT: no such frame.
    int Draw(const GpuRect& screen, uint32_t color);
    int DrawFrame(const GpuRect& screen, uint32_t color, int frame);
    int DrawQuad(const GhwQuad& quad, uint32_t color);
    int DrawQuadFrame(const GhwQuad& quad, uint32_t color, int frame);   // clipped to Ghw::SetClipRect

    bool hasPixels = false;
    int32_t width = 0, height = 0;
    int32_t frameHeight = 0;
    GImageTile tiles[IMAGE_TILES];   // row by row
    int32_t tilesAcross = 0, tilesDown = 0;
    std::string name;
    GImage* next = nullptr;

private:
    static void PickTileSize(int pictureWidth, int pictureHeight, int* tileWidth, int* tileHeight);
    template <typename CopyRow>
    int Fill(int pictureWidth, int pictureHeight, int mode, uint32_t textureFlags, CopyRow copyRow);
    int FindFrame(int frame, const GImageTile** row, int* top, int* bottom) const;
};

namespace Ghw {

// Null images are refused with -1.
GImage* CreateImage();
int FreeImage(GImage* image);
int InitImage(GImage* image, const uint32_t* pixels, int width, int height, int mode, uint32_t textureFlags);
int InitImageFrames(GImage* image, const uint32_t* pixels, int width, int height, int frameHeight, int mode,
                    uint32_t textureFlags);
int InitImagePalettized(GImage* image, const uint8_t* indices, const uint32_t* palette, int width, int height, int mode,
                        uint32_t textureFlags);
int LoadImageTGA(GImage* image, std::string_view path, int mode);
int NameImage(GImage* image, std::string_view name);
int IsImageValid(const GImage* image);
int FreeImageTiles(GImage* image);

int DrawImage(GImage* image, const GpuRect& screen, uint32_t color);
int DrawImageFrame(GImage* image, const GpuRect& screen, uint32_t color, int frame);
int DrawImageQuad(GImage* image, const GhwQuad& quad, uint32_t color);
int DrawImageQuadFrame(GImage* image, const GhwQuad& quad, uint32_t color, int frame);

int FreeAllImages();
void DumpImages();   // every live image in "ghw.txt"

}   // namespace Ghw

GhwPointF QuadPoint(const GhwQuad& quad, float s, float t);   // 0 to 1 each
int CheckBitmapFileDepth(std::string_view path);              // 0: a BMP of 8 or 32 bits a pixel; else -1
