/*
 * Turns clock readings, dates and lengths of time into fixed texts and reads such texts back.
 * ToText and LogStamp format the fields of a VexaDateTime, which Now fills from the local clock.
 * Reading works on a string_view that small helpers shorten from the front: each takes what it
 * knows or leaves the view alone, so the next starts where the last one stopped. Missing parts
 * therefore become defaults instead of errors.
 */
#include "vexa/system/time.h"
#include "core/text/format.h"
#include <algorithm>
#include <array>
#include <cctype>
#include <ctime>

// In calendar order: Parse adds 1 to the index it finds, and ToText takes 1 off the month.
static constexpr std::array<VexaText, 12> MONTHS = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                    "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
static constexpr std::array<VexaText, 7> WEEKDAYS = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};

VexaDateTime VexaDateTime::Now() {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    // A time that cannot be converted gives the default date: month 1, day 1, the rest 0.
    if (!localtime_r(&now, &t)) return {};
    // The C library counts months from 0 and years from 1900.
    return {t.tm_mon + 1, t.tm_mday, t.tm_year + 1900, t.tm_hour, t.tm_min, t.tm_sec, t.tm_wday};
}

std::string VexaDateTime::ToText() const {
    std::string day3 =
        weekday >= 0 && weekday < 7 ? std::string(WEEKDAYS[static_cast<size_t>(weekday)]) + " " : std::string();
    // The clamp keeps the index inside the table: month 0 is written as Jan, month 13 as Dec.
    auto month3 = std::string(MONTHS[static_cast<size_t>(std::clamp(month, 1, 12) - 1)]);
    // (hour + 11) % 12 + 1 makes a 12-hour clock: 0 gives 12, 12 stays 12, 14 gives 2.
    return day3 + text_Format("%s %2.2d, %4.4d %2.2d:%2.2d:%2.2d%s", month3.c_str(), day, year, (hour + 11) % 12 + 1,
                              minute, second, hour < 12 ? "am" : "pm");
}

// The index of the name that the text starts with, or 0; the name is taken off.
template <size_t N> static int TakeName(std::string_view* text, const std::array<VexaText, N>& names) {
    for (size_t i = 0; i < N; ++i)
        if (VexaStr::StartsWithNoCase(*text, names[i], text)) return static_cast<int>(i);
    // No match gives the same 0 as the first name, and the text stays whole.
    return 0;
}

static int TakeNumber(std::string_view* text) {
    // Unsigned, so that too many digits wrap around instead of overflowing a signed number.
    // Without any digit the result is 0.
    uint32_t number = 0;
    for (; !text->empty() && text->front() >= '0' && text->front() <= '9'; text->remove_prefix(1))
        number = number * 10 + static_cast<uint32_t>(text->front() - '0');
    return static_cast<int>(number);
}

// Separators are optional, and one at most is taken; this is what lets Parse read the shorter
// forms.
static void TakeCharacter(std::string_view* text, char c) {
    if (text->starts_with(c)) text->remove_prefix(1);
}

VexaDateTime VexaDateTime::Parse(VexaText from) {
    if (from.empty()) return Now();
    std::string_view text = from;
    VexaDateTime when;
    // For "Tue Mar 02, 2004 02:05:09pm" the steps yield 2, 3, 2, 2004, 2, 5 and 9, and the "pm"
    // left over then makes the hour 14.
    when.weekday = TakeName(&text, WEEKDAYS);
    TakeCharacter(&text, ' ');
    when.month = TakeName(&text, MONTHS) + 1;
    TakeCharacter(&text, ' ');
    when.day = std::max(TakeNumber(&text), 1);
    TakeCharacter(&text, ',');
    TakeCharacter(&text, ' ');
    when.year = TakeNumber(&text);
    TakeCharacter(&text, ' ');
    when.hour = TakeNumber(&text);
    TakeCharacter(&text, ':');
    when.minute = TakeNumber(&text);
    TakeCharacter(&text, ':');
    when.second = TakeNumber(&text);
    // 12pm is noon and stays 12, while 12am becomes 0. An hour already above 12 is not moved by
    // "pm".
    if (VexaStr::StartsWithNoCase(text, "pm") && when.hour < 12) when.hour += 12;
    if (VexaStr::StartsWithNoCase(text, "am") && when.hour == 12) when.hour = 0;
    // After the am/pm step, which needs the hour as written. A number that wrapped to a negative
    // one ends as 0 here.
    when.hour = std::clamp(when.hour, 0, 23);
    when.minute = std::clamp(when.minute, 0, 59);
    when.second = std::clamp(when.second, 0, 59);
    return when;
}

