// Pictures that an island is made from: greys of 8 or 16 bits, square, north up, over its whole square kilometre.
#include "island.h"
#include <png.h>
#include <string_view>

// Heights are no colours: without these chunks their values come as they stand.
static Bytes WithoutColourSpace(const Bytes& file) {
    constexpr size_t SIGNATURE = 8, AROUND_DATA = 12;
    Bytes out(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(std::min(SIGNATURE, file.size())));
    for (size_t at = SIGNATURE, end; at + AROUND_DATA <= file.size(); at = end) {
        size_t length = size_t{file[at]} << 24 | file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3];
        end = std::min(file.size(), at + AROUND_DATA + length);
        std::string_view type(reinterpret_cast<const char*>(&file[at + 4]), 4);
        if (type != "gAMA" && type != "sRGB" && type != "iCCP") out.insert(out.end(), &file[at], file.data() + end);
    }
    return out;
}

Grid island_ReadPicture(const MakeSource& source) {
    Bytes file = WithoutColourSpace(make_Read(source));
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) make_Fail(source, 0, "not a PNG picture");
    if (image.width != image.height || image.width < 2 || image.width > 4 * SIDE)
        make_Fail(source, 0, "must be square, with 2 to %d pixels a side", 4 * SIDE);
    bool fine = image.format & PNG_FORMAT_FLAG_LINEAR;   // 16 bits
    image.format = fine ? PNG_FORMAT_LINEAR_Y : PNG_FORMAT_GRAY;
    Bytes pixels(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) make_Fail(source, 0, "%s", image.message);

    Grid grid(static_cast<int>(image.width));
    ByteReader in(pixels);
    for (float& cell : grid.cells) cell = fine ? in.U16() / 65535.0f : in.U8() / 255.0f;
    return fine ? grid : Blur(grid, 2);   // 256 greys alone would make terraces
}
