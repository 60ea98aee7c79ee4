#pragma once

#include "core/archive.h"

#include <algorithm>
#include <unordered_set>

// Removes empty places from a list of objects, because a file may name no object there.
template <class List> void DropMissingNods(List& list)
{
    std::erase_if(list, [](const auto& nod) { return !nod; });
}

// Reads or writes a list without empty places. Reads into another list first, so that `list` has no empty places even
// if the file breaks off.
template <class List> void DoUnversionedNodListWithoutNulls(CClassicArchive& archive, List& list)
{
    List nods = archive.IsWriting ? list : List();
    archive.DoUnversionedNodList(&nods);
    DropMissingNods(nods);
    list = std::move(nods);
}

template <class List> void DoNodListWithoutNulls(CClassicArchive& archive, List& list)
{
    u32 version = 10;
    archive.DoNat32(&version);
    DoUnversionedNodListWithoutNulls(archive, list);
}

// Reads or writes a list in which no object may be missing. Throws if one is.
template <class List> void DoNodListRefusingNulls(CClassicArchive& archive, List& list, const char* fault)
{
    archive.DoNodList(&list);
    if (std::ranges::any_of(list, [](const auto& nod) { return !nod; })) archive.ThrowCorrupted(fault);
}

// Removes repeated objects. Otherwise, a small file that names the same object again and again could make a large
// scene.
template <class List> void DropRepeated(List& list)
{
    std::unordered_set<const CMwNod*> known;
    std::erase_if(list, [&](const auto& nod) { return !known.insert(nod.Nod()).second; });
}
