/*
 * Plays a recorded ghost, a vehicle or a character, inside a clip. OnAttach adds the ghost to the
 * game scene and keeps the resulting copy, OnInstall and OnUninstall put that copy into the scene
 * and take it out, and Apply moves it to the clip's time. OnDetach undoes OnAttach and also serves
 * the destructor. When there is no copy, these methods do nothing.
 */
#include "game/clips/blocks/ghost.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "game/replays/ghost_character.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "scene/characters/toy_character.h"
#include "scene/mobil_owner.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockGhost) = {
    .ClassId = 0x030E5000,
    .Factory = MwNew<CGameCtnMediaBlockGhost>,
    .Members = {
        NODE(GhostModel, CGameGhost),
        FIELD(StartOffset),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.StartTime, it.EndTime, it.GhostModel)},
        {0x001, kReadOnly, STORES(it.StartTime, it.EndTime, it.GhostModel, it.StartOffset)},
        {0x002, kSaved, [](Self& it, CClassicArchive& archive) {
            // This is the version that is saved. Loading replaces it by the file's own, so for
            // version 0 both NoLight and ForceTeamColor keep their values.
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.StartTime, it.EndTime, it.GhostModel, it.StartOffset, it.NoDamage);
            if (version >= 1) DoFields(archive, it.NoLight);
            if (version >= 2) DoFields(archive, it.ForceTeamColor);
        }},
        {0x003, kSaved | kSkippable, STORES(it.IsFromMapClip)},
    },
};
// clang-format on

CGameCtnMediaBlockGhost::~CGameCtnMediaBlockGhost() { OnDetach(); }

// The result is null if GhostModel is empty or another kind of ghost, and OnAttach then adds
// nothing.
CGameCtnGhost* CGameCtnMediaBlockGhost::GetRaceGhost() const { return NodAs<CGameCtnGhost>(GhostModel.Get()); }

CGameMobil* CGameCtnMediaBlockGhost::GetSceneGhost() const
{
    return m_GhostCopy ? m_GhostCopy->SceneGhost.Get() : nullptr;
}

void CGameCtnMediaBlockGhost::OnAttach()
{
    const CGameCtnMediaContext* const owner = GetContext()->Owner.Get();
    const CGameCtnGhost* const ghost = GetRaceGhost();
    if (!ghost || !owner || !owner->GameScene) return;
    const bool isBenchPlayer = owner->IsBenchmark && ghost->Driver.Nickname == u"*Bench_LocalPlayer*";
    // The first match wins: a block whose owner is both shooting and editing gets 9, not 8.
    const s32 usage = isBenchPlayer ? 1 : owner->IsShooting ? 9 : owner->IsEditing ? 8 : 4;
    m_Game = owner->GameScene.Get();
    m_GhostCopy = &CSceneGhosts::Of(*m_Game).Add(*ghost, usage);
    // Only character ghosts need the rest. For others m_Character stays empty, which is how Apply
    // tells the two apart.
    if (ghost->GetSamples().ClassId != ClassIdOf<CSceneToyCharacter>) return;
    m_Character = std::make_shared<CGhostCharacter>(*ghost);
    m_ReservedPlayerId = CSceneGhosts::Of(*m_Game).ReservePlayerId();
}

void CGameCtnMediaBlockGhost::OnDetach()
{
    // The copy and the player id are given back while m_Game is still known, and the members are
    // cleared afterwards. A second call, such as the one from the destructor, finds no copy and
    // skips this part.
    if (m_GhostCopy && m_Game) {
        CSceneGhosts::Of(*m_Game).Remove(*m_GhostCopy);
        CSceneGhosts::Of(*m_Game).ReleasePlayerId(m_ReservedPlayerId);
    }
    m_GhostCopy = nullptr;
    m_Character = nullptr;
    m_ReservedPlayerId = CSceneGhosts::kNoPlayer;
    m_Game = nullptr;
}

void CGameCtnMediaBlockGhost::OnInstall()
{
    if (m_GhostCopy) m_GhostCopy->AddToScene(0);
}

void CGameCtnMediaBlockGhost::OnUninstall()
{
    if (m_GhostCopy) m_GhostCopy->RemoveFromScene();
}

