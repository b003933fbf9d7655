// Reads and writes image files: DDS, PNG, TGA and BMP.
#include "core/bytes/bytes.h"
#include "platform/gpu/gpu.h"
#include "platform/gpu/gpu_pixels.h"
#include <algorithm>
#include <cstring>
#include <png.h>

namespace {

constexpr int LARGEST_EDGE = GPU_LARGEST_PICTURE_EDGE;
// Deflate can't expand one byte to more than 1032, so this bounds what a PNG of a given length can
// hold. A file of 1,000 bytes yields at most 1,032,000 bytes, or 8,256,000 one-bit pixels.
constexpr uint64_t BEST_DEFLATE_RATIO = 1032;

// A DDS file: "DDS ", then
//   4 size 124 | 8 flags | 12 height | 16 width | 20 pitch | 24 depth | 28 levels | 76 size 32 | 80 pixel flags |
//   84 four-character code or format number | 88 bits | 92 masks: red, green, blue, alpha | 108 caps | 112 caps 2
// and from 128 the faces, each with its levels from the largest down.
constexpr uint32_t DDSD_MIPMAPCOUNT = 0x20000, DDSD_DEPTH = 0x800000;
constexpr uint32_t DDPF_ALPHAPIXELS = 1, DDPF_ALPHA = 2, DDPF_FOURCC = 4, DDPF_RGB = 0x40, DDPF_LUMINANCE = 0x20000;
constexpr uint32_t DDSCAPS_COMPLEX = 8, DDSCAPS_TEXTURE = 0x1000, DDSCAPS_MIPMAP = 0x400000;
constexpr uint32_t DDSCAPS2_CUBE = 0x200, DDSCAPS2_ALL_FACES = 0xfc00, DDSCAPS2_VOLUME = 0x200000;

// One row ties a format to the header fields that describe it. The table serves both ways:
// ReadDdsFormat searches it by fields, gpu_WriteDds by format, so a new row changes reading and
// writing together.
struct DdsFormat {
    GpuFormat format;
    uint32_t flags, bits, r, g, b, a;
};
constexpr DdsFormat ddsFormats[] = {
    {FMT_A8R8G8B8, DDPF_RGB | DDPF_ALPHAPIXELS, 32, 0xff0000, 0xff00, 0xff, 0xff000000},
    {FMT_X8R8G8B8, DDPF_RGB, 32, 0xff0000, 0xff00, 0xff, 0},
    {FMT_R8G8B8, DDPF_RGB, 24, 0xff0000, 0xff00, 0xff, 0},
    {FMT_R5G6B5, DDPF_RGB, 16, 0xf800, 0x7e0, 0x1f, 0},
    {FMT_A1R5G5B5, DDPF_RGB | DDPF_ALPHAPIXELS, 16, 0x7c00, 0x3e0, 0x1f, 0x8000},
    {FMT_X1R5G5B5, DDPF_RGB, 16, 0x7c00, 0x3e0, 0x1f, 0},
    {FMT_A4R4G4B4, DDPF_RGB | DDPF_ALPHAPIXELS, 16, 0xf00, 0xf0, 0xf, 0xf000},
    {FMT_X4R4G4B4, DDPF_RGB, 16, 0xf00, 0xf0, 0xf, 0},
    {FMT_G16R16, DDPF_RGB, 32, 0xffff, 0xffff0000, 0, 0},
    {FMT_L8, DDPF_LUMINANCE, 8, 0xff, 0, 0, 0},
    {FMT_A8L8, DDPF_LUMINANCE | DDPF_ALPHAPIXELS, 16, 0xff, 0, 0, 0xff00},
    {FMT_A8, DDPF_ALPHA, 8, 0, 0, 0, 0xff},
};

// Expects the reader at byte 80 and takes seven words, which leaves it at 108. Running past the
// end isn't tested here; ReadDds tests for it before it uses the format.
GpuFormat ReadDdsFormat(ByteReader& r) {
    uint32_t flags = r.U32(), code = r.U32(), bits = r.U32(), red = r.U32(), green = r.U32(), blue = r.U32(),
             alpha = r.U32();
    // GpuFormat uses the file's own numbers for these formats, so a known code is simply cast: the
    // letters "DXT1" are FMT_DXT1, and 111 is FMT_R16F.
    if (flags & DDPF_FOURCC) {
        bool known = gpu_IsDxt(code) || code == FMT_R16F || code == FMT_R32F || code == FMT_A16B16G16R16F;
        return known ? static_cast<GpuFormat>(code) : FMT_UNKNOWN;
    }
    for (const DdsFormat& f : ddsFormats) {
        uint32_t kind = DDPF_RGB | DDPF_LUMINANCE | DDPF_ALPHA | DDPF_ALPHAPIXELS;
        // A mask counts only where the row's kind gives it meaning. A 32-bit file without the
        // alpha flag is FMT_X8R8G8B8 even if its alpha mask holds 0xff000000; grey rows compare
        // red alone among the colours, and alpha-only rows compare no colour.
        bool alphaMatters = f.flags & (DDPF_ALPHAPIXELS | DDPF_ALPHA);
        if ((flags & kind) == f.flags && bits == f.bits && (alphaMatters ? alpha == f.a : true) &&
            (f.flags == DDPF_ALPHA || (red == f.r && (f.flags & DDPF_LUMINANCE || (green == f.g && blue == f.b)))))
            return f.format;
    }
    return FMT_UNKNOWN;
}

// Succeeds only if the file holds all levels of all faces. On failure out may be partly filled;
// gpu_ReadImageFile empties it.
bool ReadDds(std::span<const uint8_t> file, GpuImageFile* out) {
    ByteReader r(file);
    r.Seek(8);
    uint32_t flags = r.U32(), height = r.U32(), width = r.U32();
    // The stored pitch is passed over, because level sizes are computed from the format and the
    // edges.
    r.U32();
    uint32_t depth = r.U32(), levels = r.U32();
    r.Seek(80);
    GpuFormat format = ReadDdsFormat(r);
    r.Seek(108);
    r.U32();
    uint32_t caps2 = r.U32();
    r.Seek(128);
    if (r.Failed() || format == FMT_UNKNOWN || !width || !height || width > LARGEST_EDGE || height > LARGEST_EDGE)
        return false;

    bool cube = caps2 & DDSCAPS2_CUBE, volume = caps2 & DDSCAPS2_VOLUME;
    // A cube must be square and bring all six faces: faces are told apart only by their position
    // in the file, so a missing one would shift those after it.
    if (cube && (width != height || (caps2 & DDSCAPS2_ALL_FACES) != DDSCAPS2_ALL_FACES)) return false;
    if (!volume) depth = 1;
    if (depth == 0 || depth > 2048) return false;
    out->format = format;
    out->width = static_cast<int>(width), out->height = static_cast<int>(height), out->depth = static_cast<int>(depth);
    int full = gpu_FullLevelCount(out->width, out->height, out->depth);
    // The level count is believed only if its flag is set and it isn't 0; otherwise there is one
    // level. The limit of 32 keeps the cast positive: 0xffffffff would become -1 and pass the test
    // below, while 32 is more than any int edge can be halved to.
    int count = flags & DDSD_MIPMAPCOUNT && levels > 0 ? static_cast<int>(std::min<uint32_t>(levels, 32)) : 1;
    if (count > full) return false;

    out->faces.resize(cube ? 6 : 1);
    for (auto& face : out->faces)
        for (int l = 0; l < count; ++l) {
            // Each edge halves on its own and stops at 1, so 8 x 2 gives 8 x 2, 4 x 1, 2 x 1 and 1
            // x 1.
            int w = std::max(1, out->width >> l), h = std::max(1, out->height >> l), d = std::max(1, out->depth >> l);
            // Levels follow each other without gaps, so each Take must have exactly the size of
            // its level, and the loops must run in file order. The bytes are then copied, so the
            // result doesn't depend on the file's memory.
            std::span<const uint8_t> bytes = r.Take(gpu_LevelBytes(format, w, h, d));
            if (r.Failed()) return false;
            face.push_back({format, w, h, d, gpu_RowBytes(format, w), {bytes.begin(), bytes.end()}});
        }
    return true;
}

// Stores a picture with a single face and level. It appends to the face, so out must come in
// empty, and it reads the sizes before the move.
void SetPlain(GpuImageFile* out, GpuPixels pixels) {
    out->format = pixels.format;
    out->width = pixels.width, out->height = pixels.height, out->depth = 1;
    out->faces.resize(1);
    out->faces[0].push_back(std::move(pixels));   // a list in braces would copy them
}

bool ReadPng(std::span<const uint8_t> file, GpuImageFile* out) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return false;
    image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;   // or 16-bit channels without a gamma would be taken for linear
    // A pixel takes one bit at least before it is packed: a larger size is a lie, and nothing is allocated for it.
    bool sound = image.width <= LARGEST_EDGE && image.height <= LARGEST_EDGE &&
                 uint64_t{image.width} * image.height <= file.size() * BEST_DEFLATE_RATIO * 8;
    GpuPixels pixels;
    if (sound) {
        // The alpha flag has to be read before the next line replaces the format. Both cases
        // decode to four bytes per pixel in blue, green, red, alpha order; only the label tells
        // whether the fourth byte counts.
        bool alpha = image.format & PNG_FORMAT_FLAG_ALPHA;
        image.format = PNG_FORMAT_BGRA;
        pixels = gpu_NewPixels(alpha ? FMT_A8R8G8B8 : FMT_X8R8G8B8, static_cast<int>(image.width),
                               static_cast<int>(image.height));
        // A row stride of 0 tells libpng that rows follow each other without padding, so the pitch
        // must be four times the width.
        sound = png_image_finish_read(&image, nullptr, pixels.bytes.data(), 0, nullptr) && !PNG_IMAGE_FAILED(image);
    }
    // There is no return between the successful start of reading and this line, so libpng's memory
    // is released even when the size was refused and nothing was decoded.
    png_image_free(&image);
    if (sound) SetPlain(out, std::move(pixels));
    return sound;
}

