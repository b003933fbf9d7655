// PCX files: 8 bits with a palette at the end, or 24 bits in three planes; lines run-length encoded.
//
// | offset | bytes | field                    |   | offset    | bytes | field                                   |
// | 0      | 3     | 10, version 5, encoding 1|   | 65        | 1     | planes: 1 or 3                          |
// | 3      | 1     | bits of a plane: 8       |   | 66        | 2     | bytes of a line of one plane, even      |
// | 4      | 8     | x, y from; x, y to       |   | 68        | 2     | 1, and zeros up to 128                  |
// | 12     | 4     | resolution 75, 75        |   | 128       |       | the lines: red, green and blue bytes of each |
// | 16     | 49    | zero                     |   | end - 769 | 769   | 12, then 256 times red, green, blue     |
#include "core/bytes/bytes.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/image/image.h"
#include <algorithm>

static constexpr size_t HEADER_SIZE = 128;
static constexpr int RUN_LENGTHS = 1;   // the only encoding that is read
static constexpr size_t PALETTE_SIZE = 256 * 3;
// Compared with the padded line of all three planes: 2048 bytes a plane give just 6144 and pass,
// 2050 give 6150 and do not.
static constexpr int MAX_COLOUR_LINE = 6144;   // three planes of 2048 pixels

struct PcxHeader {
    int encoding, bits, width, height, planes, bytesPerLine;
};

// The reader comes by value, so the caller's own position stays where it was. The corners are
// inclusive: x from 0 to 639 is a width of 640. Corners in the wrong order give zero or less,
// which Plausible refuses.
static PcxHeader ReadHeader(ByteReader in) {
    PcxHeader header{};
    in.Skip(2);
    header.encoding = in.U8();
    header.bits = in.U8();
    int left = in.U16(), top = in.U16();
    header.width = in.U16() - left + 1;
    header.height = in.U16() - top + 1;
    in.Seek(65);
    header.planes = in.U8();
    header.bytesPerLine = in.U16();
    // A file that ends inside these fields gives a header of zeros. Its bits are then 0, so the
    // callers answer IMAGE_WRONG_KIND.
    return in.Failed() ? PcxHeader{} : header;
}

// Without the 2 bytes that 63 equal ones take at least, the size is a lie: nothing is allocated for it.
static bool Plausible(const PcxHeader& header, size_t encoded) {
    // Two bytes make 63 at most, a ratio of 31.5, taken as 32: a picture of 640 x 480 in one plane
    // has 307200 bytes and needs 9600 encoded ones. The width must fit into the line, because the
    // decoders copy that many bytes out of it.
    return header.encoding == RUN_LENGTHS && header.width > 0 && header.height > 0 &&
           header.width <= header.bytesPerLine &&
           static_cast<uint64_t>(header.height) * static_cast<uint64_t>(header.bytesPerLine * header.planes) <=
               encoded * 32;
}

// One line of all planes; a run ends with its line. False: the data ended first.
static bool ReadLine(ByteReader& in, Bytes* line) {
    // The line covers all planes, so a run may cross from one plane into the next but not into the
    // next line.
    for (size_t at = 0; at < line->size();) {
        uint8_t value = in.U8();
        size_t count = 1;
        // Two set top bits mark a run with its length in the low six: 0xC5 0x07 is five sevens.
        // With three bytes left in the line, only three are written and the rest is dropped.
        if (value >= 0xC0) {
            count = std::min<size_t>(value & 63, line->size() - at);
            value = in.U8();
        }
        std::fill_n(line->begin() + static_cast<std::ptrdiff_t>(at), count, value);
        at += count;
    }
    return !in.Failed();
}

static int Damaged(std::string_view name) {
    log_Problem("%.*s: damaged or uncompressed PCX picture", static_cast<int>(name.size()), name.data());
    return IMAGE_NO_PIXELS;
}

