// The window and the input devices, without a display and with SDL's own events in place of a player.
#include "platform/desktop/audio.h"
#include "platform/desktop/input.h"
#include "platform/desktop/window.h"
#include "support/support.h"
#include <SDL.h>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

// A global, because the handlers capture nothing. It is emptied for each test and by Pumped.
std::string told;   // what the handlers heard, in order

struct Desktop : testing::Test {
    Desktop() {
        told.clear();
        WindowHandlers handlers;
        handlers.focus = [](bool active) { told += active ? "focus " : "blur "; };
        handlers.close = [] { told += "close "; };
        handlers.destroy = [] { told += "destroy "; };
        EXPECT_TRUE(win_Create("Test", 640, 480, handlers));
        // A key is written as + or - and its code, with x for an extended key and r for a repeat:
        // "+13x " is the Enter key of the number pad going down.
        input_SetHandlers({[](const KeyInput& k) {
                               told += (k.down ? "+" : "-") + std::to_string(k.code) + (k.extended ? "x" : "") +
                                       (k.repeat ? "r " : " ");
                           },
                           [](uint32_t unicode) { told += "'" + std::to_string(unicode) + " "; },
                           [](const MouseInput& m) {
                               // The number of the action, then the position: "0@320,240 ".
                               told += std::to_string(static_cast<int>(m.action)) + "@" + std::to_string(m.x) + "," +
                                       std::to_string(m.y) + " ";
                           }});
        // The events of the window's own opening are taken out here and forgotten, so that tests
        // see only what they cause.
        win_Pump();
        told.clear();
    }
    ~Desktop() override {
        // Taken away before the window goes. A test may have destroyed the window already, so
        // win_Destroy is called twice then.
        input_SetHandlers({});
        win_Destroy();
    }
    // The place on the keyboard and the sign printed there are given apart, to play other layouts.
    // The event only waits in SDL's queue until the next pump.
    static void Key(SDL_Scancode place, SDL_Keycode printed, bool down = true, bool repeat = false) {
        SDL_Event event{};
        event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym.scancode = place;
        event.key.keysym.sym = printed;
        event.key.repeat = repeat;
        SDL_PushEvent(&event);
    }
    static void Motion(int x, int y) {
        SDL_Event event{};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = x;
        event.motion.y = y;
        SDL_PushEvent(&event);
    }
    static std::string Pumped() {
        // Emptied first, so the answer holds only what this one pump brought.
        told.clear();
        win_Pump();
        return told;
    }
};

TEST_F(Desktop, TheCloseButtonIsToldOnceAndLeavesTheWindow) {
    SDL_Event quit{};
    quit.type = SDL_QUIT;
    SDL_PushEvent(&quit);
    Key(SDL_SCANCODE_A, 'a');
    // True means that closing was asked for, and the pump stops at that event. The window is still
    // there, and the next pump goes on with the key.
    EXPECT_TRUE(win_Pump());
    EXPECT_EQ(told, "close ");   // what came later still waits
    EXPECT_TRUE(win_Sdl());
    EXPECT_FALSE(win_Pump());
    EXPECT_EQ(told, "close +65 ");
    // A request from the program itself reaches the next pump just like the button.
    win_AskClose();
    EXPECT_TRUE(win_Pump());
    win_Destroy();
    EXPECT_TRUE(told.ends_with("destroy "));
    EXPECT_FALSE(win_Pump());
}

TEST_F(Desktop, KeysAreNamedByWhatIsPrintedOnThem) {
    struct {
        SDL_Scancode place;
        SDL_Keycode printed;
        const char* told;
    } cases[] = {{SDL_SCANCODE_Q, 'a', "+65 "},
                 {SDL_SCANCODE_1, '&', "+49 "},
                 {SDL_SCANCODE_0, '0', "+48 "},
                 {SDL_SCANCODE_KP_0, SDLK_KP_0, "+96 "},
                 {SDL_SCANCODE_KP_9, SDLK_KP_9, "+105 "},
                 {SDL_SCANCODE_F12, SDLK_F12, "+123 "},
                 {SDL_SCANCODE_F13, SDLK_F13, "+124 "},
                 {SDL_SCANCODE_KP_ENTER, SDLK_KP_ENTER, "+13x "},
                 {SDL_SCANCODE_RETURN, SDLK_RETURN, "+13 "},
                 {SDL_SCANCODE_RCTRL, SDLK_RCTRL, "+17x "},
                 {SDL_SCANCODE_SEMICOLON, 0xF6, "+186 "},
                 {SDL_SCANCODE_UP, SDLK_UP, "+38x "},
                 {SDL_SCANCODE_AUDIOPLAY, SDLK_AUDIOPLAY, ""}};
    for (auto& c : cases) {
        Key(c.place, c.printed);
        EXPECT_EQ(Pumped(), c.told) << c.place;
    }
    Key(SDL_SCANCODE_W, 'w', true, true);
    Key(SDL_SCANCODE_W, 'w', false);
    EXPECT_EQ(Pumped(), "+87r -87 ");
}

