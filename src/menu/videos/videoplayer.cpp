/*
 * Open reads a whole file and splits it into frames, Advance turns the caller's clock into a
 * position in the video and decodes up to it, and Draw puts the latest picture on the screen. They
 * meet in picture_ and changed_: Advance fills them, and Draw uploads the pixels when there are
 * new ones. Draw shows nothing until Advance has decoded a picture, and a frame that fails to
 * decode closes the player.
 */
#include "menu/videos/videoplayer.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/texture/texture.h"
#include "menu/cache/images.h"

static constexpr uint32_t LONGEST_GAP_MS = 500;   // between two pictures; more was a pause

bool VideoPlayer::Open(std::string_view file) {
    Close();
    name_ = file;
    Bytes data;
    bool found = file_ReadAll(file, &data) || file_ReadDiskAll(file, &data);
    std::optional<IvfVideo> video = ivf_Read(std::move(data));
    if (!video) {
        log_Problem("The video %s is %s", text_Printable(name_).c_str(), found ? "damaged" : "missing");
        return false;
    }
    video_ = std::move(*video);
    Rewind();
    return true;
}

void VideoPlayer::Close() {
    ReleaseTexture();
    video_ = {};
    decoder_.reset();
    picture_ = {};
    started_ = false;
}

void VideoPlayer::Rewind() {
    decoder_ = std::make_unique<VideoDecoder>();
    next_ = 0;
}

bool VideoPlayer::DecodeNext() {
    if (decoder_->Decode(video_.BytesOf(video_.frames[next_++]), VIDEO_MOST_WIDTH, VIDEO_MOST_HEIGHT)) return true;
    log_Problem("The video %s is damaged", text_Printable(name_).c_str());
    Close();
    return false;
}

bool VideoPlayer::Advance(uint32_t now) {
    if (!IsOpen()) return false;
    if (!started_) start_ = last_ = now;
    // A pause moves the start along, so the position stays: with start_ 0, last_ 1000 and now
    // 4000, start_ becomes 3000 and the video is still at 1000 ms.
    if (now - last_ > LONGEST_GAP_MS) start_ += now - last_;
    started_ = true;
    last_ = now;

    // At least 1, since the loop below divides by it.
    uint32_t length = std::max(video_.Length(), 1u);
    if (now - start_ >= length) {
        if (!loops_) return false;
        // Skips whole rounds: 9000 ms into a video of 4000 adds 8000, which leaves it at 1000.
        start_ += (now - start_) / length * length;
        Rewind();
    }
    bool decoded = false;
    // Late frames are decoded too, as VP8 frames build on earlier ones; just the last picture is
    // fetched.
    while (next_ < video_.frames.size() && video_.MillisecondsAt(video_.frames[next_].time) <= now - start_) {
        if (!DecodeNext()) return false;
        decoded = true;
    }
    if (decoded && decoder_->GetPicture(&picture_)) changed_ = true;
    return true;
}

void VideoPlayer::Draw(const MenuRect& pixels) {
    if (!Ghw::GetDevice() || picture_.pixels.empty()) return;
    if (texture_ && (texture_->width != picture_.width || texture_->height != picture_.height)) ReleaseTexture();
    if (!texture_) {
        texture_ = Ghw::CreateTexture("video:" + name_, picture_.pixels.data(), PIXELS_A8R8G8B8, picture_.width,
                                      picture_.height, TEX_CLAMP | TEX_ONE_LEVEL);
        if (!texture_) return;
        material_ = Ghw::CreateMaterial(texture_, DRAW_STANDARD);
    } else if (changed_) {
        Ghw::UpdateTexture(texture_, picture_.pixels.data());
    }
    changed_ = false;
    Ghw::SelectMaterial(material_, 0);
    Ghw::SetColor(MENU_FULL_BRIGHTNESS);
    Ghw::DrawQuad({0, 0, 1, 1}, {static_cast<float>(pixels.left), static_cast<float>(pixels.top),
                                 static_cast<float>(pixels.right), static_cast<float>(pixels.bottom)});
}

void VideoPlayer::ReleaseTexture() {
    // The material goes first, as it was made from the texture.
    if (material_) Ghw::FreeMaterial(material_);
    if (texture_) Ghw::FreeTexture(texture_);
    material_ = nullptr;
    texture_ = nullptr;
}
