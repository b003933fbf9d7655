// Keys and mouse, from the window's messages to the game.
#include "core/input/joystick.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/system.h"
#include <atomic>
#include <gtest/gtest.h>
#include <string>
#include <thread>

namespace {

// Feeds made-up window input to the keyboard and mouse code and checks what the game reads back.
// Both input modules keep their state outside the fixtures, so the constructors drain what an
// earlier test left and the destructors take the callbacks out again. Keys enter through key_OnKey
// and key_OnCharacter and leave through key_GetEvent or a callback; mouse input enters through
// mouse_OnInput and leaves through mouse_Read or a callback. The last test opens a window and
// pumps its messages until the timer has ticked.
struct Keys : testing::Test {
    Keys() { key_FlushEvents(); }
    ~Keys() override { key_SetCallback(nullptr); }
    static void Press(int code, bool extended = false, bool repeat = false) {
        key_OnKey({static_cast<uint8_t>(code), true, repeat, extended, 30});
    }
    static void Release(int code) { key_OnKey({static_cast<uint8_t>(code), false, false, false, 30}); }
};

TEST_F(Keys, EventsComeInTheOrderOfTypingWithTheirCharacters) {
    Press('A');
    key_OnCharacter('a');
    Release('A');
    key_OnCharacter(0x20AC);   // composed: no key of its own
    Press(KEY_ESCAPE);
    Release(KEY_ESCAPE);
    uint32_t a = key_GetEvent(), euro = key_GetEvent(), escape = key_GetEvent();
    // The character comes after its key but joins the same event: code in the low byte, character
    // in the next, so 0x41 | 0x61 << 8 = 0x6141.
    EXPECT_EQ(a, 'A' | 'a' << 8);
    EXPECT_EQ(key_Code(euro), KEY_TEXT);
    // U+20AC is 0x80 in Windows-1252.
    EXPECT_EQ(key_Character(euro), 0x80);
    EXPECT_EQ(escape & 0xFF, 27u);
    // Zero means an empty queue, which also shows that the two releases left no events.
    EXPECT_EQ(key_GetEvent(), 0u);
}

TEST_F(Keys, ABindingCanBeCtrlAloneOrCtrlWithAKey) {
    Press(KEY_CTRL);
    Press(KEY_CTRL, false, true);
    Press('A');
    Release('A');
    Release(KEY_CTRL);
    EXPECT_EQ(key_GetEvent() & KEYEVENT_CTRL, 0u);   // not yet known to be alone
    EXPECT_EQ(key_GetEvent() & KEYEVENT_CTRL, 0u);
    uint32_t chord = key_GetEvent();
    EXPECT_EQ(chord & 0xFF, 'A' + 0u);
    // 2048 << 16 is 0x8000000, the bit tested below for Ctrl alone. Equality also shows that no
    // other upper bit is set.
    EXPECT_EQ(chord >> 16, 2048u);
    // Ctrl was used in a chord, so its release adds nothing after the press, the repeat and the A.
    EXPECT_EQ(key_GetEvent(), 0u);
    Press(KEY_CTRL);
    Release(KEY_CTRL);
    // Skips the event of the press; only the release can tell that Ctrl was alone.
    key_GetEvent();
    uint32_t alone = key_GetEvent();
    EXPECT_EQ(key_Code(alone), KEY_CTRL);
    EXPECT_TRUE(alone & 0x8000000);
    EXPECT_NE(alone >> 16, 2048u);   // it does not modify itself
}

TEST_F(Keys, TheKeypadsEnterIsToldApart) {
    Press(KEY_ENTER);
    Press(KEY_ENTER, true);
    Press(KEY_RIGHT, true);
    EXPECT_FALSE(key_IsEnter(key_GetEvent()));
    EXPECT_TRUE(key_IsEnter(key_GetEvent()));
    // The extended flag is set here too, so the test for Enter must look at the code as well.
    EXPECT_FALSE(key_IsEnter(key_GetEvent()));
}

TEST_F(Keys, HeldKeysAndAFullRing) {
    Press('W');
    EXPECT_TRUE(key_IsDown('W'));
    Release('W');
    EXPECT_FALSE(key_IsDown('W'));
    EXPECT_FALSE(key_IsDown(-1) || key_IsDown(269));
    // The press of W is still queued and would come out before the first A.
    key_FlushEvents();
    for (int i = 0; i < 1000; ++i) Press('A' + i % 26);
    int count = 0;
    EXPECT_EQ(key_GetEvent() & 0xFF, 'A' + 0u);   // the first ones stay
    while (key_GetEvent()) ++count;
    // One event was read above, so the ring kept 256 of the 1000 and dropped the later ones.
    EXPECT_EQ(count, 255);
    Press('Z');
    EXPECT_EQ(key_GetEvent() & 0xFF, 'Z' + 0u);
}

TEST_F(Keys, MenusGetKeysAndCharactersAsMessages) {
    // The lambda below captures nothing, so it can reach this string only because it is static.
    static std::string told;
    told.clear();
    key_SetCallback([](KeyMessage message, uint32_t code, uint32_t data) {
        EXPECT_EQ(data & 0xFFFF, 1u);
        // Messages 0, 1 and 2 become D, U and C. Bit 0x0100 of the upper half marks an extended
        // key and adds an x.
        told += "DUC"[static_cast<int>(message)] + std::to_string(code) + (data >> 16 & 0x0100 ? "x " : " ");
    });
    Press(KEY_BACKSPACE);
    Release(KEY_BACKSPACE);
    Press(KEY_RIGHT, true);
    Press('E');
    key_OnCharacter(0xE9);
    key_OnCharacter(0x4E2D);   // nothing that the game's texts could hold
    // Backspace yields its character 8 without key_OnCharacter; the arrow yields none.
    EXPECT_EQ(told, "D8 C8 U8 D39x D69 C233 ");
}

struct Mouse : testing::Test {
    static inline std::string told;
    Mouse() {
        told.clear();
        mouse_Read();
    }
    ~Mouse() override {
        Mouse_SetCallback(nullptr);
        SetCallbackEx(nullptr, 3);
    }
    static void Button(MouseAction action, int button, int clicks = 1) {
        // The fields are action, position, movement, button, clicks and wheel notches.
        mouse_OnInput({action, 10, 20, 0, 0, button, clicks, 0});
    }
    static void Wheel(int notches) { mouse_OnInput({MouseAction::Wheel, 10, 20, 0, 0, 0, 0, notches}); }
};

TEST_F(Mouse, MovementIsSummedAndAQuickClickIsNotLost) {
    mouse_OnInput({MouseAction::Move, 5, 6, 3, -2, 0, 0, 0});
    mouse_OnInput({MouseAction::Move, 5, 6, 4, -1, 0, 0, 0});
    Button(MouseAction::Press, 1);
    Button(MouseAction::Release, 1);
    Button(MouseAction::Press, 3);
    Wheel(-1);
    MouseMotion motion = mouse_Read();
    EXPECT_EQ(motion.dx, 7);
    EXPECT_EQ(motion.dy, -3);
    // The left button was already up again, yet it is reported once. The next read shows only the
    // right one, which is still held.
    EXPECT_EQ(motion.buttons, uint32_t{BUTTON_LEFT | BUTTON_RIGHT | BUTTON_WHEEL_DOWN});
    EXPECT_EQ(mouse_Read().buttons, BUTTON_RIGHT + 0u);
    Button(MouseAction::Release, 3);
    EXPECT_EQ(mouse_Read().buttons, 0u);
}

TEST_F(Mouse, CallbacksHearWhatHappened) {
    MouseCallback tell = [](const MouseEvent& e) {
        told += std::to_string(e.what) + (e.wheel ? ":" + std::to_string(e.wheel) : "") + " ";
    };
    SetCallbackEx(tell, 3);
    Button(MouseAction::Press, 1);
    Button(MouseAction::Release, 1);
    Button(MouseAction::Press, 1, 2);
    Button(MouseAction::Release, 1, 2);
    Button(MouseAction::Press, 3);
    Button(MouseAction::Release, 3);
    Button(MouseAction::Press, 2);
    Wheel(2);
    Wheel(-1);
    // A second click reports 1024 in place of 2. A wheel notch counts 120, so two give 240.
    EXPECT_EQ(told, "2 4 1024 4 8 16 32 256:240 512:-120 ");
    told.clear();
    SetCallbackEx(nullptr, 3);
    Mouse_SetCallback(tell);
    mouse_OnInput({MouseAction::Move, 1, 1, 0, 0, 0, 0, 0});
    EXPECT_EQ(told, "1 ");
    // Button state outlives the test, and the middle button was still down from the presses above.
    Button(MouseAction::Release, 2);
}

TEST(System, WindowMessagesAndTimerThroughOneRoad) {
    static std::string told;
    SystemHandlers handlers;
    handlers.destroyed = [] { told += "destroyed "; };
    ASSERT_TRUE(sys_CreateWindow("Test", handlers));
    uint32_t ticks = sys_TimerTicks();
    sys_StartTimer();
    // The limit of 10000 turns lets a dead timer end in a failed check instead of a hang.
    for (int i = 0; i < 10000 && sys_TimerTicks() - ticks < 2;
         ++i) {   // a real display gives the focus some messages later
        EXPECT_FALSE(sys_PumpMessages());
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(sys_IsActive());
    EXPECT_FALSE(sys_CloseAsked());
    sys_AskClose();
    EXPECT_TRUE(sys_PumpMessages());
    // The request is told by one pump only, while sys_CloseAsked keeps it.
    EXPECT_FALSE(sys_PumpMessages());
    EXPECT_TRUE(sys_CloseAsked());   // for those who did not look
    sys_DestroyWindow();
    EXPECT_EQ(told, "destroyed ");
    // The subtraction is unsigned, so it stays right if the counter wraps.
    EXPECT_GE(sys_TimerTicks() - ticks, 2u);
}

}   // namespace
