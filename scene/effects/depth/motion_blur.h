#pragma once

#include "plug/shading/gpu/file_hlsl.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Blurs what moves across the screen, by the technique Tech2 or Tech3. Each technique has a GPU program of its own,
// which is loaded from a file.
class CSceneFxMotionBlur : public CSceneFxCompo {
    MW_CLASS(CSceneFxMotionBlur, CSceneFxCompo)

    enum ETechnique : u32 { Tech2, Tech3 };

    CSceneFxMotionBlur() { m_Level = Tech3; }
    void OnArchiveRead() override;
    void ApplyIntensitySetting(); // sets Intensity as the display settings say, but to 1 with Tech2
    bool IsAlwaysActive() const override;
    bool CanBeActive() const override;

protected:
    void OnLevelChanged(u32 level, u32 formerLevel) override;
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    struct STech2 {
        void Archive(CClassicArchive& archive);

        float MotionScale = 1, MotionMaxLen = 0.1f;
        bool DelayShadows = true; // the shadows are drawn after the blur
    };
    ETechnique GetTechnique() const { return ETechnique(m_Level); }
    void SetTechnique(ETechnique technique) { SetLevel(technique); }
    void ReadOldSettings(CClassicArchive& archive);
    bool DrawTech2(CSceneFxNod& nod, CHmsTextureTarget& target);
    bool DrawTech3(CSceneFxNod& nod, CHmsTextureTarget& target);

    STech2 m_Tech2;
    FidNodRef<CPlugFilePHlsl> T2_Fid_PHlsl_MotionLenCmp, T3_PHlsl_MotionBlur;
    FidNodRef<CPlugBitmap> T3_BitmapDepth;
    FidNodRef<CPlugBitmap> T3_BitmapMotion; // null: the effect makes a bitmap of its own
};
template <> inline constexpr SMwEnum EnumOf<CSceneFxMotionBlur::ETechnique> = { "", { "Tech2", "Tech3" } };
