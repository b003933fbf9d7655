// Framed boxes: the panels behind texts in the game ("stdbox", built at mission start) and of the tips ("MrClippy").
//
// A small border picture is cut into 4 x 4 equal cells:
//     corner   top edge     corner   centre tile
//     left     centre       right    -
//     corner   bottom edge  corner   -
//     tab's left end, middle and right end, which take the place of the upper left corner
// Corners keep their size, edges stretch. A second picture may lie over the frame like the grain of a material, and
// a third one, the monogram, in the middle of the box.
// Built while things load, drawn inside the frame's scene, freed together when the game loop is left.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct GTexture;
struct GMaterial;

inline constexpr int FRAMED_BOXES = 8;

enum BoxCellRole {
    BOX_TOP_LEFT,
    BOX_TOP,
    BOX_TOP_RIGHT,
    BOX_LEFT,
    BOX_RIGHT,
    BOX_BOTTOM_LEFT,
    BOX_BOTTOM,
    BOX_BOTTOM_RIGHT,
    BOX_TAB_LEFT,
    BOX_TAB,
    BOX_TAB_RIGHT,
    BOX_CENTRE_TILE,
    BOX_CENTRE,
    BOX_CELLS
};
struct BoxCell {
    int width, height;   // pixels
    float u0, v0, u1, v1;
};

struct FramedBox {
    std::string name;
    GTexture *border = nullptr, *tile = nullptr, *centre = nullptr, *monogram = nullptr;
    GMaterial *borderMaterial = nullptr, *centreMaterial = nullptr, *monogramMaterial = nullptr;
    bool stretchCentre = false;   // else the centre tile repeats
    BoxCell cells[BOX_CELLS] = {};
    float tileWidth = 0, tileHeight = 0;
    float monogramAspect = 1;   // width over height
};

struct BoxRect {
    int left, top, right, bottom;   // pixels
};

FramedBox* box_Create(std::string_view name);   // null: there are eight already
FramedBox* box_Find(std::string_view name);     // in any letter case
void box_FreeAll();

// TGA files; "" for no tile or no monogram. Without a border picture the box stays invisible.
void box_BuildTextures(FramedBox* box, std::string_view border, std::string_view tile, std::string_view monogram,
                       bool stretchCentre);
// The scale is that of the frame; a tab above 0 is so many pixels wide without its ends. Null boxes draw nothing.
void box_Draw(const FramedBox* box, const BoxRect& rect, int tabWidth, float scale, int alpha);
