#include "vexa/files/log.h"
#include "platform/system/timer.h"
#include "vexa/system/time.h"
#include <algorithm>

int VexaLog::Init(VexaText fileName, Mode mode, int options, int flushInterval) {
    Term();
    mode_ = mode;
    options_ = options;
    flushInterval_ = static_cast<uint32_t>(std::max(flushInterval, 0));
    lastFlush_ = time_TickMs();
    openedBefore_ = false;
    fileName_ = fileName;
    if (options & ENABLED) Enable(true);
    return 0;
}

void VexaLog::Term() {
    Enable(false);
    Flush();
    file_.reset();
    text_.Free();
    mode_ = OFF;
}

int VexaLog::SetFileName(VexaText fileName) {
    VexaLock lock(Mutex());
    file_.reset();
    fileName_ = fileName;
    return 0;
}

void VexaLog::Enable(bool on) {
    if (on == enabled_) return;
    if (!on) Write("VexaLog Stopped!");
    enabled_ = on;
    if (on) Write("VexaLog Started!");
}

std::unique_ptr<VexaFile> VexaLog::Open() {
    int flags = VexaFile::WRITE | VexaFile::CREATE | VexaFile::AT_END | VexaFile::SHARED;
    if (!openedBefore_ && options_ & FRESH_FILE) flags |= VexaFile::EMPTY;
    auto file = VexaFile::Open(fileName_, flags);
    openedBefore_ |= file != nullptr;
    return file;
}

void VexaLog::Put(const std::string& text) {
    if (!enabled_) return;
    VexaLock lock(Mutex());
    if (mode_ == BUFFERED || mode_ == MEMORY) text_.WriteText(text);
    if (mode_ != EACH_WRITE && mode_ != KEEP_OPEN) return;
    if (!file_) file_ = Open();
    if (file_) file_->WriteText(text);   // a file that cannot be opened costs the line, nothing else
    if (mode_ == EACH_WRITE) file_.reset();
}

void VexaLog::Write(VexaText line) {
    if (enabled_) Put((options_ & TIME_STAMPS ? VexaTime::LogStamp() : std::string()) + std::string(line) + "\r\n");
}

void VexaLog::WriteRaw(VexaText text) { Put(std::string(text)); }

void VexaLog::OpenFile() {
    VexaLock lock(Mutex());
    if (mode_ == KEEP_OPEN && !file_) file_ = Open();
}

void VexaLog::CloseFile() {
    VexaLock lock(Mutex());
    file_.reset();
}

void VexaLog::Flush() {
    VexaLock lock(Mutex());
    lastFlush_ = time_TickMs();
    if (mode_ != BUFFERED || text_.Length() == 0) return;
    if (auto file = Open()) file->WriteText(text_.Text());
    text_.Free();
}

void VexaLog::Poll() {
    if (mode_ == BUFFERED && time_TickMs() - lastFlush_ >= flushInterval_) Flush();
}

void VexaLog::Drain(VexaBuf* into) {
    VexaLock lock(Mutex());
    if (mode_ != MEMORY) return;
    into->WriteText(text_.Text());
    text_.Free();
}
