// The picture files that menus take: TGA, PCX and PNG, each as 32 bits a pixel with the top row first.
#pragma once
#include "gfx/image/image.h"

using MenuImage = GImageRecord;

// 0, or IMAGE_NO_FILE, or another failure.
int mnu_LoadTga(MenuImage* image, std::string_view name);
int mnu_LoadPcx(MenuImage* image, std::string_view name);
int mnu_LoadPng(MenuImage* image, std::string_view name);
int mnu_LoadImage(MenuImage* image, std::string_view name);   // by its extension; a file on disk comes first
void mnu_FreeImage(MenuImage* image);
