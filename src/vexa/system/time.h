// Dates as texts and back, and lengths of time. Ticks are milliseconds from time_TickMs (platform/system/timer.h).
// The game itself does not call Parse, ToText, SplitMilliseconds, ElapsedText, SplitSeconds, JoinSeconds, HmsText,
// ParseHms, SkipSpace and ParseCount.
#pragma once
#include "vexa/text/str.h"

struct VexaDateTime {
    int32_t month = 1, day = 1, year = 0;   // month from 1
    int32_t hour = 0, minute = 0, second = 0;
    int32_t weekday = 0;   // 0 Sunday .. 6 Saturday; any other: left out of the text

    static VexaDateTime Now();                  // local time
    static VexaDateTime Parse(VexaText text);   // what ToText writes, and shorter forms; an empty text means now
    std::string ToText() const;                 // "Tue Mar 02, 2004 02:05:09pm"
};

struct VexaDuration {
    int32_t days, hours, minutes, seconds, milliseconds;
};

namespace VexaTime {

std::string NowText();    // "Tue Mar  2 14:05:09 2004"; begins the lines of the text logs
std::string LogStamp();   // "2004-03-02 14:05:09: "
VexaDuration SplitMilliseconds(uint32_t milliseconds);
std::string ElapsedText(uint32_t milliseconds);                         // "0 01:02:03.004"
void SplitSeconds(int total, int* hours, int* minutes, int* seconds);   // hours go beyond 23
int JoinSeconds(int hours, int minutes, int seconds);
std::string HmsText(int hours, int minutes, int seconds);
void ParseHms(VexaText text, int* hours, int* minutes, int* seconds);   // "1:02:03"; missing parts are 0
bool SkipSpace(VexaText text, size_t* count);                     // false: the text does not begin with white space
bool ParseCount(VexaText text, int32_t* value, size_t* length);   // "12" or "12d" at its front; not "12.5" or "12h"

}   // namespace VexaTime