TEST_F(Desktop, TypedTextComesAsCharacters) {
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    // The second character is three bytes in UTF-8 and must arrive as the one number 8364.
    SDL_strlcpy(event.text.text, "a\u20AC", sizeof event.text.text);
    input_OnEvent(event);   // SDL 3 takes none from others
    EXPECT_EQ(told, "'97 '8364 ");
}

TEST_F(Desktop, MousePositionsAreInThePictureWhateverTheWindowsSize) {
    Motion(320, 240);
    EXPECT_EQ(Pumped(), "0@320,240 ");
    // A window twice as wide as the picture's shape: bars at the sides.
    SDL_SetWindowSize(win_Sdl(), 2560, 960);
    // The picture is 4:3, so at height 960 it is 1280 wide, and (2560 - 1280) / 2 = 640 is left on
    // each side.
    WindowArea area = win_PictureArea();
    EXPECT_EQ(area.x, 640);
    EXPECT_EQ(area.y, 0);
    EXPECT_EQ(area.width, 1280);
    EXPECT_EQ(area.height, 960);
    // (1280 - 640) / 2 = 320 and 480 / 2 = 240. The second point is in the left bar, so its x is
    // held at 0, and 959 / 2 gives 479.
    Motion(1280, 480);
    Motion(10, 959);
    EXPECT_EQ(Pumped(), "0@320,240 0@0,479 ");
    int width, height;
    EXPECT_TRUE(win_SetMode(800, 600, false));
    win_GetSize(&width, &height);
    // Both sizes in one number, so that one check shows both.
    EXPECT_EQ(width * 10000 + height, 8000600);
    EXPECT_EQ(win_PictureArea().width, 800);
    // A mode without width is refused.
    EXPECT_FALSE(win_SetMode(0, 600, false));
}

TEST(Window, OnADesktopWithAScaleIsSharpAndNotTiny) {
    struct {
        DisplayMode picture;
        double pixelsPerPoint;
        int width, height;
    } const cases[] = {{{1920, 1080}, 1, 1920, 1080}, {{640, 480}, 1, 640, 480},     {{1280, 720}, 2, 1280, 720},
                       {{2560, 1440}, 2, 1280, 720},  {{3840, 2160}, 2, 1920, 1080}, {{1920, 1080}, 1.5, 1280, 720},
                       {{800, 600}, 2, 800, 600}};
    for (const auto& c : cases) {
        DisplayMode points = win_PointsFor(c.picture, c.pixelsPerPoint);
        EXPECT_EQ(points.width, c.width) << c.picture.width;
        EXPECT_EQ(points.height, c.height) << c.picture.width;
    }
}

TEST_F(Desktop, TheCursorIsCounted) {
    auto visible = [] { return SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE; };
    // Hidden twice, so the first showing is not enough and only the second brings the cursor back.
    win_HideCursor();
    win_HideCursor();
    win_ShowCursor();
    EXPECT_FALSE(visible());
    win_ShowCursor();
    EXPECT_TRUE(visible());
}

TEST_F(Desktop, MessagesThatNobodySeesAreLoggedAndTheProgramGoesOn) {
    ProblemLog log;
    win_ShowMessage("Program Error", "all is lost");
    // With nobody to ask, the answer is yes, and the question goes into the log.
    EXPECT_TRUE(win_AskOkCancel("SOFTWARE WARNING", "go on?"));
    EXPECT_TRUE(log.Mentions("Program Error: all is lost"));
    EXPECT_TRUE(log.Mentions("go on?"));
}

TEST(Window, WithoutAnyDisplayThereIsNoneAndOneLineSaysSo) {
    // The program must not run unseen because SDL found a driver that shows nothing.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Runs in a process of its own, since it changes the environment and exits. Code 5 means that
    // there was no window, no desktop mode and nothing to pump; the line must appear on the error
    // output.
    EXPECT_EXIT(
        {
            for (const char* name : {"SDL_VIDEODRIVER", "DISPLAY", "WAYLAND_DISPLAY", "XDG_RUNTIME_DIR"})
                unsetenv(name);
            // SDL 3 keeps the environment that it began with.
            SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "", SDL_HINT_OVERRIDE);
            bool made = win_Create("Test", 640, 480, {});
            DisplayMode mode = win_DesktopMode();
            std::exit(made || mode.width || win_Sdl() || win_Pump() ? 1 : 5);
        },
        testing::ExitedWithCode(5), "no display");
}

