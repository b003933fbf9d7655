// DDS files in picture records: as they are, for the texture code, or decoded.
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/image/image.h"
#include "platform/gpu/gpu_pixels.h"
#include <algorithm>

static_assert(GPU_LARGEST_PICTURE_EDGE * GPU_LARGEST_PICTURE_EDGE == MAX_IMAGE_PIXELS);

static int Damaged(std::string_view name) {
    log_Problem("%.*s: damaged DDS picture", static_cast<int>(name.size()), name.data());
    return IMAGE_NO_PIXELS;
}

// The record takes over the unpacked file as it is, header included, so `pixels` does not point at
// plain pixels and pixelCount is a number of bytes. Width and height are not set. A missing file
// leaves the record's old picture alone.
int ImportDDSFromPff32(GImageRecord* image, std::string_view name) {
    if (!file_ExistsAny(name)) return IMAGE_NO_FILE;
    FreeImage32(image);
    int size = 0;
    void* file = file_Load(name, &size);
    if (!file) return IMAGE_NO_PIXELS;
    file = DeCompressBFC(file, size, &size);
    if (size == 0) {
        // Freed by hand, because the record does not own the block yet.
        mem_Free(file);
        return Damaged(name);
    }
    mem_SetTag(file, "ImportDDSFromPff32");
    image->pixels.reset(static_cast<uint32_t*>(file));
    image->pixelCount = size;
    return 0;
}

int DecompressDDSFromPff32(GImageRecord* image, std::string_view name) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return IMAGE_NO_FILE;
    // Comes after the read, so the old picture survives a missing file; a failure further down
    // leaves the record empty.
    FreeImage32(image);
    GpuImageFile picture;
    if (!bfc_Unpack(&file) || !gpu_ReadImageFile(file, &picture)) return Damaged(name);
    GpuPixels pixels = gpu_ConvertPixels(picture.faces[0][0], FMT_A8R8G8B8);
    if (pixels.bytes.empty()) return Damaged(name);
    if (!AllocImage32(image, pixels.width, pixels.height)) return IMAGE_NO_PIXELS;
    mem_SetTag(image->pixels.get(), "DecompressDDSFromPff32_B");

    // Goes row by row, because source rows lie `pitch` bytes apart and the record's rows are
    // packed.
    for (int y = 0; y < pixels.height; ++y) {
        ByteReader row(pixels.bytes.data() + static_cast<size_t>(y) * static_cast<size_t>(pixels.pitch),
                       static_cast<size_t>(pixels.width) * 4);
        uint32_t* out = &image->pixels[static_cast<size_t>(y * pixels.width)];
        std::generate_n(out, pixels.width, [&] { return row.U32(); });
    }
    return 0;
}
