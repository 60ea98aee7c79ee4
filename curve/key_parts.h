#pragma once

#include "core/archive.h"
#include "core/buffer_column.h"

// Files hold keys as several lists: the times of all keys, and then each other field of all keys, such as `Trans`.
// Tools see some of these lists.

template <auto Part> void DoKeyPart(CClassicArchive& archive, auto& keys)
{
    using TPart = ColumnType<Part>;
    CFastArray<TPart> parts;
    if (archive.IsWriting)
        for (const auto& key : keys) parts.push_back(key.*Part);
    if constexpr (std::is_trivially_copyable_v<TPart>)
        archive.DoArray(&parts);
    else
        archive.DoUnversionedNodList(&parts);
    if (archive.IsWriting) return;
    if (parts.size() != keys.size()) archive.ThrowCorrupted("The numbers of keys and values differ");
    for (size_t i = 0; i < parts.size(); ++i) keys[i].*Part = std::move(parts[i]);
}

// For a list that shows one part of each key. Tools can change these parts, but cannot add or remove any, because each
// belongs to its key.
template <class List, auto Part>
inline constexpr SMwArrayOps KeyPartOps = {
    ColumnOps<List, Part>.Count,
    ColumnOps<List, Part>.At,
    [](void*, const void*) { return false; },
    [](void*, u32) { return false; },
};
// clang-format off
#define KEY_PART(name, part, ...) ROW(name, ParamKind<CFastArray<ColumnType<&SKey::part>>>, .Offset = offsetof(Self, Track.Keys), \
    .Array = &KeyPartOps<decltype(Self::Track.Keys), &SKey::part> __VA_OPT__(,) __VA_ARGS__)
// clang-format on
