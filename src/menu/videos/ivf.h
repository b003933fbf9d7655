// IVF: the container of a video without sound.
// The game itself does not call ivf_Write.
#pragma once
#include "core/bytes/bytes.h"
#include <optional>

inline constexpr int VIDEO_MOST_WIDTH = 1920, VIDEO_MOST_HEIGHT = 1080;

struct IvfVideo {
    struct Frame {
        size_t start, size;   // in `data`
        uint64_t time;        // units since the start
    };
    int width = 0, height = 0;
    uint32_t units = 1, seconds = 1;   // so many units pass in so many seconds
    Bytes data;
    std::vector<Frame> frames;

    std::span<const uint8_t> BytesOf(const Frame& frame) const {
        return std::span(data).subspan(frame.start, frame.size);
    }
    uint32_t MillisecondsAt(uint64_t time) const;
    uint32_t Length() const;   // milliseconds, with the last frame's share
};

std::optional<IvfVideo> ivf_Read(Bytes data);   // nothing for a damaged one
Bytes ivf_Write(int width, int height, int framesPerSecond, const std::vector<Bytes>& frames);
