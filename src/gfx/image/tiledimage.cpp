/*
 * Shows pictures of nearly any size by cutting them into textures that the device can hold. Each
 * way of loading ends in Fill, which copies the picture tile by tile into a buffer and makes a
 * texture and a material of each. The draw functions walk these tiles row by row, in the order in
 * which Fill numbered them, and place each by the part of it that is used. Frames are equal strips
 * of lines, one below the other, and need a frame height set after filling. All images hang in one
 * list, through which the layer can print or free them together.
 */
#include "gfx/image/tiledimage.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/image/image.h"
#include <algorithm>
#include <bit>

static struct {
    GList<GImage> list;
    // Counts the runs of Init that have not returned yet. Above one, a second has begun inside or
    // beside the first.
    int fillsRunning = 0;
} images;

// Every image enters itself in the list and sets the same two hooks again, so the device layer can
// reach the images once there has been one.
GImage::GImage() : GObject(KIND_IMAGE) {
    images.list.Add(this);
    Ghw::owners.dumpImages = Ghw::DumpImages;
    Ghw::owners.freeAllImages = [] { Ghw::FreeAllImages(); };
}

// The tiles go first, then the entry in the list. FreeAllImages relies on the removal to come to
// an end.
GImage::~GImage() {
    FreeTiles();
    images.list.Remove(this);
}

// ---- Filling ----

void GImage::PickTileSize(int pictureWidth, int pictureHeight, int* tileWidth, int* tileHeight) {
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    // Rounds up to a power of two and then cuts to the device's limit: 300 becomes 512, and 640
    // becomes 256 where 256 is the most. The outer max keeps the edge at 1 or more, because Fill
    // divides by it.
    auto edge = [](int size, int most) {
        return std::max(1, std::min(static_cast<int>(std::bit_ceil(static_cast<uint32_t>(std::max(size, 1)))), most));
    };
    *tileWidth = edge(pictureWidth, caps.maxTextureWidth);
    *tileHeight = edge(pictureHeight, caps.maxTextureHeight);
}

// `copyRow` copies a tile's share of one row: (to, column and row in the picture, count).
template <typename CopyRow>
int GImage::Fill(int pictureWidth, int pictureHeight, int mode, uint32_t textureFlags, CopyRow copyRow) {
    // The old tiles go before the new size is checked, so a refused picture leaves the image
    // without tiles.
    if (hasPixels) FreeTiles();
    int tileWidth, tileHeight;
    PickTileSize(pictureWidth, pictureHeight, &tileWidth, &tileHeight);
    // Rounds up, in 64 bits so that the sum cannot overflow: a width of 640 in tiles of 256 takes
    // (640 + 255) / 256 = 3. An edge of 0 gives no tiles, which is accepted here and makes the
    // draw functions return an error.
    int64_t across = (static_cast<int64_t>(pictureWidth) + tileWidth - 1) / tileWidth;
    int64_t down = (static_cast<int64_t>(pictureHeight) + tileHeight - 1) / tileHeight;
    // Negative edges are tested by themselves, since the product of two negative counts would be
    // positive.
    if (pictureWidth < 0 || pictureHeight < 0 || across * down > IMAGE_TILES) {
        log_Problem("A picture of %d x %d is too large for this device", pictureWidth, pictureHeight);
        return -1;
    }
    width = pictureWidth;
    height = pictureHeight;
    // Cleared for every new picture. Callers that want frames must set it after filling.
    frameHeight = 0;
    tilesAcross = static_cast<int32_t>(across);
    tilesDown = static_cast<int32_t>(down);
    hasPixels = true;

    std::vector<uint32_t> pixels;
    for (int n = 0; n < tilesAcross * tilesDown; ++n) {
        int left = n % tilesAcross * tileWidth, top = n / tilesAcross * tileHeight;
        GImageTile& tile = tiles[n];
        // The last column and row may be used in part: of 640 pixels in tiles of 256, the third
        // tile uses 128.
        tile = {tileWidth, tileHeight, std::min(tileWidth, width - left), std::min(tileHeight, height - top)};
        // One buffer serves all tiles. It is zeroed each time, so that nothing of the tile before
        // shows in the unused part.
        pixels.assign(static_cast<size_t>(tileWidth) * static_cast<size_t>(tileHeight), 0);
        for (int y = 0; y < tile.usedHeight; ++y)
            copyRow(&pixels[static_cast<size_t>(y) * static_cast<size_t>(tileWidth)], left, top + y, tile.usedWidth);
        // The address and the number keep the names of tiles apart among living images.
        std::string tileName = text_Format("GIMG:%p:%d", static_cast<void*>(this), n);
        tile.texture = Ghw::CreateTexture(tileName, pixels.data(), PIXELS_A8R8G8B8, tileWidth, tileHeight,
                                          textureFlags | TEX_CLAMP);
        // Without a texture the tile gets no material, and filling goes on with the next one.
        if (tile.texture) tile.material = Ghw::CreateMaterial(tile.texture, mode);
    }
    return 0;
}

