// The debug panel on the screen, and the list of its pages.
#pragma once
#include <span>

void dbginfo_DrawPanel();   // nothing while no page is chosen

struct DebugPage {
    const char* name;
    void (*print)();   // with dbginfo_Print
};
std::span<const DebugPage> dbginfo_Pages();   // page 1 is the first

void dbginfo_NetworkPage();
void dbginfo_GunPage();
void dbginfo_StatisticsPage();
