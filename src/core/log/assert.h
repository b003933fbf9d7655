// ASSERT states an invariant of our own code. The checked build ends with file, line and condition when one fails;
// in the player's build the condition is compiled but never evaluated. Never assert on bytes from outside.
#pragma once

[[noreturn]] void log_AssertionFailed(const char* condition, const char* file, int line);

#ifdef CHECKED_BUILD
#define ASSERT(condition) ((condition) ? void() : log_AssertionFailed(#condition, __FILE__, __LINE__))
#else
#define ASSERT(condition) void(sizeof(!(condition)))
#endif
