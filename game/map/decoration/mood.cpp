/*
 * Ties the members of a mood to the names that tools see and to the chunks of its files, and holds
 * the code that this table calls. The Archive methods serve both reading and writing, so their
 * order of fields is the file format. Rows marked kReadOnly take in data of older files.
 * OnArchiveRead then settles what depends on more than one chunk. The specular setters also pass
 * their values on to static variables, which all moods share.
 */
#include "game/map/decoration/mood.h"

#include "core/chunk_rows.h"
#include "core/text/time_text.h"
#include "plug/skin/game_skin.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnDecorationMood) = {
    .ClassId = 0x0303A000,
    .Factory = MwNew<CGameCtnDecorationMood>,
    .Members = {
        FIELD(ShadowCountCarHuman),
        FIELD(ShadowCountCarOpponent),
        FIELD(ShadowCarIntensity, .Min = 0, .Max = 1),
        FIELD(ShadowScene),
        FIELD(BackgroundIsLocallyLighted),
        FIELD(SolidLightAreSkinned),
        FIELD(Latitude),
        FIELD(Longitude),
        FIELD(DeltaGMT),
        FIELD(SunMoonIntensity),
        FIELD(LocalLightScale),
        VALUE(CFastString, TimeSunRise, GET(GetTimeSunRise), SET(SetTimeSunRise)),
        VALUE(CFastString, TimeSunFall, GET(GetTimeSunFall), SET(SetTimeSunFall)),
        FIELD(EnableStars),
        NODE(CloudsSolids, CFuncCloudsSolids),
        VALUE(CFastString, ToneMapping, .Access = kRead, GET(GetToneMapping)),
        FIELD(ToneMapExposureStaticBase),
        FIELD(ToneMapFilmCurve),
        FIELD(Tech3Bloom),
        FIELD(Tech3ToneMapAutoExp),
        FIELD(Tech3SpecularLocal, SET(SetSpecularLocal)),
        FIELD(Tech3SpecularFake_ExpScaleMax, SET(SetSpecularFake)),
        NODE(ToneMapAutoExp_FidAvgLumiToKeyValue, CFuncKeysReal),
        NODE(FxBloom_FidFuncIntensAtHdrNorm, CFuncKeysReal),
        NODE(FxLightning, CPlugFxLightning),
        NODE(FxWindOnDecal, CPlugFxWindOnDecal),
        NODE(FxWindOnTreeSprite, CPlugFxWindOnTreeSprite),
        FIELD(RemappedStartDayTime, .Min = 0, .Max = 1),
        FIELD(IsNight),
        NODE(Remapping, CPlugGameSkin),
        FIELD(RemapFolder, .Target = ClassIdOf<CSystemFidsFolder>),
        NODE(HmsLightMap, CHmsLightMap),
        NODE(HmsAmbientOcc, CHmsAmbientOcc),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Latitude, it.Longitude, it.DeltaGMT, it.TimeSunRise, it.TimeSunFall)},
        {0x001, kReadOnly, RUNS(it.ReadOldDayAndRemapping(archive))},
        {0x002, kSaved, RUNS(it.ArchiveShadows(archive))},
        {0x003, kReadOnly, STORES(bool())},
        {0x004, kSaved, STORES(it.HmsLightMap)},
        {0x005, kSaved, STORES(it.HmsAmbientOcc)},
        {0x006, kReadOnly, STORES(it.SunMoonIntensity)},
        {0x007, kSaved, STORES(it.SunMoonIntensity, it.LocalLightScale)},
        {0x008, kReadOnly, STORES(OldReals<3>())},
        {0x009, kReadOnly, STORES(it.Tech3SpecularFake_ExpScaleMax)},
        {0x00A, kReadOnly, RUNS(it.ArchiveTech3(archive, 3))},
        {0x00B, kReadOnly, STORES(OldReals<3>(), it.ToneMapExposureStaticBase, it.ToneMapFilmCurve)},
        {0x00C, kSaved, STORES(OldReals<3>(), it.ToneMapExposureStaticBase, it.ToneMapFilmCurve,
                               it.ToneMapAutoExp_FidAvgLumiToKeyValue)},
        {0x00D, kReadOnly, RUNS(it.ArchiveTech3(archive, 4))},
        {0x00E, kReadOnly, RUNS(it.ArchiveDayAndRemapping(archive))},
        {0x00F, kSaved, VERSIONED(0,
            it.ArchiveTech3(archive, 4),
            DoFields(archive, it.FxBloom_FidFuncIntensAtHdrNorm))},
        {0x010, kReadOnly, STORES(it.FxLightning)},
        {0x011, kReadOnly, RUNS(
            it.ArchiveDayAndRemapping(archive);
            DoFields(archive, it.EnableStars, it.CloudsSolids))},
        {0x012, kSaved, VERSIONED(1, it.ArchiveDayRemappingAndWeather(archive, version))},
    },
};
// clang-format on

