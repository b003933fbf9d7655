// For benchmarks of a program that has just started: tests/shell/bench_start.cpp.
#pragma once

void fresh_Run();   // first in main(): in such a program it never returns
