/*
 * Turns the states of a scene's characters into what is seen and heard of them: bodies, lights,
 * particles, beams, sounds and animation inputs. Instances of the same model handle share a
 * counted entry, which holds the model's resources in the zone and the particle manager. UpdateSim
 * updates each instance from its state, then applies events, then fills the animation inputs.
 * EndSim reads the animated joints to place the weapon emitters, and UpdateVis applies the display
 * flags and places the attractor beams. IsShown, set in UpdateVis, also decides in UpdateSim which
 * parts, lights and weapon emitters appear.
 */
#include "scene/characters/mgr_char_vis.h"

#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "hms/arrays.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/anim/anim_file.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "plug/character/skinned_player_model.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/sound/sound.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"

#include <algorithm>
#include <unordered_map>

// clang-format off
MW_CLASS_TABLE(CSceneMgrCharVis) = {
    .ClassId = 0x0A047000,
    .Factory = MwNew<CSceneMgrCharVis>,
    .Members = {
        VALUE(CSceneMgrAnim*, MgrAnim, .Access = kRead, GET(GetMgrAnim)),
        NODE(CinematicLibrary, CPlugAnimFile, SET(SetCinematicLibrary)),
        FIELD(TacticalFxRadius),
        FIELD(TacticalFxSize),
        FIELD(TacticalFxMaxY),
        FIELD(TacticalFxMinY),
        FIELD(TacticalFxMinDotN),
        FIELD(TacticalFxIntens),
        FIELD(LodMaxVert),
    },
};
// clang-format on

SCharVisInstance::SCharVisInstance(CSceneMobil& mobil) : Mobil(&mobil) {}

// Returns null without a visual or for an index past the end of the joints, so callers must test
// the result. The pointer leads into the visual's own joint data and must not be kept after
// RemoveVisual.
const GmIso4* SCharVisInstance::GetJoint(u16 joint) const
{
    return VisCst && joint < VisCst->Visual.JointData.size() ? &VisCst->Visual.JointData[joint] : nullptr;
}

// AnimManager is set only together with a link, so its null value marks that there is none, and a
// second call does nothing.
void SCharVisInstance::ReleaseAnimLink()
{
    if (AnimManager) AnimManager->DestroyAnimChar(AnimLink);
    AnimManager = nullptr;
}

// The constructor and the destructor of the entry both go through this list, which keeps the
// acquired and released groups equal. An emitter added here is handled in both.
template <class F> void SCharVisModelEntry::ForEachEmitterModel(const F& use) const
{
    const CPlugCharVisModel& model = *Handle->Model;
    for (const auto& emitter :
         { model.Particle_JumpPad, model.Particle_Turbo, model.Particle_SpeedUp, model.Particle_Deactivated,
           model.Particle_DeactivatedShot, model.Particle_Spawn, model.Particle_EvolutionInProgress,
           model.Particle_EvolutionChange, model.Particle_ShieldDestroyed })
        if (emitter) use(*emitter);
}

// Acquires what the model needs from the zone and from the particle manager. Either may be null,
// and its part is then left out. Each step here has its counterpart in the destructor, so a new
// resource must be added in both places.
SCharVisModelEntry::SCharVisModelEntry(CSceneCharVisModelHandle& handle, CHmsZone* zone, CSceneMgrParticle* particles)
    : Handle(&handle), TacticalTeamLights(new CHmsLightArray), m_Zone(zone), m_Particles(particles)
{
    const CPlugCharVisModel& model = *Handle->Model;
    if (zone) {
        zone->DynamicLightArrays.push_back(TacticalTeamLights.Get());
        if (model.SkinnedPlayerModel)
            for (const auto& evolution : model.SkinnedPlayerModel->Evolutions)
                if (evolution.Model) zone->GetMgrVisDyna().AddModel(*evolution.Model);
    }
    if (!particles) return;
    for (const auto& impacts : { model.JumpMaterialImpact, model.LandMaterialImpact, model.WalkStepMaterialImpact })
        if (impacts) particles->AddImpactModels(*impacts);
    ForEachEmitterModel([&](const auto& emitter) { particles->AcquireModelGroups(emitter); });
    if (model.AttractorModel) particles->AddBeamModel(*model.AttractorModel);
    if (model.ShieldModel) particles->AddShieldModel(*model.ShieldModel);
}

// Gives back what the constructor acquired, found again by walking the same model. The model must
// therefore have the same bodies, impacts and emitters as when the entry was made, or the counts
// no longer match.
SCharVisModelEntry::~SCharVisModelEntry()
{
    const CPlugCharVisModel& model = *Handle->Model;
    if (m_Zone) {
        std::erase_if(m_Zone->DynamicLightArrays,
                      [&](const auto& array) { return array.Get() == TacticalTeamLights.Get(); });
        CHmsMgrVisDyna& visuals = m_Zone->GetMgrVisDyna();
        if (model.SkinnedPlayerModel)
            for (const auto& evolution : model.SkinnedPlayerModel->Evolutions)
                if (evolution.Model) visuals.ReleaseModel(*evolution.Model);
        // Runs after the loop, when the bodies of all evolutions have been given up.
        visuals.ReleaseUnusedModels();
    }
    if (!m_Particles) return;
    for (const auto& impacts : { model.JumpMaterialImpact, model.LandMaterialImpact, model.WalkStepMaterialImpact })
        if (impacts) m_Particles->RemoveImpactModels(*impacts);
    ForEachEmitterModel([&](const auto& emitter) { m_Particles->ReleaseModelGroups(emitter); });
    if (model.AttractorModel) m_Particles->ReleaseBeamModel(*model.AttractorModel);
    if (model.ShieldModel) m_Particles->ReleaseShieldModel(*model.ShieldModel);
}

