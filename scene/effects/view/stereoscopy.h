#pragma once

#include "scene/effects/fx_compo.h"

struct SFxEyeCamera {
    GmFrustum Frustum;
    GmIso4 Location;
};

// Draws the picture once for each eye, and puts both together for the screen that shows them. With the outputs Left and
// Right, draws it only for one eye.
class CSceneFxStereoscopy : public CSceneFxCompo {
    MW_CLASS(CSceneFxStereoscopy, CSceneFxCompo)

    enum EOutput : u32 {
        LeftRight,
        RightLeft,
        RedCyan,
        TopBottom,
        BottomTop,
        LineEvenOdd,
        LineOddEven,
        Left,
        Right,
        DbgBlend,
    };
    enum EPictureAspectRatio : u32 { Screen, Split };
    enum EAnaglyphMethod : u32 { GrayToFull, GrayToHalf, Optimized };

    void OnActiveChanged(bool isActive) override;
    void SetOutputAndSplit(EOutput output, EPictureAspectRatio pictureAspectRatio);
    EOutput GetOutput() const { return Output; }
    EPictureAspectRatio GetSplitRatio() const { return SplitRatio; }
    void SetAnaglyph(EAnaglyphMethod method, float colorFactor, u32 marginPixelCount)
    {
        AnaglyphColor = method;
        AnaglyphColorFactor = colorFactor;
        MarginPixelCount = marginPixelCount;
    }

    bool ExternalControl = false;
    // The cameras of the left and the right eye. CSceneFxHeadTrack sets them while it draws, if ExternalControl is set.
    std::optional<std::array<SFxEyeCamera, 2>> ExternalEyes;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    void SetOutput(EOutput output) { SetOutputAndSplit(output, SplitRatio); }
    void SetSplitRatio(EPictureAspectRatio pictureAspectRatio) { SetOutputAndSplit(Output, pictureAspectRatio); }
    float GetEyeSeparation() const { return Viewport ? Viewport->Stereo.EyeSeparation : 0; }
    float GetUserScale() const { return Viewport ? Viewport->Stereo.UserScale : 0; }
    void SetUserScale(float scale);
    float GetStereoStrength() const { return Viewport ? Viewport->Stereo.GetStereoStrength() : 0; }

    // Returns the shader that joins the pictures of both eyes, or null if it is missing.
    CPlugShaderApply* GetCompositionShader() const;
    bool NeedsComposition() const;
    SFxEyeCamera GetEye(SFxEyeCamera camera, bool isRight, const CHmsCamera& convergenceCamera) const;
    void DrawEye(CSceneFxNod& nod, CHmsTextureTarget& target, u32 pass) const;

    EOutput Output = RedCyan;
    u32 MarginPixelCount = 0;
    EPictureAspectRatio SplitRatio = Screen;
    EAnaglyphMethod AnaglyphColor = Optimized;
    float AnaglyphColorFactor = 1;
    CMwNodRef<CPlugFilePHlsl> PHlsl_AnaglyphFullColor, PHlsl_AnaglyphHalfColor, PHlsl_AnaglyphLinear;
};
// clang-format off
template <> inline constexpr SMwEnum EnumOf<CSceneFxStereoscopy::EOutput> =
    { "", { "Left Right", "Right Left", "Red Cyan", "Top Bottom", "Bottom Top", "Line Even Odd", "Line Odd Even", "Left",
            "Right", "DbgBlend" } };
template <> inline constexpr SMwEnum EnumOf<CSceneFxStereoscopy::EPictureAspectRatio> = { "", { "Screen", "Split" } };
template <> inline constexpr SMwEnum EnumOf<CSceneFxStereoscopy::EAnaglyphMethod> =
    { "", { "Gray->Full", "Gray->Half", "Optimized" } };
// clang-format on
