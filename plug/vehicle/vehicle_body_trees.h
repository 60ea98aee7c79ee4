#pragma once

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/vehicle/vehicle_vis_quality.h"

#include <unordered_map>

// What a tree shows of a piece of the body, and the tree that shows the same damaged.
struct SPlugVehicleGeomEntry {
    CMwId TreeName, PieceName;
    char MaterialChar;
    GmIso4 Location;
    const CPlugVisualIndexedTriangles *NormalVisual = nullptr, *DamageVisual = nullptr;
};
using SPlugVehicleMaterialLists = std::array<std::vector<SPlugVehicleGeomEntry>, kVehicleSlotCount>;

// A visual of two frames holds its vertices twice: intact, then damaged. Others are intact as a whole.
inline bool HasDamageFrame(const CPlugVisual& visual) { return visual.IndexRanges.size() == 2; }
SPlugVisualFrame GetIntactFrame(const CPlugVisual& visual);

// Today's name of a part: "sRRWheel" for the "WheelRRs" of older cars.
CMwId GetVehiclePartName(CMwId tree);

// Where what moves or shines at a tree stands: artists may have scaled or mirrored the tree, but not that.
GmIso4 GetPlaceWithoutScale(const GmIso4& tree);

// Tells by their names what the trees of an artist's car are. Lights and exhausts go into the record; the geometry is
// sorted by its materials.
class CPlugVehicleBodyTrees {
public:
    CPlugVehicleBodyTrees(const SPlugVehicleLook& look, EVehicleQuality quality, bool refusesOldGeometry,
                          SPlugVehicleVisQuality& record, CFastString& messages)
        : m_Look(look), m_Quality(quality), m_RefusesOldGeometry(refusesOldGeometry), m_Record(record),
          m_Messages(messages)
    {
    }
    bool AddChildsOf(const CPlugTree* root); // up to the first that fails

    SPlugVehicleMaterialLists Lists;
    std::optional<float> WheelMinHeight;

private:
    bool AddTree(const CPlugTree& tree);
    bool AddLightTree(const CPlugTree& tree, CMwId name); // false: it is no light
    s32 AddLight(CMwId name, const GmIso4& location, const CMwNodRef<CPlugLight>& light);
    void AddFakeShadow(const CPlugTree& tree, CMwId name, const CMwNodRef<CPlugLight>& light);
    bool AddGeometryTree(const CPlugTree& tree, CMwId name);
    bool AddEntry(const SPlugVehicleGeomEntry& entry, EVehicleMaterialSlot slot);
    void AimProjector();
    bool Fail(const CFastString& reason);
    bool FailWithOnly(const CFastString& reason); // in place of the messages so far

    const SPlugVehicleLook& m_Look;
    const EVehicleQuality m_Quality;
    const bool m_RefusesOldGeometry;
    SPlugVehicleVisQuality& m_Record;
    CFastString& m_Messages;

    std::unordered_map<u32, size_t> m_FirstOfPiece[kVehicleSlotCount];
    std::optional<GmVec3> m_LeftLight, m_RightLight;
    s32 m_Projector = -1;
};