// Bindings are kept by evolution: index i here belongs to Handle->SkelBindings[i]. A null library,
// or an evolution without a skeleton binding of its own, leaves null at that index.
void SCharVisModelEntry::BindCinematics(CPlugAnimFile* library)
{
    for (u32 i = 0; i < CinematicBindings.size(); ++i) {
        const CSceneAnimFileSkelBinding* const own = Handle->SkelBindings[i].Get();
        CinematicBindings[i] =
            library && own ? CSceneGlobalMgrAnim::Get().GetSkelBinding(*library, *own->Skel) : nullptr;
    }
}

CSceneMgrCharVis::~CSceneMgrCharVis() = default;

void CSceneMgrCharVis::Detach()
{
    // Instances go first, since each one still refers to its entry and to the scene's managers.
    // Taking them from the back means that no other instance has to move. RemoveInstance sets its
    // argument to null, hence the local pointer.
    while (!m_Instances.empty()) {
        SCharVisInstance* last = m_Instances.back().get();
        RemoveInstance(last);
    }
    SetWeapons({});
    m_ModelEntries.clear();
    // Comes last, because the steps above still need GetScene().
    CSceneManager::Detach();
}

CSceneMgrAnim* CSceneMgrCharVis::GetMgrAnim() const
{
    // Tests for a scene because this getter is also readable as a member of the class, at a time
    // when the manager may have none. The getters below require a scene.
    return GetScene() ? GetScene()->GetManager<CSceneMgrAnim>() : nullptr;
}
CSceneSoundManager* CSceneMgrCharVis::GetSounds() const { return GetScene()->GetManager<CSceneSoundManager>(); }
CSceneMgrParticle* CSceneMgrCharVis::GetParticles() const { return GetScene()->GetManager<CSceneMgrParticle>(); }
CHmsCollZone* CSceneMgrCharVis::GetCollZone() const
{
    return GetScene()->ScenePhy ? GetScene()->ScenePhy->MgrCollision.Get() : nullptr;
}

const CSceneMgrCharVis::SWeapon* CSceneMgrCharVis::FindWeapon(u32 index) const
{
    // Callers pass a weapon number that counts from 1, minus 1. For number 0 the unsigned result
    // wraps to 4294967295, which is past the end of the list and gives null.
    return index < m_Weapons.size() ? &m_Weapons[index] : nullptr;
}

void CSceneMgrCharVis::SetWeapons(std::vector<SWeapon> weapons)
{
    CSceneMgrParticle* const particles = GetScene() ? GetParticles() : nullptr;
    // Acquires the groups of the new weapons before those of the old ones are released, so that an
    // emitter model in both lists does not lose its groups in between.
    for (const SWeapon& weapon : weapons)
        if (particles && weapon.Emitter) particles->AcquireModelGroups(*weapon.Emitter);
    // From here on, `weapons` holds the old list. The emitters of the instances are removed before
    // the old groups are released, and UpdateWeaponEmitter sets them up again from the new list.
    std::swap(m_Weapons, weapons);
    for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances)
        instance->Emitters[SCharVisInstance::Weapon].RemoveEmitter();
    for (const SWeapon& weapon : weapons)
        if (particles && weapon.Emitter) particles->ReleaseModelGroups(*weapon.Emitter);
}

SCharVisModelEntry& CSceneMgrCharVis::AddModelEntry(CSceneCharVisModelHandle& handle)
{
    // Entries are told apart by the address of the handle, so two handles to the same model get
    // two entries.
    auto found = std::ranges::find(m_ModelEntries, &handle, [](const auto& entry) { return entry->Handle.Get(); });
    if (found == m_ModelEntries.end()) {
        found = m_ModelEntries.insert(
            found, std::make_unique<SCharVisModelEntry>(handle, GetScene()->GetDefaultZone(), GetParticles()));
        (*found)->BindCinematics(CinematicLibrary.Get());
    }
    // Counts instances. Each call needs one ReleaseModelEntry, which RemoveInstance makes. The
    // entry is held by a unique_ptr, so the returned reference stays valid when the list grows.
    ++(*found)->UseCount;
    return **found;
}

void CSceneMgrCharVis::ReleaseModelEntry(const CSceneCharVisModelHandle& handle)
{
    const auto found =
        std::ranges::find(m_ModelEntries, &handle, [](const auto& entry) { return entry->Handle.Get(); });
    // The last user erases the entry, and its destructor then gives the resources back.
    if (found != m_ModelEntries.end() && --(*found)->UseCount == 0) m_ModelEntries.erase(found);
}

void CSceneMgrCharVis::SetCinematicLibrary(CPlugAnimFile* library)
{
    CinematicLibrary = library;
    // Binds null first, which releases the present bindings. Otherwise, GetSkelBinding would return them again, without
    // the clips that `library` has got since they were made.
    for (CPlugAnimFile* bound : { static_cast<CPlugAnimFile*>(nullptr), library }) {
        // Entries are bound before the instances, because each animation link takes its binding
        // from the entry of its instance.
        for (const std::unique_ptr<SCharVisModelEntry>& entry : m_ModelEntries) entry->BindCinematics(bound);
        for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances)
            if (SAnimChar* link = instance->GetAnimLink())
                link->SetForcedClipBinding(instance->Entry->CinematicBindings[instance->VisualEvolutionIndex].Get());
    }
}

