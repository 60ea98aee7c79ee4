/*
 * Declares the data of a weather together with the helpers that read its older file forms. Most
 * fields are open to direct use, but the fog's formula, space and vertex mode go through setters
 * for tools that keep Fog and DayFog alike. Defaults matter here, because a field missing from an
 * old chunk simply keeps its initial value.
 */
#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "function/clouds.h"
#include "gx/fog.h"

// What a weather looks like: sky, clouds, light, fog and sea.
class CFuncWeather : public CFunc {
    MW_CLASS(CFuncWeather, CFunc)

    CMwId* GetIdPtr() override { return &Id; }
    void OnArchiveRead() override;

    void SeaTwkResetToShaderDefaults(); // takes the sea's values from its material

    CMwId Id;
    // A new weather has clouds from the start. Reading can replace them with null, which
    // OnArchiveRead mends.
    CMwNodRef<CFuncClouds> FuncClouds = new CFuncClouds;
    FidNodRef<CPlugMaterial> MaterialSky_Night, MaterialSky_SunRise, MaterialSky_Day, MaterialSky_SunFall;
    // Old files store one sea material, which is then put into both members.
    FidNodRef<CPlugMaterial> MaterialSea0, MaterialSea1;
    FidNodRef<CPlugFileImg> ImageLightAmb, ImageLightDirSun, ImageLightDirMoon, ImageLightDirDblSided;
    FidNodRef<CPlugBitmap> BitmapFlareSun, BitmapFlareMoon;
    float FlareAngularSizeSun = 20, FlareAngularSizeMoon = 5;
    FidNodRef<CPlugBitmap> BitmapSkyGradV, BitmapRainFid;
    FidNodRef<CPlugFileImg> ImageFogColor, ImageSeaColor;
    FidNodRef<CMwNod> SceneFxFid;
    // Remains in force for the oldest chunks, which store no distance.
    float CameraFarZ = 31000;
    SGxFogDesc Fog, DayFog;
    CMwNodRef<GxFogBlender> FogBlender;
    GmVec2 LDirSpecIntens, LDirSpecPower; // x: by night, y: by day
    float SeaTwkReflecIntensNight = 0, SeaTwkReflecIntensDay = 0;
    // Older sea chunks lack these six values, so they stay at these defaults unless the shader's
    // values are taken.
    float SeaTwkReflecIntensMidNight = 0.3f, SeaTwkReflecIntensMidDay = 0.3f;
    float SeaTwkReflecIntensTMNight = 1, SeaTwkReflecIntensTMDay = 1;
    float SeaTwkReflecIntensTMmidNight = 0.3f, SeaTwkReflecIntensTMmidDay = 0.3f;
    GmColor SeaTwkWaterColor_Night, SeaTwkWaterColor_Day;

private:
    // Tools see one value for Fog and DayFog, and change it in both.
    bool GetFogByVertex() const { return Fog.IsByVertex; }
    // The getters read Fog alone. The fogs are archived separately and may differ after reading,
    // until a setter makes them equal.
    void SetFogByVertex(bool byVertex) { Fog.IsByVertex = DayFog.IsByVertex = byVertex; }
    EGxFogFormula GetFogFormula() const { return Fog.Formula; }
    // Keeps the value within 0 to 3 by its lowest two bits, so 5 becomes 1.
    void SetFogFormula(EGxFogFormula formula) { Fog.Formula = DayFog.Formula = EGxFogFormula(u32(formula) & 3); }
    EGxFogSpace GetFogSpace() const { return Fog.Space; }
    // Keeps the lowest bit only: 2 becomes 0 and 3 becomes 1.
    void SetFogSpace(EGxFogSpace space) { Fog.Space = DayFog.Space = EGxFogSpace(u32(space) & 1); }

    // ReadOldClouds compares these with < and >=, so their order matters.
    enum EOldCloudsForm { kHeight, kImages, kLighting }; // each form has the fields of the one before it, and more
    void ReadOldSkyMaterials(CClassicArchive& archive, bool hasSeaWithEach = true);
    void ReadOldLightImagesAndFog(CClassicArchive& archive);
    void ReadOldWeatherWithTwoFogs(CClassicArchive& archive);
    void ReadOldFogsFirst(CClassicArchive& archive);
    void ReadOldClouds(CClassicArchive& archive, EOldCloudsForm form);
    void SkipOldFlag(CClassicArchive& archive);
    void ArchiveLightImages(CClassicArchive& archive);
    void ArchiveSea(CClassicArchive& archive);
    void ArchiveUnknownValues(CClassicArchive& archive);

    float m_UnknownValues[3] = {};
};
