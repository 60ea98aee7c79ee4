/*
 * Updates the visible weather of a scene for each frame: weather motions, clouds, lightning and
 * wind. Lightning comes from independent channels, each of which divides time into periods of
 * random length with one flash each. What a period looks like is drawn from a seed made of the
 * channel and the period's index, so it need not be stored and comes back when the clock is set
 * back. UpdateVis drives this, and Setup has to supply the effects first.
 */
#include "scene/environment/mgr_weather.h"

#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "core/hash.h"
#include "curve/keys.h"
#include "motion/weather/manager_weathers.h"
#include "plug/shading/effects/weather.h"
#include "plug/sound/sound.h"
#include "scene/environment/mobil_clouds.h"
#include "scene/environment/sky.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/sound_manager.h"
#include "scene/scene3d.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneMgrWeather) = {
    .ClassId = 0x0A08B000,
    .Factory = MwNew<CSceneMgrWeather>,
    .Members = { NODE(FxLightning, CPlugFxLightning, .Access = kRead) },
};

// Makes the given period current and returns its length in ms. State is left after the first draw,
// and the flash is drawn from there.
s64 SLightningChannel::SetPeriod(s32 periodIndex, float minSeconds, float maxSeconds)
{
    constexpr s64 kShortestMs = 10;
    PeriodIndex = periodIndex;
    State = MurmurHash2(&PeriodIndex, sizeof PeriodIndex, Seed);
    // The minimum keeps the loops in Advance moving, as a length of 0 would never bring them to an
    // end.
    return std::max(s64(GmRandRealSeeded(&State, minSeconds, maxSeconds) * 1000), kShortestMs);
}

s64 SLightningChannel::Advance(s64 now, float minSeconds, float maxSeconds)
{
    // On first use the clock is put at a random point inside period 0, so that the channels do not
    // all flash at once. For a length of 5000 ms the period began 10 to 4990 ms ago.
    if (PeriodStart >= PeriodEnd) {
        const s64 length = SetPeriod(0, minSeconds, maxSeconds);
        // Uses a copy of `State`, so that this period has the same flash when the clock comes back to it.
        u32 state = State;
        PeriodStart = now - GmRandIntSeeded(&state, 10, std::max(s32(length) - 10, 10));
        PeriodEnd = PeriodStart + length;
    }
    // The length depends only on the index as long as the limits stay the same, so going back
    // finds the same borders as going forward.
    while (now < PeriodStart) {
        PeriodEnd = PeriodStart;
        PeriodStart -= SetPeriod(PeriodIndex - 1, minSeconds, maxSeconds);
    }
    while (PeriodEnd <= now) {
        PeriodStart = PeriodEnd;
        PeriodEnd += SetPeriod(PeriodIndex + 1, minSeconds, maxSeconds);
    }
    return now - PeriodStart;
}

void CSceneMgrWeather::Setup(CPlugFxLightning* lightning, CPlugFxWindOnDecal* onDecal,
                             CPlugFxWindOnTreeSprite* onTreeSprite)
{
    // UpdateLightning casts the nodes to curves without a check and draws from a list that must
    // not be empty, so other effects are refused here.
    const auto isCurve = [](const CMwNodRef<CMwNod>& nod) { return nod && nod->IsKindOf(ClassIdOf<CFuncKeysReal>); };
    const bool hasCurves =
        lightning && !lightning->NodeList.empty() && std::ranges::all_of(lightning->NodeList, isCurve);
    FxLightning = hasCurves ? lightning : nullptr;
    m_WindOnDecal = onDecal;
    m_WindOnTreeSprite = onTreeSprite;
}

static CSceneMobilClouds* FindClouds(const CScene& scene)
{
    const auto* const scene3d = NodAs<CScene3d>(&scene);
    return scene3d ? scene3d->GetSky().GetClouds() : nullptr;
}

