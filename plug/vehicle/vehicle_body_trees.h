#pragma once

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/vehicle/vehicle_vis_quality.h"

#include <unordered_map>

// The geometry of a tree that shows a piece of the body, and that of the tree that shows the same piece damaged.
struct SPlugVehicleGeomEntry {
    CMwId TreeName, PieceName;
    char MaterialChar;
    GmIso4 Location;
    const CPlugVisualIndexedTriangles *NormalVisual = nullptr, *DamageVisual = nullptr;
};
using SPlugVehicleGeomLists = std::array<std::vector<SPlugVehicleGeomEntry>, kVehicleSlotCount>;

// A visual of two frames holds its vertices twice: intact, then damaged. GetIntactFrame returns any other visual whole.
inline bool HasDamageFrame(const CPlugVisual& visual) { return visual.FrameIndexRanges.size() == 2; }
SPlugVisualFrame GetIntactFrame(const CPlugVisual& visual);

// Today's name of a tree: "sRRWheel" for the "WheelRRs" of older cars.
CMwId GetModernTreeName(CMwId tree);

// The place of a tree, neither scaled nor mirrored, for what moves or shines there. Artists may have scaled or mirrored
// the tree itself.
GmIso4 GetPlaceWithoutScale(const GmIso4& tree);

// Recognizes the trees of an artist's car by their names. Puts lights and exhausts into `record`, which is the new
// body, and the geometry into `Lists`, which has a list for each material.
class CPlugVehicleBodyTrees {
public:
    CPlugVehicleBodyTrees(const SPlugVehicleLook& look, EVehicleQuality quality, bool refusesOldGeometry,
                          SPlugVehicleVisQuality& record, CFastString& messages)
        : m_Look(look), m_Quality(quality), m_RefusesOldGeometry(refusesOldGeometry), m_Record(record),
          m_Messages(messages)
    {
    }
    bool AddChildsOf(const CPlugTree* root); // stops at the first tree that fails, and returns false

    SPlugVehicleGeomLists Lists;
    std::optional<float> FullyRaisedWheelHeight;

private:
    bool AddTree(const CPlugTree& tree);
    bool AddLightTree(const CPlugTree& tree, CMwId name); // returns false if the tree is no light
    s32 AddLight(CMwId name, const GmIso4& location, const CMwNodRef<CPlugLight>& light);
    void AddFakeShadow(const CPlugTree& tree, CMwId name, const CMwNodRef<CPlugLight>& light);
    bool AddGeometryTree(const CPlugTree& tree, CMwId name);
    bool AddEntry(const SPlugVehicleGeomEntry& entry, EVehicleMaterialSlot slot);
    void StoreMiddleToLeftFrontLight();
    bool Fail(const CFastString& reason);
    bool FailWithOnly(const CFastString& reason); // replaces the messages so far by `reason`

    const SPlugVehicleLook& m_Look;
    const EVehicleQuality m_Quality;
    const bool m_RefusesOldGeometry;
    SPlugVehicleVisQuality& m_Record;
    CFastString& m_Messages;

    std::unordered_map<u32, size_t> m_FirstOfPiece[kVehicleSlotCount];
    std::optional<GmVec3> m_LeftLight, m_RightLight;
    s32 m_Projector = -1;
};
