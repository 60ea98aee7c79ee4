#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box_tree.h"
#include "core/nod.h"

// Finds where in the light map the light lies that falls on the scenery near a point.
class CHmsVPackerSurfaces {
public:
    // Of the triangles above or below which the point lies, the nearest. False when none is nearer than the distance.
    bool FindNearestSurface(GmVec2* uv, const GmVec3& point, float maxDistance, GmVec3* position = nullptr) const;
    // A point without one gets (-1, -1), and its position stays as it is.
    void FindNearestSurfaces(std::span<GmVec2> uvs, std::span<const GmVec3> points, float maxDistance,
                             std::span<GmVec3> positions = {}) const;

protected:
    static constexpr u32 kLeafSize = 2;

    void SetSurfaces(std::span<CHmsCorpus* const> corpora); // those of them that have a place in the light map
    bool HasSurfaces() const { return !m_Instances.empty(); }

private:
    struct SInstance {
        CMwNodRef<CPlugSolid> Solid;
        GmIso4 Location, InverseLocation;
        GmScaleOffset2 ToLightMap;
    };

    std::vector<SInstance> m_Instances;
    GmBoxTree m_InstanceTree;
};
