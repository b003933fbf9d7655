#include "cine/events/images.h"
#include "cine/player.h"
#include "cine/views.h"
#include "core/files/files.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "hud/toolkit/draw.h"
#include <algorithm>

static constexpr int IMAGE_MODE = MODE_COLOR_PRODUCT | MODE_ALPHA_VERTEX | MODE_BLENDED | MODE_OVER_ALL;

static GImage* MakeImage(const uint32_t* pixels, int width, int height) {
    GImage* image = Ghw::CreateImage();
    Ghw::InitImage(image, pixels, width, height, IMAGE_MODE, TEX_ONE_LEVEL);
    return image;
}

// Pictures lie in the archives: a path has no meaning there.
static GImage* LoadPicture(const std::string& file, bool tgaToo) {
    std::string name(file_BareName(file));
    GImageRecord picture;
    if (!Ghw::GetDevice() || name.empty()) return nullptr;
    bool loaded = ImportPCXFromPff32(&picture, name) == 0 || (tgaToo && ImportTGAFromPff32(&picture, name) == 0);
    if (!loaded) return nullptr;
    return MakeImage(picture.pixels.get(), picture.width, picture.height);
}

static void FreePicture(GImage** image) {
    if (*image) Ghw::FreeImage(*image);
    *image = nullptr;
}

// How much a fade changes in a tick; one without length jumps.
static float Step(int ticks) { return ticks > 0 ? 1 / static_cast<float>(ticks) : 1; }

static void DrawPicture(GImage* image, const GpuRect& rect, float alpha) {
    if (image) Ghw::DrawImage(image, rect, cine_Alpha(alpha) | 0x7F7F7F);
}

// --- Over the whole screen

CineEventImageFade::CineEventImageFade(int startTick, int ticks, std::string_view file, int fadeType, int pause,
                                       int fadeSource, uint32_t rgb, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), file_name(file.substr(0, 255)), fade_type(fadeType), pause_ticks(pause),
      source(fadeSource), colour(rgb) {}

CineEventImageFade::~CineEventImageFade() { FreePicture(&image_); }

void CineEventImageFade::Prepare() {
    FreePicture(&image_);
    step_ = Step(duration - pause_ticks);
    if (!Ghw::GetDevice()) return;
    if (source == CINE_SOURCE_IMAGE) image_ = LoadPicture(file_name, /*tgaToo=*/true);
    if (image_) return;
    constexpr int EDGE = 4;
    uint32_t pixels[EDGE * EDGE];
    std::ranges::fill(pixels, source == CINE_SOURCE_RGB ? colour : CINE_MISSING_IMAGE);
    image_ = MakeImage(pixels, EDGE, EDGE);
}

void CineEventImageFade::Begin() {
    countdown_ = pause_ticks;
    alpha_ = fade_type == CINE_FADE_IN ? 0 : 1;
}

void CineEventImageFade::Update() {
    if (countdown_ >= 1) {
        --countdown_;
        return;
    }
    alpha_ = fade_type == CINE_FADE_IN    ? std::min(alpha_ + step_, 1.0f)
             : fade_type == CINE_FADE_OUT ? std::max(alpha_ - step_, 0.0f)
                                          : 1;
}

// The screen, and as much beyond it as the picture is larger. Where the end screens' lines begin nothing moves: the
// title above them is painted.
static GpuRect CoverInShape(const GpuRect& screen) {
    constexpr float LINES_X = 192.0f / HUD_WIDTH, LINES_Y = 160.0f / HUD_HEIGHT;
    int width = screen.right - screen.left, height = screen.bottom - screen.top;
    int moreWidth = std::max(height * 16 / 9 - width, 0), moreHeight = std::max(width * 9 / 16 - height, 0);
    int left = screen.left - static_cast<int>(static_cast<float>(moreWidth) * LINES_X);
    int top = screen.top - static_cast<int>(static_cast<float>(moreHeight) * LINES_Y);
    return {left, top, left + width + moreWidth, top + height + moreHeight};
}

void CineEventImageFade::Draw() {
    GpuRect screen;
    Ghw::GetViewportRect(&screen);
    DrawPicture(image_, flags & CINE_KEEP_SHAPE ? CoverInShape(screen) : screen, alpha_);
}

void CineEventImageFade::Release() { FreePicture(&image_); }

// --- In a rectangle

enum SubImagePhase { PHASE_IN = 1, PHASE_OUT = 2 };

CineEventSubImageFade::CineEventSubImageFade(int startTick, int ticks, std::string_view file, int x1, int y1, int x2,
                                             int y2, int fadeIn, int fadeOut, int pause, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), file_name(file.substr(0, 255)), left(x1), top(y1), right(x2), bottom(y2),
      fade_in_ticks(fadeIn), fade_out_ticks(fadeOut), pause_ticks(pause) {}

CineEventSubImageFade::~CineEventSubImageFade() { FreePicture(&image_); }

void CineEventSubImageFade::Prepare() {
    FreePicture(&image_);
    in_step_ = Step(duration - fade_in_ticks);
    out_step_ = Step(duration - fade_out_ticks);
    image_ = LoadPicture(file_name, /*tgaToo=*/false);
}

void CineEventSubImageFade::Begin() {
    pause_ = 0;
    countdown_ = fade_in_ticks;
    phase_ = fade_in_ticks ? PHASE_IN : PHASE_OUT;
    alpha_ = fade_in_ticks ? 0 : 1;
}

void CineEventSubImageFade::Update() {
    if (pause_ >= 1) {
        --pause_;
        return;
    }
    if (--countdown_ < 1) {
        if (phase_ == PHASE_OUT) {
            countdown_ = 0;
            return;
        }
        phase_ = PHASE_OUT;
        pause_ = pause_ticks;
        countdown_ = fade_out_ticks;
    }
    alpha_ = phase_ == PHASE_IN ? std::min(alpha_ + in_step_, 1.0f) : std::max(alpha_ - out_step_, 0.0f);
}

void CineEventSubImageFade::Draw() { DrawPicture(image_, {left, top, right, bottom}, alpha_); }
void CineEventSubImageFade::Release() { FreePicture(&image_); }

// --- The cinema's bars

CineEventLetterbox::CineEventLetterbox(int startTick, int ticks, int fadeType, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), fade_type(fadeType) {}

void CineEventLetterbox::Begin() {
    step_ = Step(duration);
    alpha_ = fade_type == CINE_FADE_IN ? 0 : 1;
}

void CineEventLetterbox::Update() {
    if (fade_type == CINE_FADE_IN) alpha_ = std::min(alpha_ + step_, 1.0f);
    if (fade_type == CINE_FADE_OUT) alpha_ = std::max(alpha_ - step_, 0.0f);
    cine_Player.bars_fading = true;
    cine_Player.bars_shown = false;
    cine_Player.bars_alpha = alpha_;
}

void CineEventLetterbox::End() {
    cine_Player.bars_fading = false;
    cine_Player.bars_shown = fade_type != CINE_FADE_OUT;
}
