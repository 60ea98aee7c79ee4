/*
 * Keeps the places where a map's traffic moves, and the objects that move there, in step. Objects
 * and squares are tied only by an id: adding squares names them and writes that name to the
 * object's PathId, and removing squares removes the objects that bear it. The names are therefore
 * unique across path and zone squares together. Archive stores the four lists, and drops null
 * entries, which the searches here could not handle.
 */
#include "game/map/document/map_traffic.h"

#include "core/archive_fields.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map/document/live_nods.h"
#include "game/map/object_info.h"
#include "plug/character/body_graph.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "plug/traffic/traffic_squares.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

namespace {

template <class List> s32 FindById(const List& list, CMwId id)
{
    const auto found = std::ranges::find(list, id, [](const auto& squares) { return squares->Id; });
    return found == list.end() ? -1 : s32(found - list.begin());
}

template <class List, class T>
void AddSquares(SGameCtnMapTraffic& traffic, List& list, T* squares, CGameCtnChallengeTrafficElemDesc& elem,
                CGameCtnObjectInfo* item, const SCellGeometry& grid)
{
    if (!squares || !item) return;
    // Names of both kinds count as taken, because a PathId does not tell whether it means a path
    // or a zone. If a path is called "Bus", a new zone for the same item becomes "Bus_1". With
    // equal names, removing one would also remove the objects of the other.
    std::vector<CMwId> taken;
    for (const auto& other : traffic.PathSquares) taken.push_back(other->Id);
    for (const auto& other : traffic.ZoneSquares) taken.push_back(other->Id);
    squares->Id = CMwId(MwIdMakeUniqueName(taken, item->Ident.Id.GetText()));
    squares->SquareSize = { grid.SquareSize, grid.SquareHeight, grid.SquareSize };
    squares->GroundY = grid.GridFloorY;
    list.push_back(squares);
    // Must come after the squares have their id, which the object takes as its PathId.
    traffic.AddTrafficElemDesc(squares->Id, elem, *item);
}

template <class List> void RemoveSquares(SGameCtnMapTraffic& traffic, List& list, u32 index)
{
    if (index >= list.size()) return;
    // Taken before the erase, after which this index means the next squares or none.
    const CMwId id = list[index]->Id;
    list.erase(list.begin() + index);
    traffic.RemoveElemDescsOfPath(id);
}

} // namespace

SGameCtnMapTraffic::SGameCtnMapTraffic() : Graph(new CPlugTrafficGraph), BodyGraph(new CPlugBodyGraph) {}

void SGameCtnMapTraffic::AddTrafficPathSpline(CPlugSpline3D* spline, CGameCtnChallengeTrafficElemDesc& elem,
                                              CGameCtnObjectInfo* item)
{
    if (!spline || !item) return;
    PathSplines.push_back(spline);
    // A spline gets no id, so all objects added here share the default PathId.
    // RemoveElemDescsOfPath with that id would remove the objects of every such spline.
    AddTrafficElemDesc({}, elem, *item);
}

void SGameCtnMapTraffic::AddTrafficPathSquares(CPlugTrafficPathSquares* squares, CGameCtnChallengeTrafficElemDesc& elem,
                                               CGameCtnObjectInfo* item, const SCellGeometry& grid)
{
    AddSquares(*this, PathSquares, squares, elem, item, grid);
}

void SGameCtnMapTraffic::AddTrafficZoneSquares(CPlugTrafficZoneSquares* squares, CGameCtnChallengeTrafficElemDesc& elem,
                                               CGameCtnObjectInfo* item, const SCellGeometry& grid)
{
    AddSquares(*this, ZoneSquares, squares, elem, item, grid);
}

// Fills the object from the item and appends it without a search for duplicates. Pass a new object
// each time, since the list refers to it and an earlier entry would change too. TimeOffset is left
// as it is.
void SGameCtnMapTraffic::AddTrafficElemDesc(CMwId path, CGameCtnChallengeTrafficElemDesc& elem,
                                            CGameCtnObjectInfo& item)
{
    elem.ElemId = elem.PathId = path;
    elem.TrafficObject = item.Ident;
    elem.PackDesc = item.GetDefaultSkinPackDesc();
    elem.Model = item.TrafficParams;
    elem.Faction = 1;
    ElemDescs.push_back(&elem);
}

void SGameCtnMapTraffic::RemoveTrafficPathSquares(u32 index) { RemoveSquares(*this, PathSquares, index); }
void SGameCtnMapTraffic::RemoveTrafficZoneSquares(u32 index) { RemoveSquares(*this, ZoneSquares, index); }

void SGameCtnMapTraffic::RemoveElemDescsOfPath(CMwId path)
{
    std::erase_if(ElemDescs, [&](const auto& elem) { return elem->PathId == path; });
}

u32 SGameCtnMapTraffic::RemoveElemDesc(u32 index)
{
    // An index past the end removes nothing, and gives the same result as when no object of the
    // path remains.
    if (index >= ElemDescs.size()) return u32(ElemDescs.size());
    const CMwId path = ElemDescs[index]->PathId;
    ElemDescs.erase(ElemDescs.begin() + index);
    // With the paths A, B, A, removing index 0 leaves B, A and returns 1. Removing index 1 instead
    // leaves A, A and returns 2, the size.
    return u32(std::ranges::find(ElemDescs, path, [](const auto& elem) { return elem->PathId; }) - ElemDescs.begin());
}

s32 SGameCtnMapTraffic::FindTrafficPathSquares(CMwId id) const { return FindById(PathSquares, id); }
s32 SGameCtnMapTraffic::FindTrafficZoneSquares(CMwId id) const { return FindById(ZoneSquares, id); }

void SGameCtnMapTraffic::Archive(CClassicArchive& archive, u32 version)
{
    // The order of these calls is the layout of the file. Version 0 has only the first two lists;
    // squares that a file is too old to hold are not cleared here.
    DoNodListWithoutNulls(archive, PathSplines);
    DoNodListWithoutNulls(archive, ElemDescs);
    if (version >= 1) DoNodListWithoutNulls(archive, PathSquares);
    if (version >= 2) DoNodListWithoutNulls(archive, ZoneSquares);
}
