#pragma once

#include "core/gm/gm.h"
#include "game/menus/xml_nod.h"

// The light, clouds and sky of the 3D scene behind the menus. Angles are in degrees: theta 0 shines straight down.
class CGameDrovalink3dMood : public CGameXmlNod {
    MW_CLASS(CGameDrovalink3dMood, CGameXmlNod)

    void EdDumpToXml(); // writes a file into the program's data folder, for people who design moods
    // Sets all values of `out` except those of the sky: as in `from` if `t` is 0, as in `to` if it is 1.
    static void BlendMoods(CGameDrovalink3dMood& out, const CGameDrovalink3dMood& from, const CGameDrovalink3dMood& to,
                           float t);

    void ReadXml(const TiXmlElement& element) override;
    void WriteXml(TiXmlElement& element) const override;

    struct SDirLight {
        GmColor LinearRgb;
        float Intens = 1;
        float DirTheta = 0, DirPhi = 0;
    };
    GmColor LAmbient_LinearRgb;
    SDirLight LDir0 = { .LinearRgb = {}, .Intens = 2 }, LDir1 = { .LinearRgb = { 1, 1, 1 } };
    GmColor LBall_LinearRgb;
    float LBall_Intens = 1, LBall_Radius = 1;
    GmColor CloudsRgbMin, CloudsRgbMax = { 1, 1, 1 }; // linear; may be brighter than 1
    GmColor FogColorSrgb = { 1, 1, 1 };
    float SkyGradientV_Scale = 1; // not stored in binary files
    CMwNodRef<CSystemFid> FidImageSkyGradientV;

private:
    const char* GetRootName() const override { return "Mood"; }
    void ArchiveMood(CClassicArchive& archive);

    // Tools show a colour of the clouds as two values: an sRGB colour without its brightness above 1, and that
    // brightness as a scale.
    template <GmColor CGameDrovalink3dMood::*Clouds> float GetScale() const;
    template <GmColor CGameDrovalink3dMood::*Clouds> void SetScale(float scale);
    template <GmColor CGameDrovalink3dMood::*Clouds> GmColor GetSrgb() const;
    template <GmColor CGameDrovalink3dMood::*Clouds> void SetSrgb(const GmColor& srgb);
};
