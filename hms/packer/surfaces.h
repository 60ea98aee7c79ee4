#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box_tree.h"
#include "core/nod.h"

// Finds the place in the light map that lights the scenery near a point.
class CHmsVPackerSurfaces {
public:
    // Finds the nearest triangle that has the point straight in front of it or behind it. Returns false if no such
    // triangle is nearer than `maxDistance`.
    bool FindNearestSurface(GmVec2* uv, const GmVec3& point, float maxDistance, GmVec3* position = nullptr) const;
    // Calls FindNearestSurface for each point. If that finds no surface, the point's entry in `uvs` becomes (-1, -1),
    // and its entry in `positions` stays as it is.
    void FindNearestSurfaces(std::span<GmVec2> uvs, std::span<const GmVec3> points, float maxDistance,
                             std::span<GmVec3> positions = {}) const;

protected:
    static constexpr u32 kMaxUnsplitItems = 2;

    // uses only those of the corpora that have a place in the light map
    void SetSurfaces(std::span<CHmsCorpus* const> corpora);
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
