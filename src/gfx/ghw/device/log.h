// "ghw.txt": the graphics layer's log. Each run starts it anew with a header about the machine; every line is
// written out at once.
#pragma once
#include "platform/gpu/gpu.h"
#include <string>

namespace Ghw {

void Log(const char* text);   // brings its own newline. "<BREAK>" draws a line, "<GUID>" names the adapter
[[gnu::format(printf, 1, 2)]] void LogF(const char* format, ...);
std::string GuidText(const GpuAdapterIdentity::Guid& guid);

}   // namespace Ghw
