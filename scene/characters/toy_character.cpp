/*
 * Links a scene object to the visuals that CSceneMgrCharVis owns, so that its place, velocity and
 * eye position come from the state in those visuals. On entering a scene the toy can have the
 * manager create an instance, and on leaving it gives that instance back. In between, the getters
 * for place and velocity go through GetCharVis and fall back to the object's own values when it
 * returns null. SetLocation works the other way: it writes into the state and, after a turn, into
 * the animation.
 */
#include "scene/characters/toy_character.h"

#include "core/chunk_rows.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/mobil_owner.h"
#include "scene/scene.h"

// clang-format off
MW_CLASS_TABLE(CSceneToyCharacter) = {
    .ClassId = 0x0A401000,
    .Factory = MwNew<CSceneToyCharacter>,
    .Members = {
        NODE(CharVisModelHandle, CSceneCharVisModelHandle),
        NODE(CharPhyModel, CMwRefBuffer),
    },
    .Chunks = { // older files hold these chunks, but their values are not used
        {0x000, kReadOnly, RUNS(CFastBuffer<OldNod> parts; archive.DoUnversionedNodList(&parts))},
        {0x001, kReadOnly, STORES(OldNod())},
        {0x002, kReadOnly},
        {0x003, kReadOnly, VERSIONED(1, DoFields(archive, OldNods<2>()))},
    },
};
// clang-format on

SCharVisInstance* CSceneToyCharacter::GetCharVis() const
{
    // The manager owns the instance, so the raw pointer is good only while the manager exists and
    // belongs to a scene. Read m_CharVis through this check.
    return m_Manager && m_Manager->GetScene() ? m_CharVis : nullptr;
}

void CSceneToyCharacter::SetCharVis(CSceneMgrCharVis& manager, SCharVisInstance* charVis)
{
    m_Manager = &manager;
    m_CharVis = charVis;
}

CPlugCharPhyModel* CSceneToyCharacter::GetPhyModel() const
{
    return CharPhyModel ? dynamic_cast<CPlugCharPhyModel*>(CharPhyModel->GetAt(0)) : nullptr;
}

const GmIso4* CSceneToyCharacter::GetLocationPtr(const CSceneSector* sector) const
{
    const SCharVisInstance* const charVis = GetCharVis();
    if (!charVis) return CSceneToy::GetLocationPtr(sector);
    // Only the position is refreshed; the rotation does not follow the character's aim. The result
    // points into this object, and the next call overwrites it.
    m_Location.Transl = charVis->State.Pos;
    return &m_Location;
}

GmVec3 CSceneToyCharacter::GetVisVelocity() const
{
    const SCharVisInstance* const charVis = GetCharVis();
    return charVis ? charVis->State.Vel : CSceneToy::GetVisVelocity();
}

GmIso4 CSceneToyCharacter::GetEyeLocation() const
{
    const SCharVisInstance* const charVis = GetCharVis();
    if (!charVis) return GetLocation();
    const SCharVisViewOffset& view = charVis->View;
    const SSceneCharVisState& state = charVis->State;
    return { GmMat3().RotateZ(view.Roll).RotateX(state.Pitch + view.Pitch).RotateY(state.Yaw + view.Yaw),
             state.Pos + view.Pos };
}

GmIso4 CSceneToyCharacter::GetFeetLocationWithAim() const
{
    const SCharVisInstance* const charVis = GetCharVis();
    if (!charVis) return GetLocation();
    const float yaw = charVis->State.Yaw;
    const GmVec3 ahead = GetLookDirection(yaw, charVis->State.Pitch);
    return { GmMat3().SetFromDirSide(ahead, { std::cos(yaw), 0, -std::sin(yaw) }), charVis->State.Pos };
}

void CSceneToyCharacter::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    SCharVisInstance* const charVis = GetCharVis();
    if (!charVis) return CSceneToy::SetLocation(location, sector);
    SSceneCharVisState& state = charVis->State;
    const GmVec3 ahead = location.GetAxisZ();
    const float yaw = std::atan2(ahead.x, ahead.z);
    const bool hasTurned = yaw != state.Yaw;
    // Both positions change together, so that the jump leaves no difference between the previous
    // state and this one.
    state.Pos = charVis->Previous.Pos = location.Transl;
    state.Yaw = yaw;
    // Positive pitch looks down: an axis of (0, -1, 0) gives atan2(1, 0), a quarter turn, and yaw
    // 0. Any roll in `location` is lost.
    state.Pitch = std::atan2(-ahead.y, std::hypot(ahead.x, ahead.z));
    SAnimChar* const link = hasTurned ? charVis->GetAnimLink() : nullptr;
    if (!link) return;
    link->Inputs.Pos = state.Pos;
    link->Inputs.AimYaw = state.Yaw;
    link->Inputs.AimPitch = state.Pitch;
    charVis->AnimManager->ResetAnimChar(*link);
}

void CSceneToyCharacter::GetBBox(GmBoxAligned* box) const
{
    const CPlugCharPhyModel* const model = GetPhyModel();
    *box = {};
    if (model) box->SetMinMax({ -0.5f, 0, -0.5f }, { 0.5f, model->EyesHeight, 0.5f });
}

void CSceneToyCharacter::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    auto* const manager = Scene->GetManager<CSceneMgrCharVis>();
    if (!AutoCharVis || !manager || !CharVisModelHandle) return;
    EnsureAudioGroup(&CharVisSlot);
    const SSceneCharVisState rested{ .StaminaRatio = 1 };
    SetCharVis(*manager, manager->CreateInstance(*CharVisModelHandle, rested, CharVisSlot, GetPhyModel(), *this));
}

void CSceneToyCharacter::OnRemovedFromScene()
{
    // This must come before the base class call, because the toy has to be in the scene while its
    // instance lasts. Visuals that other code created are not removed here, only forgotten.
    if (SCharVisInstance* charVis = GetCharVis(); charVis && AutoCharVis) m_Manager->RemoveInstance(charVis);
    m_CharVis = nullptr;
    CSceneToy::OnRemovedFromScene();
}

bool CSceneToyCharacter::ReadState(CClassicBuffer& first, CClassicBuffer& second, u32 version)
{
    SCharPhyNetState state;
    return state.Read(first, version) && state.Read(second, version);
}
