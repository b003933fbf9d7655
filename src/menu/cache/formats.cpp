#include "menu/cache/formats.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "menu/cache/caches.h"
#include "platform/gpu/gpu_pixels.h"
#include <cstring>

void mnu_FreeImage(MenuImage* image) { FreeImage32(image); }

int mnu_LoadTga(MenuImage* image, std::string_view name) { return ImportTGAFromPff32(image, name); }
int mnu_LoadPcx(MenuImage* image, std::string_view name) { return ImportPCXFromPff32(image, name); }

int mnu_LoadPng(MenuImage* image, std::string_view name) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return IMAGE_NO_FILE;
    mnu_FreeImage(image);
    constexpr uint32_t PNG_MARK = 0x474E5089;
    GpuImageFile read;
    if (ByteReader(file).U32() != PNG_MARK || !gpu_ReadImageFile(file, &read)) return MENU_FAILED;
    if (!AllocImage32(image, read.width, read.height)) return IMAGE_NO_PIXELS;
    const Bytes& pixels = read.faces[0][0].bytes;   // blue, green, red, alpha, without padding
    std::memcpy(image->pixels.get(), pixels.data(), pixels.size());
    return 0;
}

int mnu_LoadImage(MenuImage* image, std::string_view name) {
    DiskFirst diskFirst;
    if (mnu_HasExtension(name, ".tga")) return mnu_LoadTga(image, name);
    if (mnu_HasExtension(name, ".pcx")) return mnu_LoadPcx(image, name);
    if (mnu_HasExtension(name, ".png")) return mnu_LoadPng(image, name);
    return MENU_FAILED;
}

MenuSize mnu_GetArchivedSize(std::string_view name) {
    constexpr size_t SIZE_AT = 16;   // behind the mark and the first block's head
    uint8_t start[SIZE_AT + 8];
    PffPlace place = mnu_HasExtension(name, ".png") && !file_Exists(name) ? pff_Find(name) : PffPlace{};
    if (!place.entry || pff_Read(place, 0, start, sizeof start) != sizeof start) return {};
    auto number = [&](size_t at) { return start[at] << 24 | start[at + 1] << 16 | start[at + 2] << 8 | start[at + 3]; };
    MenuSize size{number(SIZE_AT), number(SIZE_AT + 4)};
    return image_IsSizeAllowed(size.width, size.height) ? size : MenuSize{};
}
