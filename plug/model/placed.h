#pragma once

#include "core/archive.h"
#include "core/gm/gm.h"

// An object and its location, such as a mesh in a node of a model.
template <class T> struct SPlugPlaced {
    CMwNodRef<T> Nod;
    GmIso4 Location;
};

// Files hold all objects first, then all locations.
template <class T> void DoPlacedList(CFastBuffer<SPlugPlaced<T>>* list, CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<T>> nods;
    CFastBuffer<GmIso4> locations;
    for (const auto& [nod, location] : *list) {
        nods.push_back(nod);
        locations.push_back(location);
    }
    archive.DoNodList(&nods);
    archive.DoArray(&locations);
    if (archive.IsWriting) return;
    if (nods.size() != locations.size()) archive.ThrowCorrupted("The numbers of nodes and locations differ");
    list->clear();
    for (u32 i = 0; i < nods.size(); ++i) list->push_back({ nods[i], locations[i] });
}
