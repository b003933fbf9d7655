// VP8, over libvpx: pictures of videos, decoded and encoded.
// The game itself does not use VideoEncoder; the content's maker does.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct VideoPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;   // 0xFFRRGGBB
};

// Each picture builds on those before it, from a key frame on.
class VideoDecoder {
public:
    VideoDecoder();
    ~VideoDecoder();
    VideoDecoder(const VideoDecoder&) = delete;
    VideoDecoder& operator=(const VideoDecoder&) = delete;

    // False: damaged, or larger than that.
    bool Decode(std::span<const uint8_t> frame, int mostWidth, int mostHeight);
    bool GetPicture(VideoPicture* picture);   // the last one that was decoded; false: there is none

private:
    struct State;
    std::unique_ptr<State> state_;
};

class VideoEncoder {
public:
    VideoEncoder(int width, int height, int framesPerSecond, int kilobitsPerSecond);
    ~VideoEncoder();
    VideoEncoder(const VideoEncoder&) = delete;
    VideoEncoder& operator=(const VideoEncoder&) = delete;

    std::vector<uint8_t> Encode(const VideoPicture& picture);   // empty: it failed

private:
    struct State;
    std::unique_ptr<State> state_;
};
