// The loading screen: its picture, its bar, and the list of what a mission lacks.
#include "core/input/keyboard.h"
#include "core/log/assert.h"
#include "core/system.h"
#include "game/settings/switches.h"
#include "game/text/colours.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "gfx/text/gamefonts.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"
#include "render/screen/screen.h"
#include <algorithm>

static constexpr uint32_t REDRAW_MS = 100;   // while nothing is new
static constexpr uint32_t FRAME_MS = 30;     // the bar's steps between two pictures are counted, not drawn
static constexpr uint32_t ERRORS_SHOWN_MS = 10000;
static constexpr int LEAD = 10;   // percent that the bar runs ahead of what was asked
static constexpr uint32_t FULL_COLOR = 0xFF7F7F7F;

void _GraphicsManagerStd::SetLoadingImage(const GImageRecord& picture) {
    FreeLoadingImage();
    loadShownValue = 0;
    loadDrawnTick = 0;
    if (!Ghw::GetDevice() || !picture.pixels) return;
    loadImage = Ghw::CreateImage();
    Ghw::InitImage(loadImage, picture.pixels.get(), picture.width, picture.height, MODE_COLOR_PRODUCT, TEX_ONE_LEVEL);
    Ghw::NameImage(loadImage, "Loadscrn");
}

void _GraphicsManagerStd::FreeLoadingImage() {
    if (loadImage) Ghw::FreeImage(loadImage);
    loadImage = nullptr;
}

void _GraphicsManagerStd::DrawLoadingImage() {
    if (loadImage) Ghw::DrawImage(loadImage, {0, 0, width, height}, FULL_COLOR);
}

// Both in percent.
static void DrawLoadingBar(int shown, int asked) {
    ScreenRect bar{368, 732, 368 + 286, 732 + 15};
    scr_VirtualRectToScreen(scr_Main, &bar);
    int width = bar.right - bar.left, height = bar.bottom - bar.top;
    scr_DrawProgressBar(bar.left, bar.top, width, height, 0, shown, 0xFFEB0000);
    if (!main_Switches.loadBarDigits) return;
    int digitWidth = 6, digitHeight = 12;
    scr_VirtualToScreen(scr_Main, &digitWidth, &digitHeight);
    scr_DrawDigits(bar.left + width / 2 - digitHeight, bar.top + height / 2 - digitWidth + 2, digitWidth, digitHeight,
                   asked);
}

void _GraphicsManagerStd::DrawLoadingProgress(int value) {
    ASSERT(value >= 0 && value <= 100);
    sys_PumpMessages();
    if (Ghw::CheckDeviceLost() != 0 || !loadImage) return;
    uint32_t now = time_TickMs(), asked = static_cast<uint32_t>(value);
    if (now - loadLastTick < REDRAW_MS && value == loadLastValue && loadShownValue >= asked) return;
    loadLastTick = now;
    loadLastValue = value;
    if (loadShownValue < asked + LEAD && loadShownValue < 100) ++loadShownValue;

    // Loaders call this hundreds of times. Each picture costs a software renderer milliseconds, and a display that is
    // waited for a whole refresh when they come faster than it shows them.
    if (loadDrawnTick && now - loadDrawnTick < FRAME_MS) return;
    loadDrawnTick = now;
    ASSERT(!Ghw::state.inScene);
    Ghw::BeginScene();
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    DrawLoadingImage();
    DrawLoadingBar(static_cast<int>(loadShownValue), value);
    Ghw::EndScene();
    Ghw::Present();
}

void _GraphicsManagerStd::RedrawLoadingProgress() { DrawLoadingProgress(loadLastValue); }

// Two columns hold the longest list.
static void DrawErrorList(const char* title, const std::vector<std::string>& lines) {
    constexpr int ROWS = 32, ROW_HEIGHT = 19, COLUMN_WIDTH = 470, LEFT = 48, TOP = 96;   // virtual units
    int rows = std::min(static_cast<int>(lines.size()), ROWS);
    scr_ResetClip(&scr_Main);
    scr_FillRectVirtual(scr_Main, LEFT - 16, 40, 1024 - LEFT + 16, TOP + rows * ROW_HEIGHT + 16, 0xE0101010);
    scr_DrawText(scr_Main, LEFT, 52, title, text_Fonts.title, COLOUR_YELLOW, ALIGN_LEFT);
    int index = 0;
    for (const std::string& line : lines) {
        scr_DrawText(scr_Main, LEFT + index / ROWS * COLUMN_WIDTH, TOP + index % ROWS * ROW_HEIGHT, line.c_str(),
                     text_Fonts.plain, COLOUR_WHITE, ALIGN_LEFT);
        ++index;
    }
}

void _GraphicsManagerStd::ShowLoadingErrors(const char* title, const std::vector<std::string>& lines) {
    if (!Ghw::GetDevice() || main_Switches.serveOnly) return;                      // nobody sits before a server
    if (!text_Fonts.plain.font) text_LoadFonts(scr_Main.width, scr_Main.height);   // the mission's end frees them
    key_FlushEvents();
    uint32_t start = time_TickMs();
    do {
        if (Ghw::CheckDeviceLost() == 0) {
            Ghw::BeginScene();
            Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
            DrawLoadingImage();
            DrawErrorList(title, lines);
            Ghw::EndScene();
            Ghw::Present();
        }
        time_Sleep(REDRAW_MS);
        sys_PumpMessages();
    } while (!key_GetEvent() && !sys_CloseAsked() && time_TickMs() - start < ERRORS_SHOWN_MS);
}

void _GraphicsManagerStd::ShowReloadScreen() {
    GImageRecord picture;
    if (!Ghw::GetDevice() || ImportPCXFromPff32(&picture, "mnurelod.pcx") != 0) return;
    GImage* image = Ghw::CreateImage();
    Ghw::InitImage(image, picture.pixels.get(), picture.width, picture.height, MODE_COLOR_PRODUCT | MODE_OVER_ALL,
                   TEX_ONE_LEVEL);
    Ghw::NameImage(image, "mnurelod.pcx");
    for (int i = 0; i < 2; ++i) {   // both pictures of the swap chain
        Ghw::BeginScene();
        Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        Ghw::DrawImage(image, {0, 0, width, height}, FULL_COLOR & 0xFFFFFF);
        Ghw::EndScene();
        Ghw::Present();
    }
    Ghw::FreeImage(image);
}
