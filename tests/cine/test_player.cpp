// The player of cinematics: its list, its cameras, and which keys it keeps from the game.
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/marks.h"
#include "cine/file.h"
#include "cine/player.h"
#include "cine/views.h"
#include "core/math/fixed.h"
#include "game/actions/actions.h"
#include "input/input.h"
#include <gtest/gtest.h>

namespace {

class CineList : public testing::Test {
protected:
    CineList() {
        math_Init();
        cine_Stop();
    }
    ~CineList() override { cine_Stop(); }
    static void Play(int ticks) {
        cine_Player.playing = true;
        for (int i = 0; i < ticks; ++i) cine_AdvanceTick();
    }
    static CineCamera& Camera(int n) { return cine_Player.cameras[n]; }
};

struct Recorder : CineEventChapterMarker {
    using CineEventChapterMarker::CineEventChapterMarker;
    void Begin() override { calls += "B"; }
    void Update() override { calls += "u"; }
    void End() override { calls += "E"; }
    std::string calls;
};

TEST_F(CineList, OrdersByStartAndThenByAge) {
    for (int start : {50, 100, 150, 100, 20, 150}) new CineEventSoundMarker(start, cine_Player.count, 0);
    std::string order;
    for (CineEvent* e = cine_Player.head; e; e = e->next) order += std::to_string(e->duration);
    EXPECT_EQ(order, "401325");
    cine_DeleteEvent(cine_Player.head);
    cine_DeleteEvent(cine_Player.tail);
    cine_DeleteEvent(cine_Player.head->next);
    order.clear();
    for (CineEvent* e = cine_Player.tail; e; e = e->previous) order += std::to_string(e->duration);
    EXPECT_EQ(order, "230");
}

TEST_F(CineList, AnEventIsActiveForItsDurationAndOneTick) {
    auto* instant = new Recorder(1, 0, 0);
    auto* longer = new Recorder(2, 3, 0);
    Play(8);
    EXPECT_EQ(instant->calls, "BuE");
    EXPECT_EQ(instant->progress, 1);
    EXPECT_EQ(longer->calls, "BuuuuE");
    EXPECT_EQ(longer->progress, 1);
}

TEST_F(CineList, WithoutAFileItEndsAtOnce) {
    cine_Start("none.cin");
    cine_ResetTick();
    cine_Tick();
    EXPECT_FALSE(cine_IsPlaying());
    EXPECT_FALSE(cine_Player.playing);
}

TEST_F(CineList, BarsAreWhatIsLeftAboveAWidePicture) {
    CineLetterbox box = cine_ComputeLetterbox({0, 0, 1024, 768});
    EXPECT_EQ(box.top.bottom, 96);
    EXPECT_EQ(box.picture.bottom - box.picture.top, 576);
    EXPECT_LE(cine_ComputeLetterbox({0, 0, 2560, 1080}).top.bottom, 0);
}

TEST_F(CineList, BarsStayUntilTheyAreFadedOut) {
    new CineEventLetterbox(0, 10, CINE_FADE_IN, 0);
    new CineEventLetterbox(20, 10, CINE_FADE_OUT, 0);
    Play(6);
    EXPECT_TRUE(cine_Player.bars_fading);
    EXPECT_NEAR(cine_Player.bars_alpha, 0.6f, 0.01f);
    Play(5);
    EXPECT_TRUE(cine_Player.bars_shown);
    Play(20);
    EXPECT_FALSE(cine_Player.bars_shown || cine_Player.bars_fading);
}

TEST_F(CineList, ACameraTurnsTheShortWayAndEases) {
    CineCameraMove move{.camera = 2};
    move.from.yaw = cine_FromDegrees(355);
    move.to = {{100 << 16, 0, 0}, cine_FromDegrees(5), 0, 0};
    const struct {
        int curve;
        double half;
    } CASES[] = {{CINE_LINEAR, 0.5}, {CINE_EASE_IN, 0.2929}, {CINE_EASE_OUT, 0.7071}, {CINE_S_CURVE, 0.5}};
    for (auto& c : CASES) {
        move.curve = c.curve;
        cine_Stop();
        new CineEventCacheCamera(0, 10, move, 0);
        Play(6);
        EXPECT_NEAR(math_ToFloat(Camera(2).pose.position.x), 100 * c.half, 0.01) << c.curve;
        double yaw = cine_ToDegrees(Camera(2).pose.yaw);
        EXPECT_NEAR(yaw > 180 ? yaw - 360 : yaw, 10 * c.half - 5, 0.01) << c.curve;
    }
}

TEST_F(CineList, ACutIsNotDrawnBetweenButAContinuationIs) {
    CineCameraMove move;
    move.to.position.x = 5 << 16;
    new CineEventCacheCamera(0, 10, move, 0);
    move.from = move.to;
    move.to.position.x = 10 << 16;
    new CineEventCacheCamera(11, 10, move, 0);
    move.from.position = {10 << 16, 5 << 16, 0};
    new CineEventCacheCamera(22, 10, move, 0);
    Play(12);
    EXPECT_EQ(Camera(1).before.position.x, 5 << 16);
    Play(1);
    EXPECT_LT(Camera(1).before.position.x, Camera(1).pose.position.x);
    Play(10);
    EXPECT_EQ(cine_Player.tick, 22);
    EXPECT_EQ(Camera(1).before, Camera(1).pose);
}

TEST_F(CineList, ACrossFadeChangesPlacesInTheMiddle) {
    new CineEventEditFade(0, 62, 1, 2, 0);
    Play(31);
    EXPECT_EQ(cine_Player.primary, 1);
    EXPECT_EQ(cine_Player.pip, 2);
    EXPECT_NEAR(cine_Player.pip_fraction, 30 / 62.0f, 0.001f);
    Play(2);
    EXPECT_EQ(cine_Player.primary, 2);
    EXPECT_EQ(cine_Player.pip, 1);
    Play(30);
    EXPECT_EQ(cine_Player.primary, 2);
    EXPECT_FALSE(cine_Player.pip_active);
}

TEST_F(CineList, KeepsMovementFromThePlayerButNotOnEndScreens) {
    new CineEventChapterMarker(0, 1000, 0);
    Play(1);
    EXPECT_FALSE(cine_FilterCommand(ACTION_FORWARD, INPUT_KEY)) << "the player sees through their own eyes";
    cine_Player.primary = 2;
    EXPECT_TRUE(cine_FilterCommand(ACTION_FORWARD, INPUT_KEY));
    EXPECT_FALSE(cine_FilterCommand(ACTION_RELOAD, INPUT_KEY));
    cine_Player.epilog = EPILOG_FAILED;
    EXPECT_FALSE(cine_FilterCommand(ACTION_FORWARD, INPUT_KEY));
    EXPECT_TRUE(cine_FilterCommand(ACTION_FIRE, INPUT_KEY));
    EXPECT_FALSE(cine_IsFastForward());
    cine_Player.epilog = EPILOG_NONE;
    EXPECT_TRUE(cine_FilterCommand(ACTION_FIRE, INPUT_RELEASED));
    EXPECT_FALSE(cine_IsFastForward());
    cine_FilterCommand(ACTION_JUMP, INPUT_KEY);
    EXPECT_TRUE(cine_IsFastForward());
}

}   // namespace
