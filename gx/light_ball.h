#pragma once

#include "gx/light.h"

// A lamp, whose light reaches as far as its radius.
class GxLightBall : public GxLightPoint {
    MW_CLASS(GxLightBall, GxLightPoint)

    enum EAttenuation : u32 { HyperTnL, SquaredRatio, HyperNorm2, HdrRadius };
    enum ETweakHN2 : u32 { NoTweak, IntensToDerivAt0, InverseSquare, InverseSquareLessK };
    enum ERadius : u32 { kDiffuse, kSpecular, kIndex };

    struct SBallFlags { // files store these bits as one word
        bool CustomRadiusSpecular : 1 = false;
        bool CustomRadiusShadow : 1 = false;
        bool CustomRadiusFlare : 1 = false;
        EAttenuation AttenuationType : 3 = HyperNorm2;
        ETweakHN2 TweakHN2 : 3 = NoTweak;
        bool CustomRadiusIndex : 1 = false;
        u32 Unnamed : 22 = 0;
    };

    EKind GetLightKind() const override { return Ball; }
    void ResetToDefaults() override;
    void OnArchiveRead() override;

    void SetRadius(float radius); // also sets the specular radius, even if that is custom
    void SetHTnLAttenuation(float lr, float lr2);

    // Returns four numbers from which renderers compute how the light fades with the distance.
    GmVec4 ComputeAttenuation(ERadius which) const;
    GmVec4 ComputeHyperAttenuation(float radius, ERadius which) const;

    void OnBitFieldSet() { UpdateRadii(); }

    SBallFlags BallFlags;
    // Each radius that is not custom follows from Radius: RadiusFlare is 4 times as large, the others are equal to it.
    float Radius = 10, RadiusSpecular = 10, RadiusIndex = 10, RadiusShadow = 10, RadiusFlare = 40;
    float EmittingRadius = 0, EmittingCylinderLenZ = 0;
    GmColor AmbientRGB;
    float AttHTnLR = 0, AttHTnLR2 = 0;
    float AttHyper2DerivAt0 = -1.5f, AttHyper2Tension = 0.3f;
    float AttHdrFactor = 1.f / 64;

private:
    template <float GxLightBall::*Own> void SetOwnRadius(float radiusIfCustom)
    {
        this->*Own = radiusIfCustom;
        UpdateRadii();
    }
    void UpdateRadii();
    void ArchiveBall(CClassicArchive& archive, bool hasCylinder);
    void ReadOldFactors(CClassicArchive& archive);
    void ReadOldRadii(CClassicArchive& archive, bool hasFlare);
};
template <>
inline constexpr SMwEnum EnumOf<GxLightBall::EAttenuation> = { "",
                                                               { "HyperTnL", "1-(D/R)^2", "HyperNorm2", "HdrRadius" } };
template <>
inline constexpr SMwEnum EnumOf<GxLightBall::ETweakHN2> = { "", { "None", "Intens=>DerivAt0", "1/D^2", "1/D^2 - k" } };
