// DynList: a growable array in tagged memory, so that memory reports name it ("DynList<>").
// It is for lists that are refilled every frame or stored whole; code that needs neither the report nor the
// failure codes takes a std::vector. A static owner frees its lists before mem_Shutdown.
#pragma once
#include "core/log/assert.h"
#include "core/memory.h"
#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>

inline constexpr int OUT_OF_MEMORY = static_cast<int>(0x8007000E);

template <typename T> struct DynList {
    T* items = nullptr;
    int32_t count = 0;
    int32_t capacity = 0;

    DynList() = default;
    DynList(DynList&& other) noexcept { Swap(other); }
    DynList& operator=(DynList&& other) noexcept {
        Swap(other);
        return *this;
    }
    ~DynList() { Free(); }

    int Reserve(int n);                      // a capacity of exactly n; OUT_OF_MEMORY leaves the list empty
    int Add(T element);                      // its index, or -1; doubles the capacity, 4 from empty
    void Set(const T* elements, int n);      // count stays 0 when there is no memory
    void Append(const T* elements, int n);   // grows to exactly what is needed
    int FindOrAdd(T element);

    void Clear() { Shrink(0); }   // keeps the capacity
    void Free();

    T& operator[](int i) {
        ASSERT(i >= 0 && i < count);
        return items[i];
    }
    const T& operator[](int i) const {
        ASSERT(i >= 0 && i < count);
        return items[i];
    }
    T* begin() { return items; }
    T* end() { return items + count; }
    const T* begin() const { return items; }
    const T* end() const { return items + count; }

private:
    void Swap(DynList& other) noexcept {
        std::swap(items, other.items);
        std::swap(count, other.count);
        std::swap(capacity, other.capacity);
    }
    void Shrink(int n) {
        std::destroy(items + n, items + count);
        count = n;
    }
};

template <typename T> void DynList<T>::Free() {
    Clear();
    mem_Free(items);
    items = nullptr;
    capacity = 0;
}

template <typename T> int DynList<T>::Reserve(int n) {
    DynList old(std::move(*this));
    if (n <= 0) return 0;
    items = static_cast<T*>(mem_Alloc(static_cast<size_t>(n) * sizeof(T), alignof(T), 0, "DynList<>"));
    if (!items) return OUT_OF_MEMORY;
    capacity = n;
    count = std::min(n, old.count);
    std::uninitialized_move(old.items, old.items + count, items);
    return 0;
}

template <typename T> int DynList<T>::Add(T element) {
    if (count == capacity && Reserve(capacity ? capacity * 2 : 4) != 0) return -1;
    std::construct_at(items + count, std::move(element));
    return count++;
}

template <typename T> void DynList<T>::Set(const T* elements, int n) {
    Free();
    Append(elements, n);
}

template <typename T> void DynList<T>::Append(const T* elements, int n) {
    if (n <= 0 || (capacity - count < n && Reserve(count + n) != 0)) return;
    std::uninitialized_copy(elements, elements + n, items + count);
    count += n;
}

template <typename T> int DynList<T>::FindOrAdd(T element) {
    auto found = std::find(begin(), end(), element);
    return found != end() ? static_cast<int>(found - begin()) : Add(std::move(element));
}
