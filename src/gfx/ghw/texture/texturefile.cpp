// Textures from image files: DDS with the levels it brings, others as 32-bit pictures.
#include "core/files/files.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/texture/texture.h"
#include <cstring>

// The fields of a DDS file that are read or changed here, as offsets from its start.
enum DdsOffset {
    DDS_FLAGS = 8,
    DDS_HEIGHT = 12,
    DDS_WIDTH = 16,
    DDS_LINEAR_SIZE = 20,
    DDS_LEVELS = 28,
    DDS_CODE = 84,
    DDS_CAPS = 108,
    // The 4 bytes of "DDS " and a header of 124 bytes come before the first block.
    DDS_DATA = 128,
};
static constexpr uint32_t DDS_HAS_LEVEL_COUNT = 0x20000, DDS_CAPS_MIPMAP = 0x400000;

static uint32_t Get32(const uint8_t* at) {
    // The top byte is widened first, since 128 or more shifted by 24 does not fit an int.
    return at[0] | at[1] << 8 | at[2] << 16 | static_cast<uint32_t>(at[3]) << 24;
}
static void Put32(uint8_t* at, uint32_t v) {
    for (int i = 0; i < 4; ++i) at[i] = static_cast<uint8_t>(v >> (8 * i));
}

// DXT1 reads a block whose first end point is not the larger as one with transparent pixels; DXT5 does not.
static void MakeOpaqueBlock(uint8_t* block) {
    int first = block[0] | block[1] << 8, second = block[2] | block[3] << 8;
    // Equal end points cannot be put in order. Code 0 for all 16 pixels picks the first colour and
    // avoids code 3, which would be transparent.
    if (first == second) {
        std::memset(block + 4, 0, 4);
    } else if (first < second) {
        std::swap(block[0], block[2]);
        std::swap(block[1], block[3]);
        // With the ends swapped, codes 0 and 1 change places, and so do 2 and 3, so each pixel
        // keeps its colour. Flipping the low bit of every 2-bit code does that: 0xE4 becomes 0xB1.
        Put32(block + 4, Get32(block + 4) ^ 0x55555555);
    }
}

// All checks come before the first write, so a result of 0 means the image is unchanged.
int Ghw::ReduceDXT5ToDXT1(void* image, size_t size) {
    auto* file = static_cast<uint8_t*>(image);
    if (size < DDS_DATA || std::memcmp(file + DDS_CODE, "DXT5", 4) != 0) return 0;
    uint32_t levels = 1;
    // The level count is used only if both header flags vouch for it; otherwise the file counts as
    // one level.
    if (Get32(file + DDS_CAPS) & DDS_CAPS_MIPMAP && Get32(file + DDS_FLAGS) & DDS_HAS_LEVEL_COUNT)
        levels = Get32(file + DDS_LEVELS);
    uint64_t width = Get32(file + DDS_WIDTH), height = Get32(file + DDS_HEIGHT);
    if (levels < 1 || levels > 32 || width == 0 || height == 0 || width > 65536 || height > 65536) return 0;

    auto blocksOf = [&](uint32_t level) {
        uint64_t w = std::max<uint64_t>(1, width >> level), h = std::max<uint64_t>(1, height >> level);
        // Edges are rounded up to whole blocks: 10 x 6 pixels take 3 x 2 blocks.
        return ((w + 3) / 4) * ((h + 3) / 4);
    };
    uint64_t blocks = 0;
    // Stops after the 1 x 1 level, whatever the header says: 256 x 256 with 12 levels declared
    // counts 9.
    for (uint32_t level = 0; level < levels && (width | height) >> level; ++level) blocks += blocksOf(level);
    // Every block of 16 bytes must lie within the image, or the loops below would leave it.
    if (blocks > (size - DDS_DATA) / 16) return 0;
    for (uint64_t i = 0; i < blocksOf(0); ++i) {
        const uint8_t* alpha = file + DDS_DATA + i * 16;
        if (alpha[0] != 255 || alpha[1] != 255) return 0;
    }
    // Keeps the colour half of each block and closes the gaps. This must go from front to back:
    // block 3 is read at 56 and written at 24, so no unread block is overwritten. The buffer keeps
    // its length.
    for (uint64_t i = 0; i < blocks; ++i) {
        uint8_t* to = file + DDS_DATA + i * 8;
        std::memmove(to, file + DDS_DATA + i * 16 + 8, 8);
        MakeOpaqueBlock(to);
    }
    Put32(file + DDS_LINEAR_SIZE, Get32(file + DDS_LINEAR_SIZE) / 2);
    std::memcpy(file + DDS_CODE, "DXT1", 4);
    return 1;
}

static int FileLevels(uint32_t flags) { return flags & TEX_ONE_LEVEL ? 1 : flags & TEX_THREE_LEVELS ? 3 : 4; }

