#pragma once

#include "core/nod.h"

// The look of a shield: an animated material on the cap of a sphere. Files hold only the material.
class CPlugShieldEmitterModel : public CMwNod {
    MW_CLASS(CPlugShieldEmitterModel, CMwNod)

    // The cap is never wider than its sphere: setting one radius changes the other where needed.
    float GetSphereRadius() const { return SphereRadius; }
    void SetSphereRadius(float radius);
    float GetCapRadius() const { return CapRadius; }
    void SetCapRadius(float radius);
    float GetHalfAngle() const; // in radians, between the middle of the cap and its rim

    CMwNodRef<CPlugMaterial> Material;
    u32 Duration = 1000;
    float AnimFps = 10;
    u32 AtlasColumns = 4, AtlasRows = 4; // how the frames are arranged in the texture of `Material`
    bool IsPingPong = false;

private:
    float GetHalfAngleDeg() const;

    float SphereRadius = 2, CapRadius = 1;
};
