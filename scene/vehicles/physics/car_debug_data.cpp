#include "scene/vehicles/physics/car_debug_data.h"

#include "core/stream.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

namespace {

template <class T, u32 size> bool IsDataValid(const SCarDebugRing<T, size>& ring)
{
    return ring.Last < size && ring.Count <= size;
}

bool IsDataValid(const SCarDebugFrame& frame)
{
    const u32 most = std::size(frame.Wheels.Of);
    return frame.Wheels.Count <= most && frame.DamperLengths.Count <= most && frame.WheelOrientations.Count <= most &&
           frame.PointVelocities.Count <= most && frame.WheelForces.Count <= most;
}

bool IsDataValid(const SCarDebugData& data)
{
    const auto areSound = [](const auto& ring) {
        return IsDataValid(ring) &&
               std::ranges::all_of(ring.Entries, [](const SCarDebugFrame& f) { return IsDataValid(f); });
    };
    return IsDataValid(data.Forces) && IsDataValid(data.Impulses) && IsDataValid(data.Contacts) &&
           IsDataValid(data.FilteredContacts) && areSound(data.StepStatesBeforeCollisions) &&
           areSound(data.StepStatesAfterCollisions);
}

// Fills `list` with what `get` returns for each wheel.
template <class T, class F>
void SetPerWheel(SCarDebugFrame::SPerWheel<T>& list, std::span<const SCarPhyWheel> wheels, const F& get)
{
    list.Count = u32(wheels.size());
    std::ranges::transform(wheels, list.Of, get);
}

GmIso4 GetWheelOrientation(const SCarPhyWheel& wheel)
{
    const GmVec3 &x = wheel.WorldLateral, &z = wheel.WorldForward, y = Cross(z, x);
    return { { x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z }, wheel.Location.Transl };
}

} // namespace

std::unique_ptr<SCarDebugData> SCarDebugData::Load(CClassicBuffer& file)
{
    auto data = std::make_unique<SCarDebugData>();
    file.Read(data.get(), std::min(file.GetSize(), u32(sizeof *data)));
    return IsDataValid(*data) ? std::move(data) : std::make_unique<SCarDebugData>();
}

void SCarDebugData::Reset()
{
    FrameCount = 0;
    std::ranges::fill(Unused1, 0.f);
    Unused2 = 0;
    AdherenceBase = DragForce = ClutchRpm = 0;
    FrictionFlag = DangerZoneStopFlag = 0;
    Acc = InputAccel = AccelBase = ClutchCoef2 = 0;
    cRecentDrivingWheelGroundContact = 0;
    const auto clear = [](auto&... rings) { ((rings.Last = rings.Count = 0), ...); };
    clear(Forces, Impulses, Contacts, FilteredContacts, StepStatesBeforeCollisions, StepStatesAfterCollisions);
}

void CSceneVehicleCarPhy::RecordImpulse(const GmVec3& worldImpulse, const GmVec3& worldPoint, u32 kind)
{
    if (DebugData) DebugData->Impulses.Add() = { DebugData->FrameCount, worldPoint, worldImpulse, kind };
}

void CSceneVehicleCarPhy::RecordContact(const SHmsCollContactInfo& contact, const SCarPhyWheel* wheel, bool isFiltered)
{
    if (!DebugData) return;
    (isFiltered ? DebugData->FilteredContacts : DebugData->Contacts).Add() = {
        DebugData->FrameCount, PointToWorld(contact.PointB), ToWorld(contact.Normal), ToWorld(contact.PushOut),
        IndexOf(wheel),
    };
}

void CSceneVehicleCarPhy::RecordFrame()
{
    if (!DebugData) return;
    SCarDebugData& data = *DebugData;
    SCarDebugFrame& frame = data.StepStatesAfterCollisions.Add();
    frame.Frame = data.FrameCount++;
    frame.Location = Body->Location;
    frame.LinearVelocity = Body->LinearVelocity;
    frame.AngularVelocity = Body->AngularVelocity;
    frame.GroundContact = GroundContact;
    frame.GroundRight = GroundRight;
    frame.GroundNormal = GroundNormal;
    frame.GroundForward = GroundForward;
    frame.Acc = data.Acc;
    frame.InputAccel = data.InputAccel;
    frame.AccelBase = data.AccelBase;
    frame.ClutchCoef2 = data.ClutchCoef2;
    frame.cRecentDrivingWheelGroundContact = data.cRecentDrivingWheelGroundContact;
    const std::span<const SCarPhyWheel> wheels = GetWheels();
    SetPerWheel(frame.Wheels, wheels, &SCarPhyWheel::Location);
    SetPerWheel(frame.DamperLengths, wheels, &SCarPhyWheel::DamperLength);
    SetPerWheel(frame.WheelOrientations, wheels, GetWheelOrientation);
    SetPerWheel(frame.PointVelocities, wheels, &SCarPhyWheel::PointVelocity);
    SetPerWheel(frame.WheelForces, wheels, [](const SCarPhyWheel& wheel) {
        return GmVec3{ wheel.LateralForce, wheel.DamperForce, wheel.BrakeForce };
    });
    data.LocalVel = Body->GetLocalLinearVelocity();
    data.LocalAngularVel = Body->GetLocalAngularVelocity();
    data.FrictionFlag = 0;
}
