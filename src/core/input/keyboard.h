// The keyboard: a ring of key events in the order of typing, and which keys are held.
// Filled by sys_PumpMessages. Key codes stand in platform/desktop/input.h.
#pragma once
#include "platform/desktop/input.h"
#include <cstdint>

// A key event: the key code in the lowest byte, the character that it typed (Windows-1252, 0: none) in the next,
// the modifiers as they were before the key in the upper 16 bits.
inline constexpr uint32_t KEYEVENT_CTRL = 0x08000000;
inline constexpr uint32_t KEYEVENT_SHIFT = 0x04000000;
inline constexpr uint32_t KEYEVENT_ALT = 0x02000000;
inline constexpr uint32_t KEYEVENT_EXTENDED = 0x01000000;   // only the keypad's Enter
inline constexpr uint32_t KEYEVENT_REPEAT = 0x10000000;     // held down
// Ctrl was pressed and released with no other key between. Only then does an event for Ctrl carry KEYEVENT_CTRL,
// so that a binding can be "Ctrl" as well as "Ctrl-A".
inline constexpr uint32_t KEYEVENT_ALONE = 0x20000000;

uint32_t key_GetEvent();   // the oldest event, taken out; 0: none
void key_FlushEvents();
inline int key_Code(uint32_t event) { return static_cast<int>(event & 0xFF); }
inline int key_Character(uint32_t event) { return static_cast<int>(event >> 8 & 0xFF); }
bool key_IsEnter(uint32_t event);   // the keypad's Enter
bool key_IsDown(int code);
// The digit that was typed, or whose key it was: French keyboards type digits only with Shift. -1: none.
int key_Digit(uint32_t event);
inline int key_AtPlaceOf(int letter) { return input_CodeAtPlaceOf(static_cast<uint8_t>(letter)); }
uint8_t key_PrintedOn(int code);                            // 0: nothing that could be written
inline void key_TakeText(bool on) { input_TakeText(on); }   // off: no event has a character
void key_ClearScrollLock();                                 // does nothing here: the system keeps that light to itself

// Menus take keys as they come, beside the ring. `data` has the repeat count in its low 16 bits, above them the
// scan code and the flags (0x0100 extended, 0x4000 repeated).
enum class KeyMessage { Down, Up, Character };
using KeyCallback = void (*)(KeyMessage message, uint32_t code, uint32_t data);
void key_SetCallback(KeyCallback callback);   // with one, keys type

// What the platform reports; tests and playback call them to type.
void key_OnKey(const KeyInput& key);
void key_OnCharacter(uint32_t unicode);