// Full-colour and grey pictures of 8, 16, 24 and 32 bits, plain or with run lengths.
bool ReadTga(std::span<const uint8_t> file, GpuImageFile* out) {
    // TGA has no signature at its start, so the tests on type, palette and size below are all that
    // tells such a picture from other data.
    ByteReader r(file);
    int idLength = r.U8(), palette = r.U8(), type = r.U8();
    // Passes over the palette description (5 bytes) and the picture's origin (4 bytes).
    r.Skip(9);
    int width = r.U16(), height = r.U16(), bits = r.U8(), descriptor = r.U8();
    r.Skip(static_cast<size_t>(idLength));
    bool runs = type == 10 || type == 11, grey = type == 3 || type == 11;
    if (r.Failed() || palette != 0 || !(type == 2 || type == 3 || runs) || !width || !height || width > LARGEST_EDGE ||
        height > LARGEST_EDGE)
        return false;
    GpuFormat format = grey && bits == 8                     ? FMT_L8
                       : !grey && bits == 32                 ? FMT_A8R8G8B8
                       : !grey && bits == 24                 ? FMT_R8G8B8
                       : !grey && (bits == 16 || bits == 15) ? FMT_X1R5G5B5
                                                             : FMT_UNKNOWN;
    if (format == FMT_UNKNOWN) return false;
    size_t each = static_cast<size_t>(gpu_BytesPerPixel(format)),
           total = static_cast<size_t>(width) * static_cast<size_t>(height);
    if (!runs && !r.Fits(total, each)) return false;
    // A packet of one head byte and one pixel yields at most 128 pixels. A 256 x 256 picture of 32
    // bits needs at least 512 packets of 5 bytes, so a file with fewer than 2,560 left is refused
    // before memory is reserved.
    if (runs && !r.Fits(total / 128, 1 + each)) return false;   // the best that runs can do

    Bytes packed;
    packed.reserve(total * each);
    // A plain picture passes once, with a head of 0 and all its pixels as the count. With runs,
    // the low seven bits plus one are the count and the top bit means one pixel repeated: 0x83 is
    // four copies of the next pixel, 0x03 four separate pixels.
    while (packed.size() < total * each && !r.Failed()) {
        size_t left = total - packed.size() / each;
        uint8_t head = runs ? r.U8() : uint8_t{0};
        // Cutting the count to what is left keeps a last packet that overshoots from making packed
        // larger than the picture.
        size_t count = runs ? std::min<size_t>(left, (head & 127) + size_t{1}) : left;
        std::span<const uint8_t> taken = r.Take(head & 128 ? each : count * each);
        for (size_t i = 0; i < (head & 128 ? count : 1); ++i) packed.insert(packed.end(), taken.begin(), taken.end());
    }
    if (r.Failed()) return false;
    GpuPixels pixels = gpu_NewPixels(format, width, height);
    // The pitch also serves as the row length within packed, which holds only if it is exactly the
    // width times the pixel size. Without bit 0x20 in the descriptor the bottom row comes first,
    // so rows are turned over.
    size_t row = static_cast<size_t>(pixels.pitch);
    for (size_t y = 0, h = static_cast<size_t>(height); y < h; ++y)
        std::memcpy(pixels.bytes.data() + y * row, packed.data() + (descriptor & 0x20 ? y : h - 1 - y) * row, row);
    SetPlain(out, std::move(pixels));
    return true;
}

