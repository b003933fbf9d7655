#include "menu/widgets/base/frame.h"
#include "core/text/format.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/material/material.h"
#include "menu/core/elements.h"
#include "menu/core/factory.h"
#include "menu/widgets/base/window.h"

static constexpr int FILL_COLUMN = 3;

void WindowFrame::Read(const MarkupNode& element, const _Window& owner) {
    for (const MarkupNode& child : mnu_Children(element)) {
        auto load = [&](uint32_t drawFlags) {
            mnu_NoteElement(child);
            return owner.LoadImage(mnu_Text(child), drawFlags, ONE_FRAME, IMAGE_AS_MATERIAL);
        };
        if (mnu_Is(child, "BRUSH")) brush = load(DRAW_BLENDED);
        if (mnu_Is(child, "MONOGRAM")) monogram = load(DRAW_STANDARD);
        if (!mnu_Is(child, "STENCIL")) continue;
        stencil = load(0);
        cell_size = mnu_AttributeNumber(child, "SIZE", cell_size);
        inset_x = static_cast<float>(mnu_LimitUnits(mnu_AttributeNumber(child, "INSETX", static_cast<int>(inset_x))));
        inset_y = static_cast<float>(mnu_LimitUnits(mnu_AttributeNumber(child, "INSETY", static_cast<int>(inset_y))));
    }
}

void WindowFrame::Build() {
    if (!stencil || ready) return;
    if (cell_size < 1 || cell_size > ImageCache_Width(stencil) / 3 || cell_size > ImageCache_Height(stencil) / 3)
        return mnu_ReportFault(text_Format("the stencil does not hold three by three cells of SIZE %d", cell_size));
    ready = true;
    border_material = ImageCache_Combine(text_Format("border_material:%d:%d", stencil, brush), stencil, brush,
                                         DRAW_BLENDED, COMBINE_PRODUCT);
    fill_material = ImageCache_FromPixels(text_Format("border_fill_material:%d:%d", stencil, cell_size), {},
                                          {cell_size, cell_size}, DRAW_BLENDED);
    ImageCache_CopyRect(fill_material, stencil, MenuRect{0, 0, cell_size, cell_size}.Moved(FILL_COLUMN * cell_size, 0));
}

// Coordinates that repeat a picture of that size over the screen, from its origin.
static GhwRectF Tiled(const GhwRectF& pixels, int width, int height) {
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    return {(pixels.left + 0.5f) / w, (pixels.top + 0.5f) / h, (pixels.right + 0.5f) / w, (pixels.bottom + 0.5f) / h};
}

static void DrawQuad(const GhwRectF& pixels, const GhwRectF& first, const GhwRectF& second, uint32_t specular) {
    GhwVertex2D strip[4];
    for (int i = 0; i < 4; ++i) {
        auto x = [&](const GhwRectF& rect) { return i & 1 ? rect.right : rect.left; };
        auto y = [&](const GhwRectF& rect) { return i & 2 ? rect.bottom : rect.top; };
        strip[i] = {x(pixels), y(pixels), 0.5f,     1,         MENU_FULL_BRIGHTNESS,
                    specular,  x(first),  y(first), x(second), y(second)};
    }
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, 4);
}

void WindowFrame::Draw(const MenuRect& pixels, MenuScale scale) const {
    const GhwRectF whole{static_cast<float>(pixels.left), static_cast<float>(pixels.top),
                         static_cast<float>(pixels.right), static_cast<float>(pixels.bottom)};
    if (ImageCache_SelectMaterial(fill_material, MODE_OVER_ALL) == MENU_OK)
        DrawQuad(whole, Tiled(whole, cell_size, cell_size), {}, /*specular=*/0);
    if (ImageCache_SelectMaterial(border_material, MODE_OVER_ALL) != MENU_OK) return;

    const auto cell = static_cast<float>(cell_size);
    const float left = whole.left + inset_x * scale.x, right = whole.right - inset_x * scale.x - 1;
    const float top = whole.top + inset_y * scale.y, bottom = whole.bottom - inset_y * scale.y - 1;
    const float x[] = {left - cell * scale.x, left, right, right + cell * scale.x};
    const float y[] = {top - cell * scale.y, top, bottom, bottom + cell * scale.y};
    const float du = cell / static_cast<float>(ImageCache_Width(stencil));
    const float dv = cell / static_cast<float>(ImageCache_Height(stencil));
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            if (row == 1 && column == 1) continue;
            const GhwRectF quad{x[column], y[row], x[column + 1], y[row + 1]};
            const float u = du * static_cast<float>(column), v = dv * static_cast<float>(row);
            DrawQuad(quad, {u, v, u + du, v + dv}, Tiled(quad, ImageCache_Width(brush), ImageCache_Height(brush)),
                     /*specular=*/0xFF000000);
        }
}
