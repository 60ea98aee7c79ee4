/*
 * Connects a car to the two managers that do the work for it: one simulates it, the other shows
 * it. OnAddedToScene asks each of them for its part of the car, and OnRemovedFromScene gives both
 * back. In between, the methods look for the physics first, then for the visual, and fall back to
 * the base class or a neutral value if neither is there. States for recordings and other players
 * pass through the visual and its sampler.
 */
#include "scene/vehicles/vehicle_car.h"

#include "core/stream.h"
#include "hms/item.h"
#include "hms/physics/dyna_zone.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/mobil_owner.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

// clang-format off
MW_CLASS_TABLE(CSceneVehicleCar) = {
    .ClassId = 0x0A02B000,
    .Factory = MwNew<CSceneVehicleCar>,
    .Members = {
        VALUE(float, CurSteer, .Access = kRead, .Min = -1, .Max = 1, GET(GetCurSteer)),
        VALUE(s32, CurGear, .Access = kRead, GET(GetCurGear)),
        VALUE(float, WantsReverseGearSmoothed, .Access = kRead, GET(GetWantsReverse)),
        VALUE(bool, IsDeclutching, .Access = kRead, GET(GetIsDeclutching)),
        VALUE(float, CurRPM, .Access = kRead, GET(GetCurRPM)),
        VALUE(float, FrontSpeed, .Access = kRead, GET(GetFrontSpeedForTools)),
        VALUE(ECarBurnout, BurnoutMode, .Access = kRead, GET(GetBurnoutMode)),
        VALUE(bool, UseRawInputs, GET(GetUseRawInputs), SET(SetUseRawInputs)),
        VALUE(u32, TurboRoulettePeriodMs, GET(GetTurboRoulettePeriod), SET(SetTurboRoulettePeriod)),
    },
    .Chunks = {
        {0x000, kReadOnly}, {0x001, kReadOnly}, {0x002, kReadOnly}, {0x003, kReadOnly}, {0x004, kReadOnly},
        {0x005, kReadOnly}, {0x006, kReadOnly}, {0x007, kReadOnly}, {0x008, kReadOnly}, {0x009, kReadOnly},
        {0x00A, kReadOnly}, {0x00B, kReadOnly}, {0x00C, kReadOnly}, {0x00D, kReadOnly}, {0x00E, kReadOnly},
        {0x00F, kReadOnly}, {0x010, kReadOnly}, {0x011, kReadOnly}, {0x012, kReadOnly}, {0x013, kReadOnly},
        {0x014, kReadOnly},
    },
};
// clang-format on

void CSceneVehicleCar::OnAddedToScene()
{
    CSceneVehicle::OnAddedToScene();
    CScenePhy* const physics = Scene->ScenePhy.Get();
    // The kind of control is read here, so it must be set before the car enters the scene. A car
    // without physics is still shown below.
    if (GetControlKind() == EControl::Physics && PhyModel && physics && physics->MgrVehiclePhy) {
        m_PhyManager = physics->MgrVehiclePhy.Get();
        m_CarPhy = m_PhyManager->CreateCar(*PhyModel, m_Inputs, nullptr, this);
    }
    EnsureAudioGroup(&VisParams.Sound.AudioGroupId);
    // This comes after CreateCar, because the visual is given the physics of the car.
    if (auto* visuals = Scene->GetManager<CSceneMgrVehicleVis>()) {
        m_Vis = visuals->AddVehicle(
            { VisParams, VehicleVisModelhandle.Get(), PhyModel.Get(), GetCarPhy(), GetControlKind(), *this, {} });
        // The visual gets the address of `m_Vis`, since this class never clears that pointer
        // itself. It must read null once the visual is gone, even if the manager of the visuals
        // goes before the car.
        m_Vis->Slot = &m_Vis;
    }
    // The reset comes last, when both the physics and the visual exist, so that both start from
    // the same state.
    ResetState(true);
    Item->SetSolidNotPickable();
}

void CSceneVehicleCar::OnRemovedFromScene()
{
    // The visual goes first, because it was given the physics that is destroyed next.
    if (auto* visuals = Scene->GetManager<CSceneMgrVehicleVis>()) visuals->RemoveVehicle(m_Vis);
    if (m_PhyManager) m_PhyManager->DestroyCar(m_CarPhy);
    // `m_CarPhy` keeps its old value. GetCarPhy returns null from here on because the manager is
    // null.
    m_PhyManager = nullptr;
    CSceneVehicle::OnRemovedFromScene();
}