// Uncompressed pictures of 24 and 32 bits.
bool ReadBmp(std::span<const uint8_t> file, GpuImageFile* out) {
    ByteReader r(file);
    r.Seek(10);
    uint32_t start = r.U32(), header = r.U32();
    int width = r.I32(), height = r.I32();
    r.U16();
    int bits = r.U16();
    uint32_t compression = r.U32();
    bool topDown = height < 0;
    if (r.Failed() || header < 40 || (compression != 0 && compression != 3) || (bits != 24 && bits != 32) ||
        width <= 0 || width > LARGEST_EDGE || height == 0 || height < -LARGEST_EDGE || height > LARGEST_EDGE)
        return false;
    // The range test above has already refused the lowest int, which std::abs couldn't turn
    // positive. A negative height only meant that the top row comes first.
    height = std::abs(height);
    GpuFormat format = bits == 24 ? FMT_R8G8B8 : FMT_X8R8G8B8;
    // Stored rows are padded to a multiple of four bytes: five pixels of 24 bits take 15 bytes and
    // are stored as 16.
    size_t row = static_cast<size_t>(gpu_RowBytes(format, width)), stored = (row + 3) / 4 * 4;
    r.Seek(start);
    // All rows are checked for at once, because the loop below copies from Take without testing
    // each result.
    if (r.Failed() || !r.Fits(static_cast<uint64_t>(height), stored)) return false;
    GpuPixels pixels = gpu_NewPixels(format, width, height);
    for (int y = 0; y < height; ++y)
        std::memcpy(pixels.bytes.data() + static_cast<size_t>(topDown ? y : height - 1 - y) * row,
                    r.Take(stored).data(), row);
    SetPlain(out, std::move(pixels));
    return true;
}