int GImage::Init(const uint32_t* pixels, int pictureWidth, int pictureHeight, int mode, uint32_t textureFlags) {
    // A second fill is only logged, not stopped. InitPalettized calls Fill directly and is not
    // counted.
    if (++images.fillsRunning > 1) Ghw::Log("GImage semaphore error!!\n");
    int result = Fill(pictureWidth, pictureHeight, mode, textureFlags, [&](uint32_t* to, int x, int y, int count) {
        std::copy_n(pixels + static_cast<std::ptrdiff_t>(y) * pictureWidth + x, count, to);
    });
    --images.fillsRunning;
    return result;
}

int GImage::InitFrames(const uint32_t* pixels, int pictureWidth, int pictureHeight, int oneFrameHeight, int mode,
                       uint32_t textureFlags) {
    int result = Init(pixels, pictureWidth, pictureHeight, mode, textureFlags);
    // Has to follow Init, because Fill sets the frame height to 0.
    frameHeight = oneFrameHeight;
    return result;
}

int GImage::InitPalettized(const uint8_t* indices, const uint32_t* palette, int pictureWidth, int pictureHeight,
                           int mode, uint32_t textureFlags) {
    // Each index is looked up while its row is copied, so the tiles are 32-bit here too. The
    // palette needs an entry for every index that occurs in the picture.
    return Fill(pictureWidth, pictureHeight, mode, textureFlags, [&](uint32_t* to, int x, int y, int count) {
        const uint8_t* from = indices + static_cast<std::ptrdiff_t>(y) * pictureWidth + x;
        std::transform(from, from + count, to, [&](uint8_t index) { return palette[index]; });
    });
}

int GImage::LoadTGA(std::string_view path, int mode) {
    GImageRecord picture;
    int bits;
    // Without a dot, rfind gives npos, on which substr would throw. The min turns it into the
    // length of the path and the ending into an empty one.
    std::string_view end = path.substr(std::min(path.size(), path.rfind('.')));   // of "map.v2.tga" only ".tga"
    // Nothing of the image has been touched yet, so after a wrong extension or an unreadable file
    // it keeps its old picture.
    if (!file_HasExtension(end, ".tga") || ReadTGAFile(&picture, path, &bits) != 0) return -1;
    return Init(picture.pixels.get(), picture.width, picture.height, mode, 0);
}

int GImage::LoadTGAFrames(std::string_view path, int oneFrameHeight, int mode) {
    int result = LoadTGA(path, mode);
    // Set only on success, so a file that cannot be read leaves the frames of the old picture as
    // they were.
    if (result == 0) frameHeight = oneFrameHeight;
    return result;
}

int GImage::SetName(std::string_view newName) {
    // Only a filled image takes a name. The name then outlives FreeTiles and a new fill, as
    // neither touches it.
    if (!hasPixels) return -1;
    name = newName.substr(0, 15);
    return 0;
}

// Returns -1 if there was nothing to free, which the destructor ignores. The counts are cleared
// after the loop that needs them. Width and height keep their old values, so whether there is
// something to draw must be judged by the tile counts.
int GImage::FreeTiles() {
    if (!hasPixels) return -1;
    for (int n = 0; n < tilesAcross * tilesDown; ++n) {
        Ghw::FreeTexture(tiles[n].texture);
        Ghw::FreeMaterial(tiles[n].material);
        tiles[n] = {};
    }
    tilesAcross = tilesDown = 0;
    hasPixels = false;
    return 0;
}

