/*
 * Keeps a fixed pool of named boxes, builds their textures and materials from picture files, and
 * draws them as textured strips on the screen. Building cuts the border picture into cells once
 * and stores their texture coordinates; drawing only reads them, so a box has to be built before
 * it shows anything. A frame is painted from the back to the front: centre, monogram, then edges
 * and corners. Boxes are handed out as pointers into the pool, and their contents end together in
 * box_FreeAll.
 */
#include "gfx/framedbox.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/material/material.h"
#include "gfx/image/image.h"
#include <algorithm>
#include <vector>

// The lower three bytes of a vertex colour; box_Draw puts the alpha into the byte above them.
static constexpr uint32_t FULL = 0x7F7F7F, FAINT = 0x282828;
static constexpr float INSET_X = 16, INSET_Y = 24;   // of the tiled centre, at scale 1
static constexpr float BOTTOM_PART = 0.9f;           // what is shown of the bottom row's cells

// Columns and rows of the cells, by BoxCellRole.
static constexpr struct {
    int column, row;
} GRID[BOX_CELLS] = {{0, 0}, {1, 0}, {2, 0}, {0, 1}, {2, 1}, {0, 2}, {1, 2},
                     {2, 2}, {0, 3}, {1, 3}, {2, 3}, {3, 0}, {1, 1}};

static FramedBox boxes[FRAMED_BOXES];
static int boxCount = 0;

// Boxes are handed out in order and never singly returned. A name that is taken already is not
// refused, but box_Find stops at the first match, so the later box could be reached only through
// the pointer returned here.
FramedBox* box_Create(std::string_view name) {
    if (boxCount == FRAMED_BOXES) {
        log_Problem("There is no space for the box %.*s", static_cast<int>(name.size()), name.data());
        return nullptr;
    }
    FramedBox* box = &boxes[boxCount++];
    box->name = name;
    return box;
}

FramedBox* box_Find(std::string_view name) {
    // Slots from boxCount on are skipped, or an empty name would match one that nobody has
    // created.
    for (FramedBox& box : boxes)
        if (&box < boxes + boxCount && name_Same(box.name, name)) return &box;
    return nullptr;
}

// Leaves the box as if just created, with its name and no pictures. Materials go before the
// textures that they were made from.
static void FreeTextures(FramedBox* box) {
    for (GMaterial* material : {box->borderMaterial, box->centreMaterial, box->monogramMaterial})
        if (material) Ghw::FreeMaterial(material);
    for (GTexture* texture : {box->border, box->tile, box->centre, box->monogram})
        if (texture) Ghw::FreeTexture(texture);
    *box = {.name = box->name};
}

// Pointers from box_Create still point into the pool afterwards, but at emptied slots that the
// next boxes will take, so holders have to drop them.
void box_FreeAll() {
    for (FramedBox& box : boxes) {
        FreeTextures(&box);
        box = {};
    }
    boxCount = 0;
}

// ---- Building ----

// Takes the centre tile out of the border picture, where it leaves a hole.
static std::vector<uint32_t> CutCentreTile(GImageRecord& border) {
    // In a picture of 64 x 64 a cell has 16 x 16 pixels, and the tile is columns 48 to 63 of rows
    // 0 to 15. A picture under 4 pixels in width or height gives an empty tile.
    int width = border.width / 4, height = border.height / 4;
    std::vector<uint32_t> tile;
    for (int y = 0; y < height; ++y) {
        uint32_t* row = &border.pixels[static_cast<size_t>(y * border.width + 3 * width)];
        tile.insert(tile.end(), row, row + width);
        std::fill_n(row, width, 0);
    }
    return tile;
}

// An image that was not loaded has no pixels and gives null, which the caller takes as "no such
// layer". The address of the box in the name keeps the textures of different boxes apart.
static GTexture* MakeTexture(const char* format, const FramedBox* box, const GImageRecord& image, uint32_t flags) {
    if (!image.pixels) return nullptr;
    std::string name = text_Format(format, static_cast<const void*>(box));
    return Ghw::CreateTexture(name, image.pixels.get(), PIXELS_A8R8G8B8, image.width, image.height, flags);
}