void GTex2D::LoadFromFile(std::string_view path, uint32_t creationFlags) {
    if (creationFlags & TEX_EMPTY) return;
    Release();
    bool asFile = creationFlags & TEX_AS_FILE;
    levels = asFile ? 0 : FileLevels(creationFlags);
    Bytes file;
    GpuTextureRef made;
    if (!Ghw::device.device || !file_ReadDiskAll(path, &file)) return;
    gpu_LoadTexture(*Ghw::device.device, file, {levels, asFile ? FMT_UNKNOWN : FMT_A8R8G8B8}, &made);
    Adopt(std::move(made));
}

// Anything that is not DXT passes, including the 0 that InitFromMemory uses for files other than
// DDS.
static bool CanStore(uint32_t format) {
    switch (format) {
    case FMT_DXT1:
        return Ghw::HasDXT1();
    case FMT_DXT2:
    case FMT_DXT3:
        return Ghw::HasDXT3();
    case FMT_DXT4:
    case FMT_DXT5:
        return Ghw::HasDXT5();
    }
    return true;
}

// Leaves out the largest levels of a file, and decompresses what the adapter cannot store. The limits of the flags
// only count here: a file that is taken whole keeps its size.
static GpuTextureRef Reduced(const GpuImageFile& file, uint32_t flags, int drop) {
    bool decompress = !CanStore(file.format);
    std::vector<GpuPixels> chain = file.faces[0];
    // Once decompressed, the chain is extended down to 1 x 1, so that there are smaller levels to
    // drop to even if the file has only one.
    if (decompress)
        for (GpuPixels& level : chain) level = gpu_ConvertPixels(level, FMT_A8R8G8B8);
    while (decompress && (chain.back().width > 1 || chain.back().height > 1))
        chain.push_back(gpu_HalvePixels(chain.back()));

    // The levels already dropped for TEX_HALF or TEX_QUARTER count towards the limit, unlike in
    // PickSize: 1024 with TEX_MAX_512 and TEX_HALF ends at 512 here.
    int limit = Ghw::GetTextureLimit();
    if (flags & TEX_MAX_512) limit = std::min(limit, 512);
    if (flags & TEX_MAX_256) limit = std::min(limit, 256);
    if (flags & TEX_MAX_128) limit = std::min(limit, 128);
    while (std::max(file.width >> drop, file.height >> drop) > limit) ++drop;
    int levels = static_cast<int>(chain.size());
    // For example, 3 levels and a drop of 2 give 3 <= 3: a file stored as it is then keeps all its
    // levels, while a decompressed one starts at its last.
    if (levels <= drop + 1) drop = decompress ? levels - 1 : 0;   // nothing smaller in the file: all of it

    const GpuPixels& top = chain[static_cast<size_t>(drop)];
    GpuTextureInfo info{GpuTextureKind::Plain, top.width, top.height, 1, levels - drop, top.format};
    GpuTextureRef made;
    if (Ghw::device.device->CreateTexture(info, &made) != GPU_OK) return nullptr;
    for (int i = 0; i < made->info.levels; ++i)
        Ghw::device.device->WriteSurface({made, 0, i}, chain[static_cast<size_t>(drop + i)]);
    return made;
}

void GTex2D::InitFromMemory(const void* data, size_t size, uint32_t creationFlags) {
    if (creationFlags & TEX_EMPTY) return;
    Release();
    if (!data || !Ghw::device.device) return;
    auto* bytesOfFile = static_cast<const uint8_t*>(data);
    GpuTextureRef made;
    if (!(creationFlags & TEX_AS_FILE)) {
        levels = FileLevels(creationFlags);
        gpu_LoadTexture(*Ghw::device.device, {bytesOfFile, size}, {levels, FMT_A8R8G8B8}, &made);
        Adopt(std::move(made));
        return;
    }

    levels = 0;
    // A copy, because the reduction below rewrites the image in place and the caller's data is
    // const.
    Bytes file(bytesOfFile, bytesOfFile + size);
    // Must come before the format code is read, since it may turn DXT5 into DXT1.
    if (Ghw::HasDXT1() && !Ghw::device.quirks.coarseDxt1) Ghw::ReduceDXT5ToDXT1(file.data(), file.size());
    int drop = creationFlags & TEX_QUARTER ? 2 : creationFlags & TEX_HALF ? 1 : 0;
    uint32_t storedAs =
        file.size() >= DDS_DATA && std::memcmp(file.data(), "DDS ", 4) == 0 ? Get32(&file[DDS_CODE]) : 0;
    // The loader gets the file whole here, without a size limit. Only a drop or a format the
    // adapter cannot store leads to Reduced, and TEX_READABLE rules that out.
    if (creationFlags & TEX_READABLE || (drop == 0 && CanStore(storedAs))) {
        gpu_LoadTexture(*Ghw::device.device, file, {levels, FMT_UNKNOWN}, &made);
    } else {
        GpuImageFile image;
        if (gpu_ReadImageFile(file, &image) && !image.faces.empty() && !image.faces[0].empty())
            made = Reduced(image, creationFlags, drop);
        else
            Ghw::LogF("GTex2D::InitFromMemory failed during D3DX call (%08x) line %d",
                      static_cast<unsigned>(GPU_FAILED), CanStore(storedAs) ? 877 : 813);
        levels = CanStore(storedAs) ? -1 : 0;
    }
    Adopt(std::move(made));
}
