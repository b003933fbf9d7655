// The processor and memory of this machine, as the header of "ghw.txt" reports them.
#pragma once
#include <cstdint>
#include <string>

namespace Ghw {

std::string ReportCpu();   // also fills the processor fields of the adapter record
int64_t GetCpuMHz();       // in hertz
bool HasModernCpu();       // of the years since 2013: its counter's clock says little of what it does in a second

}   // namespace Ghw
