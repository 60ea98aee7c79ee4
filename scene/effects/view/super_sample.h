#pragma once

#include "plug/geometry/points_in_sphere_opt.h"
#include "scene/effects/fx_compo.h"
#include "scene/effects/view/sample_grid.h"

class CFxSoftLights;

// How many samples make up one picture, and what differs between them. Each sample is a drawing of the scene.
struct SSceneFxSuperSampleSettings {
    float GetLodBias() const;
    bool IsHeavy() const; // whether the sum of the samples needs 32-bit floats
    SHmsNat2 GetGridFor(const CHmsCamera& camera) const;

    u32 PassCount = 1;
    SHmsNat2 Grid{ 2, 2 };
    SHmsNat2 LensGrid{ 5, 5 }; // replaces `Grid` while the lens blurs what is out of focus
    bool SoftLights = false;   // shadows get soft edges
    bool SphereLight = false;  // needs `SoftLights`: light also comes from all around
    bool Lens = false;
    bool Progressive = false; // each frame adds one sample; otherwise, each frame draws all of them
    bool FilterOff = false;
    EGxFilter FilterKind = EGxFilter::Box;
    SGxFilterParams Filter = {};
};

// Draws the scene many times for one picture, each time a little different, and shows the mean.
class CSceneFxSuperSample : public CSceneFxCompo {
    MW_CLASS(CSceneFxSuperSample, CSceneFxCompo)

    void OnArchiveRead() override;
    bool CanBeActive() const override;
    void OnActiveChanged(bool isActive) override;

    const SSceneFxSuperSampleSettings& GetSettings() const { return m_Settings; }
    void SetSettings(const SSceneFxSuperSampleSettings& settings);

    // The highest brightness of a sample. If this value is below 1, the effect computes the limit itself.
    float InputMaxOverride = 0;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    struct SDithered {
        CMwNodRef<CPlugShaderApply> Shader;
        u8 AlphaRef;
    };

    u32 GetGridPassCount() const;
    // Returns true while the second eye of a progressive picture is drawn, because this eye has a sum of its own.
    bool UsesSumOfRightEye(const CHmsTextureTarget& target) const;
    void ResetAccumulation() { m_GridPass = m_Sample = 0; }
    void StartAccumulation(const CHmsCamera& camera);
    void SetBrightnessConstants(CHmsTextureTarget& target) const;
    void DrawSample(CSceneFxNod& nod, CHmsTextureTarget& target, CFxSoftLights* lights);
    static void MoveInLens(CHmsCamera& camera, GmVec2 offset);
    void CollectDithered();
    void DitherAlpha() const;
    void Accumulate(CHmsTextureTarget& target);
    void ShowSum(CHmsTextureTarget& target);

    SSceneFxSuperSampleSettings m_Settings{ .Grid = { 3, 3 }, .SoftLights = true, .SphereLight = true };
    bool m_NeedsFloat32Sum = false;
    // Each sample is drawn darker by this factor, because soft lights can be too bright for a bitmap that holds no
    // floats. The sum is made brighter by the same factor.
    float m_LightDivisor = 1;
    bool m_AlphaDither = true;
    CMwNodRef<CPlugPointsInSphereOpt> m_LightDirectionSets;

    static constexpr u32 kMaxLensOffsets = 212; // samples beyond this number use the same offsets again
    bool m_BlendsFloats = false;
    SFxSampleGrid m_Grid;
    std::vector<GmVec2> m_LensOffsets; // empty without a lens
    std::optional<SFxSampleFilter> m_Filter;
    u32 m_GridPass = 0, m_Sample = 0;
    std::vector<SDithered> m_Dithered;
};
