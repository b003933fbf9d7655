// The log of a library component: the protocol's "_inout.txt", the manager's "_netlog.txt". Off until its owner
// enables it. Any thread may write.
// The game itself does not call SetFileName, WriteRaw, OpenFile, CloseFile and Drain.
#pragma once
#include "vexa/data/buf.h"
#include "vexa/files/file.h"
#include "vexa/system/mutex.h"

class VexaLog {
public:
    enum Mode {
        OFF,
        EACH_WRITE,   // opens the file, writes, closes it
        KEEP_OPEN,
        BUFFERED,   // collects in memory; Poll writes it out now and then
        MEMORY,     // collects until Drain
    };
    enum Options { ENABLED = 1, FRESH_FILE = 2, TIME_STAMPS = 4, LOCKING = 8 };

    VexaLog() = default;
    ~VexaLog() { Term(); }
    int Init(VexaText fileName, Mode mode, int options = FRESH_FILE | TIME_STAMPS | LOCKING, int flushInterval = 10000);
    void Term();   // writes what is left
    int SetFileName(VexaText fileName);

    void Enable(bool on);   // the change is a line of its own
    bool Enabled() const { return enabled_; }
    void Write(VexaText line);
    void WriteRaw(VexaText text);   // without time stamp and line end
    void OpenFile();                // these two serve KEEP_OPEN, whose next write opens the file again
    void CloseFile();
    void Flush();
    void Poll();   // every round: flushes when the interval has passed
    void Drain(VexaBuf* into);

private:
    std::unique_ptr<VexaFile> Open();
    void Put(const std::string& text);
    VexaMutex* Mutex() { return options_ & LOCKING ? &mutex_ : nullptr; }

    VexaMutex mutex_;
    Mode mode_ = OFF;
    int options_ = FRESH_FILE | TIME_STAMPS | LOCKING;
    uint32_t flushInterval_ = 10000, lastFlush_ = 0;   // milliseconds
    std::atomic<bool> enabled_ = false;
    bool openedBefore_ = false;
    std::string fileName_;
    std::unique_ptr<VexaFile> file_;
    VexaBuf text_{8192, "VexaLog buf"};
};
