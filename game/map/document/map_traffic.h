#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"
#include "game/map/cells.h"

// The traffic of a map: its paths and zones, and what moves there. Zones, and paths that consist of squares, are named
// after the item that they were made for. If that name is taken, they get a number, too, as in "Bus_1".
struct SGameCtnMapTraffic {
    SGameCtnMapTraffic();

    // Paths, zones and items that are null are not added.
    void AddTrafficPathSpline(CPlugSpline3D* spline, CGameCtnChallengeTrafficElemDesc& elem, CGameCtnObjectInfo* item);
    void AddTrafficPathSquares(CPlugTrafficPathSquares* squares, CGameCtnChallengeTrafficElemDesc& elem,
                               CGameCtnObjectInfo* item, const SCellGeometry& grid);
    void AddTrafficZoneSquares(CPlugTrafficZoneSquares* squares, CGameCtnChallengeTrafficElemDesc& elem,
                               CGameCtnObjectInfo* item, const SCellGeometry& grid);
    void AddTrafficElemDesc(CMwId path, CGameCtnChallengeTrafficElemDesc& elem, CGameCtnObjectInfo& item);

    void RemoveTrafficPathSquares(u32 index); // also removes all that moves on these squares
    void RemoveTrafficZoneSquares(u32 index);
    void RemoveElemDescsOfPath(CMwId path);
    // Removes an object from ElemDescs. Returns the index of the first remaining one with the same PathId, or the size
    // of the list if there is none.
    u32 RemoveElemDesc(u32 index);

    s32 FindTrafficPathSquares(CMwId id) const; // -1: none
    s32 FindTrafficZoneSquares(CMwId id) const;

    static constexpr u32 kVersion = 2;
    void Archive(CClassicArchive& archive, u32 version);

    CMwNodRef<CPlugTrafficGraph> Graph;
    CMwNodRef<CPlugBodyGraph> BodyGraph;
    CFastBuffer<CMwNodRef<CPlugSpline3D>> PathSplines;
    CFastBuffer<CMwNodRef<CPlugTrafficPathSquares>> PathSquares;
    CFastBuffer<CMwNodRef<CPlugTrafficZoneSquares>> ZoneSquares;
    CFastBuffer<CMwNodRef<CGameCtnChallengeTrafficElemDesc>> ElemDescs;
};
