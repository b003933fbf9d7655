/*
 * Keeps three independent kinds of statistics: a sliding sum over one second with its peak, a ring
 * walked back from its newest sample, and a table of named counters with totals. The sliding sum
 * is adjusted as samples come and go, so Add and Rate drop the old ones before they use it. The
 * ring adds nothing up until it is asked. Counters are found by a linear search, and Report
 * formats them for DumpToFile to write.
 */
#include "vexa/data/samplers.h"
#include "core/text/format.h"
#include "platform/system/timer.h"
#include "vexa/files/file.h"
#include <algorithm>

// ---- The last second ----

static constexpr int32_t WINDOW = 1000;   // milliseconds

// Signed: a tick that was rounded up to its quantum may still lie ahead.
void VexaRateSample::DropOld(uint32_t now) {
    // With a quantum of 100, a sample added at 1234 carries tick 1299. Rate at 1234 sees an age of
    // -65 and keeps it; an unsigned age would be huge and drop it.
    for (; !samples_.empty() && static_cast<int32_t>(now - samples_.front().tick) >= WINDOW; samples_.pop_front())
        sum_ -= samples_.front().amount;
}

int VexaRateSample::Add(int amount, int* rate) {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    if (rate) *rate = 0;
    if (!enabled) return 0;
    uint32_t tick = time_TickMs();
    // Rounds up to the last tick of the quantum: with 100, ticks 1200 to 1299 all become 1299 and
    // share one sample. Rounding down would take the later amounts out of the sum before their
    // second is over.
    if (quantum > 1 && quantum <= WINDOW) tick += quantum - tick % quantum - 1;
    DropOld(tick);
    if (samples_.empty() || samples_.back().tick != tick) {
        if (samples_.size() < maximum) {
            samples_.push_back({tick, 0});
        } else if (!overwriteWhenFull || samples_.empty()) {
            if (rate) *rate = -1;
            return -1;
        }
    }
    // Also reached when the deque is full and may overwrite: the amount then joins the newest
    // sample and leaves the sum with that older tick.
    samples_.back().amount += amount;
    sum_ += amount;
    if (rate) *rate = sum_;
    if (sum_ > peak_) {
        peak_ = sum_;
        peakTime_ = VexaDateTime::Now();
    }
    return 0;
}

int VexaRateSample::Rate() {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    DropOld(time_TickMs());
    return sum_;
}

int VexaRateSample::Peak(int* peak, VexaDateTime* when) {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    *peak = peak_;
    *when = peakTime_;
    return peak_ < 0 ? -1 : 0;
}

// The samples stay, so the next Add takes the whole running sum as the new peak, not just its own
// amount.
void VexaRateSample::ResetPeak() {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    peak_ = -1;
    peakTime_ = VexaDateTime::Now();
}

void VexaRateSample::Clear() {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    samples_.clear();
    sum_ = 0;
}

// ---- The last few ----

void VexaSampleRing::Add(int amount) {
    if (samples_.empty()) return;
    samples_[next_] = {time_TickMs(), amount};
    next_ = (next_ + 1) % samples_.size();
    count_ = std::min(count_ + 1, samples_.size());
    largest_ = std::max(largest_, amount);
}

int VexaSampleRing::CountWithin(uint32_t milliseconds) const {
    uint32_t now = time_TickMs();
    int found = 0;
    // Goes back from the newest sample, just before next_, and stops at the first that is too old.
    // Adding the size keeps the index from falling below 0: with 4 slots and next_ at 1, the order
    // is 0, 3, 2, 1.
    for (size_t i = 1;
         i <= count_ && now - samples_[(next_ + samples_.size() - i) % samples_.size()].tick < milliseconds; ++i)
        ++found;
    return found;
}

int VexaSampleRing::SumWithin(uint32_t milliseconds) const {
    int sum = 0;
    for (auto i = static_cast<size_t>(CountWithin(milliseconds)); i > 0; --i)
        sum += samples_[(next_ + samples_.size() - i) % samples_.size()].amount;
    return sum;
}

int VexaSampleRing::AverageWithin(uint32_t milliseconds) const {
    return SumWithin(milliseconds) / std::max(CountWithin(milliseconds), 1);
}

// ---- Named counters ----

int VexaMetricManager::Add(VexaText name, int count, int value) {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    auto entry = std::find_if(entries_.begin(), entries_.end(),
                              [&](const Entry& e) { return VexaStr::EqualNoCase(e.name, name); });
    if (entry == entries_.end()) {
        entries_.push_back({std::string(name), 1, count, value});
        ++adds_;
    } else {
        entry->count += count;
        entry->value += value;
        // Counting down leaves adds alone: +1 and then -1 under one name give count 0 but adds 1.
        if (count > 0) ++entry->adds, ++adds_;
    }
    count_ += count;
    value_ += value;
    return 0;
}

std::vector<VexaMetricManager::Entry> VexaMetricManager::Export(bool all) {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    std::vector<Entry> out;
    std::copy_if(entries_.begin(), entries_.end(), std::back_inserter(out),
                 [all](const Entry& e) { return all || e.count || e.value; });
    return out;
}

void VexaMetricManager::Sort(Key key, bool descending) {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    std::stable_sort(entries_.begin(), entries_.end(), [&](const Entry& x, const Entry& y) {
        // Descending swaps the operands. Negating the result would put equal entries before each
        // other, which std::stable_sort does not allow.
        const Entry &a = descending ? y : x, &b = descending ? x : y;
        switch (key) {
        case NAME:
            return VexaStr::CompareNoCase(a.name, b.name) < 0;
        case ADDS:
            return a.adds < b.adds;
        case COUNT:
            return a.count < b.count;
        default:
            return a.value < b.value;
        }
    });
}

void VexaMetricManager::Clear() {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    entries_.clear();
    adds_ = 0;
    count_ = value_ = 0;
}

std::string VexaMetricManager::Report() {
    VexaLock lock(locking_ ? &mutex_ : nullptr);
    int used = 0, step = std::max(growStep_, 1), number = 0;
    for (const Entry& e : entries_) used += static_cast<int>(e.name.size()) + 17;   // four numbers and a NUL
    // Rounded up to whole steps: 47 bytes with a step of 1024 give 1024, with 977 free. These
    // figures are only printed.
    int size = (used + step - 1) / step * step;
    std::string text = text_Format("  VexaMetricManager: %zu entries [a=%u, c=%d, v=%d], bufsize=%d [u=%d, f=%d]  \r\n",
                                   entries_.size(), adds_, count_, value_, size, used, size - used);
    for (const Entry& e : entries_)
        text += text_Format("    %3.3d : name=\"%s\", varadds = %u, varcount = %d, varvalue = %d\r\n", ++number,
                            e.name.c_str(), e.adds, e.count, e.value);
    return text;
}

int VexaMetricManager::DumpToFile(VexaText path, VexaText header, bool append) {
    // Report takes and releases the lock itself, so the file is written without holding it.
    std::string text = header.Missing() ? Report() : std::string(header) + "\r\n" + Report();
    return append ? VexaFile::AppendText(path, text) : VexaFile::WriteAll(path, text);
}
