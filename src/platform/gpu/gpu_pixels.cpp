/*
 * Pixels change format through one common step: Decode turns a pixel into four floats, red first,
 * and Encode packs them into the target format. Formats whose channels are whole numbers are
 * described by the layouts table; float formats are handled in code by the same two functions. DXT
 * pictures are unpacked to or packed from A8R8G8B8 block by block around that step. Halving works
 * on bytes for common 32-bit textures and through Decode and Encode for the rest. Sizes come from
 * gpu_RowBytes and gpu_LevelBytes, so allocation and block walking agree on one packed
 * arrangement.
 */
#include "platform/gpu/gpu_pixels.h"
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <squish.h>
#include <utility>

namespace {

// Where a channel lies in a pixel of up to 32 bits.
struct Channel {
    // Zero bits means that the format lacks the channel: ReadChannel then gives a substitute and
    // WriteChannel leaves nothing in the pixel.
    int shift = 0, bits = 0;
};
struct Layout {
    GpuFormat format;
    int bytes;
    Channel r, g, b, a;
    bool grey = false;   // red is the luminance
};
// Shifts count from the lowest bit of the pixel read lowest byte first, so A8R8G8B8 lies in memory
// as blue, green, red, alpha.
constexpr Layout layouts[] = {
    {FMT_R8G8B8, 3, {16, 8}, {8, 8}, {0, 8}, {}},
    {FMT_A8R8G8B8, 4, {16, 8}, {8, 8}, {0, 8}, {24, 8}},
    {FMT_X8R8G8B8, 4, {16, 8}, {8, 8}, {0, 8}, {}},
    {FMT_R5G6B5, 2, {11, 5}, {5, 6}, {0, 5}, {}},
    {FMT_X1R5G5B5, 2, {10, 5}, {5, 5}, {0, 5}, {}},
    {FMT_A1R5G5B5, 2, {10, 5}, {5, 5}, {0, 5}, {15, 1}},
    {FMT_A4R4G4B4, 2, {8, 4}, {4, 4}, {0, 4}, {12, 4}},
    {FMT_X4R4G4B4, 2, {8, 4}, {4, 4}, {0, 4}, {}},
    {FMT_A8, 1, {}, {}, {}, {0, 8}},
    {FMT_G16R16, 4, {0, 16}, {16, 16}, {}, {}},
    {FMT_L8, 1, {0, 8}, {}, {}, {}, true},
    {FMT_A8L8, 2, {0, 8}, {}, {}, {8, 8}, true},
};

// Null for float, DXT, depth and unknown formats; Decode and Encode take null as the sign to look
// at the format itself.
const Layout* LayoutOf(uint32_t format) {
    for (const Layout& l : layouts)
        if (l.format == format) return &l;
    return nullptr;
}

using Color = std::array<float, 4>;

float HalfToFloat(uint16_t h) {
    float sign = h & 0x8000 ? -1.0f : 1.0f;
    int exponent = h >> 10 & 31, mantissa = h & 1023;
    // Exponent 0 has no hidden leading bit: the mantissa counts steps of 2^-24, which also covers
    // zero.
    if (exponent == 0) return sign * std::ldexp(static_cast<float>(mantissa), -24);
    // The hidden bit is the 1024. For 0x3c00 the exponent is 15 and the mantissa 0, so 1024 x
    // 2^-10 = 1. Exponent 31 gets no special treatment: 0x7c00 reads as 65536.
    return sign * std::ldexp(static_cast<float>(mantissa + 1024), exponent - 25);
}

uint16_t FloatToHalf(float f) {
    uint32_t bits = std::bit_cast<uint32_t>(f), sign = bits >> 16 & 0x8000;
    float size = std::fabs(f);
    // 65520 is halfway between 65504, the largest half, and 65536. The negated comparison also
    // catches a value that is no number.
    if (!(size < 65520.0f)) return static_cast<uint16_t>(sign | 0x7bff);   // the largest; textures hold no infinity
    // Below 2^-14 a half has no hidden bit, so the value is rounded to steps of 2^-24. Rounding up
    // to 1024 gives 0x400, which is just the smallest ordinary half.
    if (size < 6.103515625e-5f)
        return static_cast<uint16_t>(sign | static_cast<uint32_t>(std::lrint(std::ldexp(size, 24))));
    // Rounds to nearest, ties to even: 13 bits are dropped, and exactly half (0x1000) carries only
    // if the lowest kept bit, added here, is 1. A carry out of the mantissa raises the exponent
    // correctly.
    uint32_t rounded = std::bit_cast<uint32_t>(size) + 0xfff + (bits >> 13 & 1);
    // Moves the exponent's bias from 127 to 15. For 1.0 the shifted bits are 0x1fc00, and less
    // 0x1c000 that is 0x3c00.
    return static_cast<uint16_t>(sign | ((rounded >> 13) - (112 << 10)));
}

float ReadChannel(uint32_t pixel, Channel c, float missing) {
    if (c.bits == 0) return missing;
    uint32_t most = (1u << c.bits) - 1;
    // Dividing by the largest value makes full scale exactly 1 for any width: 31 of 5 bits and 255
    // of 8 bits both read 1.
    return static_cast<float>(pixel >> c.shift & most) / static_cast<float>(most);
}

uint32_t WriteChannel(float value, Channel c) {
    if (c.bits == 0) return 0;
    float most = static_cast<float>((1u << c.bits) - 1);
    // The order matters: fmax turns a non-number into 0 first, while fmin first would have made it
    // 1.
    float share = std::fmin(std::fmax(value, 0.0f), 1.0f);   // of a file's float that is no number: 0
    // The added half rounds to nearest: 0.5 in five bits is 15.5 + 0.5 = 16. A one-bit alpha is
    // therefore set from 0.5 upwards.
    return static_cast<uint32_t>(share * most + 0.5f) << c.shift;
}

// Builds the value byte by byte, so the machine's byte order and the pointer's alignment do not
// matter. Count is at most 4.
uint32_t ReadBytes(const uint8_t* p, int count) {
    uint32_t v = 0;
    for (int i = 0; i < count; ++i) v |= uint32_t{p[i]} << (8 * i);
    return v;
}
void WriteBytes(uint8_t* p, int count, uint32_t v) {
    for (int i = 0; i < count; ++i) p[i] = static_cast<uint8_t>(v >> (8 * i));
}

// The layout must be the one LayoutOf gives for this format; callers look it up once per picture
// instead of once per pixel.
Color Decode(const uint8_t* p, GpuFormat format, const Layout* l) {
    if (l) {
        uint32_t pixel = ReadBytes(p, l->bytes);
        float missing = format == FMT_A8 ? 0.0f : 1.0f;
        Color c = {ReadChannel(pixel, l->r, missing), ReadChannel(pixel, l->g, missing),
                   ReadChannel(pixel, l->b, missing), ReadChannel(pixel, l->a, 1.0f)};
        if (l->grey) c[1] = c[2] = c[0];
        return c;
    }
    switch (format) {
    case FMT_R16F:
        return {HalfToFloat(static_cast<uint16_t>(ReadBytes(p, 2))), 1, 1, 1};
    case FMT_R32F:
        return {std::bit_cast<float>(ReadBytes(p, 4)), 1, 1, 1};
    case FMT_A16B16G16R16F: {
        Color c;
        // Here red comes first in memory, the reverse of the 8-bit colour layouts.
        for (size_t i = 0; i < 4; ++i) c[i] = HalfToFloat(static_cast<uint16_t>(ReadBytes(p + 2 * i, 2)));
        return c;
    }
    default:
        return {};
    }
}

void Encode(uint8_t* p, const Color& c, GpuFormat format, const Layout* l) {
    if (l) {
        // The weights add up to 1, so a grey that Decode repeated in all three channels comes back
        // as the same grey.
        float red = l->grey ? 0.2125f * c[0] + 0.7154f * c[1] + 0.0721f * c[2] : c[0];
        WriteBytes(p, l->bytes,
                   WriteChannel(red, l->r) | WriteChannel(c[1], l->g) | WriteChannel(c[2], l->b) |
                       WriteChannel(c[3], l->a));
        return;
    }
    // Float formats are not clamped to 0..1; halves are only limited to 65504 either way.
    if (format == FMT_R16F) WriteBytes(p, 2, FloatToHalf(c[0]));
    if (format == FMT_R32F) WriteBytes(p, 4, std::bit_cast<uint32_t>(c[0]));
    if (format == FMT_A16B16G16R16F)
        for (size_t i = 0; i < 4; ++i) WriteBytes(p + 2 * i, 2, FloatToHalf(c[i]));
}

// DXT2 and DXT4 use the same block coding as DXT3 and DXT5. Whatever is not named counts as DXT5,
// so the format must be a DXT one.
int SquishKind(uint32_t format) {
    return format == FMT_DXT1                         ? squish::kDxt1
           : format == FMT_DXT2 || format == FMT_DXT3 ? squish::kDxt3
                                                      : squish::kDxt5;
}

// Slices follow each other without a gap, each of height rows. The row is one of pixels, so this
// does not fit DXT data.
const uint8_t* Row(const GpuPixels& p, int slice, int y) {
    return p.bytes.data() + (static_cast<size_t>(slice) * static_cast<size_t>(p.height) + static_cast<size_t>(y)) *
                                static_cast<size_t>(p.pitch);
}
uint8_t* Row(GpuPixels& p, int slice, int y) { return const_cast<uint8_t*>(Row(std::as_const(p), slice, y)); }

// The codec wants red first; our pixels have blue first.
void SwapRedBlue(uint8_t* pixels, size_t count) {
    for (size_t i = 0; i < count; ++i) std::swap(pixels[4 * i], pixels[4 * i + 2]);
}

// Goes through the blocks itself: the codec's functions for whole images share them out among threads of OpenMP, which
// then wait in a loop for more, and take several times the processor time of the work.
template <class F> void ForEachDxtBlock(const GpuPixels& plain, const GpuPixels& packed, F&& visit) {
    // Blocks are taken as tightly packed, left to right and top to bottom; the pitch is not
    // consulted. A 6 x 6 picture has four blocks, at 0, 8, 16 and 24 for DXT1.
    size_t size = SquishKind(packed.format) == squish::kDxt1 ? 8 : 16, at = 0;
    for (int y = 0; y < plain.height; y += 4)
        for (int x = 0; x < plain.width; x += 4, at += size) visit(x, y, at);
}

GpuPixels DecodeDxt(const GpuPixels& from) {
    GpuPixels to = gpu_NewPixels(FMT_A8R8G8B8, from.width, from.height);
    ForEachDxtBlock(to, from, [&](int x, int y, size_t at) {
        uint8_t rgba[16 * 4];
        squish::Decompress(rgba, from.bytes.data() + at, SquishKind(from.format));
        // A block always unpacks to 4 x 4, but at the edges only the part inside the picture is
        // copied. At width 6 the second block supplies 2 pixels, 8 bytes a row.
        size_t bytes = 4 * static_cast<size_t>(std::min(4, to.width - x));
        for (int row = 0; row < 4 && y + row < to.height; ++row)
            std::memcpy(Row(to, 0, y + row) + 4 * x, rgba + 16 * row, bytes);
    });
    SwapRedBlue(to.bytes.data(), to.bytes.size() / 4);
    return to;
}

GpuPixels EncodeDxt(const GpuPixels& from, GpuFormat format) {
    // The conversion returns a separate picture even if the format is already right, so swapping
    // channels below leaves the caller's pixels alone.
    GpuPixels rgba = gpu_ConvertPixels(from, FMT_A8R8G8B8);
    SwapRedBlue(rgba.bytes.data(), rgba.bytes.size() / 4);
    GpuPixels to = gpu_NewPixels(format, from.width, from.height);
    ForEachDxtBlock(rgba, to, [&](int x, int y, size_t at) {
        uint8_t block[16 * 4] = {};
        int mask = 0, columns = std::min(4, rgba.width - x);   // bit for each pixel that is there
        for (int row = 0; row < 4 && y + row < rgba.height; ++row) {
            std::memcpy(block + 16 * row, Row(rgba, 0, y + row) + 4 * x, 4 * static_cast<size_t>(columns));
            // Pixels beyond the edge must not influence the block's colours. A 2 x 2 level sets
            // two bits in each of two rows: 0x33.
            mask |= ((1 << columns) - 1) << (4 * row);
        }
        // Range fit is the codec's quick method, trading some quality for speed.
        squish::CompressMasked(block, mask, to.bytes.data() + at, SquishKind(format) | squish::kColourRangeFit);
    });
    return to;
}

}   // namespace

