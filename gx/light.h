#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// A light, described so that any renderer can use it. The base class is an ambient light, which has no place and shines
// everywhere.
class GxLight : public CMwNod {
    MW_CLASS(GxLight, CMwNod)

    enum EKind : u32 { Ambient, Directional, Point, Ball, Frustum, Spot };

    struct SFlags { // files store these bits as one word
        bool DoLighting : 1 = true;
        bool LightMapOnly : 1 = false;
        bool IsShadowGen : 1 = true;
        bool DoSpecular : 1 = true;
        bool HasLensFlare : 1 = false;
        bool HasSprite : 1 = false;
        bool EnableGroup0 : 1 = true; // comes on by itself when a tool leaves all four groups off
        bool EnableGroup1 : 1 = false;
        bool EnableGroup2 : 1 = false;
        bool EnableGroup3 : 1 = false;
        bool IgnoreLocalScale : 1 = false;
        u32 Unnamed : 21 = 0;
    };

    virtual EKind GetLightKind() const { return Ambient; }
    // makes the light white, with an intensity of 1 and no shadow; a light with a radius gets a radius of 2
    virtual void ResetToDefaults();

    void SetColorFromLinear(const GmColor& linear) { Color.SetSrgbFromLinear(linear); }
    GmColor GetDiffuseColor() const;
    GmColor GetDiffuseColorLinear() const;
    bool IsInversed() const { return Intensity < 0; } // an inversed light takes light away
    void SetInversed(bool inversed) { Intensity = inversed ? -1 : 1; }
    // Copies DoLighting, DoSpecular and HasLensFlare from `source`, or clears them.
    void InheritSwitches(bool copyElseClear, const GxLight& source);
    void OnBitFieldSet();

    CPlugLight* PlugLight = nullptr; // the resource that this light belongs to; null in copies of the light
    SFlags Flags;
    GmColor Color{ 1, 1, 1 }; // in sRGB
    float Intensity = 1, DiffuseIntensity = 1;
    float SpecularIntens = 1, SpecularPower = 1;
    float ShadowIntensity = 1;
    GmColor ShadowRGB{ 1, 1, 1 };
    float FlareIntensity = 1;

private:
    // which fields an older chunk holds: each form has one field more than the form before
    enum EOldForm { kColor, kShadow, kFlare, kShadowColor };
    void ReadOld(CClassicArchive& archive, EOldForm form);
    void ReadSignedColor(CClassicArchive& archive);
    void ResetOldFlags();
    void ResetGroups();
};

class GxLightNotAmbient : public GxLight {
    MW_CLASS(GxLightNotAmbient, GxLight)
};

class GxLightAmbient : public GxLight {
    MW_CLASS(GxLightAmbient, GxLight)

    float ShadeMinY = 0, ShadeMaxY = 500;
};

// A light from one direction, such as the sun or the moon.
class GxLightDirectional : public GxLightNotAmbient {
    MW_CLASS(GxLightDirectional, GxLightNotAmbient)

    EKind GetLightKind() const override { return Directional; }

    GmColor DblSidedRGB{ 1, 1, 1 }, ReverseRGB{ 1, 1, 1 };
    float ReverseIntens = 0.3f;
    float EmittAngularSize = 0.75f, FlareAngularSize = 20; // in degrees
    float FlareIntensPower = 0;
    bool UseBoundaryHint = false;
    GmVec3 BoundaryHintPos;
    float DazzleAngleMax = 0, DazzleIntensity = 0;

private:
    void ArchiveBoundaryHint(CClassicArchive& archive);
};

class GxLightPoint : public GxLightNotAmbient {
    MW_CLASS(GxLightPoint, GxLightNotAmbient)

    EKind GetLightKind() const override { return Point; }

    float FlareSize = 5, FlareBiasZ = 0;
};
