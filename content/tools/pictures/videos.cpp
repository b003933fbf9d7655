// Videos for the menus, painted from their still pictures (content/menus/menus.video) and encoded as VP8.
// Those with "lake" and "mist" end as they began, and stand still where their band meets the still picture around it.
#include "maker.h"
#include "menu/videos/ivf.h"
#include "platform/gpu/gpu_pixels.h"
#include "platform/vp8.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <sstream>

static constexpr int FRAMES_PER_SECOND = 25, KILOBITS_PER_SECOND = 4000;
static constexpr float TURN = 6.2831853f;
// A plan's top and bottom count in this height whatever the picture's own: 150 is a quarter of the
// way down.
static constexpr float GRID_HEIGHT = 600;

struct VideoPlan {
    std::string file, picture, motion;
    int top = 0, bottom = 0, width = 0, height = 0, seconds = 0;
};

static VideoPicture ReadPicture(const MakeSource& source) {
    GpuImageFile file;
    if (!gpu_ReadImageFile(make_Read(source), &file)) make_Fail(source, 0, "not a PNG picture");
    GpuPixels picture = gpu_ConvertPixels(file.faces[0][0], FMT_A8R8G8B8);
    VideoPicture read{picture.width, picture.height, std::vector<uint32_t>(picture.bytes.size() / 4)};
    std::memcpy(read.pixels.data(), picture.bytes.data(), picture.bytes.size());
    return read;
}

// The result is opaque whatever the alphas of a and b. From 100 to 200, a share of 64 gives 125,
// and 256 gives b itself.
static uint32_t Mix(uint32_t a, uint32_t b, int share) {   // share of b, 0 to 256
    auto channel = [&](int shift) {
        int from = a >> shift & 255, to = b >> shift & 255;
        return static_cast<uint32_t>(from + (to - from) * share / 256) << shift;
    };
    return 0xFF000000 | channel(16) | channel(8) | channel(0);
}

// At a place between pixels, in 1/256 of them.
static uint32_t Sample(const VideoPicture& picture, int x, int y) {
    // Past the right or lower edge both neighbours are the last pixel. A negative place would land
    // on column 0 yet keep its fraction and blend in column 1, so callers raise it to 0 first.
    int left = std::clamp(x >> 8, 0, picture.width - 1), top = std::clamp(y >> 8, 0, picture.height - 1);
    int right = std::min(left + 1, picture.width - 1), bottom = std::min(top + 1, picture.height - 1);
    auto at = [&](int column, int row) { return picture.pixels[static_cast<size_t>(row * picture.width + column)]; };
    return Mix(Mix(at(left, top), at(right, top), x & 255), Mix(at(left, bottom), at(right, bottom), x & 255), y & 255);
}

// The part of a picture from u, v on that is `share` of its width and its height, in the size of `out`.
static void Cut(const VideoPicture& from, float u, float v, float shareX, float shareY, VideoPicture* out) {
    float stepX = shareX * static_cast<float>(from.width) * 256 / static_cast<float>(out->width);
    float stepY = shareY * static_cast<float>(from.height) * 256 / static_cast<float>(out->height);
    // Half a step less half a pixel puts centres on centres. With u at 0 and equal sizes the step
    // is 256 and the start 0, a plain copy; from 1024 wide to 512 they are 512 and 128, halfway
    // between two pixels.
    float startX = u * static_cast<float>(from.width) * 256 + stepX / 2 - 128;
    float startY = v * static_cast<float>(from.height) * 256 + stepY / 2 - 128;
    size_t at = 0;
    for (int y = 0; y < out->height; ++y)
        for (int x = 0; x < out->width; ++x)
            out->pixels[at++] = Sample(from, std::max(static_cast<int>(startX + stepX * static_cast<float>(x)), 0),
                                       std::max(static_cast<int>(startY + stepY * static_cast<float>(y)), 0));
}

// ---- Motions: `time` goes from 0 to 1 ----

