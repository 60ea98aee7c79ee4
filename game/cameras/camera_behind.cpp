#include "game/cameras/camera_behind.h"

#include "core/gm/gm_real.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/characters/solid_scenery.h"
#include "scene/vehicles/vehicle.h"

CCameraBehind::CCameraBehind(float scale) : m_Scale(scale)
{
    m_DefaultModel->Up = 3;
    m_DefaultModel->Far = 8;
    m_DefaultModel->DefaultFov = DefaultFov;
    IsFollowing = true;
    RelativeFollowedPos = GmVec3{ 0, m_DefaultModel->Up, -m_DefaultModel->Far } * scale;
}

void CCameraBehind::SetFollowedMobilId(u32 id)
{
    if (id != FollowedGameMobilId) Reset();
    CGameControlCamera::SetFollowedMobilId(id);
}

void CCameraBehind::GetDesc(SCameraDesc* desc) const
{
    CGameControlCamera::GetDesc(desc);
    m_CharacterCamera->GameScene = GameScene;
    m_CharacterCamera->FollowedGameMobilId = FollowedGameMobilId;
    m_CharacterCamera->GetDesc(desc); // does nothing unless a character is followed
}

const CPlugVehicleCameraRace3Model& CCameraBehind::GetModel(const CSceneMobil& car) const
{
    const CPlugVehiclePhyModel* const vehicle = static_cast<const CSceneVehicle&>(car).PhyModel.Get();
    const CPlugVehicleCarPhyTuning* const tuning = vehicle ? vehicle->GetCarTuning() : nullptr;
    const bool hasModel = tuning && !tuning->CameraModels.empty() && tuning->CameraModels[0];
    return hasModel ? *tuning->CameraModels[0] : *m_DefaultModel;
}

void CCameraBehind::Update(u32, float period)
{
    if (!FollowMobil()) return;
    const CSceneMobil* const mobil = FindSceneMobil(FollowedGameMobilId);
    const SVehicleVis* const vis = CSceneVehicle::FindVis(mobil);
    if (!vis) return;
    const SVehicleVisState& car = vis->CurState;
    const CPlugVehicleCameraRace3Model& model = GetModel(*mobil);
    const bool hasJumped = std::exchange(m_TeleportCount, car.TeleportCount) != car.TeleportCount;
    // A film that runs backwards shows each moment as if it had just begun.
    const bool isNew = std::exchange(m_IsNew, false) || hasJumped || period < 0;
    // Returns the share of a change that the camera makes in this frame.
    const auto getShare = [&](float speed) { return isNew ? 1 : ClampReal(1 - std::exp(-speed * period), 0, 1); };

    // On rough ground, the wheels of a driving car leave the ground for moments. The camera then follows the car less
    // and less, because it must not turn over with the car.
    constexpr float kHop = 0.3f; // in seconds: a car that is in the air for longer flies
    m_AirTime = car.HasWheelContact() ? 0 : isNew ? kHop : m_AirTime + period;
    // Only a fast car drives on walls and upside down. A slow one lies there.
    const bool isDriving =
        m_AirTime < kHop && (car.Location.GetAxisY().y > 0.5f || Length(car.Velocity) > SpeedFromKmh(model.MinSpeed));
    GmMat3 view = car.Location;
    if (!isDriving) { // The camera does not turn over with the car. It keeps its heading, and gets upright.
        if (!isNew) view.SetFromQuat(m_View);
        view.SetFromUpDir({ 0, 1, 0 }, view.GetAxisZ() - view.GetAxisY() * view.GetAxisZ().y);
    }
    const GmQuat wanted = GmQuat().SetFromMat3(view);
    const float share = getShare(isDriving ? model.SlerpSpeed * std::max(1 - 2 * m_AirTime / kHop, 0.f)
                                           : model.SlerpSpeedFlyingBehavior);
    // Limits how fast the camera goes round a car that has landed backwards, so that the player does not lose track.
    constexpr float kFastest = 4; // in radians per second
    const float angle = 2 * std::acos(std::min(std::fabs((wanted * m_View.Conjugate()).w), 1.f));
    m_View.Slerp(m_View, wanted, isNew ? 1 : std::min(share, kFastest * period / angle)).Normalize();
    view.SetFromQuat(m_View);

    constexpr float kFarthest = 1000; // files may hold any values
    const float height = ClampReal(model.Up * m_Scale, 0, kFarthest);
    m_Distance += (ClampReal(model.Far * m_Scale, 0, kFarthest) - m_Distance) *
                  getShare(model.RadiusDamperKi / model.RadiusDamperKa);
    const GmVec3 up = view.GetAxisY(), ahead = view.GetAxisZ(), ground = car.Location.Transl;
    const GmVec3 middle = GmVec3{ 0, 0.7f, 0 }.MultIso4(car.Location);
    GmVec3 place = ground + up * height - ahead * m_Distance;
    const GmVec3 freeWay = GetFreeWay(kSolidScenery, 0.3f, middle, place - middle);
    // Without any free way, the car itself is in the scenery, as in a film on a map that has been changed.
    if (freeWay != GmVec3()) {
        // The camera rises before a wall, because it would be in the car otherwise. Later it glides back from here.
        const float rise = Dot(place - middle - freeWay, up);
        place = middle + freeWay;
        place += GetFreeWay(kSolidScenery, 0.2f, place, up * rise);
        m_Distance = Dot(ground - place, ahead);
    }
    m_Desc.Location.SetFromDirSide(ground + up * (height * model.LookAtFactor) - place, view.GetAxisX());
    m_Desc.Location.Transl = place;
    Fov = model.DefaultFov;
}