// The palette is found from the end of the file, so the data of the lines lies between the header
// and the 769 last bytes.
static int Decode8(GImageRecord8* image, const Bytes& file, std::string_view name) {
    // Emptied before the first test, so that each early return leaves an empty record.
    FreeImage8(image);
    PcxHeader header = ReadHeader(ByteReader(file));
    // Tested before the length: a file too short for a header counts as the wrong kind and is not
    // logged. Decode32 also counts on this to refuse whatever is neither indexed nor in three
    // planes.
    if (header.bits != 8 || header.planes != 1) return IMAGE_WRONG_KIND;
    if (file.size() < HEADER_SIZE + 1 + PALETTE_SIZE) return Damaged(name);
    // This reader stops in front of the palette and its marker byte, so lines that are too short
    // fail instead of eating colours.
    ByteReader in(file.data() + HEADER_SIZE, file.size() - HEADER_SIZE - 1 - PALETTE_SIZE);
    if (!Plausible(header, in.Size())) return Damaged(name);
    if (!AllocImage8(image, header.width, header.height)) return IMAGE_NO_PIXELS;
    mem_SetTag(image->pixels.get(), "ImportPCXFromPff");

    // Turns red, green, blue into blue, green, red: 10 20 30 becomes 30 20 10. The fourth byte of
    // each entry is skipped and keeps the zero from AllocImage8.
    const uint8_t* colour = file.data() + file.size() - PALETTE_SIZE;
    for (uint8_t* entry = image->palette; entry < image->palette + 1024; entry += 4, colour += 3)
        std::reverse_copy(colour, colour + 3, entry);

    Bytes line(static_cast<size_t>(header.bytesPerLine));
    for (int y = 0; y < header.height; ++y) {
        if (!ReadLine(in, &line)) {
            FreeImage8(image);
            return Damaged(name);
        }
        // Only the width is copied. The bytes that pad a line, one for a width of 5 stored as 6,
        // are dropped.
        std::copy_n(line.begin(), header.width, &image->pixels[static_cast<size_t>(y * header.width)]);
    }
    FinishImage8(image, name);
    return 0;
}

// Expects an emptied record. Tag, name and masks are left to Decode32, which sets them for both
// kinds of file.
static int DecodeColour(GImageRecord* image, const Bytes& file, std::string_view name, const PcxHeader& header) {
    if (header.bytesPerLine * 3 > MAX_COLOUR_LINE) {
        log_Problem("%.*s: a 24-bit PCX picture can be 2048 pixels wide at most", static_cast<int>(name.size()),
                    name.data());
        return IMAGE_NO_PIXELS;
    }
    // There is no palette to keep out here, so the lines may reach to the end of the file.
    ByteReader in(file);
    in.Seek(HEADER_SIZE);
    if (!Plausible(header, in.Left())) return Damaged(name);
    if (!AllocImage32(image, header.width, header.height)) return IMAGE_NO_PIXELS;

    // Each ReadLine overwrites this buffer in place. The three plane pointers below stay valid
    // because its size does not change.
    Bytes line(static_cast<size_t>(header.bytesPerLine * 3));
    const uint8_t* red = line.data();
    const uint8_t* green = red + header.bytesPerLine;
    const uint8_t* blue = green + header.bytesPerLine;
    uint32_t* out = image->pixels.get();
    for (int y = 0; y < header.height; ++y) {
        if (!ReadLine(in, &line)) {
            FreeImage32(image);
            return Damaged(name);
        }
        // One byte from each plane makes an opaque pixel: 0x12, 0x34 and 0x56 become 0xFF123456.
        for (int x = 0; x < header.width; ++x)
            *out++ = 0xFF000000u | static_cast<uint32_t>(red[x] << 16 | green[x] << 8 | blue[x]);
    }
    return 0;
}

static int Decode32(GImageRecord* image, const Bytes& file, std::string_view name) {
    FreeImage32(image);
    PcxHeader header = ReadHeader(ByteReader(file));
    if (header.bits == 8 && header.planes == 3) {
        if (int result = DecodeColour(image, file, name, header)) return result;
    } else {
        // An indexed picture is decoded into a temporary record and then drawn through its palette
        // into the 32-bit one. If that decoding fails, the target is still empty from above.
        GImageRecord8 indexed;
        if (int result = Decode8(&indexed, file, name)) return result;
        if (!AllocImage32(image, header.width, header.height)) return IMAGE_NO_PIXELS;
        BlitImage8(indexed, {image->pixels.get(), image->width, image->height, image->width}, 0, 0);
    }
    mem_SetTag(image->pixels.get(), "ImportPCXFromPff32");
    FinishImage32(image, name);
    return 0;
}

// When the file is not found, no decoder runs and the record keeps what it held.
int ImportPCXFromPff(GImageRecord8* image, std::string_view name) {
    Bytes file;
    return file_ReadAll(name, &file) ? Decode8(image, file, name) : IMAGE_NO_FILE;
}

int ImportPCXFromPff32(GImageRecord* image, std::string_view name) {
    Bytes file;
    return file_ReadAll(name, &file) ? Decode32(image, file, name) : IMAGE_NO_FILE;
}

int ImportPCXFromDisk(GImageRecord8* image, std::string_view path) {
    Bytes file;
    return file_ReadDiskAll(path, &file) ? Decode8(image, file, path) : IMAGE_NO_FILE;
}