void CSceneMgrWeather::UpdateVis()
{
    CScene& scene = *GetScene();
    if (CMotionManager* weathers = scene.FindMotionManager(ClassIdOf<CMotionManagerWeathers>))
        static_cast<CMotionManagerWeathers&>(*weathers).UpdateFrame();
    CHmsZone* const zone = scene.GetDefaultZone();
    if (!zone) return;
    SHmsLightingState& lighting = zone->LightingState;
    if (CSceneMobilClouds* clouds = FindClouds(scene)) {
        clouds->Update(lighting.ElapsedTime);
        if (FxLightning) UpdateLightning(*clouds);
    }
    lighting.UpdateWind(lighting.WindOnDecal, m_WindOnDecal ? &m_WindOnDecal->Params : nullptr);
    lighting.UpdateWind(lighting.WindOnTreeSprite, m_WindOnTreeSprite ? &m_WindOnTreeSprite->Params : nullptr);
}

void CSceneMgrWeather::UpdateLightning(CSceneMobilClouds& clouds)
{
    const CPlugFxLightning& lightning = *FxLightning;
    // A new number of channels restarts them all. Each random draw also advances the seed, which
    // gives every channel its own.
    if (m_Channels.size() != lightning.ParamE) {
        m_Channels.resize(lightning.ParamE);
        u32 seed = 0x28F4AC73;
        for (SLightningChannel& channel : m_Channels) {
            channel = { .Seed = seed };
            GmRandRealSeeded(&seed, 0, 1);
        }
    }
    const auto& [red, green, blue, scale] = lightning.ParamsA;
    const float minFactor = lightning.ParamsC[2], maxFactor = lightning.ParamsC[3];
    // Missing or invalid limits become 2 and 30 s, and a limit is at most one day. If the largest
    // is below the smallest, as with 40 and 10, both are 40.
    const auto periodOr = [&](u32 i, float usual) {
        const float seconds = lightning.ParamsC[i];
        return seconds > 0 && IsRealValid(seconds) ? std::min(seconds, 86400.f) : usual;
    };
    const float minPeriod = periodOr(0, 2), maxPeriod = std::max(periodOr(1, 30), minPeriod);
    for (SLightningChannel& channel : m_Channels) {
        const s32 last = channel.PeriodIndex;
        const float seconds = float(channel.Advance(GetScene()->GetTime(), minPeriod, maxPeriod)) * 0.001f;
        // The draws use a copy and keep their order, so curve, strength and place stay the same in
        // every frame of a period, and only the time on the curve moves on.
        u32 state = channel.State;
        const u32 curve = u32(GmRandIntSeeded(&state, 0, s32(lightning.NodeList.size()) - 1));
        const float factor = GmRandRealSeeded(&state, minFactor, maxFactor) * scale *
                             static_cast<const CFuncKeysReal&>(*lightning.NodeList[curve]).Evaluate(seconds);
        const auto* const flash =
            clouds.PlaceLightning(&state, { red * factor, green * factor, blue * factor }, lightning.ParamD);
        constexpr float kLatest = 0.1f; // in seconds: an older flash gets no thunder
        // Thunder belongs to a period that has just begun. A clock that goes back lowers the index
        // and stays silent, as does a jump into the middle of a flash.
        if (flash && last < channel.PeriodIndex && seconds < kLatest) PlayThunderIfSeen(flash->Position, flash->Radius);
    }
}

// Plays the thunder of a flash, if an active camera sees the flash.
void CSceneMgrWeather::PlayThunderIfSeen(const GmVec3& flashPosition, float flashRadius)
{
    CSceneSoundManager* const sounds = GetScene()->GetManager<CSceneSoundManager>();
    auto* const sound = NodAs<CPlugSound>(FxLightning->Node.Get());
    if (!sounds || !sound) return;
    // The flash is tested as a box around its centre in the camera's space, so one that is partly
    // in view also counts.
    const auto sees = [&](const CMwNodRef<CSceneCamera>& camera) {
        const CHmsCamera& view = camera->GetHmsCamera();
        const GmVec3 inView = GmVec3(flashPosition).MultIso4(view.ViewIso);
        return camera->GetIsActive() &&
               view.Projection.IntersectsBox({ inView, { flashRadius, flashRadius, flashRadius } });
    };
    if (std::ranges::none_of(GetScene()->Cameras, sees)) return;
    GmIso4 place;
    place.Transl = flashPosition;
    sounds->PlaySound({ .Sound = sound, .Location = place });
}
