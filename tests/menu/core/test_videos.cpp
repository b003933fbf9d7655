// A video's container and its player, with a clock of the test's own.
#include "core/files/files.h"
#include "menu/videos/videoplayer.h"
#include "support/support.h"
#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/time.h>
#include <unistd.h>

static constexpr int SIDE = 64, FRAMES = 10, MS_PER_FRAME = 40;

// Grey pictures, each lighter than the one before.
static Bytes GreyVideo() {
    VideoEncoder encoder(SIDE, SIDE, 1000 / MS_PER_FRAME, 500);
    std::vector<Bytes> frames;
    for (uint32_t i = 0; i < FRAMES; ++i)
        frames.push_back(encoder.Encode({SIDE, SIDE, std::vector<uint32_t>(SIDE * SIDE, (20 + 20 * i) * 0x010101)}));
    return ivf_Write(SIDE, SIDE, 1000 / MS_PER_FRAME, frames);
}

class Videos : public testing::Test {
protected:
    void SetUp() override { file_Replace("grey.ivf", GreyVideo()); }
    void TearDown() override { std::filesystem::remove("grey.ivf"); }
    int Shown() const { return (static_cast<int>(player.GetPicture().pixels.at(0) & 255) - 20 + 10) / 20; }

    ProblemLog problems;
    VideoPlayer player;
};

TEST_F(Videos, PlayAtTheirOwnSpeedHoweverOftenTheyAreDrawn) {
    for (uint32_t step : {10, 100}) {
        ASSERT_TRUE(player.Open("grey.ivf"));
        player.SetLooping(true);
        for (uint32_t now = 0; now < 2000; now += step) {
            ASSERT_TRUE(player.Advance(5000 + now));
            EXPECT_EQ(Shown(), static_cast<int>(now / MS_PER_FRAME) % FRAMES) << now;
        }
    }
}

TEST_F(Videos, EndWhenTheyDoNotLoopAndStandStillWhileNobodyDraws) {
    ASSERT_TRUE(player.Open("grey.ivf"));
    EXPECT_TRUE(player.Advance(0));
    EXPECT_TRUE(player.Advance(100));
    EXPECT_TRUE(player.Advance(60100));
    EXPECT_EQ(Shown(), 2);
    EXPECT_TRUE(player.Advance(60390));
    EXPECT_FALSE(player.Advance(60401));
}

TEST_F(Videos, AMissingOrDamagedOneGivesOneLineAndNoPicture) {
    EXPECT_FALSE(player.Open("nothing.ivf"));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{"The video nothing.ivf is missing"});
    Bytes video = GreyVideo();
    video[12] = 0xFF, video[13] = 0x7F;   // its width
    file_Replace("grey.ivf", video);
    EXPECT_FALSE(player.Open("grey.ivf"));
    EXPECT_EQ(problems.Lines().size(), 2u);

    video = GreyVideo();
    std::fill(video.begin() + 44, video.begin() + 60, uint8_t{0xFF});   // into the first frame
    file_Replace("grey.ivf", video);
    EXPECT_TRUE(player.Open("grey.ivf"));
    for (uint32_t now = 0; now < 1000; now += MS_PER_FRAME) EXPECT_FALSE(player.Advance(now));
    EXPECT_EQ(problems.Lines().size(), 3u);
}

// Has this thread wait after each few milliseconds of work while it lives, as it does on a busy machine.
class BusyMachine {
public:
    BusyMachine() {
        std::signal(SIGVTALRM, [](int) { usleep(15'000); });
        SetPeriod(4000);
    }
    ~BusyMachine() {
        SetPeriod(0);
        std::signal(SIGVTALRM, SIG_DFL);
    }

private:
    static void SetPeriod(int microseconds) {
        itimerval timer{{0, microseconds}, {0, microseconds}};
        setitimer(ITIMER_VIRTUAL, &timer, nullptr);
    }
};

// Squares of many shades that drift: enough to choose from for an encoder that would save time.
static std::vector<Bytes> EncodeDriftingSquares() {
    constexpr int WIDTH = 640, HEIGHT = 240;
    VideoEncoder encoder(WIDTH, HEIGHT, 1000 / MS_PER_FRAME, 4000);
    VideoPicture picture{WIDTH, HEIGHT, std::vector<uint32_t>(WIDTH * HEIGHT)};
    std::vector<Bytes> frames;
    for (uint32_t i = 0; i < 20; ++i) {
        for (uint32_t at = 0; at < picture.pixels.size(); ++at) {
            uint32_t x = (at % WIDTH + 3 * i) / 5, y = (at / WIDTH + i) / 7;
            picture.pixels[at] = (x * 2654435761u ^ y * 2246822519u) >> 24;
        }
        frames.push_back(encoder.Encode(picture));
    }
    return frames;
}

// Or each build of the content would be another one.
TEST(VideoFiles, AreTheSameHoweverBusyTheMachineIs) {
    std::vector<Bytes> quiet = EncodeDriftingSquares();
    BusyMachine others;
    EXPECT_TRUE(EncodeDriftingSquares() == quiet);
}
