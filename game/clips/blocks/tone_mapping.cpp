/*
 * Applies exposure, film curve and HDR limit from the keys to the camera and to two effects of the
 * scene. Each target may be absent and is then skipped. Switching off undoes all three settings.
 * Keys are read in five layouts, but saved only in the newest.
 */
#include "game/clips/blocks/tone_mapping.h"

#include "core/chunk_rows.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_context.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/effects/view/super_sample.h"
#include "scene/pocs/camera.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockToneMapping) = {
    .ClassId = 0x03127000,
    .Factory = MwNew<CGameCtnMediaBlockToneMapping>,
    .Members = {
        VALUE(float, Exposure, GET(GetOfFirstKey<&SMediaToneKey::Exposure>), SET(SetOfKeys<&SMediaToneKey::Exposure>)),
        VALUE(float, MaxHDR, GET(GetOfFirstKey<&SMediaToneKey::MaxHDR>), SET(SetOfKeys<&SMediaToneKey::MaxHDR>)),
        VALUE(EMediaFilmCurve, FilmCurve, GET(GetOfFirstKey<&SMediaToneKey::FilmCurve>), SET(SetOfKeys<&SMediaToneKey::FilmCurve>)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1u))},
        {0x002, kReadOnly, RUNS(it.ArchiveKeys(archive, 2u))},
        {0x003, kReadOnly, RUNS(it.ArchiveKeys(archive, 3u))},
        {0x004, kSaved, RUNS(it.ArchiveKeys(archive, 4u))},
    },
};
// clang-format on

static EMediaFilmCurve ToPreset(EMediaFilmCurve curve)
{
    // Disable becomes Preset1, and a number above 3 from a file becomes Preset3.
    return std::clamp(curve, EMediaFilmCurve::Preset1, EMediaFilmCurve::Preset3);
}

void SMediaToneKey::SetInterpolated(const SMediaToneKey& a, const SMediaToneKey& b, float t)
{
    using K = SMediaToneKey;
    BlendMembers<&K::Exposure, &K::MaxHDR, &K::LightTrailScale>(*this, a, b, EaseFactor(t));
    // Curves cannot be blended, so the one of the earlier key holds until the next key is reached.
    FilmCurve = ToPreset(a.FilmCurve);
}

// The order of the fields is the file format. Layout 0 has time, exposure and an unused float;
// layout 4 has time, exposure, MaxHDR, LightTrailScale and the curve. Values passed as temporaries
// are read past and dropped.
void SMediaToneKey::Archive(CClassicArchive& archive, u32 layout)
{
    DoFields(archive, Time);
    if (layout == 3) DoFields(archive, u32());
    DoFields(archive, Exposure);
    if (layout <= 3) DoFields(archive, 0.f);
    if (layout >= 1) DoFields(archive, MaxHDR);
    if (layout == 2 || layout == 3) DoFields(archive, 0.f);
    if (layout >= 4) DoFields(archive, LightTrailScale);
    // Older layouts hold no curve, so the key keeps the one it has, Preset3 for a new key.
    if (layout < 3) return;
    EMediaFilmCurve curve = ToPreset(FilmCurve);
    DoFields(archive, curve);
    // Only reading changes the key; saving writes the limited curve from the local copy.
    if (!archive.IsWriting) FilmCurve = ToPreset(curve);
}

void CGameCtnMediaBlockToneMapping::SetExposureCompensation(float stops) const
{
    // The context is used without a test, so callers must check it first.
    const CGameCtnMediaContext* const owner = GetContext()->Owner.Get();
    if (owner && owner->Camera) owner->Camera->SceneCamera->GetHmsCamera().Exposure.AddedStops = stops;
}

void CGameCtnMediaBlockToneMapping::Apply(const SMediaBlockTime& time)
{
    if (!GetContext()) return;
    const SMediaToneKey key = GetKeyAt(time.Time);
    SetExposureCompensation(key.Exposure);
    if (auto* const fx = GetContext()->FindFx<CSceneFxToneMapping>()) fx->SelectFilmCurve(u32(key.FilmCurve));
    if (auto* const fx = GetContext()->FindFx<CSceneFxSuperSample>()) fx->InputMaxOverride = key.MaxHDR;
}

void CGameCtnMediaBlockToneMapping::OnSwitchOff()
{
    if (!GetContext()) return;
    if (auto* const fx = GetContext()->FindFx<CSceneFxToneMapping>()) fx->ApplyStaticSettings();
    // Takes back the limit that Apply set, as the next line does with the exposure.
    if (auto* const fx = GetContext()->FindFx<CSceneFxSuperSample>()) fx->InputMaxOverride = 0;
    SetExposureCompensation(0);
}
