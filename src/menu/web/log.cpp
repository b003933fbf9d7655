#include "menu/web/log.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "platform/files/diskfile.h"
#include "vexa/text/str.h"
#include <chrono>
#include <ctime>

static constexpr const char* FILE_NAME = "_mnulib2.txt";
static constexpr const char* VERSION = "2.0.0.1";

static std::FILE* file;
static std::string hidden, hiddenInRequests;   // there, a blank is "%20"

void mnu_HideInLogs(std::string_view secret) {
    hidden = hiddenInRequests = secret;
    VexaStr::ReplaceAll(&hiddenInRequests, " ", "%20");
}

std::string mnu_WithoutSecret(std::string_view text) {
    std::string shown(text);
    if (hidden.empty()) return shown;
    VexaStr::ReplaceAll(&shown, hidden, "*");
    VexaStr::ReplaceAll(&shown, hiddenInRequests, "*");
    return shown;
}

static std::tm UtcNow(int* milliseconds) {
    using namespace std::chrono;
    const auto now = system_clock::now().time_since_epoch();
    const std::time_t seconds = duration_cast<std::chrono::seconds>(now).count();
    *milliseconds = static_cast<int>(duration_cast<std::chrono::milliseconds>(now).count() % 1000);
    std::tm utc{};
    gmtime_r(&seconds, &utc);
    return utc;
}

static void Write(std::string_view text) {
    std::fwrite(text.data(), 1, text.size(), file);
    std::fflush(file);   // the last line before a crash must be there
}

void mnu_OpenLog() {
    mnu_CloseLog();
    file = disk_Open(FILE_NAME, "wb");
    if (!file) return log_Problem("%s cannot be written", FILE_NAME);
    int milliseconds;
    const std::tm now = UtcNow(&milliseconds);
    char date[26];
    Write(text_Format("Webloom session data log : %s\nVersion: %s\n\n", asctime_r(&now, date), VERSION));
}

void mnu_CloseLog() {
    if (file) std::fclose(file);
    file = nullptr;
}

bool mnu_IsLogOpen() { return file != nullptr; }

void mnu_Log(std::string_view text, LogStamp stamp) {
    if (!file) return;
    std::string line;
    if (stamp == WITH_STAMP) {
        int milliseconds;
        const std::tm t = UtcNow(&milliseconds);
        line = text_Format("%04d-%02d-%02d %02d:%02d:%02d:%03d  ", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour,
                           t.tm_min, t.tm_sec, milliseconds);
    }
    Write(line + mnu_WithoutSecret(text));
}

// A quarter of a megabyte can come at once, so the digits are put together by hand.
void mnu_LogHex(std::string_view given) {
    constexpr size_t BYTES_A_LINE = 16;
    constexpr std::string_view DIGITS = "0123456789ABCDEF";
    if (!file) return;
    const std::string shown = mnu_WithoutSecret(given);
    std::string_view bytes = shown;
    std::string dump;
    dump.reserve(bytes.size() * 5);
    for (; !bytes.empty(); bytes.remove_prefix(std::min(BYTES_A_LINE, bytes.size()))) {
        const std::string_view line = bytes.substr(0, BYTES_A_LINE);
        dump += '\n';
        for (char c : line) {
            const auto byte = static_cast<unsigned char>(c);
            dump.append({DIGITS[byte >> 4], DIGITS[byte & 15], ' '});
        }
        dump.append((BYTES_A_LINE - line.size()) * 3, ' ').append("\t[");
        for (char c : line) dump += c >= ' ' && c <= 'z' ? c : '.';
        dump += "]\n";
    }
    Write(dump);
}