SCharVisInstance* CSceneMgrCharVis::CreateInstance(CSceneCharVisModelHandle& handle, const SSceneCharVisState& state,
                                                   u32 audioGroupId, CPlugCharPhyModel* phyModel, CSceneMobil& mobil)
{
    SCharVisInstance& instance = *m_Instances.emplace_back(std::make_unique<SCharVisInstance>(mobil));
    // ActiveIndex is the instance's own place in m_Instances. RemoveInstance relies on it instead
    // of searching, so it must be kept right whenever the list changes.
    instance.ActiveIndex = u32(m_Instances.size() - 1);
    instance.State = instance.Previous = state;
    instance.ModelHandle = &handle;
    instance.PhyModel = phyModel;
    instance.AudioGroupId = audioGroupId;
    // Must come before CreateVisual: the entry adds the bodies to the zone, and CreateVisual then
    // makes an instance of one of them.
    instance.Entry = &AddModelEntry(handle);
    const CPlugCharVisModel& model = *handle.Model;
    instance.VisMaxY = model.VisualVCylinderHeight;
    // Without a physical model the eyes count as 1 high, which puts the breath at a height of 0.8.
    const float eyes = phyModel ? phyModel->EyesHeight : 1;
    instance.Sounds[SCharVisInstance::Breathe].GetOrCreateSource(
        GetSounds(), { model.Sound_Breathe.Get(), mobil, audioGroupId, { 0, 0.8f * eyes, 0 }, false });
    CreateVisual(instance);
    ResetEffects(instance);
    return &instance;
}

// Takes the caller's pointer by reference and sets it to null. The last instance moves into the
// gap, so the order of m_Instances is not stable, and a loop that removes instances must allow for
// it.
void CSceneMgrCharVis::RemoveInstance(SCharVisInstance*& instance)
{
    if (!instance) return;
    const u32 index = instance->ActiveIndex;
    RemoveVisual(*instance);
    // Holds a reference of its own, because the instance that held one is destroyed before the
    // handle is used for the last time below.
    const CMwNodRef<CSceneCharVisModelHandle> handle = instance->ModelHandle;
    instance = nullptr;
    // Example: removing index 1 of 4 puts the instance from index 3 at 1 and sets its ActiveIndex
    // to 1. If the instance is the last one, the swap changes nothing.
    std::swap(m_Instances[index], m_Instances.back());
    m_Instances[index]->ActiveIndex = index;
    m_Instances.pop_back();
    // Only after the instance is gone, since this may destroy the entry that it points to.
    ReleaseModelEntry(*handle);
}

// Supplies only position, aim and crouch, enough for a starting pose. UpdateAnimInputs fills in
// the rest while the character is active.
static SAnimCharInputs GetAnimInputs(const SCharVisInstance& instance)
{
    const SSceneCharVisState& state = instance.State;
    SAnimCharInputs inputs;
    inputs.Pos = state.Pos;
    inputs.AimYaw = state.Yaw;
    inputs.AimPitch = state.Pitch;
    inputs.HipsLowering = state.CrouchCoef;
    return inputs;
}

void CSceneMgrCharVis::CreateVisual(SCharVisInstance& instance)
{
    CHmsZone* const zone = GetScene()->GetDefaultZone();
    const CPlugSkinnedPlayerModel* const player = instance.ModelHandle->Model->SkinnedPlayerModel.Get();
    // Set even when no body follows, so that UpdateInstance does not take the same evolution for a
    // new one at each step.
    instance.VisualEvolutionIndex = instance.GetStateEvolutionIndex();
    const CPlugSolid2Model* const body =
        player ? player->Evolutions[instance.VisualEvolutionIndex].Model.Get() : nullptr;
    // VisCst then stays null, which makes UpdateInstance stop the effects and UpdateAnimInputs do
    // nothing. An instance that already has a visual must go through RemoveVisual first.
    if (!zone || !body) return;
    CHmsMgrVisDyna& visuals = zone->GetMgrVisDyna();
    instance.VisualId =
        visuals.AddInstanceOfModel(*body, { {}, instance.State.Pos }, LodMaxVert, instance.Mobil->Item.Get());
    const SHmsDynaInstance* const visual = visuals.FindInstance(instance.VisualId);
    instance.VisCst = visual ? visual->VisCst.get() : nullptr;
}

void CSceneMgrCharVis::RemoveVisual(SCharVisInstance& instance)
{
    // The animation was created on the joint data of the visual, so it must end before the visual
    // does.
    instance.ReleaseAnimLink();
    CHmsZone* const zone = GetScene()->GetDefaultZone();
    if (zone) zone->GetMgrVisDyna().RemoveInstance(&instance.VisualId);
    instance.VisualId = kNoPlace;
    instance.VisCst = nullptr;
}

