#pragma once

#include "core/class_info.h"

#include <array>

// A list with a fixed number of places. Tools can set its elements, but cannot add any. Removing one only empties its
// place.
template <class T, size_t N> struct SFixedSlots : std::array<T, N> {
};
template <class T, size_t N>
inline constexpr SMwArrayOps FixedSlotOps = {
    [](const void*) { return u32(N); },
    [](void* slots, u32 index) -> void* {
        return index < N ? &(*static_cast<SFixedSlots<T, N>*>(slots))[index] : nullptr;
    },
    [](void*, const void*) { return false; },
    [](void* slots, u32 index) {
        if (index >= N) return false;
        (*static_cast<SFixedSlots<T, N>*>(slots))[index] = {};
        return true;
    },
};
template <class T, size_t N> inline constexpr EMwParam ParamKind<SFixedSlots<T, N>> = ParamKind<CFastArray<T>>;
template <class T, size_t N> inline constexpr SMwNodSlot NodSlot<SFixedSlots<T, N>> = NodSlot<T>;
template <class T, size_t N> inline constexpr const SMwArrayOps* ArrayOps<SFixedSlots<T, N>> = &FixedSlotOps<T, N>;