bool gpu_IsDxt(uint32_t format) {
    return format == FMT_DXT1 || format == FMT_DXT2 || format == FMT_DXT3 || format == FMT_DXT4 || format == FMT_DXT5;
}
// Relies on the numbering of the codes: whatever lies between these two counts as depth.
bool gpu_IsDepth(uint32_t format) { return format >= FMT_D32 && format <= FMT_D16; }

int gpu_BytesPerPixel(uint32_t format) {
    if (const Layout* l = LayoutOf(format)) return l->bytes;
    switch (format) {
    case FMT_R16F:
    case FMT_D16:
    case FMT_D15S1:
        return 2;
    case FMT_R32F:
    case FMT_D32:
    case FMT_D24S8:
    case FMT_D24X8:
    case FMT_D24X4S4:
        return 4;
    case FMT_A16B16G16R16F:
        return 8;
    default:
        return 0;
    }
}

int gpu_RowBytes(uint32_t format, int width) {
    // Part blocks count as whole ones: width 5 takes 2 blocks, 16 bytes in DXT1 and 32 in the
    // others.
    if (gpu_IsDxt(format)) return (width + 3) / 4 * (format == FMT_DXT1 ? 8 : 16);
    return width * gpu_BytesPerPixel(format);
}

size_t gpu_LevelBytes(uint32_t format, int width, int height, int depth) {
    int rows = gpu_IsDxt(format) ? (height + 3) / 4 : height;
    // Widened before multiplying, so that a large volume does not overflow int.
    return static_cast<size_t>(gpu_RowBytes(format, width)) * static_cast<size_t>(rows) * static_cast<size_t>(depth);
}