TEST(Pads, AControllerIsReadAsItComes) {
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER), 0);
    // A made-up device with 3 axes, 12 buttons and one hat, so the test needs no hardware.
    int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_FLIGHT_STICK, 3, 12, 1);
    ASSERT_GE(index, 0);
    PadState state;
    pad_Poll(index, &state);
    ASSERT_TRUE(state.present);
    // The test opens the device for itself to set its values; closing it later gives back only
    // this one hold.
    SDL_Joystick* stick = SDL_JoystickOpen(index);
    SDL_JoystickSetVirtualAxis(stick, 1, -32768);
    SDL_JoystickSetVirtualButton(stick, 11, 1);
    // A hat held to the upper right counts as two pressed buttons, the first two of its four.
    SDL_JoystickSetVirtualHat(stick, 0, SDL_HAT_RIGHTUP);
    pad_Poll(index, &state);
    EXPECT_EQ(state.axis[1], -32768);
    EXPECT_TRUE(state.button[11]);
    EXPECT_FALSE(state.button[10]);
    EXPECT_TRUE(state.button[PAD_HAT_BUTTONS] && state.button[PAD_HAT_BUTTONS + 1]);
    EXPECT_FALSE(state.button[PAD_HAT_BUTTONS + 2]);
    // Strengths above and below the range must do no harm.
    pad_Rumble(index, 70000, -5, 10);
    SDL_JoystickClose(stick);
    SDL_JoystickDetachVirtual(index);
    // A device that has gone and an index below 0 both read as not present, with the old state
    // overwritten.
    pad_Poll(index, &state);
    EXPECT_FALSE(state.present);
    pad_Poll(-1, &state);
    EXPECT_FALSE(state.present);
}

// SDL writes the sound into a file here, and takes a full disk for a device that was pulled out.
TEST(Audio, ALostDeviceIsOpenedAgain) {
    const char* old = std::getenv("SDL_AUDIODRIVER");
    // Copied, because the pointer from getenv may not outlive the setenv below.
    std::string driver = old ? old : "";
    auto use = [](const char* file) { setenv("SDL_DISKAUDIOFILE", file, 1); };
    // SDL reads the driver's name when its sound starts, so it has to be stopped before the name
    // changes.
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    // The device is a pipe, and lost when nobody reads it any more.
    auto signals = std::signal(SIGPIPE, SIG_IGN);
    // mkfifo fails if the name is left over from an earlier run.
    std::filesystem::remove("device");
    ASSERT_EQ(mkfifo("device", 0600), 0);
    // The reader must be there first, or opening the pipe for writing would wait for one.
    // O_NONBLOCK keeps this open from waiting for a writer.
    int reader = open("device", O_RDONLY | O_NONBLOCK);
    use("device");
    // Static, so that the callback needs no capture, and atomic, because it may run on SDL's
    // thread. Both last beyond the test, so the count is set back.
    static std::atomic<int> frames;
    static std::atomic<std::thread::id> caller;
    frames = 0;
    ASSERT_TRUE(audio_Open(44100, 2, [](int16_t*, int count) {
        frames += count;
        caller = std::this_thread::get_id();
    }));
    // At most 4000 rounds of a millisecond or more, so a test that fails still ends.
    auto playUntil = [](auto reached) {
        for (int i = 0; i < 4000 && !reached(); ++i) {
            audio_ReopenIfLost();
            SDL_Delay(1);
        }
        return reached();
    };
    // The folder does not exist, so the device cannot come back. This is set before the reader
    // closes, or it might be reopened at once. The frames then come from audio_ReopenIfLost, on
    // the test's own thread.
    use("nowhere/sound.raw");
    close(reader);
    EXPECT_TRUE(playUntil([] { return caller == std::this_thread::get_id(); })) << "the frames go on without a device";
    int before = frames;
    EXPECT_TRUE(playUntil([&] { return frames > before + 10000; }));
    // Now the file can be written, so the next attempt to reopen succeeds.
    use("sound.raw");
    EXPECT_TRUE(playUntil([] {
        std::error_code none;
        // For a missing file the size is the largest number there is, so the error has to be
        // looked at too.
        return std::filesystem::file_size("sound.raw", none) > 20000 && !none;
    }));
    audio_Close();
    // Must not take a closed device for a lost one and start it again.
    audio_ReopenIfLost();
    int after = frames;
    SDL_Delay(50);
    EXPECT_EQ(frames, after) << "what was closed stays closed";

    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    std::signal(SIGPIPE, signals);
    unsetenv("SDL_DISKAUDIOFILE");
    // Put back as it was, and removed if it was not set, so that later tests get their usual
    // driver.
    old ? setenv("SDL_AUDIODRIVER", driver.c_str(), 1) : unsetenv("SDL_AUDIODRIVER");
}

TEST(Audio, TheDeviceAsksForFramesUntilItIsClosed) {
    static std::atomic<int> frames;
    frames = 0;
    ASSERT_TRUE(audio_Open(44100, 2, [](int16_t* samples, int count) {
        // Two channels, so count frames are count * 2 samples and this is the last of them.
        samples[count * 2 - 1] = 1;   // all of it may be written
        frames += count;
    }));
    while (frames < 2000) SDL_Delay(1);
    audio_Close();
    // Read after audio_Close has returned. If a callback still ran then, the count would change
    // during the 50 milliseconds.
    int after = frames;
    SDL_Delay(50);
    EXPECT_EQ(frames, after);
}

}   // namespace