std::string VexaTime::NowText() {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    char text[64] = "";
    // %e pads the day with a space, and %a and %b follow the C locale in force, unlike the tables
    // used by ToText.
    std::strftime(text, sizeof text, "%a %b %e %H:%M:%S %Y", &t);
    return text;
}

std::string VexaTime::LogStamp() {
    VexaDateTime t = VexaDateTime::Now();
    return text_Format("%4.4d-%2.2d-%2.2d %2.2d:%2.2d:%2.2d: ", t.year, t.month, t.day, t.hour, t.minute, t.second);
}

VexaDuration VexaTime::SplitMilliseconds(uint32_t ms) {
    // Whole units, less those that the next larger unit holds: 3723004 ms is 62 minutes, and 62 %
    // 60 leaves 2. 32 bits of milliseconds end before day 50, so the range of 100 days cuts
    // nothing off.
    auto part = [ms](uint32_t unit, uint32_t range) { return static_cast<int32_t>(ms / unit % range); };
    return {part(86400000, 100), part(3600000, 24), part(60000, 60), part(1000, 60), part(1, 1000)};
}

std::string VexaTime::ElapsedText(uint32_t ms) {
    VexaDuration t = SplitMilliseconds(ms);
    return text_Format("%d %2.2d:%2.2d:%2.2d.%3.3d", t.days, t.hours, t.minutes, t.seconds, t.milliseconds);
}

// 90061 seconds become 25, 1 and 1; JoinSeconds turns them back into 90061.
void VexaTime::SplitSeconds(int total, int* hours, int* minutes, int* seconds) {
    *hours = total / 3600;
    *minutes = total / 60 % 60;
    *seconds = total % 60;
}

int VexaTime::JoinSeconds(int hours, int minutes, int seconds) { return hours * 3600 + minutes * 60 + seconds; }
std::string VexaTime::HmsText(int hours, int minutes, int seconds) {
    return text_Format("%2.2d:%2.2d:%2.2d", hours, minutes, seconds);
}

void VexaTime::ParseHms(VexaText from, int* hours, int* minutes, int* seconds) {
    std::string_view text = from;
    // A text of nothing but white space makes the search return npos; the min turns that into the
    // whole length.
    auto space = [&text] { text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\f"), text.size())); };
    *hours = *minutes = *seconds = 0;
    // Filled from the left, so "5" means five hours and "1:02" one hour and two minutes.
    for (int* part : {hours, minutes, seconds}) {
        space();
        *part = TakeNumber(&text);
        // A "d" right after the digits is passed over: "1d:2" reads as 1 and 2.
        if (text.starts_with('d') || text.starts_with('D')) text.remove_prefix(1);
        space();
        if (!text.starts_with(':')) return;
        text.remove_prefix(1);
    }
}

bool VexaTime::SkipSpace(VexaText text, size_t* count) {
    *count = std::min(text.find_first_not_of("\t\n\f\r "), text.size());
    // The count covers the whole text when it is all white space, and is 0 for an empty one.
    return *count > 0;
}

// "12" gives 12 with length 2, and "12d" gives 12 with length 3. On false neither value nor length
// is written.
bool VexaTime::ParseCount(VexaText text, int32_t* value, size_t* length) {
    size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    // Through uint8_t because isalpha must not be given a negative number.
    int next = digits < text.size() ? static_cast<uint8_t>(text[digits]) : 0;
    bool marked = next == 'd' || next == 'D';
    if (digits == 0 || next == '.' || (std::isalpha(next) && !marked)) return false;
    *value = 0;
    for (char digit : text.substr(0, digits)) *value = *value * 10 + (digit - '0');
    *length = digits + marked;
    return true;
}
