#pragma once

#include "core/archive.h"

#include <algorithm>
#include <unordered_set>

// A list of objects that all are there: a file may name none in the place of one.
template <class List> void DropMissingNods(List& list)
{
    std::erase_if(list, [](const auto& nod) { return !nod; });
}

// Read apart: where a file breaks off, nobody meets the places that it would have filled.
template <class List> void DoLiveNodRefs(CClassicArchive& archive, List& list)
{
    List nods = archive.IsWriting ? list : List();
    archive.DoNodRefs(&nods);
    DropMissingNods(nods);
    list = std::move(nods);
}

template <class List> void DoLiveNods(CClassicArchive& archive, List& list)
{
    u32 version = 10;
    archive.DoNat32(&version);
    DoLiveNodRefs(archive, list);
}

// Where each of them counts, a missing one is the fault of the file.
template <class List> void DoWholeList(CClassicArchive& archive, List& list, const char* fault)
{
    archive.DoNodList(&list);
    if (std::ranges::any_of(list, [](const auto& nod) { return !nod; })) archive.ThrowCorrupted(fault);
}

// A file may also name the same object again and again: it is shown once, and no small file makes a large scene.
template <class List> void DropRepeated(List& list)
{
    std::unordered_set<const CMwNod*> known;
    std::erase_if(list, [&](const auto& nod) { return !known.insert(nod.Nod()).second; });
}