// Brings an instance back to a fresh start: when it is created, when its life counter changes and
// after a jump flagged by HasJumped. Times, hits and step phase from before would otherwise show
// on the new life.
void CSceneMgrCharVis::ResetEffects(SCharVisInstance& instance)
{
    instance.StepPhase = 0;
    instance.BodySoundDueTime = 0;
    instance.Times = {};
    // A random tilt of 18 to 30 degrees, in radians, to either side.
    instance.RandomRoll = GmRandReal(0.31415927f, 0.5235988f) * (GmRandInt(0, 100) % 2 ? -1 : 1);
    std::ranges::fill(instance.HurtRing, SCharVisInstance::SHit());
    if (SAnimChar* link = instance.GetAnimLink()) {
        link->Inputs = GetAnimInputs(instance);
        instance.AnimManager->ResetAnimChar(*link);
    }
    instance.ViewBlend = 0;
    // With both states equal, nothing that compares them sees the reset as a movement or a change.
    // The view is then computed with a time step of 0.
    instance.Previous = instance.State;
    instance.View = instance.PrevView = ComputeViewOffset(instance, 0, GetScene()->GetTime());
}

// Returns false if a number in `state` that this manager uses is NaN or far too large.
static bool IsSensible(const SSceneCharVisState& state)
{
    constexpr float kFar = 1e6f, kMuch = 1000;
    const float distances[] = { Length(state.Pos), Length(state.Vel), Length(state.AttractorTarget) };
    const float values[] = { state.Pitch,      state.Yaw,         state.Strafe,      state.StaminaRatio,
                             state.CrouchCoef, state.EnergyRatio, state.ColorHues.x, state.ColorHues.y };
    // A comparison with NaN is false, so NaN fails these tests just as a number that is too large
    // does. That is why they ask for "less than" instead of rejecting "greater than".
    return std::ranges::all_of(distances, [](float distance) { return distance < kFar; }) &&
           std::ranges::all_of(values, [](float value) { return std::fabs(value) < kMuch; });
}

// Runs in three passes: all instances follow their states, then events are applied, then weapon
// emitters and animation inputs are set. The last pass comes after the events so that it uses the
// instances as ApplyEvent left them.
void CSceneMgrCharVis::UpdateSim()
{
    const u32 now = GetScene()->GetTime();
    const float dt = GetScene()->GetPeriod();
    for (const std::unique_ptr<SCharVisModelEntry>& entry : m_ModelEntries) {
        // The light arrays belong to the entries and are filled afresh at each step by
        // AddTacticalTeamLight. Without this, columns would pile up.
        entry->TacticalTeamLights->Balls.clear();
        entry->TacticalTeamLights->Columns.clear();
    }
    for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances) {
        // A state from a recording can hold anything.
        if (!IsSensible(instance->State)) instance->State = instance->Previous;
        UpdateInstance(*instance, now, dt);
        // Only after the update, which compares the two states. It also keeps a sensible state at
        // hand for the next step.
        instance->Previous = instance->State;
        // Keeps one second of events: at time 5000, one from 4000 stays and one from 3999 goes.
        std::erase_if(instance->RecentEventsToRecord,
                      [now](const SSceneEvent& event) { return now - event.Time > 1000; });
    }
    Events.Events.insert(Events.Events.end(), m_PostedEvents.begin(), m_PostedEvents.end());
    m_PostedEvents.clear();
    if (!Events.Events.empty()) {
        // Built only when there are events. If two characters have the same Id, the first one in
        // the list gets them, and events for an unknown Id are passed over.
        std::unordered_map<u32, SCharVisInstance*> byId;
        for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances)
            byId.try_emplace(instance->State.Id, instance.get());
        for (const SSceneEvent& event : Events.Events)
            if (const auto found = byId.find(event.Id); found != byId.end()) {
                ApplyEvent(*found->second, event);
                found->second->RecentEventsToRecord.push_back(event);
            }
    }
    for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances) {
        UpdateWeaponEmitter(*instance, now);
        UpdateAnimInputs(*instance, now);
    }
}

// Returns `value` after the time `dt`, while it follows `target` with a delay of about `period`.
static float Smooth(float value, float target, float period, float dt)
{
    // A mean weighted by time: with dt equal to period, the value goes half of the way. A period
    // of 0 jumps to the target, a dt of 0 keeps the value, and the test avoids 0 / 0 when both are
    // 0.
    return dt + period > 0 ? (target * dt + value * period) / (dt + period) : value;
}

void CSceneMgrCharVis::UpdateInstance(SCharVisInstance& instance, u32 now, float dt)
{
    const SSceneCharVisState& state = instance.State;
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    // Remembered here because CreateVisual makes the two indexes equal, while the effects of an
    // evolution are played only at the end of the method.
    const bool hasEvolved = instance.VisualEvolutionIndex != instance.GetStateEvolutionIndex();
    if (hasEvolved) {
        RemoveVisual(instance);
        CreateVisual(instance);
    }
    if (!instance.VisCst) return StopEffects(instance);
    const SCharVisFlags flags(state);
    // The exchange stands first so that it is always evaluated: the flag is cleared even when the
    // life counter has changed as well.
    if (std::exchange(instance.HasJumped, false) ||
        flags.GetLifeCounter() != SCharVisFlags(instance.Previous).GetLifeCounter())
        ResetEffects(instance);
    // DeactivatedTime is 0 for an active character and otherwise the time when the deactivation
    // was first seen. At time 0 it is stored as 1, since 0 would mean active.
    if (!IsDeactivated(state.State))
        instance.DeactivatedTime = 0;
    else if (instance.DeactivatedTime == 0)
        instance.DeactivatedTime = std::max(now, 1u);

    GetScene()->GetDefaultZone()->GetMgrVisDyna().SetInstanceLocation(instance.VisualId, { {}, state.Pos });
    const CHmsCollZone* const zone = GetCollZone();
    instance.ImmersionDepth = zone ? zone->GetWaterDepth(state.Pos) : 0;
    const float period = model.StrafeSmoothingPeriod;
    // Clamped because the state may hold a strafe outside -1 to 1; IsSensible only rejects values
    // of 1000 or more.
    instance.SmoothedStrafe = ClampReal(Smooth(instance.SmoothedStrafe, state.Strafe, period, dt), -1, 1);
    instance.SmoothedSpeed = Smooth(instance.SmoothedSpeed, Length(state.Vel), period, dt);

    UpdateAppearance(instance, now);
    // Stops after the appearance is updated, so a body in display mode 0 still gets its look and
    // part visibility, but no beam, steps, sounds or evolution effect.
    if (flags.GetDisplayMode() == 0) return StopEffects(instance);
    UpdateAttractorBeam(instance, now);
    // UpdateSteps runs first, as an argument, and its result feeds the view offset.
    UpdateViewOffset(instance, UpdateSteps(instance, now, dt), now, dt);
    UpdateLoops(instance);
    UpdateBreath(instance, now);
    UpdateEmitters(instance, now);
    if (!hasEvolved) return;
    if (CSceneMgrParticle* particles = GetParticles(); particles && model.Particle_EvolutionChange)
        particles->EmitModelAt(*model.Particle_EvolutionChange, now, state.Pos);
    PlayNotice(instance, model.Sound_EvolutionChange.Get());
}

