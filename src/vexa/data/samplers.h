// Traffic statistics, what passed lately: bytes within the last second with their peak, a short ring of samples for
// each connection, and named counters for reports.
// The game itself only adds samples; it reads no rate and keeps no named counters.
#pragma once
#include "vexa/system/mutex.h"
#include "vexa/system/time.h"
#include <deque>
#include <vector>

// The sum of the last 1000 ms. The traffic meters of sockets: one thread adds, others may read.
class VexaRateSample {
public:
    explicit VexaRateSample(bool locking = false) : locking_(locking) {}
    bool enabled = false;
    bool overwriteWhenFull = true;   // else Add refuses
    uint32_t quantum = 0;            // 2 .. 1000 ms: samples this close together become one
    size_t maximum = 32768;          // samples

    int Add(int amount, int* rate = nullptr);   // 0 or -1
    int Rate();
    int Peak(int* peak, VexaDateTime* when);   // -1 before the first sample
    void ResetPeak();
    void Clear();

private:
    struct Sample {
        uint32_t tick;
        int amount;
    };
    void DropOld(uint32_t now);
    VexaMutex mutex_;
    bool locking_;
    std::deque<Sample> samples_;
    int sum_ = 0, peak_ = -1;
    VexaDateTime peakTime_;
};

// The last few samples.
class VexaSampleRing {
public:
    explicit VexaSampleRing(size_t capacity) : samples_(capacity) {}
    void Add(int amount);
    void Clear() { count_ = next_ = 0; }
    int CountWithin(uint32_t milliseconds) const;
    int SumWithin(uint32_t milliseconds) const;
    int AverageWithin(uint32_t milliseconds) const;
    int Largest() const { return largest_; }

private:
    struct Sample {
        uint32_t tick;
        int amount;
    };
    std::vector<Sample> samples_;
    size_t count_ = 0, next_ = 0;
    int largest_ = 0;
};

// Named counters: what the memory context counts for each tag.
class VexaMetricManager {
public:
    struct Entry {
        std::string name;
        uint32_t adds;   // calls that counted up
        int32_t count, value;
    };
    enum Key { NAME, ADDS, COUNT, VALUE };

    explicit VexaMetricManager(int growStep = 1024, bool locking = false) : growStep_(growStep), locking_(locking) {}
    int Add(VexaText name, int count, int value);   // in any letter case; makes it when missing
    std::vector<Entry> Export(bool all = false);    // else only those that are not back at 0
    void Sort(Key key, bool descending);
    void Clear();
    std::string Report();   // lines with CR LF
    int DumpToFile(VexaText path, VexaText header, bool append);

private:
    VexaMutex mutex_;
    int growStep_;
    bool locking_;
    std::vector<Entry> entries_;
    uint32_t adds_ = 0;
    int32_t count_ = 0, value_ = 0;
};
