#pragma once

#include "hms/light.h"
#include "hms/view/view_rect.h"

// The directions from which a light comes that is as large as so many degrees of the sky, around the z axis.
struct SFxSoftLight {
    SFxSoftLight(float angularSize, SHmsNat2 grid);

    std::vector<GmVec3> Directions;
    float Factor; // by which it must be brighter, for most directions lie beside the axis
};

// Turns the suns of a zone from sample to sample, until it ends.
class CFxSoftLights {
public:
    // With a sphere, light comes from all around too, if the zone has ambient light and enough samples are drawn.
    // Ready-made directions serve what is as large as half the sky.
    CFxSoftLights(CHmsZone& zone, SHmsNat2 grid, bool withSphere, const CPlugPointsInSphereOpt* pointSets);
    CFxSoftLights(const CFxSoftLights&) = delete;
    ~CFxSoftLights();

    void Turn(u32 sample);
    float GetLargestFactor() const;

private:
    struct SLight {
        CMwNodRef<CHmsCorpusLight> CorpusLight;
        CMwNodRef<GxLight> Light;
        GmIso4 Location;
        float Intensity, Factor = 1;
        std::vector<GmVec3> Directions = {};
    };
    CHmsZone& m_Zone;
    CMwNodRef<CHmsLight> m_Sphere;
    std::vector<SLight> m_Lights;
};