// Writes 24 bits per pixel whatever the source format, so alpha is lost. The positive height in
// the header announces the bottom row first, which is why the loop runs backwards.
Bytes WriteBmp(const GpuPixels& pixels) {
    GpuPixels p = gpu_ConvertPixels(pixels, FMT_R8G8B8);
    // The outer remainder turns a padding of 4 into 0: a row of 12 bytes gets none, one of 15 gets
    // 1.
    size_t row = static_cast<size_t>(gpu_RowBytes(FMT_R8G8B8, p.width)), padding = (4 - row % 4) % 4;
    uint32_t size = static_cast<uint32_t>((row + padding) * static_cast<size_t>(p.height));
    ByteWriter w;
    w.U8('B'), w.U8('M'), w.U32(54 + size), w.U32(0), w.U32(54);
    w.U32(40), w.I32(p.width), w.I32(p.height), w.U16(1), w.U16(24), w.U32(0), w.U32(size), w.Zeros(16);
    for (int y = p.height - 1; y >= 0; --y) {
        w.Put(p.bytes.data() + static_cast<size_t>(y) * static_cast<size_t>(p.pitch), row);
        w.Zeros(padding);
    }
    return w.Release();
}

// Writes an uncompressed picture of 32 bits whatever the source format. The pixels go out in one
// piece, so the converted rows must have no padding.
Bytes WriteTga(const GpuPixels& pixels) {
    GpuPixels p = gpu_ConvertPixels(pixels, FMT_A8R8G8B8);
    ByteWriter w;
    w.U8(0), w.U8(0), w.U8(2), w.Zeros(9), w.U16(static_cast<uint32_t>(p.width)),
        w.U16(static_cast<uint32_t>(p.height));
    w.U8(32), w.U8(0x28);   // eight bits of alpha, top row first
    w.Put(p.bytes);
    return w.Release();
}