// The lake's pixels: those that have nothing dark, trees or the tower, within reach of their waves.
static std::vector<bool> FindWater(const VideoPicture& still) {
    // MoveLake shifts by at most 6 pixels and Sample blends in one more, so a wider swing there
    // needs a longer reach here.
    constexpr int REACH = 8;
    constexpr uint32_t DARKEST_WATER = 26;   // its blue
    std::vector<bool> water(still.pixels.size());
    for (int y = 0; y < still.height; ++y)
        for (int x = 0, clear = REACH; x < still.width + REACH; ++x) {
            bool dark =
                x < still.width && (still.pixels[static_cast<size_t>(y * still.width + x)] & 255) <= DARKEST_WATER;
            clear = dark ? 0 : clear + 1;   // pixels since the last dark one
            // Decided REACH columns late, when both sides are known: 17 clear pixels in a row make
            // the middle one water. A dark one at column 20 rules out 12 to 28. Beyond the row's
            // ends all counts as clear.
            if (x >= REACH) water[static_cast<size_t>(y * still.width + x - REACH)] = clear > 2 * REACH;
        }
    return water;
}

// What the water mirrors moves from side to side.
static void MoveLake(const VideoPicture& still, const std::vector<bool>& water, float time, VideoPicture* out) {
    constexpr float FAR_SHORE = 0.60f, NEAR_SHORE = 0.94f;   // of the band's height
    *out = still;
    for (int y = 0; y < still.height; ++y) {
        // 0 at the far shore and 1 at the near one, which are rows 360 and 564 of a band 600 high.
        // Rows outside keep the still picture.
        float depth = (static_cast<float>(y) / static_cast<float>(still.height) - FAR_SHORE) / (NEAR_SHORE - FAR_SHORE);
        if (depth <= 0 || depth >= 1) continue;
        // `time` must enter with whole factors, here 2 and 1, or the end would not lead back to
        // the beginning.
        float swing = std::sin(TURN * (depth * depth * 14 - 2 * time)) + 0.6f * std::sin(TURN * (depth * 23 + time));
        // Grows with depth and dies away over the last quarter, so nothing jumps at either shore.
        // The peak is at depth 0.75: 5 * 0.75 * 1.6 = 6 pixels.
        int shift = static_cast<int>(256 * 5 * depth * std::min(1.0f, (1 - depth) * 4) * swing);
        for (int x = 0; x < still.width; ++x) {
            size_t at = static_cast<size_t>(y * still.width + x);
            if (water[at]) out->pixels[at] = Sample(still, std::max((x << 8) + shift, 0), y << 8);
        }
    }
}

static void MoveMist(const VideoPicture& still, float time, bool seamBelow, VideoPicture* out) {
    constexpr uint32_t MIST = 0xFF8494B0;
    for (int y = 0; y < still.height; ++y) {
        float height = (static_cast<float>(y) + 0.5f) / static_cast<float>(still.height);
        // 0 at the seam, where the mist must vanish to match the still picture beside the band.
        float far = seamBelow ? 1 - height : height;   // from the seam
        for (int x = 0; x < still.width; ++x) {
            float along = static_cast<float>(x) / static_cast<float>(still.width);
            float waves = std::sin(TURN * (2 * along - time + 0.2f * height)) +
                          std::sin(TURN * (3 * along + time + 0.7f * height)) + std::sin(TURN * (5 * along - 2 * time));
            // The waves sum to 3 at most, so the share stays within 36 of 256, about a seventh.
            // Sums below -0.6 leave the picture bare.
            int share = static_cast<int>(std::min(far * 2, 1.0f) * std::max(waves + 0.6f, 0.0f) * 10);
            size_t at = static_cast<size_t>(y * still.width + x);
            out->pixels[at] = Mix(still.pixels[at], MIST, share);
        }
    }
}

