// A page of everything that the virtual screen draws, laid out for 1024 x 768.
#pragma once
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/system/gsys.h"
#include "gfx/text/gamefonts.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "support/support.h"

struct ScreenPage : Page {
    ScreenPage(int width, int height) : layer(width, height) {
        scr_Main = {width, height, 0, 0, 0, 0};
        scr_ResetClip(&scr_Main);
        math_Init();
        test_UseContent();
        text_LoadFonts(width, height);
        render_LoadVignette();
    }
    ~ScreenPage() override {
        render_FreeVignette();
        text_FreeFonts();
    }

    static void Caption(int x, int y, const char* text) {
        scr_DrawText(scr_Main, x, y, text, text_Fonts.plain, 0xFFC8CCD2, ALIGN_LEFT);
    }

    // A star of lines whose ends lie outside the frame that it is clipped to.
    static void ClippedStar() {
        Caption(40, 36, "Lines, cut at a frame");
        RenderScreen window = scr_Main;
        ScreenRect frame{40, 60, 300, 220};
        scr_VirtualRectToScreen(scr_Main, &frame);
        scr_DrawRectOutline(scr_Main, frame.left - 1, frame.top - 1, frame.right + 1, frame.bottom + 1, 0xFF707880);
        window.clipLeft = frame.left, window.clipTop = frame.top, window.clipRight = frame.right,
        window.clipBottom = frame.bottom;
        int x = (frame.left + frame.right) / 2, y = (frame.top + frame.bottom) / 2;
        for (int i = 0; i < 24; ++i) {
            Angle a = static_cast<Angle>(i * (0x100000000LL / 24));
            int dx = static_cast<int>(int64_t{math_Cos(a)} * 400 >> 22),
                dy = static_cast<int>(int64_t{math_Sin(a)} * 400 >> 22);
            if (i % 2)
                scr_DrawLineAlpha(window, x, y, x + dx, y + dy, 0xFF9050, 60 + i * 8);
            else
                scr_DrawLine(window, x, y, x + dx, y + dy, 0xFFFFD890);
        }
    }

    static void Rings() {
        Caption(340, 36, "Circles and rings");
        ScreenCircle circle{400, 140, 50, 0xFFFFFFFF, 0xFF305878};
        scr_VirtualToScreen(scr_Main, &circle.x, &circle.y);
        circle.radius = circle.radius * scr_Main.width / 1024;
        scr_DrawCircle(scr_Main, circle);
        constexpr uint32_t OVER = MODE_OVER_ALL;
        scr_DrawRingVirtual(scr_Main, {520, 140, 0.5f, 50, 4, 0, 0xFF60E080}, OVER);
        scr_DrawRingVirtual(scr_Main, {640, 140, 0.5f, 50, 12, 0x60203040, 0xC0F0C060}, OVER);
        scr_DrawRingVirtual(scr_Main, {740, 140, 0.5f, 8, 2, 0, 0xFFFFFFFF}, OVER);
    }

    static void Bars() {
        Caption(40, 250, "Bars: 35, 95, 130 percent; a mark");
        int y = 276;
        for (int percent : {35, 95, 130}) {
            ScreenRect r{40, y, 280, y + 12};
            scr_VirtualRectToScreen(scr_Main, &r);
            scr_DrawProgressBar(r.left, r.top, r.right - r.left, r.bottom - r.top, 0, percent, 0);
            y += 30;
        }
        ScreenRect r{40, y, 280, y + 12};
        scr_VirtualRectToScreen(scr_Main, &r);
        scr_DrawProgressBar(r.left, r.top, r.right - r.left, r.bottom - r.top, (r.right - r.left) * 2 / 3, 120,
                            0x5080D0);
    }

    static void Texts() {
        Caption(340, 250, "Text is aligned to a point");
        scr_DrawLineVirtual(scr_Main, 520, 276, 520, 366, 0xFF505860);
        scr_DrawText(scr_Main, 520, 280, "to its left", text_Fonts.plain, 0xFFF0E0B0, ALIGN_RIGHT);
        scr_DrawText(scr_Main, 520, 304, "around it", text_Fonts.plain, 0xFFF0E0B0, ALIGN_CENTRED);
        scr_DrawText(scr_Main, 520, 328, "to its right", text_Fonts.plain, 0xFFF0E0B0, ALIGN_LEFT);
        scr_DrawTextAlpha(scr_Main, 520, 352, "half gone", text_Fonts.plain, 0x80F0E0B0, ALIGN_CENTRED);
        Caption(700, 250, "Digits");
        int x = 700, digitY = 280;
        scr_VirtualToScreen(scr_Main, &x, &digitY);
        for (int value : {7, 42, 105, 968}) {
            scr_DrawDigits(x, digitY, 8, 16, value);
            x += 50;
        }
    }

    // What lies over the whole picture in the game, here each over a part of it.
    static void Tints() {
        Caption(40, 430, "Tints of flash, fade, damage (at its edges), and a shade");
        struct {
            uint32_t color;
            int mode;
        } const tints[] = {{0xA0FFFFFF, TINT_BLEND}, {0xFF8080FF, TINT_MULTIPLY}, {0xC0FF0000, TINT_VIGNETTE}, {0, -1}};
        int x = 40;
        for (auto& tint : tints) {
            ScreenRect r{x, 460, x + 220, 625};
            scr_VirtualRectToScreen(scr_Main, &r);
            for (int i = 0; i < 8; ++i) {
                int left = r.left + (r.right - r.left) * i / 8, right = r.left + (r.right - r.left) * (i + 1) / 8;
                scr_FillRect(left, r.top, right, r.bottom,
                             0xFF000000 | static_cast<uint32_t>(0x18 + i * 0x1C) * 0x010101);
            }
            scr_FillRect(r.left, (r.top + r.bottom) / 2, r.right, (r.top + r.bottom) / 2 + 16, 0xFF508040);
            if (tint.mode < 0) {
                render_DrawScreenQuad(r.left, r.top, r.right, r.bottom, 0xFF606060);
            } else {
                gsys_SetViewport(r.left, r.top, r.right - r.left, r.bottom - r.top);
                render_DrawScreenTint(tint.color, tint.mode);
                gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);
            }
            x += 240;
        }
    }

    void Draw() override {
        scr_ResetClip(&scr_Main);
        gsys_DisableLighting();
        ClippedStar();
        Rings();
        Bars();
        Texts();
        Tints();
    }

    RealGhw layer;
};