// ---- Drawing ----

static float F(int32_t value) { return static_cast<float>(value); }

// Half a texel in from the corner, so that a picture drawn at its own size meets its texels.
static GhwRectF TextureRect(const GImageTile& tile, int top, int bottom) {
    // Shares are taken of the whole tile, not of its used part: with 128 of 256 texels used, the
    // rectangle runs from 0.5 / 256 to 0.5 / 256 + 0.5. The lines top and bottom count from the
    // top of the tile.
    float left = 0.5f / F(tile.width), down = 0.5f / F(tile.height);
    return {left, down + F(top) / F(tile.height), left + F(tile.usedWidth) / F(tile.width),
            down + F(bottom) / F(tile.height)};
}

int GImage::Draw(const GpuRect& screen, uint32_t color) {
    // Also keeps the divisions below from a zero width or height, as such a picture has no tiles.
    if (tilesAcross * tilesDown == 0) return -1;
    // Screen pixels for each pixel of the picture: 640 drawn 320 wide give 0.5, so a tile of 256
    // covers 128.
    float scaleX = F(screen.right - screen.left) / F(width), scaleY = F(screen.bottom - screen.top) / F(height);
    Ghw::SetColor(color);
    float y0 = F(screen.top);
    const GImageTile* tile = tiles;
    for (int row = 0; row < tilesDown; ++row) {
        float y1 = y0 + F(tile->usedHeight) * scaleY, x0 = F(screen.left);
        for (int column = 0; column < tilesAcross; ++column, ++tile) {
            float x1 = x0 + F(tile->usedWidth) * scaleX;
            GhwRectF from = TextureRect(*tile, 0, tile->usedHeight), to{x0, y0, x1, y1};
            // With antialiasing only the outer left and upper edges move out by half a pixel.
            // Inner edges stay, so that neighbouring tiles still meet.
            if (Ghw::device.antialias && column == 0) from.left = 0, to.left -= 0.5f;
            if (Ghw::device.antialias && row == 0) from.top = 0, to.top -= 0.5f;
            Ghw::SelectMaterial2(tile->material, 0);
            Ghw::DrawQuad(from, to);
            x0 = x1;
        }
        y0 = y1;
    }
    return 0;
}

// The tiles that hold the frame's first line, and the frame's lines counted from their top.
int GImage::FindFrame(int frame, const GImageTile** row, int* top, int* bottom) const {
    // Hands back a single row of tiles, so a frame must not reach from one row into the next.
    if (tilesAcross * tilesDown == 0) return -1;
    // In 64 bits, so that a large frame number cannot wrap round into the picture. With 256 lines
    // and frames of 64, frame 3 ends at 256 and is accepted, while frame 4 is refused.
    int64_t first = static_cast<int64_t>(frame) * frameHeight, end = first + frameHeight;
    if (first < 0 || end < first || end > height) return GHW_BAD_ARGUMENT;
    int k = static_cast<int>(first) / tiles[0].height;
    *row = &tiles[k * tilesAcross];
    *top = static_cast<int>(first) - k * tiles[0].height;
    *bottom = *top + frameHeight;
    return 0;
}

int GImage::DrawFrame(const GpuRect& screen, uint32_t color, int frame) {
    const GImageTile* row;
    int top, bottom;
    // A bad frame or an empty image returns here, before the colour of the device is changed.
    if (int result = FindFrame(frame, &row, &top, &bottom)) return result;
    Ghw::SetColor(color);
    float scaleX = F(screen.right - screen.left) / F(width), x0 = F(screen.left);
    // The frame lies in one row of tiles, so only the width is divided among them and each quad
    // takes the full height of the screen rectangle.
    for (const GImageTile* tile = row; tile < row + tilesAcross; ++tile) {
        float x1 = x0 + F(tile->usedWidth) * scaleX;
        GhwRectF from = TextureRect(*tile, top, bottom), to{x0, F(screen.top), x1, F(screen.bottom)};
        if (Ghw::device.antialias) {
            from.left = 0;
            from.top = F(top) / F(tile->height);
            to.left -= 0.5f;
            to.top -= 0.5f;
        }
        Ghw::SelectMaterial2(tile->material, 0);
        Ghw::DrawQuad(from, to);
        x0 = x1;
    }
    return 0;
}