static GmColor GetHueColor(float hue) { return GmColor().SetRgbFromHsv({ ClampReal(hue, 0, 1), 1, 1 }); }
static GmColor operator*(const GmColor& color, float k) { return { color.r * k, color.g * k, color.b * k }; }

// Returns the factor that makes the colours of all teams seem equally bright.
static float GetTeamGain(const GmColor& color) { return 0.27f / (0.5f * color.g + 0.27f * color.r + 0.12f * color.b); }

void CSceneMgrCharVis::UpdateAppearance(SCharVisInstance& instance, u32 now)
{
    const SSceneCharVisState& state = instance.State;
    const SCharVisFlags flags(state);
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    const bool isDeactivated = instance.DeactivatedTime != 0;
    const float lightScale = GetScene()->GetDefaultZone()->LocalLightScale;
    instance.VisCst->SetFactor(flags.GetDisplayMode() == 2 && !isDeactivated, 0.5f);

    float energy = state.EnergyRatio;
    // Meaningful only if Times.Hurt is not 0, as 0 stands for no hit. The condition below tests
    // this before it uses the age.
    const float hurtAge = float(now - instance.Times.Hurt);
    if (instance.Times.Hurt && hurtAge < float(model.HurtBlinkDurationMs)) {
        // Blinks every 100 ms, with dips that grow weaker until the duration ends. For a duration
        // of 400 ms, the energy is multiplied by 0 at age 0, by 1 at 50 and by 0.5 at 200.
        const float blink = (1 - std::cos(hurtAge * 0.01f * 6.2831855f)) / 2;
        energy *= blink + hurtAge / float(model.HurtBlinkDurationMs) * (1 - blink);
    }
    float teleportIntensity = 0, highlight = 0;
    if (isDeactivated) {
        // The curves of the elimination run on seconds since the deactivation, not on the time of
        // the scene.
        const float seconds = float(now - instance.DeactivatedTime) * 0.001f;
        teleportIntensity = ClampReal(EvaluateCurve(model.EliminatedTeleportIntens, seconds), 0, 1);
        highlight = EvaluateCurve(model.EliminatedHighlight, seconds) * lightScale;
    }
    // The cast is valid only for this kind of visual. Other kinds get no look, but their parts and
    // lights are still updated below.
    if (instance.VisCst->IsKind(EHmsVisKind::BoBody)) {
        auto& body = static_cast<CHmsSolidVisCst_BoBody&>(*instance.VisCst);
        const GmColor colors[] = { GetHueColor(state.ColorHues.x), GetHueColor(state.ColorHues.y) };
        // The gain evens out the hues: it is 1 for pure red and 2.25 for pure blue, so a strong
        // glow is 0.2 for red and 0.45 for blue, before the light scale.
        const float teamGlow = GetTeamGain(colors[0]) * (flags.HasStrongTeamColor() ? 0.2f : 0.02f) * lightScale;
        // Assigns the whole look, so a field that is not listed goes back to its default at each
        // step.
        body.Look = { .EnergyScale = EvaluateCurve(model.EnergyScaleFromRatio, energy) * lightScale,
                      .ShowsTeamColors = flags.ShowsTeamColors(),
                      .OwnTeamColors = { colors[0], colors[1] },
                      .TeamGlow = instance.HidesGlowAndShield ? 0 : teamGlow,
                      .EliminatedTeleportIntensity = teleportIntensity,
                      .EliminatedHighlightColor = model.EliminatedHighlightRgb * highlight };
    }
    UpdatePartVisibility(instance, teleportIntensity);
    AddTacticalTeamLight(instance, now);
}

