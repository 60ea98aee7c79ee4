/*
 * Chooses the class for a particle model and holds what all groups have in common: links to
 * emitters, the place in a zone, lights, and the visual with its tree. Create is the way in, and
 * it can return null. Update runs once per frame and calls DrawParticles of the derived class,
 * which reports its extent and lights through GrowBox and AddLight. SetZone enters the lights and
 * the solid into a zone and takes them out again, also on destruction.
 */
#include "scene/particles/group.h"

#include "core/log.h"
#include "curve/envelope.h"
#include "curve/gradient.h"
#include "gx/light.h"
#include "hms/zone.h"
#include "plug/geometry/solid2_model.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "scene/particles/group_kinds.h"
#include "scene/particles/vortex_groups.h"

#include <algorithm>
#include <cfloat>

using CSubModel = CPlugParticleEmitterSubModel;

namespace {

using FMake = std::unique_ptr<SSceneParticleGroup> (*)(CSubModel&, u32 seed);
// Gives all classes a maker of the same type, so that the tables below can list them and Create
// can compare them.
template <class T> std::unique_ptr<SSceneParticleGroup> Make(CSubModel& model, u32 seed)
{
    return std::make_unique<T>(model, seed);
}

// The class that draws the particles of each render mode. Modes that are not listed show nothing, except for the kinds
// Gpu and VortexSim, which have their own classes.
using EStandard = CSubModel::EStandardRender;
using EMultiState = CSubModel::EMultiStateRender;
constexpr struct {
    EStandard Mode;
    FMake Make;
} kPointKinds[] = {
    { EStandard::QuadCamera, Make<SSceneParticleSprites> }, { EStandard::Beam, Make<SSceneParticleBeams> },
    { EStandard::LightOnly, Make<SSceneParticlePoints> },   { EStandard::Solid, Make<SSceneParticleSolids> },
    { EStandard::Triangle, Make<SSceneParticleTriangles> },
};
constexpr struct {
    CSubModel::EKind Kind;
    EMultiState Mode;
    FMake Make;
} kStripKinds[] = {
    { CSubModel::EKind::MultiState, EMultiState::QuadCenterLeft, Make<SSceneParticleMarks> },
    { CSubModel::EKind::MultiState, EMultiState::GrassMarks, Make<SSceneParticleMarks> },
    { CSubModel::EKind::MultiState, EMultiState::LightTrail, Make<SSceneParticleLightTrails> },
    { CSubModel::EKind::MultiState, EMultiState::WaterSplash, Make<SSceneParticleWaterSplashes> },
    { CSubModel::EKind::Chain, EMultiState::LightTrail, Make<SSceneParticleChains> },
};

// A Standard or OneParticle model whose mode is not in the first table also falls through to the
// plain group, because the second table has no entry for these kinds.
FMake FindKind(const CSubModel& model)
{
    const CSubModel::EKind kind = model.ParticleEmitterSubModel;
    if (kind == CSubModel::EKind::Gpu) return Make<SSceneParticleGpu>;
    if (kind == CSubModel::EKind::VortexSim_Particle) return Make<SSceneVortexParticles>;
    if (kind == CSubModel::EKind::VortexSim_VortexFilament) return Make<SSceneVortexFilaments>;
    if (kind == CSubModel::EKind::Standard || kind == CSubModel::EKind::OneParticle)
        for (const auto& [mode, make] : kPointKinds)
            if (mode == model.StandardRenderMode) return make;
    for (const auto& [stripKind, mode, make] : kStripKinds)
        if (stripKind == kind && mode == model.MultiStateRenderMode) return make;
    return Make<SSceneParticleGroup>;
}

// The product is taken in 64 bits. In 32 bits, 65536 chains of 65536 parts would come out as 0 and
// pass the budget test.
u64 CountParticles(const CSubModel& model)
{
    return model.ParticleEmitterSubModel == CSubModel::EKind::Chain
               ? u64(model.PartChain_MaxCount) * model.PartChain_MaxPartPerChain
               : model.MaxParticleCount;
}

} // namespace

std::unique_ptr<SSceneParticleGroup> SSceneParticleGroup::Create(CSubModel& model, u32 seed, u32 remainingBudget)
{
    // Must come before the test for a shader, because a model may get its shader only through its
    // material.
    if (model.Material) model.Shader = model.Material->GetShader();
    const FMake make = FindKind(model);
    if (make == Make<SSceneParticleMarks> && !model.Shader) return nullptr;
    const u64 count = CountParticles(model);
    if (count > remainingBudget) {
        Log("[Particles] \"" + model.GetIdName() + "\" asks for " + std::to_string(count) + " particles.");
        return nullptr;
    }
    // A model without particles gets the plain group, so the other classes do not have to deal
    // with a capacity of 0. The count fits into u32 here, since it has passed the test against the
    // budget.
    auto group = count ? make(model, seed) : Make<SSceneParticleGroup>(model, seed);
    group->m_ParticleBudget = u32(count);
    return group;
}

SSceneParticleGroup::SSceneParticleGroup(CSubModel& model, u32 seed) : m_Model(&model), m_Seed(seed)
{
    AddMissingModelCurves();
    if (!model.Light) return;
    m_Lights = new CHmsLightArray;
    m_Lights->Source = model.Light.Nod();
}

// Leaves the zone first, while m_Lights and m_Solid still tell what has to be taken out of it.
SSceneParticleGroup::~SSceneParticleGroup()
{
    SetZone(nullptr);
    if (m_Tree && m_Tree->GetParent()) m_Tree->GetParent()->DeleteChild(m_Tree.Get());
}

