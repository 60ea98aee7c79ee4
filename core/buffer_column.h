#pragma once

#include "core/buffer.h"

// One field of a list's records, shown to tools as a list of its own. Adding an element to this list, or removing one,
// adds or removes a whole record.
template <class List, auto Column>
inline constexpr SMwArrayOps ColumnOps = {
    VectorOps<List>.Count,
    [](void* array, u32 index) -> void* {
        List& list = *static_cast<List*>(array);
        return index < list.size() ? &(list[index].*Column) : nullptr;
    },
    [](void* array, const void* value) {
        List& list = *static_cast<List*>(array);
        auto& added = list.emplace_back().*Column;
        if (value) added = *static_cast<const std::remove_reference_t<decltype(added)>*>(value);
        return true;
    },
    VectorOps<List>.Remove,
};

template <class Record, class Value> Value ColumnValue(Value Record::*);
template <auto Column> using ColumnType = decltype(ColumnValue(Column));

// clang-format off
#define COLUMN(name, list, column, ...) ROW(name, ParamKind<CFastBuffer<ColumnType<column>>>, .Offset = offsetof(Self, list), \
    .Array = &ColumnOps<decltype(Self::list), column>, .Slot = NodSlot<ColumnType<column>> __VA_OPT__(,) __VA_ARGS__)
// clang-format on
