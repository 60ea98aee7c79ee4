/*
 * Builds a boat from its `Params`, connects it to its model and its scene, and converts boats from
 * older files. While loading, old chunks collect their data in `m_OldParts`, and `OnArchiveRead`
 * then moves it to `Params`. `EdBoatCreate` makes the boat's own wind shadow and stem waves from
 * there, and `BindModel` creates one sail state per sail and adds the crew to the solid. A new
 * solid repeats the binding. Entering the scene resets the sailing state, and `RequestSail` hands
 * changes of the head sail to `m_HeadSailChange`.
 */
#include "scene/vehicles/boats/toy_boat.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "function/path_mesh.h"
#include "motion/frame.h"
#include "motion/tracks/team.h"
#include "motion/wind/wind_blocker.h"
#include "plug/geometry/solid.h"
#include "plug/shading/effects/particle_models.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/objects/link.h"
#include "scene/scene3d.h"
#include "scene/vehicles/boats/toy_stem.h"

// Holds what old chunks contain until `ConvertOldParts` has moved it to `Params`. It exists just
// for boats that have such chunks, so its presence also tells that there is something to convert.
struct CSceneToyBoat::SOldParts {
    CMwNodRef<CMwRefBuffer> Anims;
    CMwNodRef<CFuncPathMesh> Deck;
    CMwNodRef<CMotionTeamManager> Team;
    CMwNodRef<CMotionWindBlocker> WindShadow;
    CMwId TreeToFollowId;
    FidNodRef<CPlugSolid> MateModel;
    CFastBuffer<CMwNodRef<CBoatSail>> Sails;
    CFastBuffer<CMwNodRef<CMwNod>> Manoeuvres; // four each for the sails Spi, Genoa, Code0 and StaySail
};

static constexpr float kDegrees = 180 / kPi;

// clang-format off
#define SHOWN(name, value) ROW(name, EMwParam::Real, .Access = kRead, .Get = {[](CMwNod& nod, SMwParamValue& out) { \
    const CBoatMotion& now = static_cast<const Self&>(nod).m_Motion; out.Store(float(value)); }, EMwParam::Real})
// These values are static members of `CBoatMotion`: setting one through any boat changes it for
// all boats. Unlike the `SHOWN` values, which are computed on reading, the getter hands out the
// address of the value itself.
#define SHARED(name, field) ROW(name, EMwParam::Real, \
    .Get = {[](CMwNod&, SMwParamValue& out) { out.Ptr = &CBoatMotion::s_Contacts.field; }, EMwParam::Real}, \
    .Set = {[](CMwNod&, const void* value) { CBoatMotion::s_Contacts.field = *static_cast<const float*>(value); }, \
            EMwParam::Real})
