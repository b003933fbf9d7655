/*
 * Packs pixels into complete TGA and PCX files in memory, the header first and then run-length
 * coded rows. Both coders work within one row at a time, so no run crosses a row's end. The pixel
 * vectors must hold width times height entries, the top row first.
 */
#include "pictures/pictures.h"

Bytes make_Tga(const std::vector<uint32_t>& pixels, int width, int height) {
    ByteWriter out;
    out.U8(0), out.U8(0), out.U8(10);   // true colour in runs
    out.Zeros(9);
    out.U16(width), out.U16(height);
    out.U8(32), out.U8(8);   // 8 bits of alpha, the bottom row first
    for (int row = height - 1; row >= 0; --row) {
        const uint32_t* p = &pixels[row * width];
        for (int i = 0; i < width;) {
            auto same = [&](int at) { return at + 1 < width && p[at] == p[at + 1]; };
            int count = 1;
            // A A A B C C becomes a run of three, a literal B and a run of two: literals stop
            // where two equal pixels begin. Seven bits hold the count less one, hence 128.
            bool run = same(i);
            while (count < 128 && i + count < width && (run ? p[i + count] == p[i] : !same(i + count))) ++count;
            out.U8((run ? 0x80 : 0) | (count - 1));
            for (int k = 0; k < (run ? 1 : count); ++k) out.U32(p[i + k]);
            i += count;
        }
    }
    return out.Release();
}

Bytes make_Pcx(const std::vector<uint8_t>& pixels, int width, int height, const std::vector<uint32_t>& palette) {
    ByteWriter out;
    out.U8(10), out.U8(5), out.U8(1), out.U8(8);
    out.U16(0), out.U16(0), out.U16(width - 1), out.U16(height - 1), out.U16(72), out.U16(72);
    out.Zeros(49);
    // Lines are even in length: a width of 5 gives 6, the last byte being 0.
    int line = width + (width & 1);
    out.U8(1), out.U16(line), out.U16(1);
    out.Zeros(128 - out.Position());
    for (int row = 0; row < height; ++row)
        for (int i = 0; i < line;) {
            auto at = [&](int column) { return column < width ? pixels[row * width + column] : uint8_t{0}; };
            int count = 1;
            while (count < 63 && i + count < line && at(i + count) == at(i)) ++count;
            // The top two bits mark a count, so even a single 0xC5 needs one before it: C1 C5.
            if (count > 1 || at(i) >= 0xC0) out.U8(0xC0 | count);
            out.U8(at(i));
            i += count;
        }
    out.U8(12);
    for (size_t i = 0; i < 256; ++i) {
        uint32_t colour = i < palette.size() ? palette[i] : 0;
        out.U8(colour >> 16), out.U8(colour >> 8), out.U8(colour);
    }
    return out.Release();
}
