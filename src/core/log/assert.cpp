#include "core/log/assert.h"
#include <cstdio>
#include <cstdlib>

// Not through log_Problem: a test that collects those lines would swallow this one.
void log_AssertionFailed(const char* condition, const char* file, int line) {
    std::fprintf(stderr, "%s:%d: assertion failed: %s\n", file, line, condition);
    std::abort();
}