void box_BuildTextures(FramedBox* box, std::string_view borderFile, std::string_view tileFile,
                       std::string_view monogramFile, bool stretchCentre) {
    if (!box) return;
    // Freed before anything is loaded, so a box can be built again. If the border picture then
    // fails to load, borderMaterial stays null and box_Draw leaves at once.
    FreeTextures(box);
    GImageRecord border, tile, monogram;
    if (ImportTGAFromPff32(&border, borderFile) != 0) return;
    if (!tileFile.empty()) ImportTGAFromPff32(&tile, tileFile);
    if (!monogramFile.empty()) ImportTGAFromPff32(&monogram, monogramFile);

    // Whole pixels only: a border 66 wide has cells of 16, and its last two columns belong to
    // none.
    int width = border.width / 4, height = border.height / 4;
    // The tile has to be cut out before the border is uploaded below, as the cutting also clears
    // those pixels in the picture. It becomes a texture of its own because a cell inside a larger
    // picture could not repeat.
    if (std::vector<uint32_t> centre = CutCentreTile(border); !centre.empty()) {
        std::string name = text_Format("BoxCtr%p", static_cast<void*>(box));
        box->centre = Ghw::CreateTexture(name, centre.data(), PIXELS_A8R8G8B8, width, height, TEX_TRUE_COLOR);
        box->centreMaterial = Ghw::CreateMaterial(box->centre, MODE_PICTURE);
    }
    box->border = MakeTexture("BoxTexA%p", box, border, TEX_TRUE_COLOR | TEX_ONE_LEVEL);
    box->tile = MakeTexture("BoxTexB%p", box, tile, TEX_ONE_LEVEL);
    box->borderMaterial = box->tile ? Ghw::CreateMaterial2(box->border, box->tile, MODE_PICTURE, COMBINE_PRODUCT)
                                    : Ghw::CreateMaterial(box->border, MODE_PICTURE);
    box->monogram = MakeTexture("BoxMG%p", box, monogram, TEX_ONE_LEVEL);
    if (box->monogram) {
        box->monogramMaterial = Ghw::CreateMaterial(box->monogram, MODE_COLOR_PRODUCT | MODE_ALPHA_VERTEX | MODE_ADDED);
        box->monogramAspect =
            static_cast<float>(monogram.width) / static_cast<float>(std::max<int>(monogram.height, 1));
    }

    // Both ends move by half a texel, so a piece still spans exactly one cell. For column 1 of 16
    // pixels in 64, u runs from 16.5 / 64 to 32.5 / 64.
    auto part = [](int cell, int size, int whole) {
        return (static_cast<float>(cell * size) + 0.5f) / static_cast<float>(whole);
    };
    for (int i = 0; i < BOX_CELLS; ++i) {
        auto [column, row] = GRID[i];
        box->cells[i] = {width,
                         height,
                         part(column, width, border.width),
                         part(row, height, border.height),
                         part(column + 1, width, border.width),
                         part(row + 1, height, border.height)};
    }
    box->tileWidth = tile.width;
    box->tileHeight = tile.height;
    box->stretchCentre = stretchCentre;
}

// ---- Drawing ----

// The second coordinates lay a texture over the screen, whatever is drawn with it.
static void DrawPiece(const GhwRectF& r, uint32_t color, const GhwRectF& texture, float tileWidth, float tileHeight) {
    // Taken from the screen position and not from the piece, the second coordinates run on across
    // neighbouring pieces without a seam. With a tile 64 wide, x = 128 gives 128.5 / 64, just past
    // the second repeat.
    auto corner = [&](float x, float y, float u, float v) {
        return GhwVertex2D{x, y, 0.5f, 1, color, 0xFF000000, u, v, (x + 0.5f) / tileWidth, (y + 0.5f) / tileHeight};
    };
    GhwVertex2D strip[] = {corner(r.left, r.top, texture.left, texture.top),
                           corner(r.right, r.top, texture.right, texture.top),
                           corner(r.left, r.bottom, texture.left, texture.bottom),
                           corner(r.right, r.bottom, texture.right, texture.bottom)};
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, 4);
}

// The largest rectangle of the given aspect around the middle of r. In 200 x 100 an aspect of 1
// gives 100 x 100, limited by the height; an aspect of 4 gives 200 x 50, limited by the width.
static GhwRectF Fit(const GhwRectF& r, float aspect) {
    float width = r.right - r.left, height = r.bottom - r.top, x = (r.left + r.right) / 2, y = (r.top + r.bottom) / 2;
    if (height * aspect < width)
        width = height * aspect;
    else
        height = width / aspect;
    return {x - width / 2, y - height / 2, x + width / 2, y + height / 2};
}