int gpu_FullLevelCount(int width, int height, int depth) {
    // Each level halves the largest edge, rounding down: 256 gives 9 levels, and so does 300.
    // Edges of 0 count as 1.
    return std::bit_width(static_cast<unsigned>(std::max({width, height, depth, 1})));
}

GpuPixels gpu_NewPixels(GpuFormat format, int width, int height, int depth) {
    GpuPixels p{format, width, height, depth, gpu_RowBytes(format, width), {}};
    p.bytes.resize(gpu_LevelBytes(format, width, height, depth));
    return p;
}

GpuPixels gpu_WrapPixels(GpuFormat format, int width, int height, const void* packed) {
    GpuPixels p{format, width, height, 1, gpu_RowBytes(format, width), {}};
    auto* first = static_cast<const uint8_t*>(packed);
    // The caller's memory must hold the whole packed level, since its length is not passed.
    p.bytes.assign(first, first + gpu_LevelBytes(format, width, height));
    return p;
}

GpuPixels gpu_ConvertPixels(const GpuPixels& from, GpuFormat format) {
    // Comes before the format checks, so a depth picture asked for in its own format is still
    // copied.
    if (from.format == format) return from;
    // Asks for row bytes because bytes per pixel are 0 for DXT, which would be refused with the
    // unknown formats.
    if (gpu_RowBytes(format, 1) == 0 || gpu_RowBytes(from.format, 1) == 0 || gpu_IsDepth(format) ||
        gpu_IsDepth(from.format))
        return {};
    // The DXT source must be dealt with first: EncodeDxt calls back here for A8R8G8B8 and relies
    // on getting plain pixels. DXT to DXT passes through both steps.
    if (gpu_IsDxt(from.format)) return gpu_ConvertPixels(DecodeDxt(from), format);
    if (gpu_IsDxt(format)) return EncodeDxt(from, format);

    GpuPixels to = gpu_NewPixels(format, from.width, from.height, from.depth);
    const Layout *in = LayoutOf(from.format), *out = LayoutOf(format);
    int inBytes = gpu_BytesPerPixel(from.format), outBytes = gpu_BytesPerPixel(format);
    for (int z = 0; z < from.depth; ++z)
        for (int y = 0; y < from.height; ++y) {
            const uint8_t* p = Row(from, z, y);
            uint8_t* q = Row(to, z, y);
            for (int x = 0; x < from.width; ++x, p += inBytes, q += outBytes)
                Encode(q, Decode(p, from.format, in), format, out);
        }
    return to;
}

