/*
 * Stores text variables in one vector, in the order they were added, and finds them by a linear
 * search over group and name. Changes of a text go through Change or Append, which set the entry's
 * mark and the store's changed_ together; the number calls convert to decimal text and end there
 * too. Packing turns the vector into a flat list of bytes, and unpacking feeds such a list back
 * through Set. Public calls use each other while they hold the lock, so with locking on, one
 * thread must be able to take the mutex more than once.
 */
#include "vexa/data/vars.h"
#include "vexa/data/containers.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>

static int Number(const std::string& text) { return static_cast<int>(std::strtol(text.c_str(), nullptr, 10)); }

static constexpr auto SUM = [](int old, int number) { return old + number; };
static constexpr auto GREATER = [](int old, int number) { return std::max(old, number); };
static constexpr auto LESSER = [](int old, int number) { return std::min(old, number); };

// The pointer, like Look's, holds only until entries_ grows, shrinks or is sorted.
VexaVarEntry* VexaVarManager::At(int index) {
    return index >= 0 && static_cast<size_t>(index) < entries_.size() ? &entries_[static_cast<size_t>(index)] : nullptr;
}

// The first match wins: of two entries that Append made under the same group and name, only the
// earlier is found.
VexaVarEntry* VexaVarManager::Look(int group, VexaText name) {
    auto found = std::find_if(entries_.begin(), entries_.end(), [&](const VexaVarEntry& e) {
        return e.group == group && VexaStr::EqualNoCase(e.name, name);
    });
    return found == entries_.end() ? nullptr : &*found;
}

// The same text leaves both marks alone, so setting a value again does not count as a change.
int VexaVarManager::Change(VexaVarEntry* entry, VexaText text) {
    if (entry->value == text) return 0;
    entry->value = text;
    entry->mark = changed_ = 1;
    return 0;
}

// ---- Setting ----

int VexaVarManager::Append(int group, VexaText name, VexaText text) {
    VexaLock lock(Mutex());
    if (name.Missing()) return -1;
    entries_.push_back({group, std::string(name), std::string(text), 1});
    changed_ = 1;
    return 0;
}

int VexaVarManager::Set(int group, VexaText name, VexaText text) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = Look(group, name);
    return entry ? Change(entry, text) : Append(group, name, text);
}

template <typename Combine> int VexaVarManager::Combined(int group, VexaText name, int number, Combine combine) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = Look(group, name);
    // A missing variable begins with the number itself, however it would be combined: MinInt with
    // 5 makes "5".
    return entry ? CombinedAt(static_cast<int>(entry - entries_.data()), number, combine)
                 : AppendInt(group, name, number);
}

// A text that is no number counts as 0, and stays when the number does not change.
template <typename Combine> int VexaVarManager::CombinedAt(int index, int number, Combine combine) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = At(index);
    if (!entry) return 0;
    // "007" with MaxInt 5 is 7 before and after, so the text stays "007" and no mark is set.
    int old = Number(entry->value), now = combine(old, number);
    return now == old ? 0 : Change(entry, std::to_string(now));
}

int VexaVarManager::AppendInt(int group, VexaText name, int number) {
    return Append(group, name, std::to_string(number));
}
int VexaVarManager::SetInt(int group, VexaText name, int number) { return Set(group, name, std::to_string(number)); }
int VexaVarManager::AddInt(int group, VexaText name, int number) { return Combined(group, name, number, SUM); }
int VexaVarManager::MaxInt(int group, VexaText name, int number) { return Combined(group, name, number, GREATER); }
int VexaVarManager::MinInt(int group, VexaText name, int number) { return Combined(group, name, number, LESSER); }

int VexaVarManager::SetAt(int index, VexaText text) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = At(index);
    return entry ? Change(entry, text) : 0;
}
int VexaVarManager::SetIntAt(int index, int number) { return SetAt(index, std::to_string(number)); }
int VexaVarManager::AddIntAt(int index, int number) { return CombinedAt(index, number, SUM); }
int VexaVarManager::MaxIntAt(int index, int number) { return CombinedAt(index, number, GREATER); }
int VexaVarManager::MinIntAt(int index, int number) { return CombinedAt(index, number, LESSER); }

