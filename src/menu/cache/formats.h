// The picture files that menus take: TGA, PCX and PNG, each as 32 bits a pixel with the top row first.
#pragma once
#include "gfx/image/image.h"
#include "menu/core/grid.h"

using MenuImage = GImageRecord;

// 0, or IMAGE_NO_FILE, or another failure.
int mnu_LoadTga(MenuImage* image, std::string_view name);
int mnu_LoadPcx(MenuImage* image, std::string_view name);
int mnu_LoadPng(MenuImage* image, std::string_view name);
int mnu_LoadImage(MenuImage* image, std::string_view name);   // by its extension; a file on disk comes first
// The size of a PNG in the game's own archives, from its first bytes: such a file is whole. 0 x 0 for all others.
MenuSize mnu_GetArchivedSize(std::string_view name);
void mnu_FreeImage(MenuImage* image);   // each of the above frees what was in it
