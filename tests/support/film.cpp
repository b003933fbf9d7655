#include "support/film.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/state.h"
#include "game/ticks.h"
#include "menu/core/gamemenu.h"
#include "platform/system/timer.h"
#include "support/gpu/passing_gpu.h"
#include <algorithm>
#include <atomic>
#include <cstring>

static std::atomic<uint64_t> microseconds;

// --- Taking the frames

static std::string DescribePlace() {
    const char* page = mnu_Menu ? mnu_Menu->GetActiveScreenName() : nullptr;
    return text_Format("tick %d, cinematic's tick %d, page %s", game_TickCount, cine_Player.tick, page ? page : "-");
}

namespace {

class FilmedDevice : public PassingDevice {
public:
    FilmedDevice(std::shared_ptr<GpuDevice> device, Film* to) : PassingDevice(std::move(device)), film(to) {}
    int Present(const GpuRect* rect, Window* window) override {
        GpuPixels shown;
        if (ReadSurface(GetBackBuffer(), &shown) == GPU_OK) {
            GpuPixels half = gpu_HalvePixels(gpu_ConvertPixels(shown, FMT_X8R8G8B8));
            Picture picture(half.width, half.height);
            std::memcpy(picture.pixels.data(), half.bytes.data(), half.bytes.size());
            film->frames.push_back({std::move(picture), DescribePlace()});
        }
        microseconds += 1000 * 1000 / TICKS_PER_SECOND;
        return PassingDevice::Present(rect, window);
    }

private:
    Film* film;
};

}   // namespace

// The runner keeps how far it was between two ticks when its last state ended.
static void StopAfterTick(int milliseconds) {
    static uint64_t now, frame;   // sixteenths of a millisecond
    frame = static_cast<uint64_t>(16 + milliseconds) * 16;
    static constexpr StateClock CLOCK = {[] { return now; }, [](int) { now += frame; }};
    ProgramState one = {"One tick", nullptr, [] { return 1; }};
    state_SetClock(&CLOCK);
    state_Run(&one);
    state_SetClock(nullptr);
}

Film::Film() {
    gpu_PutBefore([this](auto device) { return std::make_shared<FilmedDevice>(std::move(device), this); });
    // It moves between frames, too: loaders ask often, and draw when enough time has passed.
    static constexpr TimeSource CLOCK = {[] { return microseconds += 100; },
                                         [](int ms) { microseconds += static_cast<uint64_t>(ms) * 1000; }};
    microseconds = time_Microseconds();   // it goes on from here
    time_SetSource(&CLOCK);
    StopAfterTick(8);
}

Film::~Film() {
    StopAfterTick(0);
    time_SetSource(nullptr);
    gpu_SetOpener({});
}

// --- Finding the odd ones

static constexpr int PART = 10, COLUMNS = Film::WIDTH / 2 / PART, ROWS = Film::HEIGHT / 2 / PART;
using Parts = std::array<double, COLUMNS * ROWS>;

// How far each part of the picture is from the same one of another frame, in steps of a colour's 255.
static Parts Compare(const Picture& a, const Picture& b) {
    Parts parts{};
    if (a.pixels.size() != b.pixels.size()) {   // another display mode
        parts.fill(255);
        return parts;
    }
    for (int y = 0; y < ROWS * PART; ++y)
        for (int x = 0; x < COLUMNS * PART; ++x) {
            size_t i = static_cast<size_t>(y * a.width + x);
            int sum = 0;
            for (int shift : {0, 8, 16})
                sum += std::abs(static_cast<int>(a.pixels[i] >> shift & 255) -
                                static_cast<int>(b.pixels[i] >> shift & 255));
            parts[static_cast<size_t>(y / PART * COLUMNS + x / PART)] += sum / (3.0 * PART * PART);
        }
    return parts;
}

// Of four steps from frame to frame the middle two lead to the frame in question and away from it.
static bool IsOdd(const Parts* steps) {
    constexpr double SEEN = 3, RESTLESS = 2;
    int jumping = 0;
    for (size_t i = 0; i < steps->size(); ++i)
        jumping += std::min(steps[1][i], steps[2][i]) > SEEN + RESTLESS * std::max(steps[0][i], steps[3][i]);
    return jumping > COLUMNS * ROWS / 8;
}

static void SaveStrip(const std::string& name, const Film::Frame* frames, int count) {
    const Picture& first = frames->picture;
    Strip strip(count, 1, first.width, first.height);
    for (int i = 0; i < count; ++i) strip.Add(frames[i].picture);
    const Picture& p = strip.picture;
    file_Replace(name, gpu_WritePicture(gpu_WrapPixels(FMT_X8R8G8B8, p.width, p.height, p.pixels.data()), FILE_PNG));
}

std::string Film::FindOdd() const {
    std::vector<Parts> steps;
    for (size_t i = 0; i + 1 < frames.size(); ++i) steps.push_back(Compare(frames[i].picture, frames[i + 1].picture));
    std::string found;
    for (size_t i = 0; i + 4 <= steps.size(); ++i) {
        if (!IsOdd(&steps[i])) continue;
        std::string strip = text_Format("odd_%zu.png", i + 2);
        SaveStrip(strip, &frames[i], 5);
        found += "the middle one of " + strip + ": " + frames[i + 2].where + "\n";
    }
    return found;
}
