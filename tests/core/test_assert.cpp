// ASSERT ends the program.
#include "core/log/assert.h"
#include <gtest/gtest.h>

#ifdef CHECKED_BUILD
TEST(Assert, ABrokenInvariantEndsTheProgramAndNamesItsPlace) {
    int free = 0;
    ASSERT(free == 0);
    EXPECT_DEATH(ASSERT(free > 0), "test_assert.cpp:[0-9]+: assertion failed: free > 0");
}
#endif