// Decides for each piece of the body, by the name of its material, whether it is drawn. An active
// character shows its ordinary parts and perhaps its shield; a deactivated one shows at most its
// teleport parts, while teleportIntensity is above zero.
void CSceneMgrCharVis::UpdatePartVisibility(SCharVisInstance& instance, float teleportIntensity) const
{
    static const CMwId s_Shield("Shield"), s_Teleport("Teleport");
    SHmsDynaVisual& visual = instance.VisCst->Visual;
    const bool isActive = instance.DeactivatedTime == 0;
    for (size_t i = 0; i < visual.GeomVisible.size(); ++i) {
        const size_t material = size_t(visual.Model->ShadedGeoms[i].MaterialIndex);
        // An index without a name gives an empty id, and the piece then counts as an ordinary
        // part.
        const CMwId part = material < visual.Model->MaterialIds.size() ? visual.Model->MaterialIds[material] : CMwId();
        const bool isSeen = part == s_Shield     ? isActive && !instance.HidesGlowAndShield
                            : part == s_Teleport ? !isActive && teleportIntensity > 1e-9f
                                                 : isActive;
        // IsShown comes from the last UpdateVis and overrides the rest.
        visual.GeomVisible[i] = instance.IsShown && isSeen;
    }
}

void CSceneMgrCharVis::AddTacticalTeamLight(const SCharVisInstance& instance, u32 now) const
{
    if (!instance.HasTacticalTeamLight || !instance.IsShown) return;
    const GmColor color = GetHueColor(instance.State.ColorHues.x);
    float light = GetTeamGain(color) * GetScene()->GetDefaultZone()->LocalLightScale * TacticalFxIntens;
    // Fades out over two seconds after the deactivation: 500 ms after it, 0.75 of the light is
    // left.
    if (instance.DeactivatedTime) light *= ClampReal(1 - float(now - instance.DeactivatedTime) / 2000, 0, 1);
    CHmsLightArray::SColumn column;
    column.Color = color * light;
    column.Position = instance.State.Pos;
    column.Radius = TacticalFxRadius;
    column.MinY = TacticalFxMinY;
    column.MaxY = TacticalFxMaxY;
    column.HalfSize = TacticalFxSize * 0.5f;
    column.MinDotN = TacticalFxMinDotN;
    // Goes into the array that all instances of the entry share, which UpdateSim empties before
    // any instance adds to it.
    instance.Entry->TacticalTeamLights->Columns.push_back(column);
}

void CSceneMgrCharVis::UpdateWeaponEmitter(SCharVisInstance& instance, u32 now)
{
    // The low byte of WeaponInfo is the weapon number, counted from 1; 0 means no weapon and gives
    // null here.
    const SWeapon* const weapon = FindWeapon((instance.State.WeaponInfo & 0xFF) - 1);
    CCharEmitterSlot& slot = instance.Emitters[SCharVisInstance::Weapon];
    // An emitter that exists keeps its place, which EndSim set to the hand. A new one starts at
    // the character's position until EndSim has moved it. A hidden character passes a null model.
    slot.UpdateEmitter(GetParticles(), weapon && instance.IsShown ? weapon->Emitter.Get() : nullptr,
                       slot.Get() ? slot.Get()->Loc : GmIso4{ {}, instance.State.Pos }, now);
    if (slot.Get()) slot.Get()->EmitsBurstPerEvent = true;
}

// Keeps one beam for as long as the pull lasts, and refreshes its end and colour at each step. Its
// start is left to PlaceAttractorBeam, which depends on the cameras.
void CSceneMgrCharVis::UpdateAttractorBeam(SCharVisInstance& instance, u32 now)
{
    const CPlugBeamEmitterModel* const model = instance.ModelHandle->Model->AttractorModel.Get();
    CSceneMgrParticle* const particles = GetParticles();
    if (!SCharVisFlags(instance.State).IsPulledByAttractor() || !model || !particles) {
        // Dropping the beam here means that the next pull makes a new one with its own StartTime.
        instance.AttractorVisual = nullptr;
        return;
    }
    if (!instance.AttractorVisual) {
        instance.AttractorVisual = particles->NewBeam(*model);
        // No beam could be had; the next step tries again.
        if (!instance.AttractorVisual) return;
        instance.AttractorVisual->StartTime = now;
        instance.AttractorVisual->IsActive = true;
    }
    const GmColor color = GmColor().SetRgbFromHsv({ ClampReal(instance.State.ColorHues.x, 0, 1), 0.75f, 1 });
    instance.AttractorVisual->End = instance.State.AttractorTarget;
    instance.AttractorVisual->ColorOrHueCode = { color.r, color.g, color.b, 1 };
}

// The result is relative to the character's position, so callers add State.Pos to get a place in
// the world. It is null without a player model, a visual or a valid joint.
static const GmIso4* FindHand(const SCharVisInstance& instance)
{
    const CPlugSkinnedPlayerModel* const player = instance.ModelHandle->Model->SkinnedPlayerModel.Get();
    return player ? instance.GetJoint(player->Evolutions[instance.VisualEvolutionIndex].RightHandJoint) : nullptr;
}