int ImportPCXFromDisk32(GImageRecord* image, std::string_view path) {
    Bytes file;
    return file_ReadDiskAll(path, &file) ? Decode32(image, file, path) : IMAGE_NO_FILE;
}

int ReadPCXInfoFromDisk(GImageRecord* image, std::string_view path) {
    Bytes file;
    if (!file_ReadDiskAll(path, &file)) return IMAGE_NO_FILE;
    FreeImage32(image);
    PcxHeader header = ReadHeader(ByteReader(file));
    if (header.bits != 8) return IMAGE_WRONG_KIND;
    if (!Plausible(header, file.size())) return Damaged(path);
    // No pixels are allocated here, so the size is checked by hand, and before the edges are cut
    // to 16 bits.
    if (!image_IsSizeAllowed(header.width, header.height)) return Damaged(path);
    image->width = static_cast<int16_t>(header.width);
    image->height = static_cast<int16_t>(header.height);
    image->pixelCount = header.width * header.height;
    FinishImage32(image, path);
    return 0;
}

// The writer must be empty, since the last step fills up to a position. The corners are inclusive,
// so a width of 640 is written as 639, while the bytes of a line are rounded up to even, 5 to 6.
static void WriteHeader(ByteWriter& out, const GImageHeader& image, int planes) {
    for (uint32_t byte : {10, 5, 1, 8}) out.U8(byte);
    for (int word : {0, 0, image.width - 1, image.height - 1, 75, 75}) out.U16(static_cast<uint32_t>(word));
    out.Zeros(49);
    out.U8(static_cast<uint32_t>(planes));
    out.U16(static_cast<uint32_t>(image.width + (image.width & 1)));
    out.U16(1);
    out.Zeros(HEADER_SIZE - out.Position());
}

// Gets the padded line of all planes and ends its last run with it, as ReadLine expects.
static void WriteLine(ByteWriter& out, const Bytes& line) {
    for (size_t at = 0; at < line.size();) {
        uint8_t value = line[at];
        size_t count = 1;
        while (count < 63 && at + count < line.size() && line[at + count] == value) ++count;
        // A length has six bits, so 100 zeros become 0xFF 0 and 0xE5 0. A single byte from 0xC0 up
        // would be read as a run, so it is written as a run of one: 0xC8 becomes 0xC1 0xC8.
        if (count > 1 || value >= 0xC0) out.U8(static_cast<uint32_t>(0xC0 | count));
        out.U8(value);
        at += count;
    }
}

int ExportPCX8(const GImageRecord8& image, std::string_view path, const uint8_t* palette) {
    if (!image.pixels) return IMAGE_NO_PIXELS;
    ByteWriter out;
    WriteHeader(out, image, 1);
    Bytes line(static_cast<size_t>(image.width + (image.width & 1)));
    for (int y = 0; y < image.height; ++y) {
        std::copy_n(&image.pixels[static_cast<size_t>(y * image.width)], image.width, line.begin());
        WriteLine(out, line);
    }
    // The caller's palette goes before the picture's own. With neither, the file ends after the
    // lines, without the marker byte.
    if (!palette) palette = image.palette;
    if (palette) {
        out.U8(12);
        for (const uint8_t* entry = palette; entry < palette + 1024; entry += 4)
            for (int channel : {2, 1, 0}) out.U8(entry[channel]);
    }
    return file_Replace(path, out.Data()) ? 0 : IMAGE_NO_FILE;
}

// The record must have pixels if it has a size. One filled by ReadPCXInfoFromDisk has none;
// ExportPCX32 tests for that first.
Bytes EncodePCX32(const GImageRecord& image) {
    ByteWriter out;
    WriteHeader(out, image, 3);
    size_t bytesPerLine = static_cast<size_t>(image.width + (image.width & 1));
    Bytes line(bytesPerLine * 3);
    const uint32_t* pixel = image.pixels.get();
    for (int y = 0; y < image.height; ++y) {
        // Splits each pixel over the planes by shifts of 16, 8 and 0. With 6 bytes a line, the red
        // of column 2 goes to byte 2, green to 8 and blue to 14.
        for (size_t x = 0; x < static_cast<size_t>(image.width); ++x, ++pixel)
            for (size_t plane = 0; plane < 3; ++plane)
                line[plane * bytesPerLine + x] = static_cast<uint8_t>(*pixel >> (16 - 8 * plane));
        WriteLine(out, line);
    }
    return out.Release();
}

int ExportPCX32(const GImageRecord& image, std::string_view path) {
    if (!image.pixels) return IMAGE_NO_PIXELS;
    return file_Replace(path, EncodePCX32(image)) ? 0 : IMAGE_NO_FILE;
}