// `m_Motion` works in radians and metres per second, and the `SHOWN` members convert to degrees
// and knots. Two chunks are written, 0x01B and 0x022; the others are there for reading old boats.
// Fields read into temporaries such as `OldNod` are dropped, but they must be read, so that the
// archive stands at the right place for what follows.
MW_CLASS_TABLE(CSceneToyBoat) = {
    .ClassId = 0x0A100000,
    .Factory = MwNew<CSceneToyBoat>,
    .Members = {
        SHOWN(HdgDeg, now.Heading * kDegrees),
        SHOWN(BSKnot, now.Speed * kKnotsPerMps),
        SHOWN(BSAvgKnot, now.AverageSpeed * kKnotsPerMps),
        SHOWN(BSTheoricalKnot, now.TargetSpeed * kKnotsPerMps),
        SHOWN(TWDWorldDeg, now.Weather.WindDirection * kDegrees),
        SHOWN(TWSWorldKnot, now.Weather.WindSpeed * kKnotsPerMps),
        SHOWN(TWDDeg, now.TrueWindDirection * kDegrees),
        SHOWN(TWSKnot, now.Wind.Tws * kKnotsPerMps),
        SHOWN(TWADeg, now.Wind.Twa * kDegrees),
        SHOWN(AWADeg, now.Wind.Awa * kDegrees),
        SHOWN(AWSKnot, now.Wind.Aws * kKnotsPerMps),
        SHOWN(HeelDeg, now.Heel * kDegrees),
        SHOWN(COGAvgDeg, now.AverageCourseOverGround * kDegrees),
        SHOWN(SOGAvgKnot, now.AverageSpeedOverGround * kKnotsPerMps),
        SHOWN(StreamSpeedKnot, now.Weather.StreamSpeed * kKnotsPerMps),
        SHOWN(StreamDirectionDeg, now.Weather.StreamDirection * kDegrees),
        ACTION(ResetLocation),
        NODE(Params, CBoatParam),
        FIELD(RealBoatWidth),
        FIELD(RealBoatLength),
        NODE(WindShadow, CMotionWindBlocker, .Access = kRead),
        ACTION(RetrieveSounds),
        ACTION(EdBoatCreate),
        ACTION(ChangeSail),
        FIELD(TillerTargetAngle, .Min = -0.8726646, .Max = 0.8726646),
        NODE(SplashEmitterModel, CPlugParticleEmitterModel),
        FIELD(TeamMatesVisible),
        FIELD(StemWavesVisible),
        FIELD(WindIndicatorVisible),
        NODE(SailStates, CBoatSailState, .Access = kRead, .ElementName = "SailState"),
        SHARED(ContactForceFluidFrictionCoef, FluidFriction),
        SHARED(ReplacementStepLength, ReplacementStep),
        SHARED(ContactRotationImpulseCoef, RotationImpulse),
        SHARED(ContactRelSpeedMultCoef, RelSpeedMult),
        FIELD(GamePlayCoef_BSLevel),
        FIELD(GamePlayCoef_BSCatchBack),
        FIELD(GamePlayCoef_BSSpi),
        FIELD(GamePlayCoef_BSNoSpi),
        FIELD(GamePlayCoef_BSGeneral),
        FIELD(GamePlayCoef_BSManoeuvre),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kReadOnly},
        {0x004, kReadOnly, RUNS(std::vector<OldNod> nods; archive.DoUnversionedNodList(&nods))},
        {0x005, kReadOnly},
        {0x006, kReadOnly},
        {0x007, kReadOnly, STORES(OldNod())},
        {0x008, kReadOnly, [](Self& boat, CClassicArchive& archive) {
            // All four numbers are read whether or not there are `Params`, because the archive has
            // to move past them. The first is used if `Params` exists at this moment.
            const float pitchInertia = ReadField<float>(archive);
            DoFields(archive, OldReals<3>());
            if (boat.Params) boat.Params->PitchInertia = pitchInertia;
        }},
        {0x009, kReadOnly, STORES(it.GetOldParts().Deck)},
        {0x00A, kReadOnly, STORES(it.GetOldParts().Team)},
        {0x00B, kReadOnly, RUNS(std::vector<OldNod> nods; archive.DoNodList(&nods))},
        {0x00C, kReadOnly},
        {0x00D, kReadOnly},
        {0x00E, kReadOnly},
        {0x00F, kReadOnly},
        {0x010, kReadOnly, RUNS(archive.DoUnversionedNodList(&it.GetOldParts().Manoeuvres))},
        {0x011, kReadOnly, STORES(OldReals<12>())},
        {0x012, kReadOnly},
        {0x013, kReadOnly},
        {0x014, kReadOnly, RUNS(archive.DoUnversionedNodList(&it.GetOldParts().Sails))},
        {0x015, kReadOnly, RUNS(archive.DoUnversionedNodList(&it.GetOldParts().Manoeuvres))},
        {0x016, kReadOnly, STORES(OldNod())},
        {0x017, kReadOnly, STORES(OldReals<2>())},
        {0x018, kReadOnly},
        {0x019, kReadOnly, STORES(CFastString())},
        {0x01A, kReadOnly, STORES(false, OldReals<3>(), false, OldNod())},
        {0x01B, kSaved, STORES(it.Params)},
        {0x01C, kReadOnly, STORES(it.GetOldParts().Anims)},
        {0x01D, kReadOnly},
        {0x01E, kReadOnly, RUNS(it.ReadOldLinks(archive))},
        {0x01F, kReadOnly, STORES(OldNod())},
        {0x020, kReadOnly, STORES(it.GetOldParts().TreeToFollowId)},
        {0x021, kReadOnly, STORES(it.GetOldParts().WindShadow)},
        {0x022, kSaved, STORES(it.SplashEmitterModel)},
        {0x023, kReadOnly, STORES(it.GetOldParts().MateModel)},
    },
};
// clang-format on

CSceneToyBoat::CSceneToyBoat()
{
    Commands->AddFastCall(MwBind<&CSceneToyBoat::UpdateNow>(*this), kMomentObjects);
    Commands->AddFastCall(MwBind<&CSceneToyBoat::UpdateWindIndicator>(*this), kMomentLinks);
}
// Defined here because `SOldParts` is a complete type in this file, which deleting `m_OldParts`
// requires.
CSceneToyBoat::~CSceneToyBoat() = default;