// Sets where the beam between a character and its attractor starts: at the character's hand. If a camera looks through
// the character's eyes, the beam starts in the picture or close to its edge, or is hidden.
void CSceneMgrCharVis::PlaceAttractorBeam(SCharVisInstance& instance) const
{
    const SSceneCharVisState& state = instance.State;
    SSceneBeam& beam = *instance.AttractorVisual;
    const CFastBuffer<u8>& owners = GetScene()->FirstPersonOwners;
    // Bits 20 to 27 of the Id name the owner: Id 0x00300007 belongs to owner 3. If no camera looks
    // through that owner's eyes, the beam simply starts at the hand, or at the character's
    // position without one.
    if (std::ranges::find(owners, u8(state.Id >> 20)) == owners.end()) {
        const GmIso4* const hand = FindHand(instance);
        beam.IsActive = true;
        beam.Start = state.Pos + (hand ? hand->Transl : GmVec3());
        return;
    }
    constexpr float kFov = 80, kNearZ = 0.2f, kRatio = 1.7777778f, kMargin = 0.1f;
    const std::span<const SSceneCameraView> views = GetScene()->GetCameraViews();
    // Only the first view counts. The constants stand in when there is no view, or when its near
    // distance is not positive.
    const float fov = views.empty() ? kFov : views[0].Desc.Fov, ratio = views.empty() ? kRatio : views[0].Ratio;
    const float nearZ = views.empty() || views[0].Desc.NearZ <= 0 ? kNearZ : views[0].Desc.NearZ;
    const CPlugCharPhyModel* const phyModel = instance.PhyModel.Get();
    const bool isCrouched = state.State == u32(ECharPhyState::Crouch);
    const float height = !phyModel ? 1 : isCrouched ? phyModel->CrouchEyesHeight : phyModel->EyesHeight;
    // The frame of the eye: pitch first, then yaw, placed at the height for standing or crouching.
    const GmIso4 eye = { GmMat3().RotateX(state.Pitch).RotateY(state.Yaw), state.Pos + GmVec3{ 0, height, 0 } };

    // The model's offset turns with the yaw only, so looking up or down does not swing the start
    // around.
    const GmVec3 start =
        GmVec3(instance.ModelHandle->Model->AttractorRelPos).MultMat3(GmMat3().RotateY(state.Yaw)) + eye.Transl;
    // In the frame of the eye, z points forward, which reduces the tests below to comparisons of
    // z.
    const GmVec3 from = GmVec3(start).InverseTransform(eye), to = GmVec3(state.AttractorTarget).InverseTransform(eye);
    const GmVec3 way = to - from;
    // The target must lie beyond the near plane and the beam must lead forward. The small limit
    // also keeps the division by way.z below from failing.
    beam.IsActive = to.z > nearZ && way.z > 1e-5f;
    if (!beam.IsActive) return;
    // The point where the line of the beam crosses the near plane. With from.z at -0.3, to.z at
    // 9.7 and nearZ at 0.2, that is 0.05 of the way.
    GmVec3 point = from + way * ((nearZ - from.z) / way.z);
    // `fov` is the full angle in degrees, so pi / 360 gives half of it in radians. For 80 degrees
    // and a near distance of 0.2, halfHeight is about 0.168 + 0.1 = 0.268.
    const float halfHeight = std::tan(fov * kPi / 360) * nearZ + kMargin;
    const float halfWidth = std::tan(fov * kPi / 360) * nearZ * ratio + kMargin;
    // Measures against an ellipse, where 1 is its edge. A point at 2 has both coordinates halved,
    // which puts it on the edge in the same direction; its z stays on the near plane.
    const float outside = std::hypot(point.x / halfWidth, point.y / halfHeight);
    if (outside > 1) point.x /= outside, point.y /= outside;
    beam.Start = point.MultIso4(eye);
}

static CMwId GetAnimState(u32 state)
{
    // Indexed by the number of the physical state, so the order must follow ECharPhyState. The
    // assertion below catches a missing name but not a swapped one. A state past the end becomes
    // Walk.
    static const CMwId s_Ids[] = {
        CMwId("Walk"),     CMwId("Slide"),     CMwId("Fall"),     CMwId("Fall"),      CMwId("Dead"), CMwId("Climb"),
        CMwId("Swim"),     CMwId("Crouch"),    CMwId("Jump"),     CMwId("Jump"),      CMwId("Jump"), CMwId("Walk"),
        CMwId("Walk"),     CMwId("Fall"),      CMwId("Jump"),     CMwId("Jump"),      CMwId("Jump"), CMwId("Glide"),
        CMwId("BackFlip"), CMwId("FrontFlip"), CMwId("BackFlip"), CMwId("FrontFlip"), CMwId("Dead"), CMwId("Cling"),
        CMwId("Slide"),    CMwId("Jump"),      CMwId("Glide"),
    };
    static_assert(std::size(s_Ids) == kCharPhyStateCount);
    return state < std::size(s_Ids) ? s_Ids[state] : s_Ids[0];
}

static float GetCameraDistance(const CScene& scene, const GmVec3& position)
{
    // With several cameras the nearest one counts. Without any, the distance is 0 instead of the
    // huge starting value.
    float distance = scene.GetCameraViews().empty() ? 0 : std::numeric_limits<float>::max();
    for (const SSceneCameraView& view : scene.GetCameraViews())
        distance = std::min(distance, Length(view.Desc.Location.Transl - position));
    return distance;
}

