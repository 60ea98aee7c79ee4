#pragma once

#include "core/gm/gm_frustum.h"
#include "gx/light_ball.h"

// Lights what lies in a view, like a projector.
class GxLightFrustum : public GxLightBall {
    MW_CLASS(GxLightFrustum, GxLightBall)

    enum EApply : u32 { ModulateAdd, Modulate, Add, ModulateX2 };
    enum ETechnique : u32 { RenderCube, Mask2dNoClipZ, BallLight2d, GenShadowMask };

    struct SFrustumFlags { // files store these bits as one word
        bool UseFacePosX : 1 = false;
        bool UseFaceNegX : 1 = false;
        bool UseFacePosY : 1 = false;
        bool UseFaceNegY : 1 = false;
        bool UseFacePosZ : 1 = true;
        bool UseFaceNegZ : 1 = false;
        bool DoAttenuation : 1 = false;
        EApply Apply : 4 = ModulateAdd;
        ETechnique Technique : 3 = RenderCube;
        u32 iShadowGroup : 4 = 0;
        bool DoFadeZ : 1 = false;
        u32 Unnamed : 13 = 0;
    };

    GxLightFrustum() { View.SetPerspectiveFovY(30, 1, 0.5f, 10); }
    EKind GetLightKind() const override { return GxLight::Frustum; }

    SFrustumFlags FrustumFlags;
    float RatioFadeZ = 0.5f;
    GmVec3 ProjectorExtra; // a value for renderers, which copies of the light get from their CPlugLight
    GmFrustum View;        // the space that is lit in the direction +z, if `UseFacePosZ` is set

private:
    bool IsOrtho() const { return View.IsOrtho; }
    void SetIsOrtho(bool isOrtho);
    float GetNearZ() const { return View.ZNear; }
    void SetNearZ(float z);
    float GetFarZ() const { return View.ZFar; }
    void SetFarZ(float z);
    float GetFovY() const;
    void SetFovY(float degrees);
    float GetRatioXY() const;
    void SetRatioXY(float ratio) { View.SetAspectFromY(ratio); }
    float GetSizeX() const { return View.XMax - View.XMin; }
    void SetSizeX(float size);
    float GetSizeY() const { return View.YMax - View.YMin; }
    void SetSizeY(float size);
    void ReadOldView(CClassicArchive& archive);
    void ArchiveView(CClassicArchive& archive);
};
template <>
inline constexpr SMwEnum EnumOf<GxLightFrustum::EApply> = { "", { "ModulateAdd", "Modulate", "Add", "ModulateX2" } };
template <>
inline constexpr SMwEnum EnumOf<GxLightFrustum::ETechnique> = {
    "", { "RenderCube", "2dMaskNoClipZ", "2dBallLight", "GenShadowMask" }
};
