#pragma once

#include "scene/effects/colour/bloom_data.h"
#include "scene/effects/fx_compo.h"

// Lets bright colours glow, or draws them out into the rays of a glare.
class CSceneFxBloom : public CSceneFxCompo {
    MW_CLASS(CSceneFxBloom, CSceneFxCompo)

    enum ERadialInput : u32 { None, In2d, In3d };

    void OnArchiveRead() override;
    bool CanBeActive() const override;

    float BloomIntensity = 1;
    float DataBlend = 0;
    // How the bloom looks. If the list has two entries, DataBlend blends them: 0 gives the first entry, 1 the second.
    CFastArray<CMwNodRef<CSceneFxBloomData>> Datas = { new CSceneFxBloomData };
    ERadialInput RadialInput = None;
    float RadialIntens = 1;
    u32 m_RadialProjQuality = 2;
    // The glare on the screen: RadialOffset2d is its centre, where each side of the screen reaches from 0 to 1.
    // RadialRadius2d is its radius, where 1 is half of the screen's height. If RadialInput is In3d, both are computed
    // from the values for 3d.
    float RadialRadius2d = 0, RadialRadius3d = 960;
    GmVec2 RadialOffset2d{ 0.5f, 0.5f };
    GmVec3 RadialOffset3d;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    void SetBlurSize(u32 radius) { BlurSize = std::max(radius, 1u); }
    bool IsDualData() const { return Datas.size() == 2; }
    void SetDualData(bool isDual);
    void ReadOldData(CClassicArchive& archive, bool hasMin);
    void SetGlareConstants(const CPlugShader& shader, const CHmsCamera& camera);

    u32 BlurSize = 7;
};
template <> inline constexpr SMwEnum EnumOf<CSceneFxBloom::ERadialInput> = { "", { "None", "2d", "3d" } };
