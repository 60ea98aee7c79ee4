#pragma once

#include "core/archive.h"

#include <algorithm>
#include <unordered_set>

// A list in which no object is missing: else that is the fault of the file.
template <class T> void DoWholeList(CClassicArchive& archive, CFastBuffer<CMwNodRef<T>>& objects, const char* fault)
{
    archive.DoNodList(&objects);
    if (std::ranges::find(objects, nullptr, &CMwNodRef<T>::Nod) != objects.end()) archive.ThrowCorrupted(fault);
}

// A file may name the same object again and again: it is shown once, and no small file makes a large clip.
template <class T> void DropRepeated(CFastBuffer<CMwNodRef<T>>& objects)
{
    std::unordered_set<const CMwNod*> known;
    std::erase_if(objects, [&](const CMwNodRef<T>& object) { return !known.insert(object.Nod()).second; });
}
