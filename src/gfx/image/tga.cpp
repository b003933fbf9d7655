// TGA files. The texture loaders always take the first row as the bottom one, whatever the descriptor says: the
// game's own pictures are stored so. ReadTGAFile, for pictures shown on screen, obeys it.
//
// | offset | bytes | field                              |   | offset | bytes | field                              |
// | 0      | 1     | length of the text before the data |   | 12     | 4     | width, height                      |
// | 1      | 1     | colour map: 0 no, 1 yes            |   | 16     | 1     | bits of a pixel                    |
// | 2      | 1     | 1 indices, 2 colours, 3 grey,      |   | 17     | 1     | bit 0x20: the first row is the top |
// |        |       | 10 colours in runs                 |   | 18     |       | text, colour map, pixels           |
// | 5      | 3     | colours in the map, bits of each   |
#include "gfx/image/tga.h"
#include "core/bytes/bytes.h"
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/image/image.h"
#include <algorithm>

enum TgaType { TGA_INDICES = 1, TGA_COLOURS = 2, TGA_GREY = 3, TGA_COLOUR_RUNS = 10 };

struct TgaHeader {
    int hasMap, type, mapLength, mapBits, width, height, bits, descriptor;
};

// Leaves the reader behind the text.
static TgaHeader ReadHeader(ByteReader& in) {
    TgaHeader header{};
    size_t text = in.U8();
    header.hasMap = in.U8();
    header.type = in.U8();
    in.Skip(2);
    header.mapLength = in.U16();
    header.mapBits = in.U8();
    in.Skip(4);
    header.width = in.U16();
    header.height = in.U16();
    header.bits = in.U8();
    header.descriptor = in.U8();
    in.Skip(text);
    return header;
}

static uint32_t Colour(ByteReader& in, bool alpha) {
    uint32_t colour = in.U16();
    colour |= static_cast<uint32_t>(in.U8()) << 16;
    return colour | (alpha ? static_cast<uint32_t>(in.U8()) : 255u) << 24;
}

static void ReadColours(ByteReader& in, bool alpha, std::span<uint32_t> pixels) {
    for (uint32_t& pixel : pixels) pixel = Colour(in, alpha);
}

// Runs may go on in the next row; the last one ends with the picture.
static void ReadColourRuns(ByteReader& in, bool alpha, std::span<uint32_t> pixels) {
    while (!pixels.empty() && !in.Failed()) {
        uint8_t packet = in.U8();
        auto run = pixels.first(std::min<size_t>((packet & 0x7F) + 1, pixels.size()));
        if (packet & 0x80)
            std::fill(run.begin(), run.end(), Colour(in, alpha));
        else
            ReadColours(in, alpha, run);
        pixels = pixels.subspan(run.size());
    }
}

static void ReadIndices(ByteReader& in, int mapLength, std::span<uint32_t> pixels) {
    uint32_t map[256];
    std::fill(std::begin(map), std::end(map), 0xFF000000);
    for (int i = 0; i < mapLength; ++i) {
        uint32_t colour = Colour(in, /*alpha=*/false);
        if (i < 256) map[i] = colour;
    }
    for (uint32_t& pixel : pixels) pixel = map[in.U8()];
}

static void ReadGreys(ByteReader& in, std::span<uint32_t> pixels) {
    for (uint32_t& pixel : pixels) pixel = 0xFF000000u | in.U8() * 0x010101u;
}

static std::span<uint32_t> Pixels(const GImageRecord& image) {
    return {image.pixels.get(), static_cast<size_t>(image.pixelCount)};
}

static void Flip(GImageRecord* image) {
    uint32_t* pixels = image->pixels.get();
    for (int top = 0, bottom = image->height - 1; top < bottom; ++top, --bottom)
        std::swap_ranges(pixels + top * image->width, pixels + (top + 1) * image->width,
                         pixels + bottom * image->width);
}

static int Damaged(std::string_view name) {
    log_Problem("%.*s: damaged TGA picture", static_cast<int>(name.size()), name.data());
    return IMAGE_NO_PIXELS;
}

// Runs of 128 pixels take 4 bytes at least: a larger size is a lie, and nothing is allocated for it.
static bool Plausible(const TgaHeader& header, const ByteReader& in) {
    return !in.Failed() && int64_t{header.width} * header.height <= static_cast<int64_t>(in.Left()) * 32;
}

int ImportTGAFromPff32(GImageRecord* image, std::string_view name) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return IMAGE_NO_FILE;
    FreeImage32(image);
    return bfc_Unpack(&file) ? DecodeTGA32(image, file, name) : Damaged(name);
}

int ReadTGAInfo(GImageRecord* image, std::span<const uint8_t> file) {
    FreeImage32(image);
    ByteReader in(file);
    TgaHeader header = ReadHeader(in);
    if (in.Failed() || std::max(header.width, header.height) > INT16_MAX) return IMAGE_NO_PIXELS;
    image->width = static_cast<int16_t>(header.width);
    image->height = static_cast<int16_t>(header.height);
    return 0;
}

int DecodeTGA32(GImageRecord* image, std::span<const uint8_t> file, std::string_view name) {
    FreeImage32(image);
    ByteReader in(file);
    TgaHeader header = ReadHeader(in);
    if (!Plausible(header, in)) return Damaged(name);
    if (!AllocImage32(image, header.width, header.height)) return IMAGE_NO_PIXELS;
    mem_SetTag(image->pixels.get(), "ImportTGAFromPff32_B");

    // Other kinds are no error: the picture stays zero.
    bool alpha = header.bits == 32, colour = alpha || header.bits == 24;
    if (header.type == TGA_INDICES && header.mapBits == 24) ReadIndices(in, header.mapLength, Pixels(*image));
    if (header.type == TGA_COLOURS && colour) ReadColours(in, alpha, Pixels(*image));
    if (header.type == TGA_GREY && header.bits == 8) ReadGreys(in, Pixels(*image));
    if (header.type == TGA_COLOUR_RUNS && colour) ReadColourRuns(in, alpha, Pixels(*image));
    if (in.Failed()) {
        FreeImage32(image);
        return Damaged(name);
    }
    Flip(image);
    std::string_view bare = file_BareName(name);
    image->name = bare.substr(0, std::min<size_t>(bare.find('.'), 8));
    return 0;
}

int ReadTGAFile(GImageRecord* image, std::string_view path, int* bitsPerPixel) {
    FreeImage32(image);
    Bytes file;
    if (!file_ReadDiskAll(path, &file)) return -1;
    ByteReader in(file);
    TgaHeader header = ReadHeader(in);
    bool runs = header.type == TGA_COLOUR_RUNS;
    if (header.hasMap || (header.type != TGA_COLOURS && !runs)) return -1;
    if (!Plausible(header, in)) return Damaged(path), -1;
    if (!AllocImage32(image, header.width, header.height)) return static_cast<int>(0x80004005);

    (runs ? ReadColourRuns : ReadColours)(in, header.bits == 32, Pixels(*image));
    if (in.Failed()) {
        FreeImage32(image);
        return Damaged(path), -1;
    }
    if (!(header.descriptor & 0x20)) Flip(image);
    *bitsPerPixel = header.bits;
    return 0;
}