// The corners go round the quad: 0 to 1 is one edge, 3 to 2 the opposite one. It mixes along both
// by s, then between the two points by t: for (0,0), (100,0), (100,50), (0,50) the shares 0.5 and
// 0.5 give (50,25).
GhwPointF QuadPoint(const GhwQuad& quad, float s, float t) {
    auto mix = [](GhwPointF a, GhwPointF b, float part) {
        return GhwPointF{a.x + part * (b.x - a.x), a.y + part * (b.y - a.y)};
    };
    return mix(mix(quad[0], quad[1], s), mix(quad[3], quad[2], s), t);
}

// Takes the depth that is set at the moment of the call, so it must be set before drawing.
static GhwVertex2D Corner(GhwPointF at, uint32_t color, float u, float v, float detail) {
    return {at.x, at.y, Ghw::state.drawDepth, 1, color, 0xFF000000, u, v, u * detail, v * detail};
}

int GImage::DrawQuad(const GhwQuad& quad, uint32_t color) {
    if (tilesAcross * tilesDown == 0) return -1;
    constexpr float DETAIL = 16;   // the second coordinates repeat this often, for a detail texture
    Ghw::SetColor(color);
    const GImageTile* tile = tiles;
    float t0 = 0;
    for (int row = 0; row < tilesDown; ++row) {
        // s and t are shares of the whole picture: tiles of 256 in a width of 640 have their edges
        // at 0, 0.4, 0.8 and 1.
        float t1 = t0 + F(tile->usedHeight) / F(height), s0 = 0;
        for (int column = 0; column < tilesAcross; ++column, ++tile) {
            float s1 = s0 + F(tile->usedWidth) / F(width);
            GhwRectF from = TextureRect(*tile, 0, tile->usedHeight);
            // A strip needs its corners in zigzag, so the lower left comes before the lower right,
            // unlike the round order of the quad.
            GhwVertex2D strip[4] = {
                Corner(QuadPoint(quad, s0, t0), color, from.left, from.top, DETAIL),
                Corner(QuadPoint(quad, s1, t0), color, from.right, from.top, DETAIL),
                Corner(QuadPoint(quad, s0, t1), color, from.left, from.bottom, DETAIL),
                Corner(QuadPoint(quad, s1, t1), color, from.right, from.bottom, DETAIL),
            };
            Ghw::SelectMaterial2(tile->material, 0);
            Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, 4);
            s0 = s1;
        }
        t0 = t1;
    }
    return 0;
}

int GImage::DrawQuadFrame(const GhwQuad& quad, uint32_t color, int frame) {
    const GImageTile* row;
    int top, bottom;
    if (int result = FindFrame(frame, &row, &top, &bottom)) return result;
    Ghw::SetColor(color);
    float s0 = 0;
    for (const GImageTile* tile = row; tile < row + tilesAcross; ++tile) {
        float s1 = s0 + F(tile->usedWidth) / F(width);
        GhwRectF from = TextureRect(*tile, top, bottom);
        GhwVertex2D corners[4] = {
            Corner(QuadPoint(quad, s0, 0), color, from.left, from.top, 1),
            Corner(QuadPoint(quad, s1, 0), color, from.right, from.top, 1),
            Corner(QuadPoint(quad, s1, 1), color, from.right, from.bottom, 1),
            Corner(QuadPoint(quad, s0, 1), color, from.left, from.bottom, 1),
        };
        Ghw::SelectMaterial2(tile->material, 0);
        // Draws the quad as the triangles 0, 1, 2 and 0, 2, 3, since the clipping takes one
        // triangle at a time.
        for (int half = 0; half < 2; ++half) {
            // Only three vertices are set; the others are room for corners that clipping adds.
            GhwVertex2D vertices[12] = {corners[0], corners[1 + half], corners[2 + half]};
            constexpr uint16_t TRIANGLE[3] = {0, 1, 2};
            uint16_t fan[8];
            int vertexCount = 3;
            int count = Ghw::ClipTriangle2D(vertices, &vertexCount, TRIANGLE, fan, 0);
            // A count of 0 means that nothing of this triangle is left to draw.
            if (count) Ghw::DrawIndexedPrimitive(PT_TRIANGLEFAN, vertices, vertexCount, fan, count);
        }
        s0 = s1;
    }
    return 0;
}

