#pragma once

#include "core/archive_fields.h"
#include "scene/objects/mobil_ptr.h"
#include "scene/scene.h"
#include "scene/sector.h"

// Reads or writes one of a scene's lists: first the objects that are saved with the scene, then their places. Objects
// that are attached to a mobil are left out, because the mobil saves them itself, with those of its links that are to
// be saved.
template <class T>
void ArchiveObjectList(CClassicArchive& archive, CScene& scene, CFastBuffer<CMwNodRef<T>>& list, bool useTable = false)
{
    struct SPlace {
        CMwNodRef<CSceneSector> Sector;
        GmIso4 Location;
    };
    CFastBuffer<CMwNodRef<T>> savedObjects;
    std::vector<SPlace> places;
    for (const CMwNodRef<T>& object : list) {
        if (!object->IsSavedWithScene || object->Carrier) continue;
        savedObjects.push_back(object);
        const SSceneLocation location = object->GetSceneLocation();
        places.push_back({ location.Sector, location.Location });
    }
    if constexpr (std::is_same_v<T, CSceneMobil>)
        if (useTable) {
            archive.DoCount(&savedObjects, sizeof(u32));
            for (CMwNodRef<T>& object : savedObjects) DoMobilPtr(archive, &object, true);
        }
    if (!useTable) archive.DoNodList(&savedObjects);
    archive.DoCount(&places, sizeof(u32) + sizeof(GmIso4));
    if (places.size() != savedObjects.size()) archive.ThrowCorrupted("The numbers of objects and places differ");
    for (size_t i = 0; i < places.size(); ++i) {
        DoFields(archive, places[i].Sector, places[i].Location);
        if (!archive.IsWriting && savedObjects[i])
            scene.AddObject(*savedObjects[i], { places[i].Location, places[i].Sector.Get() });
    }
}

template <class T> void RemoveAllObjects(CScene& scene, CFastBuffer<CMwNodRef<T>>& list)
{
    while (!list.empty()) scene.RemoveObject(*list.back());
}