// ---- Reading ----

int VexaVarManager::Get(int group, VexaText name, std::string* value, int32_t* mark) {
    VexaLock lock(Mutex());
    const VexaVarEntry* entry = Look(group, name);
    if (!entry) return -1;
    *value = entry->value;
    if (mark) *mark = entry->mark;
    return 0;
}

// Get copies the text out under its lock, so the conversion needs none. On failure the number is
// left as it was.
int VexaVarManager::GetInt(int group, VexaText name, int* number, int32_t* mark) {
    std::string value;
    if (Get(group, name, &value, mark) != 0) return -1;
    *number = Number(value);
    return 0;
}

int VexaVarManager::Find(VexaText name, int* group, std::string* value, int32_t* mark) {
    VexaLock lock(Mutex());
    auto found = std::find_if(entries_.begin(), entries_.end(),
                              [&](const VexaVarEntry& e) { return VexaStr::EqualNoCase(e.name, name); });
    if (found == entries_.end()) return -1;
    if (group) *group = found->group;
    // Get finds this very entry again: the first of its name in the whole store is also the first
    // in its own group.
    return Get(found->group, name, value, mark);
}

int VexaVarManager::FindInt(VexaText name, int* group, int* number, int32_t* mark) {
    std::string value;
    if (Find(name, group, &value, mark) != 0) return -1;
    *number = Number(value);
    return 0;
}

// ---- Marks ----

int VexaVarManager::MarkAt(int index) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = At(index);
    // 0 stands for an unmarked variable and for a missing one alike.
    return entry ? entry->mark : 0;
}

int VexaVarManager::MarkOf(int group, VexaText name) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = Look(group, name);
    return entry ? entry->mark : 0;
}

int VexaVarManager::SetMarkAt(int index, int32_t mark) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = At(index);
    if (!entry) return -1;
    entry->mark = mark;
    // MarkAll also overwrites the mark just set: a mark of 5 leaves 1 on every entry and in
    // changed_. A mark of 0 clears this entry alone and leaves changed_ as it was.
    if (mark) MarkAll(1);
    return 0;
}

int VexaVarManager::SetMark(int group, VexaText name, int32_t mark) {
    VexaLock lock(Mutex());
    VexaVarEntry* entry = Look(group, name);
    return entry ? SetMarkAt(static_cast<int>(entry - entries_.data()), mark) : -1;
}

void VexaVarManager::MarkAll(int32_t mark) {
    VexaLock lock(Mutex());
    changed_ = mark;
    for (VexaVarEntry& entry : entries_) entry.mark = mark;
}

// ---- Removing and sorting ----

template <typename Test> int VexaVarManager::RemoveIf(Test test) {
    VexaLock lock(Mutex());
    // The rest keep their order. A removed entry takes its mark along, so changed_ is the only
    // trace of the removal; when nothing matched, it is not touched.
    if (std::erase_if(entries_, test) == 0) return -1;
    changed_ = 1;
    return 0;
}

void VexaVarManager::Clear() {
    RemoveIf([](const VexaVarEntry&) { return true; });
}
void VexaVarManager::RemoveEmpty() {
    RemoveIf([](const VexaVarEntry& e) { return e.value.empty(); });
}
void VexaVarManager::RemoveGroup(int group) {
    RemoveIf([group](const VexaVarEntry& e) { return e.group == group; });
}

int VexaVarManager::RemoveAt(int index) {
    if (!At(index)) return -1;
    // Later entries move down by one, so a loop that removes by index has to run from the end.
    entries_.erase(entries_.begin() + index);
    changed_ = 1;
    return 0;
}

int VexaVarManager::Remove(int group, VexaText name) {
    VexaVarEntry* entry = Look(group, name);
    return entry ? RemoveAt(static_cast<int>(entry - entries_.data())) : -1;
}

