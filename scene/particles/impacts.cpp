// What is seen, heard and left behind where something hits a surface.
#include "audio/engine.h"
#include "core/gm/gm_random.h"
#include "hms/particle_node.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/sound/sound.h"
#include "scene/particles/mgr_particle.h"
#include "scene/scene.h"

#include <algorithm>

using CImpact = CPlugParticleImpactModel;

std::vector<CSceneMgrParticle::SImpactUse>::iterator CSceneMgrParticle::FindImpactUse(const CImpact& impact)
{
    return std::ranges::find(m_ImpactUses, &impact, [](const SImpactUse& use) { return use.Model.Get(); });
}

void CSceneMgrParticle::AddImpactModel(CImpact& impact)
{
    // The entry is counted, and its sound is kept loaded by the one handle stored when the entry
    // is made. Particle groups and decal kinds are acquired on each call, so two calls for one
    // model give UseCount 2 and two acquisitions, which two calls of RemoveImpactModel give back.
    if (const auto use = FindImpactUse(impact); use != m_ImpactUses.end())
        ++use->UseCount;
    else
        m_ImpactUses.push_back({ &impact, 1, CAudioEngine::KeepLoaded(impact.Sound.Get()) });
    if (impact.ParticleModel) AcquireModelGroups(*impact.ParticleModel);
    if (m_Decals2d && impact.Decal2dModel) m_Decals2d->AcquireKind(*impact.Decal2dModel);
}

void CSceneMgrParticle::RemoveImpactModel(const CImpact& impact)
{
    const auto use = FindImpactUse(impact);
    // A model that is not in the list, for example after Clear has emptied it, releases nothing.
    if (use == m_ImpactUses.end()) return;
    // Erasing the entry drops its reference to the model, and `impact` is that same model. This
    // reference keeps it alive for the releases below.
    const CMwNodRef<CImpact> held = use->Model;
    if (--use->UseCount == 0) m_ImpactUses.erase(use);
    if (impact.ParticleModel) ReleaseModelGroups(*impact.ParticleModel);
    if (m_Decals2d && impact.Decal2dModel) m_Decals2d->ReleaseKind(*impact.Decal2dModel);
}

void CSceneMgrParticle::AddImpactModels(const CPlugParticleMaterialImpactModel& set)
{
    for (const CMwNodRef<CImpact>& impact : set.ImpactModels)
        if (impact) AddImpactModel(*impact);
}

void CSceneMgrParticle::RemoveImpactModels(const CPlugParticleMaterialImpactModel& set)
{
    for (const CMwNodRef<CImpact>& impact : set.ImpactModels)
        if (impact) RemoveImpactModel(*impact);
}

void CSceneMgrParticle::SetDecals2d(CHmsMgrVisDynaDecal2d* decals)
{
    // Moves the uses of each decal kind from the old manager to the new one. A model with a
    // UseCount of 3 is released three times and acquired three times, so that later calls of
    // RemoveImpactModel find matching counts. Either manager may be null.
    for (const SImpactUse& use : m_ImpactUses) {
        CPlugDecalModel* const model = use.Model->Decal2dModel.Get();
        for (u32 i = 0; model && i < use.UseCount; ++i) {
            if (m_Decals2d) m_Decals2d->ReleaseKind(*model);
            if (decals) decals->AcquireKind(*model);
        }
    }
    m_Decals2d = decals;
}

void CSceneMgrParticle::SpawnMaterialImpact(const CPlugParticleMaterialImpactModel& set, u32 time,
                                            const SSceneParticleImpact& impact)
{
    const auto find = [&set](u32 surface) {
        return surface < set.ImpactModels.size() ? set.ImpactModels[surface].Get() : nullptr;
    };
    // The order matters: the surface's own model comes first and the default second. An index
    // beyond the end of the list gives null, which the search skips.
    const std::array models = { find(impact.Surface), find(set.DefaultMaterial) };
    // Each kind of effect is chosen separately. If the surface's model has particles but no sound,
    // the particles come from it and the sound from the default model.
    const auto choose = [&models](auto has) -> const CImpact* {
        const auto found = std::ranges::find_if(models, [has](const CImpact* model) { return model && has(*model); });
        return found == models.end() ? nullptr : *found;
    };

    if (const CImpact* model = choose([](const CImpact& each) { return bool(each.ParticleModel); }))
        for (const auto& subModel : model->ParticleModel->ParticleEmitterSubModels) {
            SSceneParticleGroup* const group = subModel ? FindGroup(*subModel) : nullptr;
            if (!group) continue;
            // Splits the direction into a part across the surface and a part along it, which
            // relies on the normal having length 1. A direction of (3, -4, 0) with the normal (0,
            // 1, 0) gives (0, -4, 0) across and (3, 0, 0) along.
            const GmVec3 across = impact.Normal * Dot(impact.DirectionBeforeImpact, impact.Normal),
                         along = impact.DirectionBeforeImpact - across;
            SSceneParticleEmitterState state;
            // The part across is subtracted, so a positive coefficient turns it back from the
            // surface. With both coefficients at 1, the direction (3, -4, 0) from above becomes
            // (3, 4, 0), a mirror reflection. With a tangential coefficient of 0, it becomes (0,
            // 4, 0), straight off the surface.
            state.Loc.SetFromDir(along * subModel->EmitStateFromImpactDirTangentialCoef -
                                 across * subModel->EmitStateFromImpactDirNormalCoef);
            state.Loc.Transl = impact.Point;
            state.Hue = impact.Hue;
            state.GivenLighting = impact.GivenLighting;
            state.GivenLightColor = impact.GivenLightColor;
            state.Normal = impact.Normal;
            group->EmitBurst(time, state);
        }

    auto* const sounds = GetScene() ? GetScene()->GetManager<CSceneSoundManager>() : nullptr;
    const CImpact* const sounding = choose([](const CImpact& each) { return bool(each.Sound); });
    if (sounds && sounding) {
        SSceneSoundShot shot = impact.SoundSettings;
        shot.Sound = sounding->Sound.Get();
        shot.IsAttached = shot.Mobil;
        // With a `Mobil`, the location that the caller has set stays as it is.
        if (!shot.Mobil) shot.Location.Transl = impact.Point;
        sounds->PlaySound(shot);
    }

    if (const CImpact* model = choose([](const CImpact& each) { return bool(each.Decal2dModel); })) {
        GmIso4 location;
        // The decal is oriented by the direction of the movement, not by the normal.
        location.SetFromDir(impact.DirectionBeforeImpact);
        location.Transl = impact.Point;
        AddDecal2d(*model->Decal2dModel, location, model->Decal2dSize, model->Decal2dGroupId, model->Decal2dOpacity);
    }

    constexpr float kNoRadius = 0.001f;
    // A model with a radius of 0.001 or less counts as having none, so the default model's radius
    // is used instead.
    const CImpact* const discarding = choose([](const CImpact& each) { return each.Decal3dDiscardRadius > kNoRadius; });
    if (CHmsParticleNode* node = GetGpuSystem(); node && discarding)
        node->AddDiscard(impact.Point, discarding->Decal3dDiscardRadius, time, discarding->Decal3dDiscardDelayMs);
}

