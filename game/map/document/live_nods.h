#pragma once

#include "core/archive.h"

#include <unordered_set>

// A list of objects that all are there: a file may name none in the place of one.
template <class List> void DropMissingNods(List& list)
{
    std::erase_if(list, [](const auto& nod) { return !nod; });
}

template <class List> void DoLiveNods(CClassicArchive& archive, List& list)
{
    archive.DoNodList(&list);
    DropMissingNods(list);
}

// A file may also name the same object again and again: it is shown once, and no small file makes a large scene.
template <class List> void DropRepeated(List& list)
{
    std::unordered_set<const CMwNod*> known;
    std::erase_if(list, [&](const auto& nod) { return !known.insert(nod.Nod()).second; });
}
