#include "server/stats/serverlog.h"
#include "core/log/log.h"
#include "platform/files/diskfile.h"
#include <ctime>
#include <string>
#include <vector>

static constexpr const char* FILE_NAME = "_svrlog.txt";
static constexpr size_t LINES = 20, LINE_MOST = 511;

static struct {
    bool on = false;
    std::vector<std::string> lines;   // not yet written
} serverLog;

static std::string Stamp() {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    return text_Format(" - %i/%i/%i, %i:%02i:%02i\n", t.tm_mon + 1, t.tm_mday, t.tm_year + 1900, t.tm_hour, t.tm_min,
                       t.tm_sec);
}

// The time is that of the writing. Lines that cannot be written are lost.
static void Write() {
    if (std::FILE* file = disk_Open(FILE_NAME, "ab")) {
        std::string stamp = Stamp();
        for (const std::string& line : serverLog.lines) std::fputs((line + stamp).c_str(), file);
        std::fclose(file);
    }
    serverLog.lines.clear();
}

void server_EnableLog(bool on) {
    server_DeleteLog();
    serverLog.on = on;
}

void server_Log(std::string_view text) {
    if (!serverLog.on) return;
    serverLog.lines.emplace_back(text.substr(0, LINE_MOST));
    if (serverLog.lines.size() == LINES) Write();
}

void server_FlushLog() {
    if (serverLog.on && !serverLog.lines.empty()) Write();
}

void server_DeleteLog() {
    disk_Delete(FILE_NAME);
    serverLog.lines.clear();
}
