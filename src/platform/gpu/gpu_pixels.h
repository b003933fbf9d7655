// Pictures in memory, in the formats of textures: conversion, DXT coding, mip levels, DDS and picture files.
// Works without a device. Rows run from the top.
#pragma once
#include "core/bytes/bytes.h"
#include "platform/gpu/gpu_codes.h"

struct GpuPixels {
    GpuFormat format = FMT_UNKNOWN;
    int width = 0, height = 0, depth = 1;
    int pitch = 0;   // bytes from one row to the next; for DXT from one row of 4 x 4 blocks to the next
    Bytes bytes;
};

bool gpu_IsDxt(uint32_t format);
bool gpu_IsDepth(uint32_t format);
int gpu_BytesPerPixel(uint32_t format);         // 0 for DXT and unknown formats
int gpu_RowBytes(uint32_t format, int width);   // of a packed row (DXT: of a row of blocks)
size_t gpu_LevelBytes(uint32_t format, int width, int height, int depth = 1);
int gpu_FullLevelCount(int width, int height, int depth = 1);   // down to 1 x 1 x 1

GpuPixels gpu_NewPixels(GpuFormat format, int width, int height, int depth = 1);         // packed, zero
GpuPixels gpu_WrapPixels(GpuFormat format, int width, int height, const void* packed);   // a copy

// Missing channels read 1, except the colour of A8: 0. L8 and A8L8 repeat grey. Fails (empty) for depth formats.
GpuPixels gpu_ConvertPixels(const GpuPixels& from, GpuFormat format);
GpuPixels gpu_HalvePixels(const GpuPixels& from);   // box filter; an edge of 1 stays 1; same format

// A whole image file: every face (1 or 6) with all its levels, [face][level].
struct GpuImageFile {
    GpuFormat format = FMT_UNKNOWN;
    int width = 0, height = 0, depth = 1;
    std::vector<std::vector<GpuPixels>> faces;
};
inline constexpr int GPU_LARGEST_PICTURE_EDGE = 8192;   // a file that claims more is refused
// DDS (2D, cube, volume), PNG, TGA and BMP. False for a file that is damaged or of another kind.
bool gpu_ReadImageFile(std::span<const uint8_t> file, GpuImageFile* out);
Bytes gpu_WriteDds(const GpuImageFile& image);
enum GpuFileKind {
    FILE_BMP = 0,
    FILE_TGA = 2,
    FILE_PNG = 3,
    FILE_DDS = 4
};                                                               // the numbers that snapshots are asked with
Bytes gpu_WritePicture(const GpuPixels& pixels, int fileKind);   // empty for other kinds
