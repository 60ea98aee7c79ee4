#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// Where a boat touches the water: the points of its tree "WaterLine", and how high the sea stands there.
struct SBoatHull {
    struct SPoint {
        GmVec3 Place; // in the boat's space
        float SeaHeight = 0;
    };

    void Measure(const CPlugSolid& solid);
    // Returns false if there is no sea, or no point of the hull to measure at. The heights then stay as they are.
    bool SampleSea(CSceneToySea* sea, const GmIso4& boat);
    // How the sea lies under the boat: its rise along the boat's x and z.
    GmVec2 GetSlopes() const;

    float Length = 0, Width = 0;
    std::vector<SPoint> Points;
    // The mean height of the sea at `Points`. For a trimaran, CBoatMotion::Float raises this value if the sea stands
    // high at the leeward float.
    float SeaHeight = 0;
};
