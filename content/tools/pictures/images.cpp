// Pictures: the endings before ".png" name the formats to make. "emblem.tga.dds.png" becomes emblem.tga and emblem.dds.
// "NAME.cube.png" becomes a cube map, NAME.dds: its faces stand side by side, as +x, -x, +y, -y, +z and -z.
#include "gfx/image/image.h"
#include "maker.h"
#include "pictures/pictures.h"
#include "platform/gpu/gpu_pixels.h"
#include <algorithm>
#include <cstring>

// DXT5 with all its smaller levels.
static Bytes MakeDds(std::vector<GpuPixels> faces) {
    // The first face sets the size and level count for all of them. The vector is a copy, so
    // halving may overwrite its entries.
    int width = faces[0].width, height = faces[0].height;
    GpuImageFile file{FMT_DXT5, width, height, 1, {}};
    for (GpuPixels& level : faces) {
        std::vector<GpuPixels>& levels = file.faces.emplace_back();
        // Each level is halved from the uncompressed one before it and only then turned into DXT5,
        // so compression losses do not add up from level to level.
        for (int count = gpu_FullLevelCount(width, height); count > 0; --count, level = gpu_HalvePixels(level))
            levels.push_back(gpu_ConvertPixels(level, FMT_DXT5));
    }
    return gpu_WriteDds(file);
}

// Needs four bytes a pixel and a width of six times the height; make_Picture sees to both. In a
// strip of 768 by 128, face 2 begins 2 * 128 * 4 = 1024 bytes into each row.
static std::vector<GpuPixels> CutIntoFaces(const GpuPixels& strip) {
    std::vector<GpuPixels> faces(6, gpu_NewPixels(strip.format, strip.height, strip.height));
    for (size_t face = 0; face < 6; ++face)
        for (int row = 0; row < strip.height; ++row)
            std::copy_n(
                &strip.bytes[static_cast<size_t>(row * strip.pitch) + face * static_cast<size_t>(strip.height) * 4],
                strip.height * 4, &faces[face].bytes[static_cast<size_t>(row * faces[face].pitch)]);
    return faces;
}

static Bytes MakePcx(const std::vector<uint32_t>& pixels, int width, int height) {
    GImageRecord image;
    if (AllocImage32(&image, width, height)) std::copy(pixels.begin(), pixels.end(), image.pixels.get());
    return EncodePCX32(image);
}

void make_Picture(const MakeSource& source, MakeContent* content) {
    GpuImageFile file;
    if (!gpu_ReadImageFile(make_Read(source), &file)) make_Fail(source, 0, "not a PNG picture");
    // Four bytes a pixel whatever the PNG held: CutIntoFaces and the copy into `pixels` count on
    // it.
    GpuPixels picture = gpu_ConvertPixels(file.faces[0][0], FMT_A8R8G8B8);
    std::vector<uint32_t> pixels(picture.bytes.size() / 4);
    std::memcpy(pixels.data(), picture.bytes.data(), picture.bytes.size());

    // For "emblem.tga.dds.png" this is "emblem.tga.dds", and the name ends at the first dot.
    std::filesystem::path formats = source.file.stem();
    std::string name = formats.string().substr(0, formats.string().find('.'));
    if (formats.extension().empty()) make_Fail(source, 0, "is named NAME.FORMAT.png, the format being tga, dds or pcx");
    // Takes the endings from the last to the first, here .dds and then .tga. A .cube of other
    // proportions falls through to the failure at the end, hence the squares in its message.
    for (; !formats.extension().empty(); formats = formats.stem()) {
        std::string format = formats.extension().string();
        if (format == ".tga")
            content->Add(source, name + format, make_Tga(pixels, picture.width, picture.height));
        else if (format == ".dds")
            content->Add(source, name + format, MakeDds({picture}));
        else if (format == ".cube" && picture.width == 6 * picture.height)
            content->Add(source, name + ".dds", MakeDds(CutIntoFaces(picture)));
        else if (format == ".pcx")
            content->Add(source, name + format, MakePcx(pixels, picture.width, picture.height));
        else
            make_Fail(source, 0, "%s is none of .tga, .dds, .pcx and .cube (six squares in a row)", format.c_str());
    }
}
