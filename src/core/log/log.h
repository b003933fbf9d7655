// Text logs. err_Log is the running error log "_errlog.txt", off unless a switch or a marker file turns it on.
// log_Problem is how any module reports what a player, an author or an administrator should know (a damaged
// file, a missing definition): one line to the terminal, and to the error log when that is on.
// Every other log ("_connectlog.txt", "ghw.txt" ...) is a TextLog that its module owns.
// The game itself does not call log_SetSink.
#pragma once
#include <cstdarg>
#include <string>
#include <string_view>

void err_EnableLog(bool on);
void err_Log(std::string_view text);

[[gnu::format(printf, 1, 2)]] void log_Problem(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void log_Info(const char* format, ...);   // the terminal only

// Tests take the lines of log_Problem instead of the terminal; null gives them back.
using LogSink = void (*)(std::string_view line);
void log_SetSink(LogSink sink);

// A log file of its own. Created at the first line after Enable(true); each line goes out at once, so that the
// last one before a crash is there.
class TextLog {
public:
    explicit TextLog(const char* fileName) : name_(fileName) {}
    ~TextLog();
    TextLog(const TextLog&) = delete;
    TextLog& operator=(const TextLog&) = delete;
    void Enable(bool on);
    bool On() const { return on_; }
    [[gnu::format(printf, 2, 3)]] void Line(const char* format, ...);
    [[gnu::format(printf, 2, 3)]] void Stamped(const char* format, ...);   // local date and time first

private:
    void Write(const char* format, va_list args, bool stamped);
    const char* name_;
    void* file_ = nullptr;
    bool on_ = false;
};