Bytes WritePng(const GpuPixels& pixels) {
    GpuPixels p = gpu_ConvertPixels(pixels, FMT_A8R8G8B8);
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(p.width), image.height = static_cast<png_uint_32>(p.height);
    image.format = PNG_FORMAT_BGRA;
    png_alloc_size_t size = 0;
    // This libpng macro takes image and size by name and sets size to the bytes needed. The second
    // call does the writing and sets size to what it really used, to which the result is then cut.
    // Either failure gives an empty result.
    if (!png_image_write_get_memory_size(image, size, 0, p.bytes.data(), 0, nullptr)) return {};
    Bytes out(size);
    if (!png_image_write_to_memory(&image, out.data(), &size, 0, p.bytes.data(), 0, nullptr)) return {};
    out.resize(size);
    return out;
}

}   // namespace

// Picks the reader by the first bytes and leaves what has no known signature to ReadTga, which
// must therefore come last. On failure out is empty, whatever a reader had already stored.
bool gpu_ReadImageFile(std::span<const uint8_t> file, GpuImageFile* out) {
    *out = {};
    auto starts = [&](std::string_view text) {
        return file.size() >= text.size() && std::memcmp(file.data(), text.data(), text.size()) == 0;
    };
    bool read = starts("DDS ")      ? ReadDds(file, out)
                : starts("\x89PNG") ? ReadPng(file, out)
                : starts("BM")      ? ReadBmp(file, out)
                                    : ReadTga(file, out);
    if (!read) *out = {};
    return read;
}

// Returns nothing if there is no first face or level. The level count comes from the first face,
// so the others must have as many; exactly six faces make a cube.
Bytes gpu_WriteDds(const GpuImageFile& image) {
    if (image.faces.empty() || image.faces[0].empty()) return {};
    uint32_t levels = static_cast<uint32_t>(image.faces[0].size());
    bool cube = image.faces.size() == 6, volume = image.depth > 1;
    // A format without a row in the table is written with its own number as the four-character
    // code, which is how ReadDdsFormat recognises the DXT and floating-point formats.
    DdsFormat format{image.format, DDPF_FOURCC, 0, 0, 0, 0, 0};
    for (const DdsFormat& f : ddsFormats)
        if (f.format == image.format) format = f;

    ByteWriter w;
    w.Text("DDS", 4);
    // Puts the signature in place: low byte first, the number spells D, D, S and a space, which
    // gpu_ReadImageFile looks for.
    w.Patch32(0, 0x20534444);
    w.U32(124);
    w.U32(0x1007 | (levels > 1 ? DDSD_MIPMAPCOUNT : 0) | (volume ? DDSD_DEPTH : 0) |
          (gpu_IsDxt(image.format) ? 0x80000 : 8));
    w.I32(image.height), w.I32(image.width);
    // DXT formats store the size of the whole largest level here, others that of one row, in step
    // with the flag chosen just above.
    w.U32(gpu_IsDxt(image.format) ? static_cast<uint32_t>(gpu_LevelBytes(image.format, image.width, image.height))
                                  : static_cast<uint32_t>(gpu_RowBytes(image.format, image.width)));
    w.U32(volume ? static_cast<uint32_t>(image.depth) : 0), w.U32(levels), w.Zeros(44);
    w.U32(32), w.U32(format.flags), w.U32(format.flags == DDPF_FOURCC ? uint32_t{image.format} : 0);
    w.U32(format.bits), w.U32(format.r), w.U32(format.g), w.U32(format.b), w.U32(format.a);
    w.U32(DDSCAPS_TEXTURE | (levels > 1 ? DDSCAPS_MIPMAP | DDSCAPS_COMPLEX : 0) |
          (cube || volume ? DDSCAPS_COMPLEX : 0));
    w.U32((cube ? DDSCAPS2_CUBE | DDSCAPS2_ALL_FACES : 0) | (volume ? DDSCAPS2_VOLUME : 0));
    // Fills the header up to byte 128, where ReadDds expects the first face.
    w.Zeros(12);
    for (const auto& face : image.faces)
        for (const GpuPixels& level : face) w.Put(level.bytes);
    return w.Release();
}