void CSceneMgrParticle::AddDecal2d(const CPlugDecalModel& model, const GmIso4& location, float size, CMwId atlasGroup,
                                   float opacity)
{
    CHmsMgrVisDynaDecal2d* const decals = m_Decals2d.Get();
    if (!decals) return;
    // Must come before the search below, so that the neighbours are taken from the cells as they
    // are after the reset.
    if (decals->HaveKindsChangedSinceReset()) decals->ResetCellsAndFlag();
    const bool isFlipped = GmRandInt(0, 1);
    const float angle = GmRandReal(0, 2 * kPi);
    const CPlugBitmapAtlas* const atlas = model.DiffuseA ? model.DiffuseA->Atlas.Get() : nullptr;
    const u32 atlasCell = atlas && atlasGroup != CMwId() ? atlas->PickCell(atlasGroup) : 0;

    struct SNeighbour {
        float Distance, Extent;
        CHmsMgrVisDynaDecal2d::SDecalRef Decal;
    };
    std::vector<SNeighbour> neighbours;
    for (CHmsMgrVisDynaDecal2d::SCell* place : decals->GetCellRange({ location.Transl, { size, size, size } })) {
        if (!place->Ring) continue;
        for (const SHmsDecal2d& decal : *place->Ring) {
            const float extent = std::max(decal.Size.x, decal.Size.y);
            const float distance = Length(decal.Location.Transl - location.Transl);
            // Half of the larger of the two sizes is the limit. A new decal of size 1 has an old
            // one of size 3 as a neighbour up to a distance of 1.5.
            if (distance <= std::max(size, extent) / 2) neighbours.push_back({ distance, extent, { place, &decal } });
        }
    }
    // The loop below needs this order: it takes the neighbours after index i as those that lie at
    // least as far away.
    std::ranges::stable_sort(neighbours, {}, &SNeighbour::Distance);

    // Old decals that the new one covers are removed. The farther an old decal is from the new one, the more of it
    // still shows, and would leave a gap. So it is only removed if at least `needed` other old decals lie still farther
    // away.
    std::vector<CHmsMgrVisDynaDecal2d::SDecalRef> covered;
    // With three old decals of the same size as the new one, at ratios 0.05, 0.15 and 0.25,
    // `needed` is 0, 1 and 2. The first two are covered, but the third has no others behind it, so
    // the loop ends and it stays.
    for (size_t i = 0; i < neighbours.size(); ++i) {
        const auto& [distance, extent, decal] = neighbours[i];
        const float ratio = distance / std::max(extent, size);
        const size_t needed = ratio < 0.1f ? 0 : ratio < 0.2f ? 1 : ratio < 0.3f ? 2 : 3;
        if (i + needed >= neighbours.size()) break;
        // An old decal can be somewhat larger than the new one and still be covered: for a new
        // size of 1, an extent of 1.5 passes (0.975), but 1.6 does not (1.04).
        if (extent * 0.65f <= size)
            covered.push_back(decal);
        else if (needed == 0)
            return; // the new decal would lie in the middle of a larger one
    }
    // Removal waits until the loop is over, so the early return for a refused decal leaves all old
    // ones in place. It also comes before AddDecal, because `covered` points at decals inside the
    // rings.
    decals->RemoveDecals(std::move(covered));
    decals->AddDecal(model, GmIso4().SetMult(GmIso4{ GmMat3().RotateZ(angle), {} }, location), size, isFlipped,
                     atlasCell, opacity);
}
