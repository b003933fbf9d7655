#include "platform/vp8.h"
#include <algorithm>
#include <vpx/vp8cx.h>
#include <vpx/vp8dx.h>
#include <vpx/vpx_decoder.h>
#include <vpx/vpx_encoder.h>

// ---- Colours: VP8's are those of television, luma from 16 to 235, and two chroma values for each 2 x 2 pixels ----

static uint32_t ToByte(int scaled) { return static_cast<uint32_t>(std::clamp(scaled >> 8, 0, 255)); }

// Two pixels at a time, without a branch, so that the compiler does eight and more at once.
static void ConvertRow(const uint8_t* luma, const uint8_t* blue, const uint8_t* red, int width, uint32_t* out) {
    auto pixel = [](int light, int u, int v) {
        int y = 298 * (light - 16) + 128;
        return 0xFF000000 | ToByte(y + 409 * v) << 16 | ToByte(y - 100 * u - 208 * v) << 8 | ToByte(y + 516 * u);
    };
    int pairs = width / 2;
    for (int i = 0; i < pairs; ++i) {
        int u = blue[i] - 128, v = red[i] - 128;
        out[2 * i] = pixel(luma[2 * i], u, v);
        out[2 * i + 1] = pixel(luma[2 * i + 1], u, v);
    }
    if (width % 2) out[width - 1] = pixel(luma[width - 1], blue[pairs] - 128, red[pairs] - 128);
}

// ---- Decoder ----

struct VideoDecoder::State {
    vpx_codec_ctx_t codec{};
    bool ready = false;
    const vpx_image_t* image = nullptr;   // the codec's, until the next frame
};

VideoDecoder::VideoDecoder() : state_(std::make_unique<State>()) {
    state_->ready = vpx_codec_dec_init(&state_->codec, vpx_codec_vp8_dx(), nullptr, 0) == VPX_CODEC_OK;
}

VideoDecoder::~VideoDecoder() {
    if (state_->ready) vpx_codec_destroy(&state_->codec);
}

bool VideoDecoder::Decode(std::span<const uint8_t> frame, int mostWidth, int mostHeight) {
    state_->image = nullptr;
    auto size = static_cast<unsigned>(frame.size());
    if (!state_->ready || frame.empty()) return false;
    // A key frame names its size, which the codec would believe.
    vpx_codec_stream_info_t info{.sz = sizeof info};
    if (vpx_codec_peek_stream_info(vpx_codec_vp8_dx(), frame.data(), size, &info) == VPX_CODEC_OK && info.is_kf &&
        (info.w > static_cast<unsigned>(mostWidth) || info.h > static_cast<unsigned>(mostHeight)))
        return false;
    if (vpx_codec_decode(&state_->codec, frame.data(), size, nullptr, 0) != VPX_CODEC_OK) return false;
    vpx_codec_iter_t iterator = nullptr;
    while (const vpx_image_t* image = vpx_codec_get_frame(&state_->codec, &iterator)) state_->image = image;
    return true;
}

bool VideoDecoder::GetPicture(VideoPicture* picture) {
    const vpx_image_t* image = state_->image;
    if (!image || image->fmt != VPX_IMG_FMT_I420) return false;
    picture->width = static_cast<int>(image->d_w);
    picture->height = static_cast<int>(image->d_h);
    picture->pixels.resize(size_t{image->d_w} * image->d_h);
    for (int y = 0; y < picture->height; ++y) {
        auto row = [&](int plane, int line) { return image->planes[plane] + ptrdiff_t{line} * image->stride[plane]; };
        ConvertRow(row(VPX_PLANE_Y, y), row(VPX_PLANE_U, y / 2), row(VPX_PLANE_V, y / 2), picture->width,
                   picture->pixels.data() + ptrdiff_t{y} * picture->width);
    }
    return true;
}

// ---- Encoder ----

struct VideoEncoder::State {
    vpx_codec_ctx_t codec{};
    vpx_image_t* image = nullptr;
    bool ready = false;
    int64_t count = 0;
};

VideoEncoder::VideoEncoder(int width, int height, int framesPerSecond, int kilobitsPerSecond)
    : state_(std::make_unique<State>()) {
    vpx_codec_enc_cfg_t settings;
    if (vpx_codec_enc_config_default(vpx_codec_vp8_cx(), &settings, 0) != VPX_CODEC_OK) return;
    settings.g_w = static_cast<unsigned>(width);
    settings.g_h = static_cast<unsigned>(height);
    settings.g_timebase = {1, framesPerSecond};
    settings.rc_target_bitrate = static_cast<unsigned>(kilobitsPerSecond);
    settings.rc_max_quantizer = 40;
    state_->image = vpx_img_alloc(nullptr, VPX_IMG_FMT_I420, settings.g_w, settings.g_h, 16);
    state_->ready =
        state_->image && vpx_codec_enc_init(&state_->codec, vpx_codec_vp8_cx(), &settings, 0) == VPX_CODEC_OK;
    if (state_->ready) vpx_codec_control(&state_->codec, VP8E_SET_CPUUSED, -8);   // a positive speed follows the clock
}

VideoEncoder::~VideoEncoder() {
    if (state_->ready) vpx_codec_destroy(&state_->codec);
    vpx_img_free(state_->image);
}

static void FillPlanes(const VideoPicture& picture, vpx_image_t* image) {
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            uint32_t pixel = picture.pixels[static_cast<size_t>(y * picture.width + x)];
            int r = pixel >> 16 & 255, g = pixel >> 8 & 255, b = pixel & 255;
            auto put = [&](int plane, int column, int line, int value) {
                image->planes[plane][line * image->stride[plane] + column] = static_cast<uint8_t>(value);
            };
            put(VPX_PLANE_Y, x, y, ((66 * r + 129 * g + 25 * b + 128) >> 8) + 16);
            if (x % 2 || y % 2) continue;
            put(VPX_PLANE_U, x / 2, y / 2, ((-38 * r - 74 * g + 112 * b + 128) >> 8) + 128);
            put(VPX_PLANE_V, x / 2, y / 2, ((112 * r - 94 * g - 18 * b + 128) >> 8) + 128);
        }
}

std::vector<uint8_t> VideoEncoder::Encode(const VideoPicture& picture) {
    std::vector<uint8_t> frame;
    if (!state_->ready) return frame;
    FillPlanes(picture, state_->image);
    if (vpx_codec_encode(&state_->codec, state_->image, state_->count++, 1, 0, VPX_DL_REALTIME) != VPX_CODEC_OK)
        return frame;
    vpx_codec_iter_t iterator = nullptr;
    while (const vpx_codec_cx_pkt_t* packet = vpx_codec_get_cx_data(&state_->codec, &iterator)) {
        if (packet->kind != VPX_CODEC_CX_FRAME_PKT) continue;
        auto* bytes = static_cast<const uint8_t*>(packet->data.frame.buf);
        frame.insert(frame.end(), bytes, bytes + packet->data.frame.sz);
    }
    return frame;
}
