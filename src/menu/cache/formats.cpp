#include "menu/cache/formats.h"
#include "core/files/files.h"
#include "menu/cache/caches.h"
#include "menu/core/grid.h"
#include "platform/gpu/gpu_pixels.h"

int mnu_LoadTga(MenuImage* image, std::string_view name) { return ImportTGAFromPff32(image, name); }
int mnu_LoadPcx(MenuImage* image, std::string_view name) { return ImportPCXFromPff32(image, name); }

int mnu_LoadPng(MenuImage* image, std::string_view name) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return IMAGE_NO_FILE;
    FreeImage32(image);
    constexpr uint32_t PNG_MARK = 0x474E5089;
    GpuImageFile read;
    if (ByteReader(file).U32() != PNG_MARK || !gpu_ReadImageFile(file, &read)) return MENU_FAILED;
    if (!AllocImage32(image, read.width, read.height)) return IMAGE_NO_PIXELS;
    ByteReader in(read.faces[0][0].bytes);   // blue, green, red, alpha, without padding
    for (int i = 0; i < image->pixelCount; ++i) image->pixels[static_cast<size_t>(i)] = in.U32();
    return 0;
}

int mnu_LoadImage(MenuImage* image, std::string_view name) {
    DiskFirst diskFirst;
    if (mnu_HasExtension(name, ".tga")) return mnu_LoadTga(image, name);
    if (mnu_HasExtension(name, ".pcx")) return mnu_LoadPcx(image, name);
    if (mnu_HasExtension(name, ".png")) return mnu_LoadPng(image, name);
    return MENU_FAILED;
}

void mnu_FreeImage(MenuImage* image) { FreeImage32(image); }