// ---- The layer's entries ----

GImage* Ghw::CreateImage() { return new GImage; }

// The destructor frees the tiles and takes the image off the list; the caller's pointer is dead
// afterwards.
int Ghw::FreeImage(GImage* image) {
    if (!image) return -1;
    delete image;
    return 0;
}

// Like the entries below, this answers -1 for a null image and otherwise passes on the result of
// the method.
int Ghw::InitImage(GImage* image, const uint32_t* pixels, int width, int height, int mode, uint32_t textureFlags) {
    return image ? image->Init(pixels, width, height, mode, textureFlags) : -1;
}
int Ghw::InitImageFrames(GImage* image, const uint32_t* pixels, int width, int height, int frameHeight, int mode,
                         uint32_t textureFlags) {
    return image ? image->InitFrames(pixels, width, height, frameHeight, mode, textureFlags) : -1;
}
int Ghw::InitImagePalettized(GImage* image, const uint8_t* indices, const uint32_t* palette, int width, int height,
                             int mode, uint32_t textureFlags) {
    return image ? image->InitPalettized(indices, palette, width, height, mode, textureFlags) : -1;
}
int Ghw::LoadImageTGA(GImage* image, std::string_view path, int mode) {
    return image ? image->LoadTGA(path, mode) : -1;
}
int Ghw::NameImage(GImage* image, std::string_view name) { return image ? image->SetName(name) : -1; }
int Ghw::IsImageValid(const GImage* image) { return image ? image->IsValid() : -1; }
int Ghw::FreeImageTiles(GImage* image) { return image ? image->FreeTiles() : -1; }

int Ghw::DrawImage(GImage* image, const GpuRect& screen, uint32_t color) {
    return image ? image->Draw(screen, color) : -1;
}
int Ghw::DrawImageFrame(GImage* image, const GpuRect& screen, uint32_t color, int frame) {
    return image ? image->DrawFrame(screen, color, frame) : -1;
}
int Ghw::DrawImageQuad(GImage* image, const GhwQuad& quad, uint32_t color) {
    return image ? image->DrawQuad(quad, color) : -1;
}
int Ghw::DrawImageQuadFrame(GImage* image, const GhwQuad& quad, uint32_t color, int frame) {
    return image ? image->DrawQuadFrame(quad, color, frame) : -1;
}

// Deletes the head again and again, because each destructor unlinks its image and so moves the
// head on. Pointers to images kept elsewhere are dead after this.
int Ghw::FreeAllImages() {
    while (images.list.head) delete images.list.head;
    return 0;
}

void Ghw::DumpImages() {
    images.list.ForEach([](GImage* image) {
        LogF("GImage:  %p   %dx%d  %d  %s\n", static_cast<void*>(image), image->width, image->height,
             image->frameHeight, image->name.c_str());
    });
}

// Looks only at the header: 0 means a bitmap of 8 or 32 bits a pixel, -1 all else, an unreadable
// file included.
int CheckBitmapFileDepth(std::string_view path) {
    Bytes file;
    if (!file_ReadDiskAll(path, &file)) return -1;
    ByteReader in(file);
    if (in.U16() != 0x4D42) return -1;   // "BM"
    in.Seek(14);
    // The size of the info header stands at 14. With 12 bytes its edges are 16-bit numbers and the
    // depth follows at 24; with 32-bit edges it lies at 28.
    in.Seek(in.U32() == 12 ? 24 : 28);   // the oldest header is shorter
    int bits = in.U16();
    // The reader remembers a read past the end, so this one test covers all the steps above.
    return !in.Failed() && (bits == 8 || bits == 32) ? 0 : -1;
}
