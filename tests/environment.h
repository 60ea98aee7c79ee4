/*
 * Assembles a map collection in memory from flat zones and frontiers. Finish runs the step that
 * the collection otherwise takes after it was read from an archive, so a test adds its zones
 * before that call.
 */
#pragma once

#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"

// An environment with the parts that a test adds. `Finish` completes the environment, as loading does. Empty maps
// consist of the first ground that was added.
struct SEnvironment {
    explicit SEnvironment(std::initializer_list<const char*> grounds = { "A", "B" })
    {
        Collection->CollectionId = CMwId("Moon");
        for (const char* name : grounds) AddFlat(name);
    }

    CMwNodRef<CGameCtnZoneFlat> AddFlat(const char* name)
    {
        const CMwNodRef<CGameCtnZoneFlat> zone = new CGameCtnZoneFlat;
        zone->ZoneId = CMwId(name);
        zone->BlockInfoFlat = new CGameCtnBlockInfoFlat;
        zone->BlockInfoFlat->OnCreate();
        Collection->CompleteZoneList.push_back(zone.Get());
        // Only the first flat zone gets past this check: with the default grounds, "A" stays the
        // default zone, whatever a test adds later.
        if (!Collection->DefaultZone) Collection->DefaultZone = zone;
        return zone;
    }
    CMwNodRef<CGameCtnZoneFrontier> AddFrontier(const char* name, const char* parent, const char* child, s32 change)
    {
        const CMwNodRef<CGameCtnBlockInfoFrontier> model = new CGameCtnBlockInfoFrontier;
        model->OnCreate();
        // The last argument is never positive: a change of 2 gives 0, and a change of -1 gives -1.
        const CMwNodRef<CGameCtnZoneFrontier> zone = new CGameCtnZoneFrontier(
            CMwId(name), CMwId(parent), CMwId(child), model, CGameCtnZone::kNoHeight, change, std::min(change, 0));
        Collection->CompleteZoneList.push_back(zone.Get());
        return zone;
    }
    CGameCtnCollection& Finish() const
    {
        Collection->OnArchiveRead();
        return *Collection;
    }

    CMwNodRef<CGameCtnCollection> Collection = new CGameCtnCollection;
};