// Only DDS keeps the pixel format; the other kinds convert first. An unknown kind gives an empty
// result, as a failed PNG does.
Bytes gpu_WritePicture(const GpuPixels& pixels, int fileKind) {
    switch (fileKind) {
    case FILE_BMP:
        return WriteBmp(pixels);
    case FILE_TGA:
        return WriteTga(pixels);
    case FILE_PNG:
        return WritePng(pixels);
    case FILE_DDS:
        return gpu_WriteDds({pixels.format, pixels.width, pixels.height, 1, {{pixels}}});
    default:
        return {};
    }
}

int gpu_LoadTexture(GpuDevice& device, std::span<const uint8_t> data, const GpuLoadOptions& options, GpuTextureRef* out,
                    GpuTextureInfo* file) {
    *out = nullptr;
    GpuImageFile image;
    if (!gpu_ReadImageFile(data, &image)) return GPU_FAILED;
    GpuTextureInfo info;
    info.kind = image.faces.size() == 6 ? GpuTextureKind::Cube
                : image.depth > 1       ? GpuTextureKind::Volume
                                        : GpuTextureKind::Plain;
    info.width = image.width, info.height = image.height, info.depth = image.depth;
    info.levels = static_cast<int>(image.faces[0].size());
    info.format = image.format;
    // Handed out before the options apply, so the caller learns what the file holds, not what the
    // texture became. It is filled even if creating the texture then fails.
    if (file) *file = info;

    if (options.levels >= 0) info.levels = options.levels;
    if (options.format != FMT_UNKNOWN) info.format = options.format;
    int result = device.CreateTexture(info, out);
    // Only a format or shape the adapter lacks earns a second try, with 32-bit colour; other
    // failures go straight back to the caller.
    if (result == GPU_NOT_AVAILABLE) {
        info.format = FMT_A8R8G8B8;
        result = device.CreateTexture(info, out);
    }
    if (result != GPU_OK) return result;
    for (size_t f = 0; f < image.faces.size() && result == GPU_OK; ++f)
        for (int l = 0; l < (*out)->info.levels && result == GPU_OK; ++l) {
            auto& levels = image.faces[f];
            // Levels the file lacks are made by halving the one before. As l grows by one,
            // comparing for equality is enough: an 8 x 8 file with one level fills a four-level
            // texture with 4 x 4, 2 x 2 and 1 x 1. Levels beyond the texture's count are ignored.
            if (static_cast<size_t>(l) == levels.size()) levels.push_back(gpu_HalvePixels(levels.back()));
            result = device.WriteSurface({*out, static_cast<int>(f), l}, levels[static_cast<size_t>(l)]);
        }
    // Drops a texture that was only partly filled, so the caller gets either all levels or null.
    if (result != GPU_OK) *out = nullptr;
    return result;
}

// Copies each level of each face into the layout that gpu_WriteDds takes. If a read fails, out
// keeps the sizes and the levels read so far, so it is complete only on GPU_OK.
int gpu_ReadTexture(GpuDevice& device, const GpuTextureRef& texture, GpuImageFile* out) {
    *out = {};
    if (!texture) return GPU_BAD_CALL;
    const GpuTextureInfo& info = texture->info;
    out->format = info.format;
    out->width = info.width, out->height = info.height, out->depth = info.depth;
    out->faces.resize(info.kind == GpuTextureKind::Cube ? 6 : 1);
    for (size_t f = 0; f < out->faces.size(); ++f)
        for (int l = 0; l < info.levels; ++l) {
            GpuPixels pixels;
            int result = device.ReadSurface({texture, static_cast<int>(f), l}, &pixels);
            if (result != GPU_OK) return result;
            out->faces[f].push_back(std::move(pixels));
        }
    return GPU_OK;
}
