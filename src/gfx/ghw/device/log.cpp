/*
 * Writes the text log, opening and closing the file within each call so that nothing waits in
 * memory between messages. LogF formats into a local buffer and passes the result to Log, which
 * decides between starting the file with a header and appending. The header takes the system from
 * the device record, so that has to be filled in before the first message.
 */
#include "gfx/ghw/device/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "gfx/ghw/device/records.h"
#include "gfx/ghw/machine/cpu.h"
#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <utility>

static constexpr char RULE[] = "----------------------------------------------------------------\n";

static void WriteHeader(FILE* file) {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    // Indexed by device.info.os, 0 to 5; the entries bring their own newline.
    static constexpr const char* SYSTEMS[] = {"OS_Other\n",  "Windows95\n",   "Windows98\n",
                                              "WindowsNT\n", "Windows2000\n", "WindowsXP\n"};
    std::fprintf(file, "%sGHW.TXT - LOG FILE - %i/%i/%i, %i:%02i:%02i\n%s", RULE, t.tm_mon + 1, t.tm_mday,
                 t.tm_year + 1900, t.tm_hour, t.tm_min, t.tm_sec, RULE);
    std::fprintf(file, "Corvane4 Release Version\nCompiled for DirectX 9.0b/c\n%sOS:        %s", RULE,
                 SYSTEMS[Ghw::device.info.os]);
    std::fputs(Ghw::ReportCpu().c_str(), file);
    std::fputs(RULE, file);
}

void Ghw::Log(const char* text) {
    static bool begun = false;
    FILE* file = std::fopen("ghw.txt", begun ? "a" : "w");
    // Counts the attempt, not the success: after a failed first open, later calls append without a
    // header.
    bool first = !std::exchange(begun, true);
    if (!file) return;
    if (first) WriteHeader(file);
    if (name_Same(text, "<BREAK>"))
        std::fputs(RULE, file);
    else if (name_Same(text, "<GUID>"))
        std::fprintf(file, "GUID:       %s\n", GuidText(device.guid).c_str());
    else
        std::fputs(text, file);
    std::fclose(file);
}

void Ghw::LogF(const char* format, ...) {
    char text[2048];
    va_list args;
    va_start(args, format);
    // Cuts a message at 2047 characters, its newline included if that comes later.
    std::vsnprintf(text, sizeof text, format, args);
    va_end(args);
    Log(text);
}

std::string Ghw::GuidText(const GpuAdapterIdentity::Guid& g) {
    return text_Format("%08X-%04X-%04X-%02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X", g.a, g.b, g.c, g.d[0], g.d[1], g.d[2],
                       g.d[3], g.d[4], g.d[5], g.d[6], g.d[7]);
}
