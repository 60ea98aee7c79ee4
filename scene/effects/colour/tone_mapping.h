#pragma once

#include "curve/keys.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "scene/effects/colour/film_curve.h"
#include "scene/effects/copy_pass.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

struct SFxToneSettings {
    float KeyValue = 0.18f;                  // the brightness that is aimed at, where no curve tells it
    float HalfLife = 0.2f;                   // in seconds, of what is missing to the right exposure
    float ExposureMin = -2, ExposureMax = 2; // in stops
    u32 FilmCurve = 3;                       // 0: none
};

// Makes a picture for screens of one in real brightness. Its exposure follows what is seen, as eyes do. On devices that
// cannot draw such pictures, materials do that themselves, and only the exposure is found here.
class CSceneFxToneMapping : public CSceneFxCompo {
    MW_CLASS(CSceneFxToneMapping, CSceneFxCompo)

    static inline SFxToneSettings s_Settings; // the map's

    CSceneFxToneMapping() { m_PreparesResources = false; }
    bool IsAlwaysActive() const override { return CanBeActive(); }
    bool IsAllowedWithoutVisVolume() const override { return CanBeActive(); }
    bool CanBeActive() const override;

    // What becomes of each colour. No member chooses any but the first.
    enum EOperator : u32 {
        Curve,        // the same everywhere
        Histogram,    // each brightness gets as much room as the picture has of it
        Surroundings, // what is brighter than around it
        Boxes,        // the same, by boxes of several sizes
        MeanOfBoxes,  // to look at what these find
    };
    void SetOperator(EOperator value, bool showHistograms = false);

    void ApplyStaticSettings();
    void SelectFilmCurve(u32 index);
    u32 GetFilmCurve() const;                    // devices that know no real brightness need one
    void SetKeyValueCurve(CFuncKeysReal* curve); // over the mean brightness
    void ResetAdaptation() { m_AdaptedFrame.reset(); }

    // Those that files give.
    FidNodRef<CPlugFilePHlsl> FilmProgram, HistogramProgram, SurroundingsProgram, BoxesProgram;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    void OnViewportResized() override { ResetAdaptation(); }
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    bool IsHdr() const { return Viewport && (Viewport->Device.Caps & SHmsDeviceState::kHdrScene); }
    CMwNodRef<CPlugFilePHlsl> LoadFilmProgram(bool isAutomatic);
    void UpdateKeyValueTexture();
    void UpdateInverseLookup();

    CPlugShaderApply* GetOperatorShader(bool isAutomatic) const;
    void SetExposure(CHmsTextureTarget& target);
    void DrawHdr(CSceneFxNod& nod, CHmsTextureTarget& target, CPlugShaderApply& shader);
    void DrawLdr(CSceneFxNod& nod, CHmsTextureTarget& target);
    bool NeedsExposure(const CHmsTextureTarget& target) const;
    void MeasureHdr(CHmsTextureTarget& target);
    void MeasureLdr(CHmsTextureTarget& target);
    void Adapt(CHmsTextureTarget& target, u32 pass);

    // tone_operators.cpp
    void AddOperatorBitmaps();
    void AddOperatorShaders();
    void PrepareOperator(CHmsTextureTarget& target);
    void DrawPoints(CHmsTextureTarget& target, u32 bitmap, u32 pass, SHmsNat2 grid, const GmVec4& clear);
    void CountBrightness(CHmsTextureTarget& target, CPlugBitmap& source, bool isSrgb);
    void SumCounts(CHmsTextureTarget& target);
    void BlurSurroundings(CHmsTextureTarget& target);
    void SumBoxes(CHmsTextureTarget& target);
    void DrawWithHistograms(CHmsTextureTarget& target, CPlugShaderApply& shader);

    EOperator m_Operator = Curve;
    bool m_ShowsHistograms = false;
    SFxToneSettings m_Settings = s_Settings;
    u32 m_ExposureEpoch = 0;
    std::optional<u32> m_AdaptedFrame;
    u64 m_AdaptedTicks = 0;
    SFxCopyPass m_Copy;

    CMwNodRef<CFuncKeysReal> m_KeyValueCurve;
    CMwNodRef<CPlugBitmap> m_AdaptedExposure, m_SrgbToHdr; // none: some of its own
    // Only kept.
    FidNodRef<CPlugFilePHlsl> m_DepthProgram;
    CMwNodRef<CMwNod> m_SecondCurve;
};

// How far an exposure gets towards the one that is right now. At once, when it was not followed in the frame before.
float GetFxAdaptation(float halfLife, float seconds, bool isNextFrame);
// Each quarter of the screen has an exposure of its own.
GmVec2 GetFxExposureTexel(const GmRect& cameraWindow);
