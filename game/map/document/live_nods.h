#pragma once

#include "core/archive.h"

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
