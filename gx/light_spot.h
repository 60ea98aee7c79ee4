#pragma once

#include "gx/light_ball.h"

// Shines within a cone, fully within its inner one. Angles are those between its sides, in degrees.
class GxLightSpot : public GxLightBall {
    MW_CLASS(GxLightSpot, GxLightBall)

    struct SSpotFlags { // the word that files hold
        bool CustomAngleFlare : 1 = false;
        bool CustomAngleShadow : 1 = false;
        u32 Unnamed : 30 = 0;
    };

    GxLightSpot() { Flags.LightMapOnly = true; }
    EKind GetLightKind() const override { return Spot; }
    void OnArchiveRead() override;
    void OnBitsSet() { UpdateAngles(); }

    SSpotFlags SpotFlags;
    float AngleInner = 30, AngleOuter = 45;
    float AngleFlare = 45, AngleInnerShadow = 30, AngleOuterShadow = 45; // follow those unless they are custom

private:
    void SetAngleInner(float degrees);
    void SetAngleOuter(float degrees);
    void SetAngleFlare(float degrees);
    void SetAngleInnerShadow(float degrees);
    void SetAngleOuterShadow(float degrees);
    void UpdateAngles();
    void ArchivePlaceholder(CClassicArchive& archive);
};
