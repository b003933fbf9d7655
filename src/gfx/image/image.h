// Pictures in memory, and how they come from files. Loaders of textures, boxes, icons and loading screens read a
// file into a record, make a texture of its pixels and let the record go.
// Names are found by the file layer unless a function says "disk". Main thread, while things load.
// Safe without a device.
// The game itself does not call ImageDataSize8, ImportPCXFromDisk, ImportPCXFromDisk32, ReadPCXInfoFromDisk,
// ReadTGAFile, ExportPCX8, ExportPCX32 and CopyImageRows8.
#pragma once
#include "core/bytes/bytes.h"
#include "core/memory.h"
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct ImageMemory {
    void operator()(void* block) const { mem_Free(block); }
};

inline constexpr int IMAGE_USES_INDEX_0 = 0x1;    // 8-bit pictures
inline constexpr int IMAGE_POWER_OF_TWO = 0x10;   // both edges

struct GImageHeader {
    std::string name;         // 8-bit: the file name, 15 characters; 32-bit: without extension, 8 characters
    int32_t pixelCount = 0;   // of a DDS file taken over whole: its size in bytes
    int32_t flags = 0;        // IMAGE_...
    int32_t xMask = 0, yMask = 0;
    int16_t width = 0, height = 0;
    int16_t log2Width = 0, log2Height = 0;   // set for the edges 2 to 16384
};

// 32 bits a pixel: 0xAARRGGBB, rows from the top, no padding.
struct GImageRecord : GImageHeader {
    std::unique_ptr<uint32_t[], ImageMemory> pixels;
};

// A palette index for each pixel.
struct GImageRecord8 : GImageHeader {
    std::unique_ptr<uint8_t[], ImageMemory> pixels;
    uint8_t* palette = nullptr;   // 256 times blue, green, red, 0; behind the pixels in the same block
};

// What readers and writers return: 0 for success, else one of these. After any failure but IMAGE_NO_FILE the
// record of a reader is empty.
inline constexpr int IMAGE_NO_FILE = 1;                // not found, or not written
inline constexpr int IMAGE_NO_PIXELS = 2;              // none to write, no memory, or a damaged file
inline constexpr int IMAGE_WRONG_KIND = 3;             // not a PCX of 8 bits a plane
inline constexpr int MAX_IMAGE_PIXELS = 8192 * 8192;   // a file that claims more is refused
bool image_IsSizeAllowed(int width, int height);

void ClearImage8(GImageRecord8* image);
void ClearImage32(GImageRecord* image);
void FreeImage8(GImageRecord8* image);
void FreeImage32(GImageRecord* image);
bool AllocImage8(GImageRecord8* image, int width, int height);   // zeroed; false leaves the record empty
bool AllocImage32(GImageRecord* image, int width, int height);
int ImageDataSize8(const GImageRecord8& image);   // bytes, with the palette
int ImageDataSize32(const GImageRecord& image);

int ImportPCXFromPff(GImageRecord8* image, std::string_view name);
int ImportPCXFromPff32(GImageRecord* image, std::string_view name);   // 8-bit and 24-bit files
int ImportPCXFromDisk(GImageRecord8* image, std::string_view path);
int ImportPCXFromDisk32(GImageRecord* image, std::string_view path);
int ReadPCXInfoFromDisk(GImageRecord* image, std::string_view path);      // only name, size, masks and flags
int ImportTGAFromPff32(GImageRecord* image, std::string_view name);       // the file's first row is always the bottom
int ImportDDSFromPff32(GImageRecord* image, std::string_view name);       // the whole file, for LoadTextureFromMemory
int DecompressDDSFromPff32(GImageRecord* image, std::string_view name);   // its top level as pixels

// A TGA from disk as its descriptor says which row comes first; only true colour. 0, -1 or 0x80004005 (no memory).
int ReadTGAFile(GImageRecord* image, std::string_view path, int* bitsPerPixel);

int ExportPCX8(const GImageRecord8& image, std::string_view path, const uint8_t* palette = nullptr);
Bytes EncodePCX32(const GImageRecord& image);   // 24 bits: alpha is lost
int ExportPCX32(const GImageRecord& image, std::string_view path);

void FinishImage8(GImageRecord8* image, std::string_view path);   // name, edges' logarithms, masks and flags
void FinishImage32(GImageRecord* image, std::string_view path);
void ResampleImage32(GImageRecord* image, int newWidth, int newHeight);   // box-sampled, to shrink
int CopyImageRows8(const GImageRecord8& image, uint8_t* buffer, int lineLength, int rows);

// A rectangle of 32-bit pixels to draw pictures into; what lies outside is cut off.
struct PixelTarget {
    uint32_t* pixels;
    int width, height;
    int stride;   // in pixels
};
void BlitImage8(const GImageRecord8& image, const PixelTarget& target, int x, int y);
void BlitImage32(const GImageRecord& image, const PixelTarget& target, int x, int y);