CHmsZone* CSceneVehicleCar::GetZone() const
{
    if (!m_Vis) return CSceneVehicle::GetZone();
    return Scene ? Scene->GetDefaultZone() : nullptr;
}

const GmIso4* CSceneVehicleCar::GetLocationPtr(const CSceneSector* sector) const
{
    return m_Vis ? &m_Vis->CurState.Location : CSceneVehicle::GetLocationPtr(sector);
}

void CSceneVehicleCar::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    if (const CSceneVehicleCarPhy* car = GetCarPhy(); car && car->Body) {
        car->Body->SetLocation(location);
        // Both locations are set, so that the collision item does not seem to have travelled from
        // its old place to the new one.
        if (car->CollItem) car->CollItem->Location = car->CollItem->PrevLocation = location;
    }
    // The location of the base class is set only without a visual, which matches where
    // GetLocationPtr reads it.
    if (m_Vis)
        m_Vis->SetLocation(location);
    else
        CSceneVehicle::SetLocation(location, sector);
}

void CSceneVehicleCar::ResetState(bool isFull)
{
    if (GetCarPhy()) m_CarPhy->Reset();
    CSceneVehicle::ResetState(isFull);
}

void CSceneVehicleCar::SetPhysicsFrozen(bool isFrozen)
{
    if (GetCarPhy()) m_CarPhy->IsFrozen = isFrozen;
}

void CSceneVehicleCar::SetNoEngine(bool hasNone)
{
    if (GetCarPhy()) m_CarPhy->NoEngine = hasNone;
}

void CSceneVehicleCar::SetUseRawInputs(bool isRaw)
{
    if (GetCarPhy()) m_CarPhy->UseRawInputs = isRaw;
}

float CSceneVehicleCar::GetFrontSpeedKmh() const
{
    // The speed of the body is preferred, as the visual follows the physics only when it is
    // updated.
    if (const CSceneVehicleCarPhy* car = GetCarPhy(); car && car->Body)
        return SpeedToKmh(car->Body->GetLocalLinearVelocity().z);
    return m_Vis ? SpeedToKmh(m_Vis->CurState.FrontSpeed) : 0;
}

// Returns 0 below 2 km/h, and so also for a car that drives backwards.
float CSceneVehicleCar::GetFrontSpeedForTools() const
{
    const float speed = GetFrontSpeedKmh();
    return speed < 2 ? 0 : speed;
}

// For a simulated car this is the clock of the physics, otherwise the first time in the sampler of
// the visual. It is 0 if there is neither.
u32 CSceneVehicleCar::GetStateTime() const
{
    if (GetCarPhy()) {
        const CHmsDynaZone* const zone = Scene && Scene->ScenePhy ? Scene->ScenePhy->MgrDynamics.Get() : nullptr;
        return zone ? zone->Time : 0;
    }
    return m_Vis && m_Vis->Sampler ? m_Vis->Sampler->Times[0] : 0;
}

// Sets `time` even if it returns false because the car has no visual.
bool CSceneVehicleCar::WriteState(CClassicBufferMemory& buffer, u32* time, u32 format)
{
    *time = GetStateTime();
    return m_Vis && m_Vis->WriteSample(buffer, ECarSampleFormat(format));
}

bool CSceneVehicleCar::ReadState(const SSample& sample, const SSample* next, u64 nowNs, u32 version)
{
    return m_Vis && m_Vis->ReadSamples(sample, next, nowNs, version);
}

// Takes one sample out of a message. If the format is unknown or the sample is cut off, it returns
// false and leaves the position of the buffer as it was.
bool CSceneVehicleCar::ConsumeSample(const SSample& sample, u32 format)
{
    const bool isFull = ECarSampleFormat(format) == ECarSampleFormat::Full;
    if (!isFull && ECarSampleFormat(format) != ECarSampleFormat::Compact) return false;
    const EVehicleStateKind kind = isFull ? EVehicleStateKind::Full : EVehicleStateKind::Compact;
    const u32 end = sample.Buffer.GetPosition() + GetCarSampleSize(isFull ? 0 : 1);
    if (end > sample.Buffer.GetSize()) return false;
    if (m_Vis && m_Vis->Sampler)
        m_Vis->Sampler->ReceivedStates.AddState(sample.Buffer, sample.Time, kind, Scene->GetTime());
    // The position is set from `end`, so it is right whether or not AddState has read from the
    // buffer. A car without a sampler skips the sample in the same way, and the rest of the
    // message can still be read.
    sample.Buffer.SetPosition(end);
    return true;
}
