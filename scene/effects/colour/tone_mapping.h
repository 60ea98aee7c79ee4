#pragma once

#include "curve/keys.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "scene/effects/colour/film_curve.h"
#include "scene/effects/copy_pass.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

struct SFxToneSettings {
    float KeyValue = 0.18f;                  // the brightness at which the exposure aims, unless a curve gives it
    float HalfLife = 0.2f;                   // the seconds after which half of the way to the right exposure is done
    float ExposureMin = -2, ExposureMax = 2; // in stops
    u32 FilmCurve = 3;                       // the number of a preset of STmFilmCurve; 0 for none
};

// Turns an HDR picture into one for screens. The exposure can follow what is seen, as eyes do. On devices that cannot
// draw HDR pictures, the materials map the colours themselves, and this effect only finds the exposure.
class CSceneFxToneMapping : public CSceneFxCompo {
    MW_CLASS(CSceneFxToneMapping, CSceneFxCompo)

    // Settings from the mood of the map, such as day or night. ApplyStaticSettings copies them into `m_Settings`.
    static inline SFxToneSettings s_Settings;

    CSceneFxToneMapping() { m_CreatesDeviceResourcesEarly = false; }
    bool IsAlwaysActive() const override { return CanBeActive(); }
    bool IsAllowedWithoutVisVolume() const override { return CanBeActive(); }
    bool CanBeActive() const override;

    // How the colours are mapped. Only tests choose another operator than Curve.
    enum EOperator : u32 {
        Curve,           // one curve for the whole picture
        Histogram,       // brightnesses that occur often get a larger part of the range
        Surroundings,    // each pixel is mapped by the brightness around it
        Boxes,           // like Surroundings, but measured in boxes of several sizes
        DebugBrightness, // shows the brightness of each pixel, as Boxes measures it; for debugging
    };
    void SetOperator(EOperator value, bool showHistograms = false);

    void ApplyStaticSettings();
    void SelectFilmCurve(u32 index);
    // Returns the index of the film curve. Devices without HDR need a curve, so the index is not 0 there.
    u32 GetFilmCurve() const;
    // Sets the curve that gives the KeyValue for each mean brightness from 0 to 1. Without a curve, the KeyValue of the
    // settings is used.
    void SetKeyValueCurve(CFuncKeysReal* keyValueByBrightness);
    void ResetAdaptation() { m_AdaptedFrame.reset(); }

    // Programs that come from files.
    FidNodRef<CPlugFilePHlsl> FilmProgram, ShowHistogramsProgram, SurroundingsProgram, BoxesProgram;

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
    void ApplyCameraExposure(CHmsTextureTarget& target);
    void DrawHdr(CSceneFxNod& nod, CHmsTextureTarget& target, CPlugShaderApply& shader);
    void DrawLdr(CSceneFxNod& nod, CHmsTextureTarget& target);
    bool NeedsExposure(const CHmsTextureTarget& target) const;
    void MeasureHdr(CHmsTextureTarget& target);
    void MeasureLdr(CHmsTextureTarget& target);
    void Adapt(CHmsTextureTarget& target, u32 pass);

    // Functions that are defined in tone_operators.cpp.
    void AddOperatorBitmaps();
    void AddOperatorShaders();
    void PrepareOperator(CHmsTextureTarget& target);
    void DrawPoints(CHmsTextureTarget& target, u32 bitmap, u32 pass, SHmsNat2 grid, const GmVec4& clear);
    void CountBrightness(CHmsTextureTarget& target, CPlugBitmap& source, bool isSrgb);
    void AccumulateCounts(CHmsTextureTarget& target);
    void BlurSurroundings(CHmsTextureTarget& target);
    void PrepareBoxSums(CHmsTextureTarget& target);
    void DrawWithHistograms(CHmsTextureTarget& target, CPlugShaderApply& shader);

    EOperator m_Operator = Curve;
    bool m_ShowsHistograms = false;
    SFxToneSettings m_Settings = s_Settings;
    u32 m_LastExposureRestartCount = 0;
    std::optional<u32> m_AdaptedFrame;
    u64 m_AdaptedTicks = 0;
    SFxCopyPass m_DebugCopy;

    CMwNodRef<CFuncKeysReal> m_KeyValueCurve;
    CMwNodRef<CPlugBitmap> m_AdaptedExposure, m_SrgbToHdr; // null: the effect makes its own bitmaps
    // Members that are stored in files, but not used.
    FidNodRef<CPlugFilePHlsl> m_DepthProgram;
    CMwNodRef<CMwNod> m_SecondCurve;
};

// Returns which part of the way to the right exposure is done in `seconds`. Returns 1, the whole way, if the exposure
// was not adapted in the frame before.
float GetFxAdaptation(float halfLife, float seconds, bool isNextFrame);
// Returns where a camera reads its exposure, as texture coordinates in a bitmap of 2 x 2 texels. On a split screen, the
// place depends on the part of the screen that the camera fills.
GmVec2 GetFxExposureTexel(const GmRect& cameraWindow);
