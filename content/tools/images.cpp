// Pictures: the endings before ".png" name the formats to make. "emblem.tga.dds.png" becomes emblem.tga and emblem.dds.
#include "gfx/image/image.h"
#include "maker.h"
#include "platform/gpu/gpu_pixels.h"
#include <cstring>

// 32 bits, the bottom row first: how textures are read.
static Bytes MakeTga(const GpuPixels& picture) {
    ByteWriter out;
    out.Zeros(2);
    out.U8(2);
    out.Zeros(9);
    out.U16(static_cast<uint32_t>(picture.width));
    out.U16(static_cast<uint32_t>(picture.height));
    out.U8(32);
    out.U8(8);
    for (int y = picture.height - 1; y >= 0; --y)
        out.Put(&picture.bytes[static_cast<size_t>(y * picture.pitch)], static_cast<size_t>(picture.width) * 4);
    return out.Release();
}

// DXT5 with all its smaller levels.
static Bytes MakeDds(GpuPixels level) {
    GpuImageFile file{FMT_DXT5, level.width, level.height, 1, {{}}};
    for (int count = gpu_FullLevelCount(level.width, level.height); count > 0; --count, level = gpu_HalvePixels(level))
        file.faces[0].push_back(gpu_ConvertPixels(level, FMT_DXT5));
    return gpu_WriteDds(file);
}

static Bytes MakePcx(const GpuPixels& picture) {
    GImageRecord image;
    if (AllocImage32(&image, picture.width, picture.height))
        std::memcpy(image.pixels.get(), picture.bytes.data(), picture.bytes.size());
    return EncodePCX32(image);
}

void make_Picture(const MakeSource& source, MakeContent* content) {
    GpuImageFile file;
    if (!gpu_ReadImageFile(make_Read(source), &file)) make_Fail(source, 0, "not a PNG picture");
    GpuPixels picture = gpu_ConvertPixels(file.faces[0][0], FMT_A8R8G8B8);

    std::filesystem::path formats = source.file.stem();
    std::string name = formats.string().substr(0, formats.string().find('.'));
    if (formats.extension().empty()) make_Fail(source, 0, "is named NAME.FORMAT.png, the format being tga, dds or pcx");
    for (; !formats.extension().empty(); formats = formats.stem()) {
        std::string format = formats.extension().string();
        if (format == ".tga")
            content->Add(source, name + format, MakeTga(picture));
        else if (format == ".dds")
            content->Add(source, name + format, MakeDds(picture));
        else if (format == ".pcx")
            content->Add(source, name + format, MakePcx(picture));
        else
            make_Fail(source, 0, "%s is none of .tga, .dds and .pcx", format.c_str());
    }
}
