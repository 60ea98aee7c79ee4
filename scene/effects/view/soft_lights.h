#pragma once

#include "hms/light.h"
#include "hms/view/view_rect.h"

// The directions in which a large light shines. They lie around the z axis, up to `angularSize` degrees away from it.
struct SFxSoftLight {
    SFxSoftLight(float angularSize, SHmsNat2 grid);

    std::vector<GmVec3> RayDirections;
    float Factor; // at least 1: makes the light stronger, because light that falls at a slant is weaker
};

// Softens the directional lights of a zone in a picture that is averaged from several drawings, the samples: `Turn`
// gives the lights other directions for each sample. The destructor restores the lights.
class CFxSoftLights {
public:
    // `withSphereLight` adds a light that comes from all around, if the zone has ambient light and `grid` has enough
    // samples. Lights as large as half the sky take their directions from `lightDirectionSets`, if one of its sets has
    // one point for each sample.
    CFxSoftLights(CHmsZone& zone, SHmsNat2 grid, bool withSphereLight,
                  const CPlugPointsInSphereOpt* lightDirectionSets);
    CFxSoftLights(const CFxSoftLights&) = delete;
    ~CFxSoftLights();

    void Turn(u32 sample);
    float GetLargestIntensityFactor() const;

private:
    struct SLight {
        CMwNodRef<CHmsCorpusLight> CorpusLight;
        CMwNodRef<GxLight> Light;
        GmIso4 Location;
        float Intensity, Factor = 1;
        std::vector<GmVec3> RayDirections = {};
    };
    CHmsZone& m_Zone;
    CMwNodRef<CHmsLight> m_SphereLight;
    std::vector<SLight> m_Lights;
};
