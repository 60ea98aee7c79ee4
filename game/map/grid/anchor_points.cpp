/*
 * Makes anchor points for blocks from tree nodes whose names can be parsed as anchors.
 * CreateAnchorPoint looks in the model of the block's variant and returns a point even if it finds
 * no node. CreateAnchorPointFromVisual looks in the block's Mobil and returns null instead, by
 * which CollectAnchorPoints passes over blocks without a match.
 */
#include "game/map/grid/anchor_points.h"

#include "game/map/blocks/block.h"
#include "game/map/document/challenge.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"

CPlugTree* FindAnchorNode(CPlugTree& tree, CMwId name, s32 index)
{
    for (CPlugTree* node : tree.GetHierarchy()) {
        const auto anchor = CGameCtnAnchoredObject::ParseAnchorTreeId(node->Name);
        // Nodes that are no anchors are skipped even if any name will do. The test for kAnyAnchor
        // comes first because -1 as a u32 would be compared as 4294967295.
        if (anchor && (!name.IsAssigned() || anchor->Name == name) &&
            (index == kAnyAnchor || anchor->Index == u32(index)))
            return node;
    }
    return nullptr;
}

CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPoint(CGameCtnBlock& block, CMwId anchorId, float squareSize)
{
    const CMwNodRef<CGameCtnAnchorPoint> point = new CGameCtnAnchorPoint;
    point->TreeId = anchorId;
    point->Block = &block;
    // Stays in force if the id cannot be parsed, or the model, its tree or the node is missing. A
    // squareSize of 32 gives (16, 0, 16).
    point->LocationInBlock.Transl = { squareSize / 2, 0, squareSize / 2 };
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    const CSceneMobil* const model =
        variant ? variant->GetMobil(block.Flags.MobilIndex, block.Flags.MobilVariantIndex) : nullptr;
    const auto anchor = CGameCtnAnchoredObject::ParseAnchorTreeId(anchorId);
    if (!anchor || !model || !model->GetTree()) return point;
    if (const CPlugTree* node = FindAnchorNode(*model->GetTree(), anchor->Name, s32(anchor->Index)))
        point->LocationInBlock = node->GetLocationToAncestor();
    return point;
}

CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPointFromVisual(CGameCtnBlock& block, CMwId name, s32 index)
{
    CPlugTree* const tree = block.Mobil ? block.Mobil->GetTree() : nullptr;
    const CPlugTree* const node = tree ? FindAnchorNode(*tree, name, index) : nullptr;
    if (!node) return {};
    const CMwNodRef<CGameCtnAnchorPoint> point = new CGameCtnAnchorPoint;
    // Takes the name of the node, because the requested name and index may stand for any anchor.
    point->TreeId = node->Name;
    point->Block = &block;
    point->LocationInBlock = node->GetLocationToAncestor();
    return point;
}

std::vector<CMwNodRef<CGameCtnAnchorPoint>> CollectAnchorPoints(const CGameCtnChallenge& map, CMwId name, s32 index)
{
    std::vector<CMwNodRef<CGameCtnAnchorPoint>> points;
    for (const auto& block : map.Blocks)
        if (const auto point = CreateAnchorPointFromVisual(*block, name, index)) points.push_back(point);
    return points;
}