// Files and tools may have left out some curves.
void SSceneParticleGroup::AddMissingModelCurves()
{
    CSubModel& model = *m_Model;
    // The defaults are built only if a curve is missing. They are put into the model itself, so
    // other users of the same model get them too.
    if (model.SizeOverLife && model.SizeXOverLife && model.TransparencyOverLife && model.ColorGradient) return;
    const CMwNodRef<CSubModel> defaults = new CSubModel;
    for (const auto function :
         { &CSubModel::SizeOverLife, &CSubModel::SizeXOverLife, &CSubModel::TransparencyOverLife })
        if (!(model.*function)) model.*function = (*defaults).*function;
    if (!model.ColorGradient) model.ColorGradient = defaults->ColorGradient;
}

void SSceneParticleGroup::SetZone(CHmsZone* zone)
{
    CPlugSolid2Model* const solid = m_Model->Solid2.Get();
    if (CHmsZone* former = m_Zone.Get()) {
        std::erase_if(former->DynamicLightArrays, [this](const auto& each) { return each.Get() == m_Lights.Get(); });
        // Removes the solid that was added and not the model's present one, because Solid2 may
        // have been exchanged in the meantime.
        if (m_Solid) former->RemoveBatchModel(*m_Solid);
    }
    m_Solid = nullptr;
    m_Zone = zone;
    if (!zone) return;
    if (m_Lights) zone->DynamicLightArrays.emplace_back(m_Lights.Get());
    if (solid) zone->AddBatchModel(*solid);
    m_Solid = solid;
}

// The tree starts out invisible, and Update shows it once there is something to draw. The geometry
// is not static because the groups rewrite it as their particles move.
void SSceneParticleGroup::SetVisual(CPlugVisual& visual, bool withMaterial)
{
    m_Visual = &visual;
    visual.SetIsGeometryStatic(false);
    visual.SetIsIndexationStatic(false);
    m_Tree = new CPlugTree;
    m_Tree->Flags.IsVisible = false;
    m_Tree->SetVisual(&visual, m_Model->Shader.Get(), withMaterial ? m_Model->Material.Get() : nullptr);
}

// Links are allocated one by one, so the returned reference stays valid when m_Links grows.
SSceneParticleLink& SSceneParticleGroup::AddLink(SSceneParticleEmitter& emitter)
{
    SSceneParticleLink& link = *m_Links.emplace_back(std::make_unique<SSceneParticleLink>(*this, emitter));
    link.PlaceInGroup = m_Links.size() - 1;
    return link;
}

// The last link takes the place of the removed one. The order matters, because all links of a group draw their random
// numbers from one seed.
void SSceneParticleGroup::RemoveLink(SSceneParticleLink& link)
{
    // Derived classes can hold pointers to the link, as SSceneParticleChains does, so they must
    // let go before it is destroyed.
    Forget(link);
    // With four links, removing the one at place 1 gives the last link place 1, and the swap then
    // moves it there. pop_back destroys the removed link, so `link` must not be used after it.
    const size_t place = m_Links.back()->PlaceInGroup = link.PlaceInGroup;
    std::swap(m_Links[place], m_Links.back());
    m_Links.pop_back();
}

void SSceneParticleGroup::ResetLink(SSceneParticleLink& link)
{
    Forget(link);
    // Assigns just the progress part. The group, the emitter and PlaceInGroup stay, so the link
    // remains in the list.
    static_cast<SSceneParticleProgress&>(link) = {};
}

void SSceneParticleGroup::Reset()
{
    m_Cursor = m_OnePerEmitterParticleCount = 0;
    if (m_Tree) m_Tree->Flags.IsVisible = false;
    for (const auto& link : m_Links) ResetLink(*link);
}

bool SSceneParticleGroup::Update(u32 time)
{
    // Repeated in each frame because the model can change after construction, and drawing code
    // such as that of the chains uses the curves without a test.
    AddMissingModelCurves();
    if (m_Lights) m_Lights->Balls.clear();
    // Starts with an inverted box, so that the first position given to GrowBox sets both corners.
    m_Min = { FLT_MAX, FLT_MAX, FLT_MAX };
    m_Max = -m_Min;
    m_ShownCount = DrawParticles(time);
    if (m_Tree) {
        // If nothing was drawn, the box is still inverted, so an empty default box is used in its
        // place.
        const GmBoxAligned box = m_ShownCount ? GmBoxAligned().SetMinMax(m_Min, m_Max) : GmBoxAligned();
        m_Visual->SetBBox(box);
        m_Tree->BBox = box;
        m_Tree->Flags.IsVisible = m_ShownCount > 0;
    }
    return m_ShownCount > 0;
}

void SSceneParticleGroup::AddLight(const GmVec3& position, const GmVec4& color, float hue, float ratio)
{
    if (m_Lights) m_Lights->Balls.push_back(ParticleEvalLight(*m_Model, position, color, hue, ratio));
}

bool SSceneParticleGroup::HasOneParticlePerEmitter() const
{
    return m_Model->ParticleEmitterSubModel == CSubModel::EKind::OneParticle;
}

SMotionEmission SSceneParticleGroup::SampleBirth(const SMotionEmission& emitter, u32* seed) const
{
    // Stands in for a missing splash model, so that these particles go through the same steps as
    // all others.
    static const CPlugParticleSplashModel s_Plain;
    return ParticleSampleBirth(m_Model->SplashModel ? *m_Model->SplashModel : s_Plain, emitter, seed);
}
