/*
 * Records what the physics of a car does in ring buffers, and loads such a recording from a file.
 * The Record methods do nothing unless the car has DebugData. RecordStepState raises FrameCount,
 * and the impulses and contacts that follow take the new number, which ties them to their
 * sub-step. A loaded recording is a plain copy of memory, so its indices and counts are checked
 * before it is handed out.
 */
#include "scene/vehicles/physics/car_debug_data.h"

#include "core/stream.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

namespace {

template <class T, u32 size> bool IsDataValid(const SCarDebugRing<T, size>& ring)
{
    // Add moves on from Last and GetEntries cuts its span by Count, so a larger value in either
    // would lead outside the array.
    return ring.Last < size && ring.Count <= size;
}

bool IsDataValid(const SCarDebugStepState& state)
{
    const u32 most = std::size(state.Wheels.Of);
    return state.Wheels.WheelCount <= most && state.DamperLengths.WheelCount <= most &&
           state.WheelOrientations.WheelCount <= most && state.PointVelocities.WheelCount <= most &&
           state.WheelForces.WheelCount <= most;
}

bool IsDataValid(const SCarDebugData& data)
{
    // Checks every slot, even those beyond Count, so a bad wheel count in an unused slot also
    // rejects the recording.
    const auto areSound = [](const auto& ring) {
        return IsDataValid(ring) &&
               std::ranges::all_of(ring.Entries, [](const SCarDebugStepState& f) { return IsDataValid(f); });
    };
    return IsDataValid(data.Forces) && IsDataValid(data.Impulses) && IsDataValid(data.Contacts) &&
           IsDataValid(data.FilteredContacts) && areSound(data.StepStatesBeforeCollisions) &&
           areSound(data.StepStatesAfterCollisions);
}

// Fills `list` with what `get` returns for each wheel.
template <class T, class F>
void SetPerWheel(SCarDebugStepState::SPerWheel<T>& list, std::span<const SCarPhyWheel> wheels, const F& get)
{
    // There must be at most four wheels, because the copy below does not check the size of the
    // array.
    list.WheelCount = u32(wheels.size());
    std::ranges::transform(wheels, list.Of, get);
}

GmIso4 GetWheelOrientation(const SCarPhyWheel& wheel)
{
    // The axes become the columns of the matrix. With x at (1, 0, 0) and z at (0, 0, 1), y is (0,
    // 1, 0). The axes are in the world, but the position stays in the car's space.
    const GmVec3 &x = wheel.WorldLateral, &z = wheel.WorldForward, y = Cross(z, x);
    return { { x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z }, wheel.Location.Transl };
}

} // namespace

std::unique_ptr<SCarDebugData> SCarDebugData::LoadOrCreateEmpty(CClassicBuffer& file)
{
    auto data = std::make_unique<SCarDebugData>();
    // Bytes that a short file lacks keep their defaults, and whatever follows the record in a
    // longer file is not read.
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
    // Only the positions are cleared. The old entries stay in memory but are no longer returned,
    // as Count is 0.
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

void CSceneVehicleCarPhy::RecordStepState()
{
    if (!DebugData) return;
    SCarDebugData& data = *DebugData;
    SCarDebugStepState& state = data.StepStatesAfterCollisions.Add();
    // The state takes the old number and later records the next one: the first state is 0, and its
    // contacts are 1.
    state.StepNumber = data.FrameCount++;
    state.Location = Body->Location;
    state.LinearVelocity = Body->LinearVelocity;
    state.AngularVelocity = Body->AngularVelocity;
    state.GroundContact = GroundContact;
    state.GroundRight = GroundRight;
    state.GroundNormal = GroundNormal;
    state.GroundForward = GroundForward;
    // These values are the last ones written before this record, so they come from the sub-step
    // before.
    state.Acc = data.Acc;
    state.InputAccel = data.InputAccel;
    state.AccelBase = data.AccelBase;
    state.ClutchCoef2 = data.ClutchCoef2;
    state.cRecentDrivingWheelGroundContact = data.cRecentDrivingWheelGroundContact;
    const std::span<const SCarPhyWheel> wheels = GetWheels();
    SetPerWheel(state.Wheels, wheels, &SCarPhyWheel::Location);
    SetPerWheel(state.DamperLengths, wheels, &SCarPhyWheel::DamperLength);
    SetPerWheel(state.WheelOrientations, wheels, GetWheelOrientation);
    SetPerWheel(state.PointVelocities, wheels, &SCarPhyWheel::PointVelocity);
    SetPerWheel(state.WheelForces, wheels, [](const SCarPhyWheel& wheel) {
        return GmVec3{ wheel.LateralForce, wheel.DamperForce, wheel.BrakeForce };
    });
    data.LocalVel = Body->GetLocalLinearVelocity();
    data.LocalAngularVel = Body->GetLocalAngularVelocity();
    // Cleared after the record, so that a flag set later belongs to the new sub-step.
    data.FrictionFlag = 0;
}
