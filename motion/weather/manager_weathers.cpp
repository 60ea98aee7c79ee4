/*
 * Sets the sky, lights and fog of a zone from the current weather and the time of day.
 * UpdateFrame() decides whether a refresh is needed, UpdateNow() checks that one is possible, and
 * Update() works out m_LastLook and hands it to the lights, the zone and the managed motions.
 * m_IsSkyShown tells whether the clouds, rain and effects of the current weather are in place;
 * clearing it makes the next Update() set them again. Update() needs a valid m_Current and a true
 * IsShown(), which its callers check first.
 */
#include "motion/weather/manager_weathers.h"

#include "core/chunk_rows.h"
#include "core/members/member_path.h"
#include "function/day_time.h"
#include "function/weather.h"
#include "hms/zone.h"
#include "motion/weather/day_time.h"
#include "motion/weather/weather.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/tree.h"
#include "plug/shading/effects/weather.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CMotionManagerWeathers) = {
    .ClassId = 0x08053000,
    .Factory = MwNew<CMotionManagerWeathers>,
    .Members = {
        ACTION(SaveInModelFid),
        FIELD(SiteLatitude, .Min = -90, .Max = 90, SET(SetSiteLatitude)),
        NODE(FuncWeathers, CFuncWeather, .Access = kReadWrite | kAdd | kRemove),
        NODE(FuncDayTime, CFuncDayTime, SET(SetFuncDayTime)),
        VALUE(CMotionTimerLoop*, Timer, .Access = kRead, GET(GetTimer)),
        VALUE(float, TimeRemapped, .Min = 0, .Max = 1, GET(GetTimeRemapped), SET(WriteTimeRemapped)),
        NODE(BitmapSpecularDir, CPlugBitmap, SET(SetBitmapSpecularDir)),
        NODE(BitmapWaterFog, CPlugBitmap),
        FIELD(ClearMode),
        FIELD(ClearColor),
        FIELD(SunMoonIntensity),
        FIELD(EnableUpdate),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(archive.DoUnversionedNodList(&it.FuncWeathers))},
        {0x001, kSaved, RUNS(archive.DoUnversionedNodList(&it.FuncWeathers); archive.DoNodRef(&it.BitmapSpecularDir))},
        {0x002, kSaved, STORES(it.FuncDayTime)},
        {0x003, kSaved, STORES(it.BitmapWaterFog)},
    },
};
// clang-format on

static CHmsLight* FindLight(CHmsZone& zone, GxLight::EKind kind)
{
    // Looks only at the first light of the kind. Its main light is checked as well, because
    // ShowLights() casts it by that kind.
    CHmsLight* const light = zone.CorpusLights[kind].empty() ? nullptr : zone.CorpusLights[kind].front()->Light;
    return light && light->GetMainGxLight() && light->GetMainGxLight()->GetLightKind() == kind ? light : nullptr;
}

void CMotionManagerWeathers::AddManaged(CMotionManaged& motion)
{
    m_Motions.push_back(&motion);
    // The trees are looked up before NotifyMotion(), which applies the current weather at once if
    // there is a look already.
    if (auto* const weather = NodAs<CMotionWeather>(&motion)) weather->FindWeatherTrees(FuncWeathers);
    NotifyMotion(motion);
}

void CMotionManagerWeathers::RemoveManaged(CMotionManaged& motion) { std::erase(m_Motions, &motion); }

void CMotionManagerWeathers::SetZone(CHmsZone* zone)
{
    if (!zone) HideSky();
    m_Zone = zone;
}

CFuncWeather* CMotionManagerWeathers::GetWeather(u32 index) const
{
    // An index past the end gives null, and callers use this as their range check.
    return index < FuncWeathers.size() ? FuncWeathers[index].Get() : nullptr;
}

bool CMotionManagerWeathers::IsShown() const
{
    // Update() and ShowLights() use the sky, the zone and both lights without checking them, so
    // all are required here.
    return GetSky() && GetSky()->HasViewport() && m_Zone && FindLight(*m_Zone, GxLight::Ambient) &&
           FindLight(*m_Zone, GxLight::Directional);
}

void CMotionManagerWeathers::UpdateFrame()
{
    // The fog scale is static and can change while the clock stands still, so it is compared with
    // the one in the last look.
    const bool hasOtherFog = m_LastLook && m_LastLook->FogDistanceScale != SMotionWeatherLook::s_FogDistanceScale;
    if (m_Timer->IsRunning() || !m_IsSkyShown || hasOtherFog) UpdateNow();
}

void CMotionManagerWeathers::UpdateNow()
{
    // While this returns early, m_IsSkyShown is not set, so UpdateFrame() tries again in the next
    // frame if the sky was not shown yet.
    if (!EnableUpdate || !IsShown()) return;
    if (GetWeather(m_Current))
        Update();
    else
        SetCurrentWeather(0);
}

