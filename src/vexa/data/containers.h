// Named forms of what the standard library does: a list with a greatest size, and rows sorted by a number or a text.
// The game itself calls none of this.
#pragma once
#include "vexa/text/str.h"
#include <algorithm>
#include <optional>
#include <vector>

template <typename T> struct VexaDynamicArray {
    std::vector<T> elements;
    int maximum = -1;   // elements; negative: no limit

    int Count() const { return static_cast<int>(elements.size()); }
    T* At(int index) { return index >= 0 && index < Count() ? &elements[static_cast<size_t>(index)] : nullptr; }
    int IndexOf(const T* element) const {
        return element >= elements.data() && element < elements.data() + elements.size()
                   ? static_cast<int>(element - elements.data())
                   : -1;
    }
    // An index outside appends. The index, or -1 when the list is full.
    int Insert(int index, T element) {
        if (maximum >= 0 && Count() >= maximum) return -1;
        if (index < 0 || index > Count()) index = Count();
        elements.insert(elements.begin() + index, std::move(element));
        return index;
    }
    int RemoveAt(int index) {   // -1: the last one
        if (index == -1) index = Count() - 1;
        if (!At(index)) return -1;
        elements.erase(elements.begin() + index);
        return 0;
    }
    void Truncate(int index) {
        elements.resize(static_cast<size_t>(std::clamp(index + 1, 0, Count())));
    }   // keeps up to the index
};

// Equal keys stay in the order in which they came.
template <typename Value> class VexaSortManager {
public:
    struct Row {
        int32_t number;
        VexaText text;   // in any letter case; decides where the numbers are equal
        Value value;
    };
    std::span<Row> rows;   // those that were added

    VexaSortManager() = default;
    VexaSortManager(const VexaSortManager&) = delete;
    VexaSortManager& operator=(const VexaSortManager&) = delete;

    // From now on it sorts in the caller's rows, and is full when they are.
    void Attach(std::span<Row> storage) {
        attached_ = storage;
        rows = storage.first(0);
    }
    void Reset() { rows = rows.first(0); }
    Row* Add(int32_t number, VexaText text, Value value) {   // null: full
        size_t count = rows.size() + 1;
        if (!attached_) own_.resize(count);
        std::span<Row> storage = attached_.value_or(own_);
        if (count > storage.size()) return nullptr;
        rows = storage.first(count);
        rows.back() = {number, text, std::move(value)};
        return &rows.back();
    }
    void SortAscending() { std::stable_sort(rows.begin(), rows.end(), Less); }
    void SortDescending() {
        std::stable_sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return Less(b, a); });
    }

private:
    static bool Less(const Row& a, const Row& b) {
        return a.number != b.number ? a.number < b.number : VexaStr::CompareNoCase(a.text, b.text) < 0;
    }

    std::vector<Row> own_;
    std::optional<std::span<Row>> attached_;
};
