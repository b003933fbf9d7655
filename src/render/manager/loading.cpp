#include "core/system/system.h"
#include "game/settings/switches.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"
#include "render/screen/screen.h"

static constexpr uint32_t REDRAW_MS = 100;   // while nothing is new
static constexpr int LEAD = 10;              // percent that the bar runs ahead of what was asked
static constexpr uint32_t FULL_COLOR = 0xFF7F7F7F;

void _GraphicsManagerStd::SetLoadingImage(const GImageRecord& picture) {
    FreeLoadingImage();
    if (!Ghw::GetDevice() || !picture.pixels) return;
    loadImage = Ghw::CreateImage();
    Ghw::InitImage(loadImage, picture.pixels.get(), picture.width, picture.height, 0x600, TEX_ONE_LEVEL);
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
    sys_PumpMessages();
    if (Ghw::CheckDeviceLost() != 0 || !loadImage) return;
    uint32_t now = time_TickMs(), asked = static_cast<uint32_t>(value);
    if (now - loadLastTick < REDRAW_MS && value == loadLastValue && loadShownValue >= asked) return;
    loadLastTick = now;
    loadLastValue = value;
    if (loadShownValue < asked + LEAD && loadShownValue < 100) ++loadShownValue;

    Ghw::BeginScene();
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    DrawLoadingImage();
    DrawLoadingBar(static_cast<int>(loadShownValue), value);
    Ghw::EndScene();
    Ghw::Present();
}

void _GraphicsManagerStd::RedrawLoadingProgress() { DrawLoadingProgress(loadLastValue); }

void _GraphicsManagerStd::ShowReloadScreen() {
    GImageRecord picture;
    if (!Ghw::GetDevice() || ImportPCXFromPff32(&picture, "mnurelod.pcx") != 0) return;
    GImage* image = Ghw::CreateImage();
    Ghw::InitImage(image, picture.pixels.get(), picture.width, picture.height, 0x300600, TEX_ONE_LEVEL);
    Ghw::NameImage(image, "mnurelod.pcx");
    for (int i = 0; i < 2; ++i) {   // both pictures of the swap chain
        Ghw::BeginScene();
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        Ghw::DrawImage(image, {0, 0, width, height}, FULL_COLOR & 0xFFFFFF);
        Ghw::EndScene();
        Ghw::Present();
    }
    Ghw::FreeImage(image);
}
