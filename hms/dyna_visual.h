#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

struct SHmsDynaLightRecord {
    GmIso4 Location; // in the instance
    CMwNodRef<CPlugBitmap> Projector;
    CMwNodRef<CPlugLight> Light;
    float Intensity = 1; // for this instance alone: the light is the same for all
};

// What one instance of a moving model has for itself: its pose, what of it shows, its damage and its lights.
struct SHmsDynaVisual {
    SHmsDynaVisual() = default;
    explicit SHmsDynaVisual(CPlugSolid2Model& model);

    void ResetFromModel(); // the pose, and the places of the lights

    CMwNodRef<CPlugSolid2Model> Model;
    std::vector<GmIso4> JointData;
    std::vector<u32> JointFlags, GeomVisible; // for models that ask for them
    std::vector<float> DamageValues;
    std::vector<SHmsDynaLightRecord> LightRecords;
    std::vector<CMwNodRef<CHmsLight>> Lights; // in the zone, one for each record
    u32 LodIndex = 0;
    GmBoxAligned Box;
};