void CSceneMgrCharVis::UpdateAnimInputs(SCharVisInstance& instance, u32 now) const
{
    static const CMwId s_Jump("Jump"), s_Fire("Fire"), s_Gesture("Gesture"), s_Attractor("Attractor");
    CSceneMgrAnim* const manager = GetMgrAnim();
    if (!manager || !instance.VisCst) return;
    // The link is made on first use and again after an evolution, since RemoveVisual released it
    // with the old joints. Without a skeleton binding for this evolution, the character has no
    // animation.
    if (!instance.GetAnimLink()) {
        CSceneAnimFileSkelBinding* const binding =
            instance.ModelHandle->SkelBindings[instance.VisualEvolutionIndex].Get();
        if (!binding) return;
        instance.AnimManager = manager;
        instance.AnimLink =
            manager->CreateAnimChar(*binding, instance.Entry->CinematicBindings[instance.VisualEvolutionIndex].Get(),
                                    instance.VisCst->Visual.JointData, GetAnimInputs(instance));
    }
    const SSceneCharVisState& state = instance.State;
    const SCharVisTimes& times = instance.Times;
    const SCharVisFlags flags(state);
    SAnimCharInputs& inputs = instance.AnimLink->Inputs;
    // a deactivated character, such as one that was shot, keeps its last pose
    inputs.IsPoseFrozen = instance.DeactivatedTime != 0;
    // Leaves the other inputs as they were, so nothing from a later state reaches the frozen pose.
    if (inputs.IsPoseFrozen) return;

    inputs.Pos = state.Pos;
    inputs.LinearVel = state.Vel;
    inputs.MoveInput = { instance.SmoothedStrafe, 0, instance.SmoothedSpeed };
    inputs.AimYaw = inputs.ClingYaw = state.Yaw;
    inputs.AimPitch = state.Pitch;
    inputs.HipsLowering = state.CrouchCoef;
    inputs.LowerJaw = flags.IsSpeaking() ? 1 : 0;
    inputs.CameraDistance = GetCameraDistance(*GetScene(), state.Pos);
    const CMwId moves = GetAnimState(state.State);
    // Several physical states share Jump, so this action carries the time of the jump. The other
    // moves carry 0.
    inputs.Actions[0] = { moves, moves == s_Jump ? times.Jump : 0 };
    if (flags.IsPulledByAttractor()) {
        // The pull replaces the move chosen above, whatever the physical state is.
        inputs.Actions[0] = { s_Attractor, 0 };
        const float eyes = instance.PhyModel ? instance.PhyModel->EyesHeight : 1;
        // The direction runs from the eyes to the target. If it cannot be normalized, the previous
        // one stays.
        if (GmVec3 way = state.AttractorTarget - state.Pos - GmVec3{ 0, eyes, 0 }; way.Normalize())
            inputs.AttractorDir = way;
    }
    // The later of the two wins, and a shot wins a tie. Before the first shot or taunt, the second
    // action is left alone.
    if (times.Fire || times.Taunt)
        inputs.Actions[1] = times.Fire >= times.Taunt ? SAnimCharInputs::SAction{ s_Fire, times.Fire }
                                                      : SAnimCharInputs::SAction{ s_Gesture, times.Taunt };
    // The shift comes before the mask, so this takes bits 8 to 23. A WeaponInfo of 0x012302 holds
    // weapon number 2 and clip 0x0123.
    inputs.ForcedClip = state.WeaponInfo >> 8 & 0xFFFF;
    inputs.ForcedClipStartTime = state.ActionTime;
    inputs.ForcedClipYaw = state.Yaw;

    const u32 afterFire = instance.ModelHandle->Model->AimingAfterFireDurationMs;
    const SWeapon* const weapon = FindWeapon((state.WeaponInfo & 0xFF) - 1);
    // A model with a duration of 0 aims all the time. A time of 0 means that the shot or the
    // pointing has not happened, so it is tested before the age is computed.
    inputs.IsAiming = (weapon && weapon->IsAlwaysAimed) || afterFire == 0 ||
                      (times.Fire && now - times.Fire <= afterFire) || (times.PointTo && now - times.PointTo <= 750);
}

// Reads joints that the animation writes, so it must run after the animation of this step.
// Instances without an animation link or a hand are passed over and keep their earlier offset.
void CSceneMgrCharVis::EndSim()
{
    for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances) {
        const GmIso4* const hand = FindHand(*instance);
        if (!hand || !instance->GetAnimLink()) continue;
        instance->JointOffset = hand->Transl - instance->View.Pos;
        // Adds the position because the hand is relative to the character, while the emitter is
        // placed in the world. UpdateWeaponEmitter passes this location on at the next step.
        if (SSceneParticleEmitter* emitter = instance->Emitters[SCharVisInstance::Weapon].Get())
            emitter->Loc = { *hand, hand->Transl + instance->State.Pos };
    }
}

void CSceneMgrCharVis::ApplyDisplayFlags(const SCharVisInstance& instance) const
{
    CHmsZone* const zone = GetScene()->GetDefaultZone();
    if (!zone) return;
    // Works on a copy, so that hiding the character does not erase which shadows Display asks for.
    SSceneVisItemFlags flags = instance.Display;
    flags.HasFakeShadow = flags.HasFakeShadow && instance.IsShown;
    flags.HasShadow = flags.HasShadow && instance.IsShown;
    flags.ApplyToItem(*instance.Mobil->Item, zone->GetMgrVisDyna());
}

void CSceneMgrCharVis::UpdateVis()
{
    for (const std::unique_ptr<SCharVisInstance>& instance : m_Instances) {
        // Set before the calls below, which depend on it. UpdateSim uses the same value until the
        // next UpdateVis.
        instance->IsShown = instance->Display.IsVisible;
        ApplyDisplayFlags(*instance);
        // Removes the emitter at once instead of leaving it until the next UpdateSim.
        if (!instance->IsShown) instance->Emitters[SCharVisInstance::Weapon].RemoveEmitter();
        // Placed here and not in UpdateSim, so that the start of the beam follows the camera views
        // of this call.
        if (instance->AttractorVisual) PlaceAttractorBeam(*instance);
    }
}
