// A store of named text variables in numbered groups, with marks that tell what changed: the lobby's host and session
// variables, and what the server keeps for each player. Whoever sends the changes clears the marks afterwards.
//
// A name is found in any letter case, within its group. Numbers are kept as decimal texts. Results are 0, or -1 for a
// variable that is not there.
// The game itself calls only Entries, Changed, Set, SetInt, Append, Get, Find, FindInt, MarkAll, Clear and
// RemoveGroup.
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/system/mutex.h"
#include "vexa/text/str.h"
#include <vector>

struct VexaVarEntry {
    int32_t group;
    std::string name, value;
    int32_t mark;   // 1 after a change
};

class VexaVarManager {
public:
    explicit VexaVarManager(bool locking = false) : locking_(locking) {}
    const std::vector<VexaVarEntry>& Entries() const { return entries_; }
    int32_t Changed() const { return changed_; }

    // These make the variable when it is missing; the same text again is no change.
    int Set(int group, VexaText name, VexaText text);
    int SetInt(int group, VexaText name, int number);
    int AddInt(int group, VexaText name, int number);
    int MaxInt(int group, VexaText name, int number);      // at least the number
    int MinInt(int group, VexaText name, int number);      // at most the number
    int Append(int group, VexaText name, VexaText text);   // always a new one, even of a name that is there
    int AppendInt(int group, VexaText name, int number);

    int SetAt(int index, VexaText text);
    int SetIntAt(int index, int number);
    int AddIntAt(int index, int number);
    int MaxIntAt(int index, int number);
    int MinIntAt(int index, int number);

    int Get(int group, VexaText name, std::string* value, int32_t* mark = nullptr);
    int GetInt(int group, VexaText name, int* number, int32_t* mark = nullptr);
    int Find(VexaText name, int* group, std::string* value, int32_t* mark = nullptr);   // in any group
    int FindInt(VexaText name, int* group, int* number, int32_t* mark = nullptr);

    int MarkAt(int index);
    int MarkOf(int group, VexaText name);
    int SetMarkAt(int index, int32_t mark);   // a mark that is not 0 marks the whole store with 1
    int SetMark(int group, VexaText name, int32_t mark);
    void MarkAll(int32_t mark);

    void Clear();
    void RemoveGroup(int group);
    void RemoveEmpty();
    int Remove(int group, VexaText name);
    int RemoveAt(int index);

    void SortByName(bool descending);
    void SortByValue(bool descending);
    void SortByIntValue(bool descending);

    // Packed: name, NUL, group (32 bits), value, NUL for each, then a NUL. As pairs: without the group. What has no
    // space is left out, and the result is -1.
    size_t PackedSize();
    size_t PairsSize();
    int Pack(std::span<uint8_t> buffer, size_t* used);
    int PackPairs(std::span<uint8_t> buffer, size_t* used);
    int Unpack(std::span<const uint8_t> bytes);
    int UnpackPairs(std::span<const uint8_t> bytes, int group);

private:
    VexaVarEntry* At(int index);
    VexaVarEntry* Look(int group, VexaText name);
    int Change(VexaVarEntry* entry, VexaText text);
    template <typename Combine> int Combined(int group, VexaText name, int number, Combine combine);
    template <typename Combine> int CombinedAt(int index, int number, Combine combine);
    template <typename Test> int RemoveIf(Test test);
    template <typename Key> void Sort(bool descending, Key key);
    int PackWith(std::span<uint8_t> buffer, size_t* used, bool groups);
    int UnpackWith(std::span<const uint8_t> bytes, const int* group);
    VexaMutex* Mutex() { return locking_ ? &mutex_ : nullptr; }

    VexaMutex mutex_;
    bool locking_;
    std::vector<VexaVarEntry> entries_;
    int32_t changed_ = 0;
};
