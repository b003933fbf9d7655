// The menus' image cache: pictures by name, loaded once. A handle counts from 1; 0 is none and is accepted everywhere.
// Handles outlive a flush: what the device held is made again on its next use.
// Without a device pictures are measured and not drawn.
#pragma once
#include "gfx/ghw/material/material.h"
#include "menu/core/grid.h"
#include <cstdint>
#include <span>
#include <string_view>

enum ImageLoadFlags : uint32_t {
    IMAGE_FROM_FILE = 0,
    IMAGE_FROM_ADDRESS = 0x1,   // shows the placeholder until it has arrived
    IMAGE_AS_MATERIAL = 0x2,    // for ImageCache_SelectMaterial in place of ImageCache_Draw
};

// Draw flags are the mode words of materials.
inline constexpr uint32_t DRAW_STANDARD = MODE_COLOR_PRODUCT | MODE_OVER_ALL;
inline constexpr uint32_t DRAW_STANDARD_TRANSPARENT = MODE_PICTURE | MODE_OVER_ALL;
inline constexpr uint32_t DRAW_BLENDED = MODE_PICTURE;

inline constexpr uint32_t MENU_FULL_BRIGHTNESS = 0xFF7F7F7F;   // colours of pictures and texts are half range
inline constexpr int ONE_FRAME = -1;

void ImageCache_Reset();   // loads the placeholder

// 0, with one line in the log the first time, when the file is missing or damaged. Frames lie one below the other.
// Windows load through _Window::LoadImage, which checks the names that downloads give.
int ImageCache_Load(std::string_view name, uint32_t loadFlags, uint32_t drawFlags, int frameHeight = ONE_FRAME);
// Materials made of others, or of pixels (0xAARRGGBB; none: transparent). A name that exists gives the old entry.
int ImageCache_Combine(std::string_view name, int first, int second, uint32_t drawFlags, int combineCode);
int ImageCache_FromPixels(std::string_view name, std::span<const uint32_t> pixels, MenuSize size, uint32_t drawFlags);
int ImageCache_CopyRect(int target, int source, const MenuRect& area);   // the area is as large as the target

bool ImageCache_Ensure(int handle);   // it can be drawn
int ImageCache_Width(int handle);     // pixels
int ImageCache_Height(int handle);
void ImageCache_Draw(int handle, const MenuRect& grid, MenuScale scale, uint32_t color = MENU_FULL_BRIGHTNESS,
                     int frame = 0);
int ImageCache_SelectMaterial(int handle, uint32_t extraFlags);

void ImageCache_Flush();     // frees what the device holds, the placeholder's too
void ImageCache_Destroy();   // and ends every handle
