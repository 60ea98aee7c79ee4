#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

struct SHmsDynaLightRecord {
    GmIso4 Location; // relative to the instance
    CMwNodRef<CPlugBitmap> Projector;
    CMwNodRef<CPlugLight> Light;
    // how bright the light is on this one instance; all instances of the model share `Light` itself
    float Intensity = 1;
};

// The state of one instance of a moving model: its pose, its visible parts, its damage and its lights.
struct SHmsDynaVisual {
    SHmsDynaVisual() = default;
    explicit SHmsDynaVisual(CPlugSolid2Model& model);

    void ResetFromModel(); // resets the joints, and the places of the lights

    CMwNodRef<CPlugSolid2Model> Model;
    std::vector<GmIso4> JointData;
    // JointFlags has a value for each joint, GeomVisible one for each geometry. Each list is empty unless the model's
    // `Flags` ask for it.
    std::vector<u32> JointFlags, GeomVisible;
    std::vector<float> DamageValues;
    std::vector<SHmsDynaLightRecord> LightRecords;
    std::vector<CMwNodRef<CHmsLight>> Lights; // the lights in the zone, one for each of `LightRecords`
    u32 LodIndex = 0;
    GmBoxAligned Box;
};
