// The crash hook: the first fatal fault writes registers, code bytes, stack and a call trace to a file, then the
// process ends the way the fault would have ended it.
#pragma once

// `where` is a path in the folder that is current now. `note` adds a line of the program's own state; it runs in
// a broken process and must only read memory.
void crash_Install(const char* where, const char* (*note)() = nullptr);