// Copies of a boat refer to the same `Params` instead of each getting a duplicate. Whatever
// belongs to a single boat must therefore not be kept there.
void CSceneToyBoat::CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const
{
    CSceneToy::CollectReferencedNods(sharedWithCopies);
    if (Params) sharedWithCopies.push_back(Params.Get());
}

// Creates the parts on first use. Merely calling this marks the boat for conversion.
CSceneToyBoat::SOldParts& CSceneToyBoat::GetOldParts()
{
    if (!m_OldParts) m_OldParts = std::make_unique<SOldParts>();
    return *m_OldParts;
}

// Attaches the objects of an old boat as links and passes over null entries. Stem waves among them
// are taken out again by `ConvertOldParts`.
void CSceneToyBoat::ReadOldLinks(CClassicArchive& archive)
{
    std::vector<CMwNodRef<CSceneObject>> objects;
    archive.DoUnversionedNodList(&objects);
    for (const CMwNodRef<CSceneObject>& object : objects)
        if (object) AttachLinkedObject(*object);
}

void CSceneToyBoat::OnArchiveRead()
{
    // Comes before the base class's step, which then sees the links without the stem waves.
    ConvertOldParts();
    CSceneToy::OnArchiveRead();
}

// Moves what older boats hold themselves, such as the sails, the crew and the stem waves, to `Params`.
void CSceneToyBoat::ConvertOldParts()
{
    CFastBuffer<CMwNodRef<CSceneToyStem>> stems;
    // After a removal another link stands at place `i`, so `i` moves on only if nothing was
    // removed. The reference in `stems` keeps the object alive once its link is gone.
    for (u32 i = 0; i < GetLinks().size();)
        if (auto* stem = dynamic_cast<CSceneToyStem*>(GetLinks()[i]->Object.Get())) {
            stems.emplace_back(stem);
            RemoveLink(i);
        } else
            ++i;
    // Leaves a boat without old parts untouched. If there are only stem waves, the next line
    // creates empty parts, so that the rest needs no special case.
    if (!m_OldParts && stems.empty()) return;
    SOldParts& old = GetOldParts();
    if (!Params) Params = new CBoatParam;
    // What `Params` already has takes precedence; the old part fills a gap. The sails and the tree
    // to follow work the other way round: if the old boat has them, they replace those in
    // `Params`.
    const auto moveTo = [](auto& present, auto& former) {
        if (!present) present = former;
    };
    moveTo(Params->OldAnimList, old.Anims);
    moveTo(Params->OldFuncPathMesh, old.Deck);
    moveTo(Params->WindShadow, old.WindShadow);
    moveTo(Params->OldTeamManagerModel, old.Team);
    moveTo(Params->TeamMateModelFid, old.MateModel);
    if (old.TreeToFollowId.IsAssigned()) Params->TeamMateTreeToFollowId = old.TreeToFollowId;
    if (Params->StemWaves.empty()) Params->StemWaves = std::move(stems);
    if (!old.Sails.empty()) Params->Sails = std::move(old.Sails);
    // The loops below and in `ConvertOldManoeuvres` use each sail without a check, so null entries
    // must go first.
    std::erase(Params->Sails, nullptr);
    for (const CMwNodRef<CBoatSail>& sail : Params->Sails) sail->Param = Params.Get();
    // Needs the sails already in `Params` and `m_OldParts` still alive, hence its place between
    // the two.
    ConvertOldManoeuvres();
    Params->OnArchiveRead();
    m_OldParts = nullptr;
}

// Hands the manoeuvres of the old flat list to the sails by position. Each listed type has four
// places in a row: for Code0, which starts at 8, the manoeuvre PrepareHaulDown is at 11. Sails of
// other types, such as the main sail, keep what they have.
void CSceneToyBoat::ConvertOldManoeuvres()
{
    constexpr std::pair<EBoatSailType, size_t> kFirst[] = { { EBoatSailType::Spi, 0 },
                                                            { EBoatSailType::Genoa, 4 },
                                                            { EBoatSailType::Code0, 8 },
                                                            { EBoatSailType::StaySail, 12 } };
    const auto& manoeuvres = m_OldParts->Manoeuvres;
    for (const CMwNodRef<CBoatSail>& sail : Params->Sails)
        for (const auto& [type, first] : kFirst) {
            if (sail->SailType != type) continue;
            size_t index = first;
            for (auto* manoeuvre : { &sail->ManoeuvreHaulUp, &sail->ManoeuvreHaulDown, &sail->ManoeuvrePrepareHaulUp,
                                     &sail->ManoeuvrePrepareHaulDown }) {
                // If the list is too short, or the entry is null or of another class, the sail
                // keeps its own manoeuvre.
                auto* const old =
                    index < manoeuvres.size() ? dynamic_cast<CManoeuvre*>(manoeuvres[index].Get()) : nullptr;
                if (old) *manoeuvre = old;
                // Counts on even if nothing was found, so that a gap does not shift the manoeuvres
                // after it.
                ++index;
            }
        }
}

