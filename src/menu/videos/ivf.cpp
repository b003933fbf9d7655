/*
 * Reads an IVF container from memory into an IvfVideo, and writes one from frames that are already
 * encoded. ivf_Read has ReadHeader check the header, then walks through the frames and notes where
 * each lies, and in the end moves the data into the result. MillisecondsAt and Length turn the
 * frames' times into milliseconds and count on what ivf_Read has checked.
 */
#include "menu/videos/ivf.h"
#include <algorithm>

// The header:                              Before each frame:
//    0  char[4]  "DKIF"                       0  uint32  its size
//    4  uint16   version 0                    4  uint64  its time, in units
//    6  uint16   size of the header, 32
//    8  char[4]  "VP80"
//   12  uint16   width, height
//   16  uint32   units, and the seconds in which they pass
//   24  uint32   frames, 0 when unknown
//   28  uint32   0
static constexpr std::string_view MARK = "DKIF", CODEC = "VP80";
static constexpr uint16_t HEADER_SIZE = 32;
static constexpr uint32_t MOST_UNITS = 1000000;
static constexpr uint64_t LONGEST_SECONDS = 3600;

// Multiplied before it is divided, so parts of a second survive: with 30 units to a second, time
// 45 gives 1500.
uint32_t IvfVideo::MillisecondsAt(uint64_t time) const { return static_cast<uint32_t>(time * 1000 * seconds / units); }

uint32_t IvfVideo::Length() const {
    // Needs at least one frame, which ivf_Read ensures. The last frame gets the average gap: times
    // 0, 1 and 2 make 2 + 2 / 2 = 3 units. A single frame counts as one unit.
    uint64_t last = frames.back().time;
    return MillisecondsAt(last + (frames.size() > 1 ? last / (frames.size() - 1) : 1));
}

static bool ReadHeader(ByteReader& in, IvfVideo* video) {
    // The reads follow the order of the header. After a mismatch the remaining ones are skipped
    // and the fields below come from wrong places, but `known` then rejects them all.
    bool known = in.Text(4) == MARK && in.U16() == 0 && in.U16() == HEADER_SIZE && in.Text(4) == CODEC;
    video->width = in.U16();
    video->height = in.U16();
    video->units = in.U32();
    video->seconds = in.U32();
    // Passes over the number of frames and the last field; ivf_Read finds the frames by reading to
    // the end.
    in.Skip(8);
    return known && !in.Failed() && video->width > 0 && video->width <= VIDEO_MOST_WIDTH && video->height > 0 &&
           video->height <= VIDEO_MOST_HEIGHT && video->units > 0 && video->units <= MOST_UNITS && video->seconds > 0 &&
           video->seconds <= video->units;
}

std::optional<IvfVideo> ivf_Read(Bytes data) {
    IvfVideo video;
    ByteReader in(data);
    if (!ReadHeader(in, &video)) return std::nullopt;
    uint64_t before = 0;
    while (in.Left() > 0) {
        size_t size = in.U32();
        uint64_t time = in.U64();
        video.frames.push_back({in.Position(), size, time});
        in.Skip(size);
        // One bad frame rejects the whole video, including the entry just added. Equal times pass,
        // but a time that goes back does not.
        if (in.Failed() || size == 0 || time < before || time > LONGEST_SECONDS * video.units) return std::nullopt;
        before = time;
    }
    if (video.frames.empty()) return std::nullopt;
    // Moved only now, because `in` reads from it until the loop ends. The frames hold offsets, so
    // they stay valid.
    video.data = std::move(data);
    return video;
}

Bytes ivf_Write(int width, int height, int framesPerSecond, const std::vector<Bytes>& frames) {
    ByteWriter out;
    out.Put(MARK.data(), MARK.size());
    out.U16(0);
    out.U16(HEADER_SIZE);
    out.Put(CODEC.data(), CODEC.size());
    out.U16(static_cast<uint32_t>(width));
    out.U16(static_cast<uint32_t>(height));
    out.U32(static_cast<uint32_t>(framesPerSecond));
    // With one second here, a frame's index is its time: at 25 frames a second, frame 50 comes
    // after 2 seconds.
    out.U32(1);
    out.U32(static_cast<uint32_t>(frames.size()));
    out.U32(0);
    for (size_t i = 0; i < frames.size(); ++i) {
        out.U32(static_cast<uint32_t>(frames[i].size()));
        out.U64(i);
        out.Put(frames[i]);
    }
    return out.Release();
}