void box_Draw(const FramedBox* box, const BoxRect& rect, int tabWidth, float scale, int alpha) {
    if (!box || !box->borderMaterial) return;
    // Alpha has to lie in 0 to 255; higher bits fall out of the shift, so 256 would come out as 0.
    uint32_t color = static_cast<uint32_t>(alpha) << 24 | FULL;
    float left = static_cast<float>(rect.left), top = static_cast<float>(rect.top);
    float right = static_cast<float>(rect.right), bottom = static_cast<float>(rect.bottom);
    float cellWidth = static_cast<float>(box->cells[0].width), cellHeight = static_cast<float>(box->cells[0].height);
    float edgeX = scale * cellWidth, edgeY = scale * cellHeight;
    // Without a tile nothing reads the second coordinates.
    float tileWidth = std::max(box->tileWidth, 1.0f), tileHeight = std::max(box->tileHeight, 1.0f);
    auto drawCell = [&](BoxCellRole role, const GhwRectF& r) {
        const BoxCell& cell = box->cells[role];
        DrawPiece(r, color, {cell.u0, cell.v0, cell.u1, cell.v1}, tileWidth, tileHeight);
    };

    GhwRectF inside{left + edgeX, top + edgeY, right - edgeX, bottom - edgeY};
    if (box->stretchCentre) {
        Ghw::SelectMaterial2(box->borderMaterial, MODE_OVER_ALL);
        drawCell(BOX_CENTRE, inside);
    } else if (box->centreMaterial) {
        // The tiled centre reaches under the frame wherever the cells are larger than the inset:
        // with cells of 32 at scale 1 it starts 16 pixels in, halfway below the left edge. The
        // frame is drawn later and covers that part. The monogram is fitted into this changed
        // rectangle too.
        inside = {left + INSET_X * scale, top + INSET_Y * scale, right - INSET_X * scale, bottom - INSET_Y * scale};
        Ghw::SelectMaterial2(box->centreMaterial, MODE_OVER_ALL);
        GhwRectF texture{(inside.left + 0.5f) / cellWidth, (inside.top + 0.5f) / cellHeight,
                         (inside.right + 0.5f) / cellWidth, (inside.bottom + 0.5f) / cellHeight};
        DrawPiece(inside, color, texture, cellWidth, cellHeight);
    }
    if (box->monogramMaterial) {
        Ghw::SelectMaterial2(box->monogramMaterial, MODE_OVER_ALL);
        DrawPiece(Fit(inside, box->monogramAspect), static_cast<uint32_t>(alpha) << 24 | FAINT, {0, 0, 1, 1}, 1, 1);
    }

    Ghw::SelectMaterial2(box->borderMaterial, MODE_OVER_ALL);
    float x = left + edgeX, upper = top + edgeY, lower = bottom - edgeY;
    if (tabWidth == 0) {
        drawCell(BOX_TOP_LEFT, {left, top, x, upper});
    } else {
        // The tab's width is in screen pixels and is not scaled, unlike its ends. With ends of 16
        // and a tab of 20 the pieces meet at 16 and 36 and stop at 52, where the top edge then
        // begins.
        float tab = static_cast<float>(tabWidth);
        drawCell(BOX_TAB_LEFT, {left, top, x, upper});
        drawCell(BOX_TAB, {x, top, x + tab, upper});
        drawCell(BOX_TAB_RIGHT, {x + tab, top, x + tab + edgeX, upper});
        x += tab + edgeX;
    }
    drawCell(BOX_TOP, {x, top, right - edgeX, upper});
    drawCell(BOX_TOP_RIGHT, {right - edgeX, top, right, upper});
    drawCell(BOX_LEFT, {left, upper, left + edgeX, lower});
    drawCell(BOX_RIGHT, {right - edgeX, upper, right, lower});

    // Height and texture are cut by the same share, so the picture is cropped and not squashed.
    // With an edge of 16 the box stops 1.6 pixels above rect.bottom.
    auto drawBottom = [&](BoxCellRole role, float from, float to) {
        const BoxCell& cell = box->cells[role];
        DrawPiece({from, lower, to, lower + BOTTOM_PART * edgeY}, color,
                  {cell.u0, cell.v0, cell.u1, cell.v0 + BOTTOM_PART * (cell.v1 - cell.v0)}, tileWidth, tileHeight);
    };
    drawBottom(BOX_BOTTOM_LEFT, left, left + edgeX);
    drawBottom(BOX_BOTTOM, left + edgeX, right - edgeX);
    drawBottom(BOX_BOTTOM_RIGHT, right - edgeX, right);
}