void CGameCtnMediaBlockGhost::Reattach()
{
    SMediaBlockContext* const context = GetContext();
    if (!context) return;
    // Noted before attaching, because OnAttach makes a new copy of the ghost, which is not in the
    // scene until it is installed again.
    const bool wasInstalled = GetIsInstalled();
    AttachContext(*context);
    if (wasInstalled) Install();
}

void CGameCtnMediaBlockGhost::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    if (const CGameCtnGhost* const ghost = GetRaceGhost()) ghost->CollectFileRefs(files);
}

void CGameCtnMediaBlockGhost::Apply(const SMediaBlockTime& time)
{
    const CGameMobil* const ghost = GetSceneGhost();
    if (!ghost || !ghost->SceneMobil) return;
    const SGhostSamples& samples = m_GhostCopy->GetSamples();
    // The ghost's time at the start of the block is StartOffset. With a start of 10 and an offset
    // of 2, the clip time 11 shows second 3 of the ghost.
    const double seconds = double(time.Time) - (double(StartTime) - StartOffset);
    // Written as a negation so that NaN is refused too, for which each comparison is false. Below
    // 1e9 seconds the nanoseconds stay under 1e18 and fit into 64 bits.
    if (!(std::fabs(seconds) < 1e9)) return; // files may hold any number
    // The samples' start is in milliseconds and is multiplied in 64 bits. A start of 500 and 3
    // seconds give 3,500,000,000 ns.
    const s64 timeNs = (samples.GetCount() != 0 ? samples.GetStartTime() : 0) * 1000000ll + s64(seconds * 1e9);
    if (SSceneVisItemFlags* const flags = FindVisItemFlags(ghost->SceneMobil.Get())) flags->IsLocalPlayer = true;
    if (m_Character) return ShowCharacter(*ghost->SceneMobil, timeNs);
    if (SVehicleVis* const vis = CSceneVehicle::FindVis(ghost->SceneMobil.Get())) vis->NoDamage = NoDamage;
    m_GhostCopy->ReplayAt(timeNs);
    // Follows the replay, so that the visibility and the lights chosen here have the last word.
    ShowVehicle(*ghost->SceneMobil, !HideWhenInactive || GetIsActive());
}

void CGameCtnMediaBlockGhost::ShowCharacter(CSceneMobil& mobil, s64 timeNs)
{
    bool isVisible = !HideWhenInactive || GetIsActive();
    if (auto* const toy = NodAs<CSceneToyCharacter>(&mobil)) {
        // The colour is passed as a pointer into the ghost's copy, and null means that no team
        // colour is forced.
        const CGhostCharacter::SLook look{ m_ReservedPlayerId, SkinFlag, NoLight,
                                           ForceTeamColor ? &m_GhostCopy->Driver.LightTrailColor : nullptr };
        // The character is posed only if it should be seen and a player id could be reserved.
        // Otherwise ShowIfVisible is not called, and the character is hidden below.
        isVisible = isVisible && m_ReservedPlayerId != CSceneGhosts::kNoPlayer &&
                    m_Character->ShowIfVisible(*toy, m_GhostCopy->GetSamples(), timeNs, look);
        if (!isVisible) CGhostCharacter::Hide(*toy);
    }
    // Set last, because ShowIfVisible can still turn the answer to false.
    if (SSceneVisItemFlags* const flags = FindVisItemFlags(&mobil)) flags->IsVisible = isVisible;
}

void CGameCtnMediaBlockGhost::ShowVehicle(CSceneMobil& mobil, bool isVisible) const
{
    mobil.SetIsVisible(isVisible);
    SVehicleVis* const vis = CSceneVehicle::FindVis(&mobil);
    if (!vis) return;
    vis->IsDisplayed = isVisible;
    vis->Display.IsVisible = vis->Display.HasFakeShadow = vis->Display.HasShadow = vis->Display.HasSounds = isVisible;
    // Both states are cleared, since lights left on in one of them could still show.
    if (NoLight) vis->PrevState.LightsOn = vis->NextState.LightsOn = false;
}
