#include "game/cameras/character_cameras.h"

#include "game/scene/game_scene.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/solid_scenery.h"
#include "scene/characters/toy_character.h"
#include "scene/scene3d.h"

MW_CLASS_TABLE(CGameControlCameraFirstPerson) = {
    .ClassId = 0x03041000,
    .Factory = MwNew<CGameControlCameraFirstPerson>,
};

MW_CLASS_TABLE(CGameControlCameraThirdPerson) = {
    .ClassId = 0x03042000,
    .Factory = MwNew<CGameControlCameraThirdPerson>,
};

// Returns the factor for the angle of the view, which gets smaller while the character zooms in.
static float GetZoomFactor(const SCharVisInstance& character)
{
    const CFuncKeysReal* const curve =
        character.PhyModel ? character.PhyModel->CameraZoomingEffectFovCoeffFromTime.Get() : nullptr;
    if (!curve || curve->GetKeyCount() == 0) return 1;
    const SFastKeyTimes times = curve->GetTimes();
    return curve->Evaluate(float(character.State.ZoomRatio) / 65535 * times[times.size() - 1]);
}

// Returns the distance of the near plane. It is so short that the corners of the plane stay within the character. No
// wall enters the character, so the plane never cuts a wall open.
static float GetNearZ(float radius, float fov, float aspect)
{
    const float y = std::tan(fov * (kPi / 360)), x = y * aspect;
    return 0.98f * radius / std::sqrt(1 + y * y + x * x);
}

void CGameControlCameraFirstPerson::Update(u32, float)
{
    FollowMobil();
    const CSceneMobil* const mobil = FindSceneMobil(FollowedGameMobilId);
    if (!mobil) return;
    FollowedPlayerIndex = kNoPlayerIndex;
    const auto* const toy = NodAs<CSceneToyCharacter>(mobil);
    if (!toy) return; // a mobil that is no character keeps the view that FollowMobil has set
    const SCharVisInstance* const character = toy->GetCharVis();
    if (!character) return;
    m_Desc.Location = toy->GetEyeLocation();
    Fov = character->View.Scale * character->View.Fov * GetZoomFactor(*character);
    FollowedPlayerIndex = u8(character->State.Id >> 20);
    NearZ =
        GetNearZ(character->ModelHandle->Model->VisualVCylinderRadius, Fov, GameScene->GetScene()->GetMaxViewRatio());
}

void CGameControlCameraThirdPerson::GetDesc(SCameraDesc* desc) const
{
    constexpr float kDistance = 3.5f, kBallRadius = 0.2f;
    const auto* const toy = NodAs<CSceneToyCharacter>(FindSceneMobil(FollowedGameMobilId));
    const SCharVisInstance* const character = toy ? toy->GetCharVis() : nullptr;
    if (!character) return;
    const SSceneCharVisState& state = character->State;
    const SCharVisViewOffset& view = character->View;
    SCameraFreeKey eye = { state.Pos + view.Pos, state.Pitch, state.Yaw + view.Yaw };
    eye.Position +=
        GetFreeWay(kSolidScenery, kBallRadius, eye.Position, GetLookDirection(eye.Yaw, eye.Pitch) * -kDistance);
    desc->Location = eye.GetLocation();
    const CCurveRef* const curve = character->PhyModel ? &character->PhyModel->CamTpsFovFromHSpeed : nullptr;
    if (curve && *curve && (*curve)->GetKeyCount())
        desc->Lens.Fov = (*curve)->Evaluate(std::hypot(state.Vel.x, state.Vel.z) * float(kKmhPerMps)) * view.Scale;
}
