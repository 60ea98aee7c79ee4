#pragma once

#include "curve/keys.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Lets the bright parts of an HDR picture glow. Can also draw these parts out into streaks, and make hot air waver.
class CSceneFxBloomHdr : public CSceneFxCompo {
    MW_CLASS(CSceneFxBloomHdr, CSceneFxCompo)

    bool IsAlwaysActive() const override;
    bool CanBeActive() const override;

    // Values from the mood of the map, such as day or night. ApplyStaticIntensities copies them into BloomIntensity,
    // StreaksIntensity and StreaksAttenuation.
    static inline float s_BloomIntensity = 0.02f, s_StreaksIntensity = 0.02f, s_StreaksAttenuation = 0.7f;
    void ApplyStaticIntensities();
    // Sets the curve that gives the intensity of the glow for each brightness. If it is null, the intensity is the same
    // for every brightness.
    void SetIntensityCurve(CFuncKeysReal* intensityByBrightness);

    float BloomIntensity = s_BloomIntensity;
    float StreaksIntensity = s_StreaksIntensity, StreaksAttenuation = s_StreaksAttenuation;
    float LensDirtIntens = 0;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    // The values that are used in this frame.
    struct SFrameSettings {
        float Bloom, Streaks;
        u32 LevelCount;
        bool HasStreaks, DistortsByDepth;
    };
    u32 GetBlurSize(u32 level) const;
    template <u32 level> u32 GetBlurSizeOfLevel() const { return GetBlurSize(level); }
    void SetDownCount(u32 count) { DownCount = std::clamp(count, 1u, kLevelCount); }
    void SetBlurSize(u32 radius) { BlurSizeDown1_2x2 = std::max(radius, 1u); }
    void SetPreDown4x4(bool is4x4);
    void SetDistorEnable(bool isEnabled);
    void UpdateCurveTexture();

    SFrameSettings PrepareFrameSettings(const CHmsTextureTarget& target);
    void DrawFirstLevel(CHmsTextureTarget& target, const SFrameSettings& frame);
    void DrawAllLevels(CHmsTextureTarget& target, const SFrameSettings& frame);
    void BlurAndSumLevels(CHmsTextureTarget& target, u32 firstBitmap, u32 count, float alphaScale) const;
    void DrawStreaks(CHmsTextureTarget& target) const;
    void DrawHeatDistortion(CHmsTextureTarget& target, const SFrameSettings& frame);

    static constexpr u32 kLevelCount = 5;
    bool BloomIntensUseCurve = true;
    float MinIntensInBloomSrc = 0;
    u32 DownCount = 4;
    bool PreDown4x4_Else2x2 = false; // set in each frame from the display settings
    u32 BlurSizeDown1_2x2 = 15;
    float BlurSizeScaleByLevel = 1.2f, BlurCenterOverEdges = 50;
    float UpScale = 1.1f, UpScaleAlpha = 0.25f;
    EPlugTexAddress BlurTexAddress = EPlugTexAddress::BorderSM3;
    bool UseFakedFlares = false;
    float StreaksSrcMin = 1;
    u32 StreaksRotationCount = 6;
    float StreaksRotation = 33;
    u32 StreaksPassCount = 3; // tools can set it, but nothing uses it
    CMwNodRef<CFuncKeysReal> FuncIntensAtHdrNorm;
    FidNodRef<CPlugShaderApply> ShaderBloomSelectFilterDown2, ShaderBloomSelectFilterDown4;
    FidNodRef<CPlugShaderApply> ShaderDistorImageSpace, ShaderDistorGetDepthIntens, ShaderDistorAtDepth;
    bool DistorEnable = false;
    u32 DistorPeriodTime = 40000;
    float DistorRedSelectRatio = 1.5f;
    bool DistorUseDepth = true;
};

// Each pass over a streak adds up eight samples for each pixel. Returns their offsets and weights. A pass reaches eight
// times as far as the one before.
std::array<GmVec4, 8> GetFxStreakTaps(float angle, SHmsNat2 size, float attenuation, u32 pass);
