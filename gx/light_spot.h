#pragma once

#include "gx/light_ball.h"

// Shines within a cone, and with full strength within an inner one. The angles are those between opposite sides, in
// degrees.
class GxLightSpot : public GxLightBall {
    MW_CLASS(GxLightSpot, GxLightBall)

    struct SSpotFlags { // files store these bits as one word
        bool CustomAngleFlare : 1 = false;
        bool CustomAngleShadow : 1 = false;
        u32 Unnamed : 30 = 0;
    };

    GxLightSpot() { Flags.LightMapOnly = true; }
    EKind GetLightKind() const override { return Spot; }
    void OnArchiveRead() override;
    void OnBitFieldSet() { UpdateAngles(); }

    SSpotFlags SpotFlags;
    float AngleInner = 30, AngleOuter = 45;
    // AngleFlare is equal to AngleOuter, and the angles of the shadow to AngleInner and AngleOuter, unless SpotFlags
    // say otherwise.
    float AngleFlare = 45, AngleInnerShadow = 30, AngleOuterShadow = 45;

private:
    void SetAngleInner(float degrees);
    void SetAngleOuter(float degrees);
    void SetAngleFlare(float degrees);
    void SetAngleInnerShadow(float degrees);
    void SetAngleOuterShadow(float degrees);
    void UpdateAngles();
    void ArchivePlaceholder(CClassicArchive& archive);
};
