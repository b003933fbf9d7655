// Textures: made from pixels, from image files or from file images in memory.
//
// A name is an identity: creating a texture under a name that exists (in any letter case) gives back the old one
// and ignores the new pixels. 2D and volume textures survive a device reset; targets and cubes are made again.
// The game itself does not call CreateBlended, LoadFromFile, ReadLevel, Select, GetSize, IsValid, LoadTexture,
// GetTextureSize and ReadTextureLevel, and does not read `checksum`.
#pragma once
#include "gfx/ghw/resource/object.h"
#include "platform/gpu/gpu.h"
#include <string>
#include <string_view>

enum GhwPixelKind : int32_t {
    PIXELS_A8R8G8B8 = 1,   // and 0, and every other number
    PIXELS_A8 = 2,
    PIXELS_L8 = 3,
    PIXELS_A8L8 = 4,
    PIXELS_G16R16 = 5,
    PIXELS_R16F = 6,
    PIXELS_R32F = 7,
    PIXELS_A16B16G16R16F = 8,
};

enum GhwTextureFlags : uint32_t {
    TEX_CLAMP = 0x1,             // else wrap
    TEX_POINT = 0x2,             // else linear; TEX_MIPPED wins
    TEX_MIPPED = 0x8,            // filtered by the quality setting
    TEX_COMPRESS = 0x100,        // store as DXT5 where the adapter can
    TEX_COMPRESS_FINE = 0x200,   // the same, and DXT5 even where DXT1 looks bad
    TEX_MAX_512 = 0x1000,        // limits of each edge
    TEX_MAX_256 = 0x2000,
    TEX_MAX_128 = 0x4000,
    TEX_HALF = 0x10000,      // store at half the width and height
    TEX_QUARTER = 0x20000,   // wins over TEX_HALF
    TEX_ONE_LEVEL = 0x40000,
    TEX_THREE_LEVELS = 0x80000,
    TEX_TRUE_COLOR = 0x100000,   // from a true-colour picture: only kept with the texture
    TEX_OPAQUE = 0x400000,       // with TEX_COMPRESS: DXT1 will do
    TEX_EMPTY = 0x10000000,      // make the object only
    TEX_READABLE = 0x40000000,   // with TEX_AS_FILE: whole and as stored, for reading back
    TEX_AS_FILE = 0x80000000,    // keep the file's own format and levels
};

// What can be bound to a stage: 2D and volume textures, targets and cubes.
struct GTexture : GObject {
    GpuTextureRef texture;                  // empty: nothing could be made or loaded
    int width = 0, height = 0, depth = 0;   // of the top level as stored
    uint32_t flags = 0;                     // GhwTextureFlags; other bits are the callers' own
    int bytes32 = 0;                        // the top level at 32 bits a pixel ...
    int bytes = 0;                          // ... and as stored
    uint32_t format = FMT_UNKNOWN;

    void SetFlags(uint32_t f) { flags = f; }
    void Touch();   // counts it as used, once a frame

protected:
    explicit GTexture(GKind objectKind) : GObject(objectKind) {}
    ~GTexture();

private:
    uint32_t lastFrame_ = 0;
};

struct GTex2D : GTexture {
    explicit GTex2D(std::string_view textureName);
    ~GTex2D();

    int CreateFromPixels(const void* pixels, int pixelKind, int w, int h, uint32_t creationFlags);
    // The top level is A; the lower ones fade towards B. A8R8G8B8 only.
    int CreateBlended(const uint32_t* pixelsA, int pixelKind, int w, int h, uint32_t creationFlags,
                      const uint32_t* pixelsB);
    void LoadFromFile(std::string_view path, uint32_t creationFlags);
    void InitFromMemory(const void* data, size_t size, uint32_t creationFlags);
    void UpdateFromPixels(const void* pixels, int pixelKind);   // of the stored size
    void ReadLevel(uint32_t* out, int level);                   // packed A8R8G8B8
    void Select(int stage);                                     // binds it, without a material
    void GetSize(int* w, int* h) const;

    static GTex2D* Find(std::string_view textureName);   // any letter case; the newest of equal names
    static bool IsValid(const GObject* object);

    std::string name;
    uint32_t checksum = 0;   // of the source data; kept here for the texture directory
    int levels = 0;          // asked for at creation: 0 the whole chain, -1 as many as the file holds
    GTex2D* next = nullptr;

private:
    int Upload(const GpuPixels& top);
    void Adopt(GpuTextureRef made);
    void Release();
};

struct GTex3D : GTexture {
    explicit GTex3D(std::string_view textureName);
    ~GTex3D();
    void CreateFromPixels(const void* pixels, int pixelKind, int w, int h, int d, uint32_t creationFlags);
    static GTex3D* Find(std::string_view textureName);
    static bool IsValid(const GObject* object);

    std::string name;
    int levels = 0;
    GTex3D* next = nullptr;
};

namespace Ghw {

// Null when no texture could be made.
GTex2D* CreateTexture(std::string_view name, const void* pixels, int kind, int width, int height, uint32_t flags);
GTex2D* LoadTexture(std::string_view path, uint32_t flags);   // never null: an unreadable file gives an empty one
GTex2D* LoadTextureFromMemory(std::string_view name, const void* data, size_t size, uint32_t flags);

GTex2D* FindTexture(std::string_view name);
int UpdateTexture(GTex2D* texture, const void* pixels);   // 32-bit pixels of the stored size
int GetTextureSize(const GObject* texture, int* width, int* height);
int ReadTextureLevel(GObject* texture, uint32_t* pixels, int level);
void FreeAllTextures();   // every 2D texture
void FreeAllVolumeTextures();

GpuFormat FormatOfKind(int kind);
int BytesOfKind(int kind);
int BytesOfFormat(uint32_t format);
int TextureBytes(int width, int height, uint32_t format);

// Half of a 32-bit picture of width x height, box-filtered. An odd last row or column is left out; an edge of 1 stays.
void HalveImage32(uint32_t* out, const uint32_t* in, int width, int height);
// Rewrites a DDS file image in place when its top level is opaque; 1 when it did.
int ReduceDXT5ToDXT1(void* image, size_t size);

void SetTextureLimit(int edge);   // the largest that any texture may have
int GetTextureLimit();
void ResetTextureStats();               // at every Present
void AddTextureMemory(int64_t bytes);   // the total of 2D, cube and volume textures; negative takes off
int64_t TextureStat(int which);         // STAT_TEXTURES, STAT_FRAME_BYTES32, STAT_FRAME_BYTES; else 0

}   // namespace Ghw