// Puts the boat back to its start: motion, tiller, sails and the received states. A running change
// is cleared before the head sail is taken away, and afterwards the boat has no head sail.
void CSceneToyBoat::ResetSailing()
{
    m_Motion = {};
    TillerTargetAngle = 0;
    m_HeadSailChange.Clear();
    m_HeadSailChange.HeadSail = nullptr;
    for (const CMwNodRef<CBoatSailState>& sail : SailStates) sail->Reset();
    m_Previous = m_Current = {};
    m_ReplayShare = {};
    m_ReceivedLocation = {};
    m_Crew.SkipWalksInNextUpdate();
}

// Can be called again for a boat that is already in the scene. The old waves and wind shadow are
// removed first, because the references to them are replaced below and they would otherwise stay
// in the scene.
void CSceneToyBoat::EdBoatCreate()
{
    if (IsInScene) RemoveWavesAndWindShadow();
    m_IsBuiltFromParams = true;
    if (!Params) Params = new CBoatParam;
    // A failed preparation is logged if it gives a reason, but the boat is built all the same.
    if (CFastString error; !Params->Prepare(&error) && !error.empty()) Log(error);
    // Each boat needs its own copy, because a wind shadow is tied to one object in the scene while
    // `Params` may serve several boats.
    WindShadow = Params->WindShadow ? CloneNodViaArchive(*Params->WindShadow) : nullptr;
    MakeStems();
    RetrieveSounds();
    BindModel();
    if (IsInScene) AddWavesAndWindShadow();
}

void CSceneToyBoat::MakeStems()
{
    m_Stems.clear();
    if (!StemWavesVisible) return;
    for (const CMwNodRef<CSceneToyStem>& model : Params->StemWaves) {
        if (!model) continue;
        // The nods collected here are passed to the clone as shared, so that they are not
        // duplicated with each stem wave.
        std::vector<CMwNod*> shared;
        model->CollectReferencedNods(shared);
        const CMwNodRef<CSceneToyStem> stem = CloneNodViaArchive(*model, shared);
        if (!stem) continue;
        // The copies are made anew from `Params`, so saving them with the scene would be
        // redundant.
        stem->IsSavedWithScene = false;
        stem->Followed = this;
        m_Stems.push_back(stem);
    }
}

void CSceneToyBoat::SetSolid(CPlugSolid* solid)
{
    // The crew was added to the old solid, so it is cleared while that solid is still in place.
    m_Crew.Clear();
    CSceneToy::SetSolid(solid);
    // `BindModel` uses `Params` without a check and so has to wait until the boat is prepared.
    if (IsPrepared()) BindModel();
}

// Measures the hull, finds the trees of the sails in the solid, and adds the crew to it.
void CSceneToyBoat::BindModel()
{
    // Remembers the type and not the state, because the states are about to be replaced. Further
    // down, the new state of the same type becomes the head sail.
    const EBoatSailType headSail =
        m_HeadSailChange.HeadSail ? m_HeadSailChange.HeadSail->GetType() : EBoatSailType::None;
    // The change and the crew are cleared before the states and the trees they work with are
    // renewed.
    m_HeadSailChange.Clear();
    m_Crew.Clear();
    SailStates.clear();
    const CPlugSolid* const solid = GetSolid();
    m_Hull = {};
    if (solid) m_Hull.Measure(*solid);
    RealBoatLength = m_Hull.Length;
    RealBoatWidth = m_Hull.Width;
    for (const CMwNodRef<CBoatSail>& sail : Params->Sails) {
        if (!sail) continue;
        const CMwNodRef<CBoatSailState>& state = SailStates.emplace_back(new CBoatSailState(sail.Get()));
        // A sail whose trees are missing is reported but stays in the list, so it can still be
        // found and requested.
        if (solid && !state->Bind(*solid)) Log("The boat's model has no trees for a sail: " + sail->SailId.GetText());
    }
    m_MainSail = FindSailState(EBoatSailType::MainSail);
    m_HeadSailChange.HeadSail = FindSailState(headSail);
    // The main sail and the kept head sail are up at once, without a manoeuvre. The other new
    // states start as Down.
    for (CBoatSailState* state : { m_MainSail.Get(), m_HeadSailChange.HeadSail.Get() })
        if (state) state->SailState = EBoatSailState::Up;
    if (!solid || !solid->GetTree() || !TeamMatesVisible || !Params->TeamDesc) return;
    // The model of the crew is loaded at this late point, when it is certain that a crew is wanted
    // and can be placed.
    if (const CPlugSolid* mate = Params->TeamMateModelFid.GetOrLoad(); mate && mate->GetTree())
        m_Crew.Build(*Params->TeamDesc, *mate->GetTree(), *solid);
}