void CGameCtnDecorationMood::OnArchiveRead()
{
    // Waits for the end of reading, because IsNight has a later row than the shadows: 0x012
    // against 0x002. The exchange clears the flag, so that ShadowScene is derived once for each
    // read that asks for it.
    if (std::exchange(m_DerivesShadowSceneFromNight, false)) ShadowScene = !IsNight;
    if (!Remapping) return;
    // Takes the first of the two names that the skin knows. If the entry of that name is no file,
    // MoodIcon stays as it was and the other name is not tried.
    for (const char* name : { "IconMoodSmall", "AmbCube" }) {
        const auto& names = Remapping->CustomizableNames;
        const auto found = std::ranges::find(names, name);
        if (found == names.end()) continue;
        CMwNod* const file = Remapping->CustomizableFids[size_t(found - names.begin())].Get();
        if (auto* const icon = NodAs<CSystemFidFile>(file)) MoodIcon = icon;
        return;
    }
}

void CGameCtnDecorationMood::ArchiveTextureRemapping(CClassicArchive& archive)
{
    DoFields(archive, Remapping);
    archive.DoFids(&RemapFolder);
}

void CGameCtnDecorationMood::ArchiveShadows(CClassicArchive& archive, u32 fieldCount)
{
    DoFields(archive, ShadowCountCarHuman, ShadowCountCarOpponent);
    // Example: with a `fieldCount` of 3, the two counts and ShadowCarIntensity are read, while the
    // last two members keep their values until OnArchiveRead derives ShadowScene.
    if (fieldCount >= 3) DoFields(archive, ShadowCarIntensity);
    if (fieldCount >= 4) DoFields(archive, ShadowScene);
    if (fieldCount >= 5) DoFields(archive, BackgroundIsLocallyLighted);
    m_DerivesShadowSceneFromNight = fieldCount < 4;
}

void CGameCtnDecorationMood::ReadOldDayAndRemapping(CClassicArchive& archive)
{
    // This old chunk has no night flag, so SetStartDayTime works it out from the time.
    SetStartDayTime(ReadField<float>(archive));
    ArchiveTextureRemapping(archive);
}

void CGameCtnDecorationMood::SetStartDayTime(float time)
{
    RemappedStartDayTime = time;
    // Night runs from 0.75 over midnight to 0.25, which is 18:00 to 6:00 with both ends included.
    // The default time of 0.41666666 is 10:00 and so counts as day.
    IsNight = time <= 0.25f || time >= 0.75f;
}

void CGameCtnDecorationMood::ArchiveDayAndRemapping(CClassicArchive& archive)
{
    // Here the flag comes from the file, so it may differ from what SetStartDayTime would give for
    // the same time.
    DoFields(archive, RemappedStartDayTime, IsNight);
    ArchiveTextureRemapping(archive);
}

void CGameCtnDecorationMood::ArchiveDayRemappingAndWeather(CClassicArchive& archive, u32 version)
{
    ArchiveDayAndRemapping(archive);
    DoFields(archive, EnableStars, CloudsSolids, FxLightning, FxWindOnDecal);
    // Version 0 of the chunk ends before this field. Reading it anyway would take bytes of what
    // follows.
    if (version >= 1) DoFields(archive, FxWindOnTreeSprite);
}

void CGameCtnDecorationMood::ArchiveTech3(CClassicArchive& archive, u32 toneMapValueCount)
{
    GmVec4& toneMap = Tech3ToneMapAutoExp;
    // Sets the members directly and not through the setters, so the static variables get the
    // values of a file only after a call of PublishSpecular.
    DoFields(archive, Tech3SpecularFake_ExpScaleMax, Tech3SpecularLocal, Tech3Bloom, toneMap.x, toneMap.y, toneMap.z);
    // Chunk 0x00A holds three values. The fourth then gets the member's default, because the mood
    // may have held another one before.
    if (toneMapValueCount == 4)
        DoFields(archive, toneMap.w);
    else
        toneMap.w = 0.2f;
}

static void SetTimeOfDay(u32& time, const CFastString& text)
{
    constexpr s32 kDay = 24 * 3'600'000;
    s32 ms = 0;
    // Text that can't be parsed or lies outside the day leaves `time` unchanged. The check comes
    // before the cast, because a negative number would turn into a huge one. The end of the day,
    // 86,400,000 ms, is allowed.
    if (ParseTimeHMS(text, &ms) && ms >= 0 && ms <= kDay) time = u32(ms);
}

CFastString CGameCtnDecorationMood::GetTimeSunRise() const { return FormatDurationHMS(TimeSunRise); }
CFastString CGameCtnDecorationMood::GetTimeSunFall() const { return FormatDurationHMS(TimeSunFall); }
void CGameCtnDecorationMood::SetTimeSunRise(const CFastString& text) { SetTimeOfDay(TimeSunRise, text); }
void CGameCtnDecorationMood::SetTimeSunFall(const CFastString& text) { SetTimeOfDay(TimeSunFall, text); }

void CGameCtnDecorationMood::SetSpecularFake(const GmVec3& values)
{
    Tech3SpecularFake_ExpScaleMax = values;
    PublishSpecular();
}

void CGameCtnDecorationMood::SetSpecularLocal(const GmVec2& values)
{
    Tech3SpecularLocal = values;
    PublishSpecular();
}

void CGameCtnDecorationMood::PublishSpecular() const
{
    const GmVec3& fake = Tech3SpecularFake_ExpScaleMax;
    // The variables are static, so the mood that published last wins. The fourth component is
    // fixed at 1.
    s_SpecularFake_ExpScaleMax = { fake.x, fake.y, fake.z, 1 };
    s_SpecularLocal = Tech3SpecularLocal;
}