void CMotionManagerWeathers::Update()
{
    CFuncWeather& weather = *GetWeather(m_Current);
    const SMotionTimeOfDay time(m_Timer->GetTimeIn01());
    // Must be worked out before the next line, which replaces the look that it compares with.
    const bool isNewPeriod = !m_LastLook || m_LastLook->Time.Period != time.Period;
    ShowLights(m_LastLook.emplace(weather, FuncDayTime.Get(), time, SiteLatitude));
    if (weather.FogBlender && m_Zone->Fog) weather.FogBlender->Blend(*m_Zone->Fog, time.TimeRemapped);
    m_Zone->FogDesc = m_LastLook->Fog;
    m_Zone->BitmapWaterFog = BitmapWaterFog;
    for (CMotionManaged* motion : m_Motions) {
        // The full change of materials or weather is made only when the period changes, as from
        // day to dusk, or when the sky is new. In between, only the colour of the sea follows the
        // time.
        if (isNewPeriod || !m_IsSkyShown)
            NotifyMotion(*motion);
        else if (const auto* skyOrSea = NodAs<CMotionWeather>(motion))
            skyOrSea->ColorSea(*m_LastLook);
    }
    ShowStars(weather);
    // Must come after the loop, which still needs the old flag. The clouds, rain and effects are
    // loaded once for each showing, not in each update.
    if (!std::exchange(m_IsSkyShown, true)) ShowSky(weather);
    constexpr GmVec3 kRainSlant{ 0.3f, 0, 0 };
    GetSky()->SetRainSlant(kRainSlant);
    GetSky()->SetClearColor(GetClearColor());
    GetSky()->RefreshFx();
}

void CMotionManagerWeathers::ShowSky(CFuncWeather& weather)
{
    SMotionSky& sky = *GetSky();
    sky.SetCameraFarZ(weather.CameraFarZ);
    const std::optional<SMotionClouds> clouds = LoadClouds(weather, FxLightning.Get());
    // Null takes away the clouds of the weather before.
    sky.SetClouds(clouds ? &*clouds : nullptr);
    sky.SetRain(weather.BitmapRainFid.GetOrLoad());
    sky.SelectFxOfSameClass(weather.SceneFxFid.GetOrLoad());
}

void CMotionManagerWeathers::HideSky()
{
    SMotionSky* const sky = GetSky();
    // The flag is cleared even if there is no sky, and a second call does nothing.
    if (!std::exchange(m_IsSkyShown, false) || !sky) return;
    sky->SetClouds(nullptr);
    sky->SetRain(nullptr);
    sky->SelectFxOfSameClass(nullptr);
}

void CMotionManagerWeathers::ShowLights(const SMotionWeatherLook& look)
{
    GxLight& ambient = *FindLight(*m_Zone, GxLight::Ambient)->GetMainGxLight();
    ambient.Color = look.AmbientColor;
    ambient.Intensity = 1;

    CHmsLight& placed = *FindLight(*m_Zone, GxLight::Directional);
    // Starts from the present location, so that whatever SetFromDir() does not set is kept.
    GmIso4 location = placed.GetTargetLocation();
    location.SetFromDir(look.LightDir);
    placed.SetTargetLocation(location);
    // The cast holds because FindLight() has compared the kind of this light.
    auto& light = static_cast<GxLightDirectional&>(*placed.GetMainGxLight());
    light.Color = look.LightColor;
    light.DblSidedRGB = look.DblSidedColor;
    light.Intensity = SunMoonIntensity;
    light.SpecularIntens = look.SpecularIntens;
    light.SpecularPower = look.SpecularPower;
    light.Flags.IsShadowGen = true;
    // The glare around the sun is shown as a lens flare, that around the moon as a sprite.
    light.Flags.HasLensFlare = look.Flare && look.IsSun;
    light.Flags.HasSprite = look.Flare && !look.IsSun;
    // Both flare flags are off by now, so the old bitmap and size can stay.
    if (!look.Flare) return;
    (look.IsSun ? placed.BitmapFlare : placed.BitmapSprite) = look.Flare;
    light.FlareAngularSize = look.FlareAngularSize;
}

// Shows the stars from dusk to dawn, unless EnableStars is off, the weather has no flare for the sun, or HdrSunPower is
// 1 or less.
void CMotionManagerWeathers::ShowStars(const CFuncWeather& weather)
{
    const bool isClear = weather.BitmapFlareSun && (!FuncDayTime || FuncDayTime->HdrSunPower > 1);
    for (CMotionManaged* motion : m_Motions) {
        const auto* const dayTime = NodAs<CMotionDayTime>(motion);
        if (CPlugTree* stars = dayTime ? dayTime->GetStars() : nullptr) {
            stars->Flags.IsVisible = EnableStars && isClear && m_LastLook->Time.Period != EMotionDayPeriod::Day;
            // The first motion that has stars settles the matter; the others are not looked at.
            return;
        }
    }
}