// Returns the first state of the type, or null if there is none. None is handled separately,
// because a state without a sail also reports that type and would otherwise be found.
CBoatSailState* CSceneToyBoat::FindSailState(EBoatSailType type) const
{
    if (type == EBoatSailType::None) return nullptr;
    const auto state = std::ranges::find(SailStates, type, [](const auto& each) { return each->GetType(); });
    return state == SailStates.end() ? nullptr : state->Get();
}

// Requires that the boat is in a scene. The wind shadow learns which object it belongs to before
// it enters the scene.
void CSceneToyBoat::AddWavesAndWindShadow()
{
    if (WindShadow) {
        WindShadow->SetSceneObject(this);
        WindShadow->OnAddedToScene(*Scene);
    }
    for (const CMwNodRef<CSceneToyStem>& stem : m_Stems) Scene->AddObject(*stem);
}

// The objects are kept, so the same ones can be added again later.
void CSceneToyBoat::RemoveWavesAndWindShadow()
{
    if (WindShadow) WindShadow->OnRemovedFromScene();
    for (const CMwNodRef<CSceneToyStem>& stem : m_Stems) stem->RemoveFromScene();
}

void CSceneToyBoat::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    // Starts the clock at the entry, so that the time before it does not count as part of the
    // first frame.
    m_LastFrameTime = MwGetTime(EMwClock::Game);
    ResetSailing();
    AddWavesAndWindShadow();
    m_Sea = CSceneToySea::FindIn(*Scene);
}

void CSceneToyBoat::OnRemovedFromScene()
{
    // Undoes the boat's own additions before the base class takes the boat out of the scene.
    RemoveWavesAndWindShadow();
    RemoveWindIndicator();
    m_Sea = nullptr;
    CSceneToy::OnRemovedFromScene();
}

void CSceneToyBoat::SetIsVisible(bool isVisible)
{
    CSceneToy::SetIsVisible(isVisible);
    if (!IsInScene) return;
    // The name sign is an ordinary linked object, found by its id. A boat without one, or with a
    // link of another class, is simply passed over.
    if (const u32 link = FindLinkByObjectId(CMwId("VehicleName")); link != kNoPlace)
        if (auto* name = dynamic_cast<CSceneMobil*>(GetLinks()[link]->Object.Get())) name->SetIsVisible(isVisible);
    for (const CMwNodRef<CSceneToyStem>& stem : m_Stems) stem->SetIsVisible(isVisible);
}

// Refuses the main sail, which is not a head sail. None is passed on as null, and the return value
// tells whether the request was accepted.
bool CSceneToyBoat::RequestSail(EBoatSailType type)
{
    return type != EBoatSailType::MainSail && m_HeadSailChange.Request(FindSailState(type));
}

// Requests the sail with which the boat gets ahead best against the wind. Does nothing if that is the main sail, or
// while a manoeuvre is running.
void CSceneToyBoat::ChangeSail()
{
    if (m_HeadSailChange.IsRunning()) return;
    EBoatSailType best = EBoatSailType::None;
    float bestVmg = 0;
    for (const CMwNodRef<CBoatSailState>& state : SailStates) {
        const float vmg = state->Sail ? state->Sail->GetBestUpwindVmg(m_Motion.Wind.Tws) : 0;
        // A sail has to beat the best so far, so the first one wins a tie, and one with a value of
        // 0 is not chosen. With 2.8 followed by 3.1, the second is taken.
        if (vmg <= bestVmg) continue;
        bestVmg = vmg;
        best = state->GetType();
    }
    // If the main sail is best, `RequestSail` turns the request down, and the present head sail
    // stays.
    RequestSail(best);
}
