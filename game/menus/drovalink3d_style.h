#pragma once

#include "game/menus/drovalink3d_mood.h"

// The mood of the 3D scene behind the menus, and the styles of the boxes in it.
class CGameDrovalink3dStyle : public CGameXmlNod {
    MW_CLASS(CGameDrovalink3dStyle, CGameXmlNod)

    struct SBoxStyle {
        CMwId Name, ModelName;
        GmVec3 Color = { 1, 1, 1 };
        float Gloss = 0.7f, Thickness = 0.2f;
    };

    // Takes over the mood of `overridingStyle`, if it has one, and its box styles, which replace those of the same
    // names.
    void MergeStyle(const CGameDrovalink3dStyle& overridingStyle);
    // If the style has a mood, also looks in the folder of the file for its picture of the sky.
    bool LoadFromFid(CSystemFid& fid) override;
    void ReadXml(const TiXmlElement& element) override;
    void WriteXml(TiXmlElement& element) const override;

    std::vector<SBoxStyle> BoxStyles;
    CMwNodRef<CGameDrovalink3dMood> Mood;

private:
    const char* GetRootName() const override { return "Style"; }
};