void CMotionManagerWeathers::NotifyMotion(CMotionManaged& motion)
{
    // Before the first look there is nothing to tell. The motion is not forgotten: the first
    // Update() counts as a new period and notifies all motions.
    if (!m_LastLook) return;
    // Dusk and dawn count as night for the materials.
    const bool isDay = m_LastLook->Time.Period == EMotionDayPeriod::Day;
    if (auto* const dayTime = NodAs<CMotionDayTime>(&motion))
        dayTime->SetLook(isDay ? CMotionDayTime::kDay : CMotionDayTime::kNight);
    else if (auto* const weather = NodAs<CMotionWeather>(&motion); weather && GetWeather(m_Current))
        weather->ApplyWeather(*GetWeather(m_Current), *m_LastLook, FxLightning.Get());
}

void CMotionManagerWeathers::SetTimeRemapped(float time, bool restartClock)
{
    if (!IsRealValid(time)) return;
    m_Timer->Stop();
    // The timer runs on the plain fraction of the day, so the remapped time is converted back
    // first.
    m_Timer->SetTimeIn01(GetDayFraction(time));
    if (restartClock) m_Timer->Start(m_Timer->GetRate());
    // Needed because the clock may now stand still, and UpdateFrame() would then leave a shown sky
    // as it is.
    UpdateNow();
}

bool CMotionManagerWeathers::SetCurrentWeather(u32 index)
{
    // On failure, the current weather and its sky stay as they were.
    if (!GetWeather(index) || !IsShown()) return false;
    m_Current = index;
    // Makes Update() load the sky again and notify all motions, even if the index is the same as
    // before.
    m_IsSkyShown = false;
    Update();
    return true;
}

bool CMotionManagerWeathers::SelectWeather(const CFuncWeather* weather)
{
    // A weather that is not in the list gives the size as index, such as 3 for a list of three,
    // and GetWeather() then returns null.
    const u32 index =
        u32(std::ranges::find(FuncWeathers, weather, &CMwNodRef<CFuncWeather>::Get) - FuncWeathers.begin());
    // Choosing the weather that is already current succeeds without loading its sky again.
    return GetWeather(index) && (index == m_Current || SetCurrentWeather(index));
}

void CMotionManagerWeathers::OnWatchedNodEvent(const SEvent& event, CMwNod& weather)
{
    // Selecting the same index again is what brings the edited values into the sky. Edits of other
    // weathers wait until they are chosen.
    if (event.Code == kEventListedNodMemberWritten && &weather == GetWeather(m_Current)) SetCurrentWeather(m_Current);
}

void CMotionManagerWeathers::ApplyCurrentWeather()
{
    const CFuncWeather* const weather = GetWeather(GetWeather(m_Current) ? m_Current : 0);
    if (!weather || !m_Zone || !GetSky()) return;
    // Set here directly, because UpdateNow() may return early, for example while EnableUpdate is
    // off, and Update() sets it only for a new sky.
    GetSky()->SetCameraFarZ(weather->CameraFarZ);
    UpdateNow();
}

// Only stores the value, limited to the poles; the light follows at the next Update().
void CMotionManagerWeathers::SetSiteLatitude(float degrees) { SiteLatitude = ClampReal(degrees, -90, 90); }

void CMotionManagerWeathers::SetFuncDayTime(CFuncDayTime* sharedDayTime)
{
    FuncDayTime = sharedDayTime;
    UpdateNow();
}

static bool IsGeneratedForADirection(const CPlugFileImg* image)
{
    constexpr u32 kDirectionalKinds[] = { 24, 26 };
    const auto* const generated = NodAs<CPlugFileGen>(image);
    return generated && std::ranges::count(kDirectionalKinds, u32(generated->Kind));
}

void CMotionManagerWeathers::SetBitmapSpecularDir(CPlugBitmap* bitmap)
{
    // Null clears the bitmap. One of an unsuitable kind is ignored, and the old one stays.
    if (!bitmap || IsGeneratedForADirection(bitmap->Image.Get())) BitmapSpecularDir = bitmap;
}

void CMotionManagerWeathers::SetCloudSolids(CFuncCloudsSolids* solidsForFirstWeather)
{
    // Does nothing if there is no weather or the first has no FuncClouds.
    if (CFuncWeather* weather = GetWeather(0); weather && weather->FuncClouds)
        weather->FuncClouds->Solids = solidsForFirstWeather;
}

// Saves this manager into the file of `Model`, of which it is a copy. The file is attached to this manager while it is
// saved, and then to `Model` again.
bool CMotionManagerWeathers::SaveInModelFid()
{
    // The reference keeps the file object alive while its node is exchanged. Without a model or a
    // file, nothing is saved.
    const CMwNodRef<CSystemFid> fid = Model ? Model->Fid : nullptr;
    if (!fid) return false;
    // The destructor gives the file back on every way out, after the result of the save has been
    // worked out. It is declared after `fid`, so that it runs while the file is still held.
    const struct SGiveBack {
        CSystemFid& Fid;
        CMwNod& Nod;
        ~SGiveBack() { Fid.AttachNod(Nod); }
    } giveBack{ *fid, *Model };
    fid->AttachNod(*this);
    return bool(CSystemArchiveNod::SaveNodToFid(*fid, *this, kSaveWithoutEditorData, true));
}
