// The fonts of cinematic texts: sixteen slots that events name, and three of the game's own.
#pragma once
#include "gfx/text/fonthandle.h"

inline constexpr int CINE_FONTS = 16;

// So that the slot has a font: "couri20b.fnt", or the system font that the slot names.
void cine_LoadFont(int slot, bool systemFontToo);
void cine_FreeFont(int slot);
void cine_FreeFonts();
// At the scale of the screen. A slot that is none is slot 0; below 0 a CineFont.
FontHandle cine_GetFont(int font, int viewWidth);