// Out of the dark and away from the tower's window, until the picture stands as the first menu shows it.
static void MoveOpening(const VideoPicture& whole, float time, VideoPicture* out) {
    constexpr float WINDOW_X = 0.79f, WINDOW_Y = 0.325f, NEAREST = 0.45f;
    // Arrives at about 0.87 of the time and stands still from then on; the easing makes it start
    // and stop gently.
    float way = std::min(time * 1.15f, 1.0f), eased = way * way * (3 - 2 * way);
    float share = NEAREST + (1 - NEAREST) * eased;
    // Scaling both offsets by 1 - share keeps the window at 0.79 of the width and 0.325 of the
    // height throughout; at a share of 1 the whole picture shows.
    Cut(whole, WINDOW_X * (1 - share), WINDOW_Y * (1 - share), share, share, out);
    int light = static_cast<int>(256 * std::min(time * 3, 1.0f));
    if (light < 256)
        for (uint32_t& pixel : out->pixels) pixel = Mix(0xFF000000, pixel, light);
}

// ---- The files ----

static Bytes MakeVideo(const MakeSource& source, int line, const VideoPlan& plan, const VideoPicture& whole) {
    // The band that the plan names, at the video's size. "opening" does not use it and works from
    // `whole`.
    VideoPicture still{plan.width, plan.height, std::vector<uint32_t>(size_t(plan.width) * size_t(plan.height))};
    float top = static_cast<float>(plan.top) / GRID_HEIGHT, bottom = static_cast<float>(plan.bottom) / GRID_HEIGHT;
    Cut(whole, 0, top, 1, bottom - top, &still);
    // Gives the motions a buffer of the right size: MoveMist and Cut write into it without
    // resizing.
    VideoPicture picture = still;
    VideoEncoder encoder(plan.width, plan.height, FRAMES_PER_SECOND, KILOBITS_PER_SECOND);
    std::vector<Bytes> frames;
    const std::vector<bool> water = FindWater(still);
    int count = plan.seconds * FRAMES_PER_SECOND;
    for (int i = 0; i < count; ++i) {
        // Stops one step short of 1, which would repeat the first frame of a loop: of 250 frames
        // the last is at 0.996.
        float time = static_cast<float>(i) / static_cast<float>(count);
        if (plan.motion == "lake")
            MoveLake(still, water, time, &picture);
        else if (plan.motion == "mist")
            MoveMist(still, time, /*seamBelow=*/plan.top == 0, &picture);
        else if (plan.motion == "opening")
            MoveOpening(whole, time, &picture);
        else
            make_Fail(source, line, "%s is none of lake, mist and opening", plan.motion.c_str());
        // One encoder takes the frames in order, as VP8 frames can build on earlier ones.
        frames.push_back(encoder.Encode(picture));
        if (frames.back().empty()) make_Fail(source, line, "the picture could not be encoded");
    }
    return ivf_Write(plan.width, plan.height, FRAMES_PER_SECOND, frames);
}

void make_Videos(const MakeSource& source, MakeContent* content) {
    int number = 0;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::istringstream words(line);
        VideoPlan plan;
        if (!(words >> plan.file) || plan.file[0] == ';') continue;
        words >> plan.picture >> plan.top >> plan.bottom >> plan.width >> plan.height >> plan.seconds >> plan.motion;
        // A missing or malformed word leaves the stream failed, which `words` tests here.
        bool sound = words && plan.top < plan.bottom && plan.width > 0 && plan.width <= VIDEO_MOST_WIDTH &&
                     plan.height > 0 && plan.height <= VIDEO_MOST_HEIGHT && plan.seconds > 0;
        if (!sound) make_Fail(source, number, "a video is FILE PICTURE TOP BOTTOM WIDTH HEIGHT SECONDS MOTION");
        std::filesystem::path file = source.file.parent_path() / plan.picture;
        VideoPicture whole = ReadPicture({source.path, file});
        content->Add(source, plan.file, MakeVideo(source, number, plan, whole));
    }
}