template <typename Key> void VexaVarManager::Sort(bool descending, Key key) {
    VexaLock lock(Mutex());
    VexaSortManager<VexaVarEntry*> sorter;
    // The rows hold pointers into entries_, which must stay as it is until the entries have been
    // moved out below. Marks travel with their entries, and changed_ is not set.
    for (VexaVarEntry& entry : entries_) key(&sorter, &entry);
    descending ? sorter.SortDescending() : sorter.SortAscending();
    std::vector<VexaVarEntry> sorted;
    for (auto& row : sorter.rows) sorted.push_back(std::move(*row.value));
    entries_ = std::move(sorted);
}

void VexaVarManager::SortByName(bool descending) {
    Sort(descending, [](auto* sorter, VexaVarEntry* entry) { sorter->Add(0, entry->name, entry); });
}
void VexaVarManager::SortByValue(bool descending) {
    Sort(descending, [](auto* sorter, VexaVarEntry* entry) { sorter->Add(0, entry->value, entry); });
}
void VexaVarManager::SortByIntValue(bool descending) {
    Sort(descending, [](auto* sorter, VexaVarEntry* entry) { sorter->Add(Number(entry->value), "", entry); });
}

// ---- Packing ----

size_t VexaVarManager::PairsSize() {
    VexaLock lock(Mutex());
    // 1 for the closing NUL, then two NULs for each entry: "map" with the value "e1" alone takes 1
    // + 3 + 2 + 2 = 8 bytes, or 12 in PackedSize with its group.
    size_t size = 1;
    for (const VexaVarEntry& entry : entries_) size += entry.name.size() + entry.value.size() + 2;
    return size;
}

size_t VexaVarManager::PackedSize() {
    VexaLock lock(Mutex());
    return PairsSize() + entries_.size() * 4;
}

int VexaVarManager::PackWith(std::span<uint8_t> buffer, size_t* used, bool groups) {
    VexaLock lock(Mutex());
    ByteWriter out;
    int result = 0;
    for (const VexaVarEntry& entry : entries_) {
        // The comparison is >= so that one byte is left for the closing NUL. With its group, "map"
        // with "e1" needs 11 bytes: a buffer of 12 takes it, one of 11 does not. The first entry
        // without space ends the packing, even if a later one is short enough.
        if (entry.name.size() + entry.value.size() + (groups ? 6 : 2) >=
            buffer.size() - std::min(out.Position(), buffer.size())) {
            result = -1;
            break;
        }
        out.TextZ(entry.name);
        if (groups) out.I32(entry.group);
        out.TextZ(entry.value);
    }
    // Written after a break too, so that what did fit is still a complete list.
    out.U8(0);
    *used = std::min(out.Position(), buffer.size());
    if (*used > 0) std::memcpy(buffer.data(), out.Data().data(), *used);
    // An empty buffer has no room even for the closing NUL, so it fails for an empty store as
    // well.
    return buffer.empty() ? -1 : result;
}

int VexaVarManager::UnpackWith(std::span<const uint8_t> bytes, const int* group) {
    VexaLock lock(Mutex());
    // Reads in the order PackWith writes. Nothing is cleared first: Set merges into what is there,
    // and equal texts raise no mark. Entries read before a failure stay. Bytes that end right
    // after a value, without the closing NUL, also give 0.
    for (ByteReader reader(bytes); reader.Left() > 0;) {
        std::string name = reader.TextZ();
        if (name.empty()) return reader.Failed() ? -1 : 0;
        int into = group ? *group : reader.I32();
        std::string value = reader.TextZ();
        if (reader.Failed()) return -1;
        Set(into, name, value);
    }
    return 0;
}

int VexaVarManager::Pack(std::span<uint8_t> buffer, size_t* used) { return PackWith(buffer, used, /*groups=*/true); }
int VexaVarManager::PackPairs(std::span<uint8_t> buffer, size_t* used) {
    return PackWith(buffer, used, /*groups=*/false);
}
int VexaVarManager::Unpack(std::span<const uint8_t> bytes) { return UnpackWith(bytes, /*group=*/nullptr); }
int VexaVarManager::UnpackPairs(std::span<const uint8_t> bytes, int group) { return UnpackWith(bytes, &group); }
