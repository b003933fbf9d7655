/*
 * Formats messages and sends them to the terminal, a sink or log files. log_Problem hands its line
 * to the sink or stderr first and then to err_Log, which appends it when the error log is on. A
 * TextLog keeps its own file open between lines. One mutex guards the file writes of the error log
 * and of every TextLog.
 */
#include "core/log/log.h"
#include "core/text/format.h"
#include <cstdio>
#include <ctime>
#include <mutex>

static struct {
    std::mutex lock;   // worker threads report too
    bool errors = false;
    LogSink sink = nullptr;
} logs;

// The format must take six ints in this order: month, day, year, hour, minute, second.
static std::string LocalTime(const char* format) {
    std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    return text_Format(format, t.tm_mon + 1, t.tm_mday, t.tm_year + 1900, t.tm_hour, t.tm_min, t.tm_sec);
}

void err_EnableLog(bool on) { logs.errors = on; }

void err_Log(std::string_view text) {
    if (!logs.errors) return;
    std::lock_guard guard(logs.lock);
    if (std::FILE* file = std::fopen("_errlog.txt", "ab")) {
        std::string stamp = LocalTime(" - %i/%i/%i, %i:%02i:%02i\n");
        std::fwrite(text.data(), 1, text.size(), file);
        std::fwrite(stamp.data(), 1, stamp.size(), file);
        std::fclose(file);
    }
}

void log_Problem(const char* format, ...) {
    va_list args;
    va_start(args, format);
    std::string text = text_FormatList(format, args);
    va_end(args);
    if (logs.sink)
        logs.sink(text);
    else
        std::fprintf(stderr, "%s\n", text.c_str());
    // err_Log takes logs.lock itself, and std::mutex is not recursive, so the lock must not be
    // held here.
    err_Log(text);
}

void log_Info(const char* format, ...) {
    va_list args;
    va_start(args, format);
    std::string text = text_FormatList(format, args);
    va_end(args);
    std::fprintf(stderr, "%s\n", text.c_str());
}

void log_SetSink(LogSink sink) { logs.sink = sink; }

TextLog::~TextLog() { Enable(false); }

void TextLog::Enable(bool on) {
    on_ = on;
    if (!on && file_) {
        std::fclose(static_cast<std::FILE*>(file_));
        file_ = nullptr;
    }
}

void TextLog::Write(const char* format, va_list args, bool stamped) {
    if (!on_) return;
    std::lock_guard guard(logs.lock);
    // "wb" empties the file, so a log that is switched off and on again starts anew at its next
    // line.
    if (!file_) file_ = std::fopen(name_, "wb");
    auto* file = static_cast<std::FILE*>(file_);
    // This line is dropped; file_ stays null, so the next one tries to open the file again.
    if (!file) return;
    std::string text = stamped ? LocalTime("%i/%i/%i %i:%02i:%02i  ") : std::string();
    text += text_FormatList(format, args);
    text += '\n';
    std::fwrite(text.data(), 1, text.size(), file);
    std::fflush(file);
}

void TextLog::Line(const char* format, ...) {
    va_list args;
    va_start(args, format);
    Write(format, args, /*stamped=*/false);
    va_end(args);
}

void TextLog::Stamped(const char* format, ...) {
    va_list args;
    va_start(args, format);
    Write(format, args, /*stamped=*/true);
    va_end(args);
}
