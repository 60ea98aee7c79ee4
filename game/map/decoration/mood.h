#pragma once

#include "core/gm/gm.h"
#include "system/fid_nod_ref.h"

enum class EToneMapFilmCurve : u32 { Disable, Preset1, Preset2, Preset3 };
template <>
inline constexpr SMwEnum EnumOf<EToneMapFilmCurve> = { "EToneMapFilmCurve::",
                                                       { "Disable", "Preset1", "Preset2", "Preset3" } };

// The light of a map: where its sun stands and when, the weather, shadows, the light map, and how renderers show it.
class CGameCtnDecorationMood : public CMwNod {
    MW_CLASS(CGameCtnDecorationMood, CMwNod)

    void OnArchiveRead() override;

    void ArchiveTextureRemapping(CClassicArchive& archive);
    // Reads or writes the five members from ShadowCountCarHuman to BackgroundIsLocallyLighted. Old files hold only the
    // first `fieldCount` of them.
    void ArchiveShadows(CClassicArchive& archive, u32 fieldCount = 5);
    void ReadOldDayAndRemapping(CClassicArchive& archive);
    void SetStartDayTime(float time); // `time`: as a part of the day; also sets IsNight

    float Latitude = 48, Longitude = 0, DeltaGMT = 0;
    float SunMoonIntensity = 1, LocalLightScale = 1;
    u32 TimeSunRise = 6 * kHour, TimeSunFall = 18 * kHour; // in ms since midnight
    bool EnableStars = true;
    CMwNodRef<CFuncCloudsSolids> CloudsSolids;
    float ToneMapExposureStaticBase = 0;
    EToneMapFilmCurve ToneMapFilmCurve = EToneMapFilmCurve::Disable;
    FidNodRef<CFuncKeysReal> ToneMapAutoExp_FidAvgLumiToKeyValue;
    CMwNodRef<CFuncKeysReal> FxBloom_FidFuncIntensAtHdrNorm;
    CMwNodRef<CPlugFxLightning> FxLightning;
    CMwNodRef<CPlugFxWindOnDecal> FxWindOnDecal;
    CMwNodRef<CPlugFxWindOnTreeSprite> FxWindOnTreeSprite;
    GmVec3 Tech3SpecularFake_ExpScaleMax{ 1, 0, 0 };
    GmVec2 Tech3SpecularLocal{ 1, 1 };
    GmVec3 Tech3Bloom{ 0.02f, 0.02f, 0.7f };
    GmVec4 Tech3ToneMapAutoExp{ 0.18f, -2, 2, 0.2f };
    float RemappedStartDayTime = 0.41666666f; // as a part of the day: 0.5 is noon
    bool IsNight = false;
    CMwNodRef<CPlugGameSkin> Remapping; // the textures that are replaced in this mood
    CMwNodRef<CSystemFids> RemapFolder; // holds the new textures for Remapping
    u32 ShadowCountCarHuman = 1, ShadowCountCarOpponent = 1;
    float ShadowCarIntensity = 1;
    bool ShadowScene = false;
    bool BackgroundIsLocallyLighted = false;
    bool SolidLightAreSkinned = false;
    FidNodRef<CHmsLightMap> HmsLightMap;
    CMwNodRef<CHmsAmbientOcc> HmsAmbientOcc;
    FidNodRef<CMwNod> MoodIcon; // the file that Remapping has for "IconMoodSmall", or else for "AmbCube"

    // Copies the specular values of this mood to the two variables below, for renderers.
    void PublishSpecular() const;
    static inline GmVec4 s_SpecularFake_ExpScaleMax{ 1, 0, 0, 1 };
    static inline GmVec2 s_SpecularLocal{ 1, 1 };
    static inline CFastString s_ToneMapping; // tools can read it; always empty, because no renderer sets it

private:
    static constexpr u32 kHour = 3'600'000;

    void ArchiveDayAndRemapping(CClassicArchive& archive);
    void ArchiveDayRemappingAndWeather(CClassicArchive& archive, u32 version);
    void ArchiveTech3(CClassicArchive& archive, u32 toneMapValueCount);

    CFastString GetTimeSunRise() const;
    CFastString GetTimeSunFall() const;
    void SetTimeSunRise(const CFastString& text);
    void SetTimeSunFall(const CFastString& text);
    const CFastString& GetToneMapping() const { return s_ToneMapping; }
    void SetSpecularFake(const GmVec3& values);
    void SetSpecularLocal(const GmVec2& values);

    // Set while a file is read that lacks ShadowScene. After that, ShadowScene becomes true unless IsNight is set.
    bool m_DerivesShadowSceneFromNight = false;
};