GpuPixels gpu_HalvePixels(const GpuPixels& from) {
    if (gpu_IsDxt(from.format)) return gpu_ConvertPixels(gpu_HalvePixels(DecodeDxt(from)), from.format);
    GpuPixels to = gpu_NewPixels(from.format, std::max(1, from.width / 2), std::max(1, from.height / 2),
                                 std::max(1, from.depth / 2));
    const Layout* layout = LayoutOf(from.format);
    int bytes = gpu_BytesPerPixel(from.format);
    if (bytes == 0 || gpu_IsDepth(from.format)) return {};
    // Each is 1 where the edge can be halved, else 0, which makes both samples the same one. An
    // odd edge loses its last row or column: 5 becomes 2, made from the first 4.
    int dx = from.width > 1, dy = from.height > 1, dz = from.depth > 1;
    // Averaging single bytes needs no channel order, but every channel must be one whole byte;
    // those of G16R16 span two.
    if (bytes == 4 && layout && from.format != FMT_G16R16 && from.depth == 1) {   // nearly all textures
        for (int y = 0; y < to.height; ++y) {
            const uint8_t *top = Row(from, 0, y * (1 + dy)), *bottom = Row(from, 0, y * (1 + dy) + dy);
            uint8_t* out = Row(to, 0, y);
            // Always four samples, rounded to nearest. At width 1 each counts twice: 10 above 13
            // gives (10 + 10 + 13 + 13 + 2) / 4 = 12.
            for (int x = 0; x < to.width; ++x, top += 4 + 4 * dx, bottom += 4 + 4 * dx, out += 4)
                for (int c = 0; c < 4; ++c)
                    out[c] = static_cast<uint8_t>((top[c] + top[c + 4 * dx] + bottom[c] + bottom[c + 4 * dx] + 2) / 4);
        }
        return to;
    }
    // One over the number of pixels merged: a quarter for a flat picture, an eighth for a volume
    // with all edges above 1.
    float share = 1.0f / static_cast<float>((1 + dx) * (1 + dy) * (1 + dz));
    for (int z = 0; z < to.depth; ++z)
        for (int y = 0; y < to.height; ++y)
            for (int x = 0; x < to.width; ++x) {
                Color sum{};
                for (int k = 0; k <= dz; ++k)
                    for (int j = 0; j <= dy; ++j)
                        for (int i = 0; i <= dx; ++i) {
                            const uint8_t* p =
                                Row(from, z * (1 + dz) + k, y * (1 + dy) + j) + (x * (1 + dx) + i) * bytes;
                            Color c = Decode(p, from.format, layout);
                            for (size_t n = 0; n < 4; ++n) sum[n] += c[n] * share;
                        }
                Encode(Row(to, z, y) + x * bytes, sum, from.format, layout);
            }
    return to;
}
