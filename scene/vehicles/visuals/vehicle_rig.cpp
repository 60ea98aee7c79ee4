/*
 * Turns the state of a vehicle into joint places, joint visibility and light intensities for an
 * instance of its body. The constructor looks names up once and keeps indices, with kNoJoint or -1
 * for what it did not find. Pose then writes the joints in a fixed order: parts and panes, the
 * lift of the whole body, the wheels, and last the dampers, which read joints posed before them.
 * The brake level is carried from frame to frame: UpdateLights eases it and UpdateLampsAndDirt
 * reads it, so the lights come first.
 */
#include "scene/vehicles/visuals/vehicle_rig.h"

#include "core/gm/gm_real.h"
#include "core/hash.h"
#include "hms/light.h"
#include "plug/geometry/solid2_model.h"

#include <algorithm>

namespace {

// A joint outside the list gives the origin, so callers need not check the index.
GmVec3 GetPlace(const std::vector<GmIso4>& joints, u16 joint)
{
    return joint < joints.size() ? joints[joint].Transl : GmVec3();
}

// Returns how far the body shakes while a turbo runs: the shaking swells, stays steady, and dies down.
float GetJitter(float phase)
{
    constexpr float kSwelling = 0.3f, kDying = 0.7f;
    // Quarter sine waves join the three stages without a jump: phase 0.15 gives sin(45 degrees),
    // about 0.71, phase 0.5 gives 1, and from phase 1 on the shaking is 0.
    const float envelope = phase < kSwelling ? std::sin(phase * kPi / 2 / kSwelling)
                           : phase < kDying  ? 1
                           : phase < 1       ? 1 - std::sin((phase - kDying) * kPi / 2 / (1 - kDying))
                                             : 0;
    // The noise, from 0 to just below 1, comes from the bits of the phase alone, so the same phase
    // gives the same offset again. Together with the factor below, the body rises by less than
    // 0.02.
    const float noise = float(HashNat32(std::bit_cast<u32>(phase)) & 0xFFFF) / 65536;
    return noise * envelope * 0.02f;
}

// Gives the origin if the model has no locator of this name.
GmVec3 FindMark(CMwId name, const SHmsDynaVisual& visual)
{
    if (!visual.Model) return {};
    const auto& marks = visual.Model->Locators;
    const auto found = std::ranges::find(marks, name, &CPlugSolid2Model::SLocator::Name);
    return found == marks.end() ? GmVec3() : found->Location.Transl;
}

GmMat3 TurnAbout(const GmVec3& axis, float angle)
{
    // A quaternion holds half the angle: a turn by 90 degrees takes the cosine and sine of 45
    // degrees. The axis must have length 1, or the result is no pure rotation.
    const GmVec3 v = axis * std::sin(angle / 2);
    return GmMat3().SetFromQuat({ std::cos(angle / 2), v.x, v.y, v.z });
}

} // namespace

CVehicleRig::CVehicleRig(const CPlugVehicleVisModel& model, const CPlugVehiclePhyModel* phyModel, u32 detailLevel,
                         const SHmsDynaVisual& visual)
    : m_Body(model.InstanceQuality), m_Shared(model.VisModelShared),
      m_Skel(visual.Model ? visual.Model->Skel : CMwNodRef<CPlugSkel>()), m_HidesLostParts(detailLevel >= 1)
{
    // Parts and panes are looked up before the return below, so doors and windows still move on a
    // model without shared entries. Such a model gets no wheels, dampers, lights or pilot's head.
    for (u32 i = 0; i < kVehiclePartCount; ++i) m_Parts[i] = FindJoint(m_Body.PartMotions[i].PartName);
    for (u32 i = 0; i < m_Panes.size(); ++i)
        m_Panes[i] = { FindJoint(m_Body.GlassParts[i].GlassName), FindJoint(m_Body.GlassParts[i].OwnerPart) };
    if (!m_Shared || m_Shared->SharedEntries.empty()) return;

    const SPlugVehicleRigNames& entry = m_Shared->SharedEntries[m_Shared->FindEntryIndex(detailLevel)];
    m_PilotHead = FindJoint(entry.PilotHeadJoint);
    m_MainLight = FindLightRecord(entry.MainLight, visual);
    for (u32 i = 0; i < std::min(m_Wheels.size(), entry.Wheels.size()); ++i) {
        const SPlugVehicleRigNames::SWheel& wheel = entry.Wheels[i];
        // The visual model and the physics model are separate, so the wheel number is checked
        // against the physics model. Without a match the radius is 0.
        const bool isSimulated = phyModel && wheel.PhysicsWheel < phyModel->Wheels.size();
        m_Wheels[i] = { FindJoint(wheel.WheelJoint),
                        FindJoint(wheel.SuspendedJoint),
                        FindJoint(wheel.SteeredJoint),
                        FindLightRecord(wheel.Projector, visual),
                        wheel.IsSteerable,
                        isSimulated ? phyModel->Wheels[wheel.PhysicsWheel].Radius : 0 };
    }
    for (const SPlugVehicleRigNames::SDamper& damper : entry.Dampers) AddDamper(damper);
    // A light without a record is added all the same, because callers address lights by their
    // number in the model's list. Its locator then serves as its place.
    for (const SPlugVehicleRigNames::SLight& light : entry.Lights)
        m_Lights.push_back({ FindLightRecord(light.Light, visual), light.IsRear, FindMark(light.Light, visual) });
}

u16 CVehicleRig::FindJoint(CMwId name) const
{
    return m_Skel && name.IsAssigned() ? m_Skel->GetJointIndex(name) : kNoJoint;
}

s32 CVehicleRig::FindLightRecord(CMwId name, const SHmsDynaVisual& visual)
{
    if (!visual.Model || !name.IsAssigned()) return -1;
    const auto& lights = visual.Model->Lights;
    const auto found = std::ranges::find(lights, name, &CPlugSolid2Model::SLight::Name);
    // The index is used on the records of the instance later, so it must fit there as well as in
    // the model. If two lights share a name, the first one counts.
    return found != lights.end() && size_t(found - lights.begin()) < visual.LightRecords.size()
               ? s32(found - lights.begin())
               : -1;
}

// Adds a damper, which hangs at its upper end and points along its own z axis.
void CVehicleRig::AddDamper(const SPlugVehicleRigNames::SDamper& damper)
{
    const u16 joint = FindJoint(damper.DamperJoint), top = FindJoint(damper.TopJoint),
              bottom = FindJoint(damper.BottomJoint);
    // A damper needs all three joints: one to move and two to span. Later code indexes with them
    // unchecked.
    if (joint == kNoJoint || top == kNoJoint || bottom == kNoJoint) return;
    const auto& rest = m_Skel->RefGlobalJoints;
    // The box gives half the length, so a half diagonal of 0.25 along z means a damper of 0.5.
    // Without a box the length is 0, and PoseDampers then does not stretch the damper.
    const float length = joint < m_Body.JointBoxes.size() ? 2 * m_Body.JointBoxes[joint].HalfDiag.z : 0;
    const GmVec3 begin = rest[joint].Transl, end = GmVec3{ 0, 0, std::max(length, 0.f) }.MultIso4(rest[joint]);
    // Each end is stored in the space of the joint that carries it, so it follows that joint
    // later. With an end at (0.6, 0.4, 1.3) and an unturned bottom joint at (0.8, 0.4, 1.3),
    // BottomPoint is (-0.2, 0, 0).
    m_Dampers.push_back({ joint, top, bottom, GmVec3(begin).InverseTransform(rest[top]),
                          GmVec3(end).InverseTransform(rest[bottom]), Length(end - begin), damper.Stretches,
                          damper.Spins, damper.Wheel });
}

GmVec3 CVehicleRig::GetLightPlaceInVehicle(s32 index, const SHmsDynaVisual& visual) const
{
    if (!HasLight(index)) return {};
    const SLight& light = m_Lights[size_t(index)];
    // The record is read from the instance, so a light that PoseWheels moves with a wheel is found
    // where it is now.
    return light.LightRecord >= 0 ? visual.LightRecords[size_t(light.LightRecord)].Location.Transl : light.Place;
}

GmIso4 CVehicleRig::GetPartPlaceInVehicle(u32 part, const SVehicleVisState& state) const
{
    if (!HasPart(part)) return {};
    GmIso4 place = m_Skel->RefGlobalJoints[m_Parts[part]];
    // The turn is on the right, so the axis is meant in the part's own space. Only the rotation
    // changes and the hinge stays put. A part that is not swinging, even a detached one, is given
    // at rest.
    if (state.PartModes[part] == SVehicleVisState::kSwinging)
        place.GmMat3::SetMult(place, TurnAbout(m_Body.PartMotions[part].Axis, state.PartAngles[part]));
    return place;
}

GmIso4 CVehicleRig::GetPanePlaceInVehicle(u32 pane, const SVehicleVisState& state) const
{
    const SPane& joints = m_Panes[pane];
    if (joints.Joint == kNoJoint) return {};
    const GmIso4& rest = m_Skel->RefGlobalJoints[joints.Joint];
    const auto owner = std::ranges::find(m_Parts, joints.Owner);
    // The test for kNoJoint must stay: a part that the body lacks is also stored as kNoJoint, so
    // the search could pair a pane without an owner with a missing part and index the skeleton
    // with kNoJoint.
    if (joints.Owner == kNoJoint || owner == m_Parts.end()) return rest;
    const GmIso4 place = GetPartPlaceInVehicle(u32(owner - m_Parts.begin()), state);
    // `ofOwner` is the place at rest of the part that holds the pane, such as a door. The pane keeps its place on this
    // part.
    const GmIso4& ofOwner = m_Skel->RefGlobalJoints[joints.Owner];
    // Takes the pane into the space of its part at rest, then out again through the part's present
    // place. If both rest at the same place, these steps cancel out and the part's place is the
    // answer.
    return rest.IsNearlyEqual(ofOwner) ? place : GmIso4(rest).MultLeftInverse(ofOwner).MultLeft(place);
}

GmIso4 CVehicleRig::GetPaneMovementFromRest(u32 pane, const SVehicleVisState& state) const
{
    const u16 joint = m_Panes[pane].Joint;
    // Undoes the place at rest first and then applies the present one, so the result can be
    // applied to points given in the space of the vehicle at rest.
    return joint == kNoJoint
               ? GmIso4()
               : GmIso4(m_Skel->RefGlobalJoints[joint]).Invert().MultLeft(GetPanePlaceInVehicle(pane, state));
}

GmVec3 CVehicleRig::GetWheelBottomInVehicle(u32 index, const SVehicleVisState& state) const
{
    const SWheel& wheel = m_Wheels[index];
    GmVec3 bottom = m_Skel ? GetPlace(m_Skel->RefGlobalJoints, wheel.Joint) : GmVec3();
    bottom.y -= wheel.Radius + state.Wheels[index].DamperLen;
    return bottom;
}

void CVehicleRig::Pose(const SVehicleVisState& state, SHmsDynaVisual& visual) const
{
    // Joints are indexed below without further checks, so an instance with another number of
    // joints is left untouched.
    if (!m_Skel || visual.JointData.size() != m_Skel->RefGlobalJoints.size()) return;
    // Starting from rest on every call keeps the turns and the lift from adding up over the
    // frames.
    std::ranges::copy(m_Skel->RefGlobalJoints, visual.JointData.begin());
    PoseParts(state, visual);
    if (m_PilotHead != kNoJoint)
        visual.JointData[m_PilotHead].RotateZ(state.PilotHeadRoll).RotateX(state.PilotHeadPitch);

    // If the shortest damper is below the minimum, the body rises by the difference: a minimum of
    // 0.05 and a damper of 0.02 give a lift of 0.03.
    const auto lowest = std::ranges::min(state.Wheels, {}, &SVehicleVisState::SWheel::DamperLen);
    const float lift =
        std::max(0.f, m_Body.DamperMinLen - lowest.DamperLen) + (state.IsJittering ? GetJitter(state.JitterPhase) : 0);
    // This lifts the wheel joints too, but PoseWheels sets them anew from rest. It must therefore
    // run after this loop, or the wheels would rise with the body.
    for (GmIso4& joint : visual.JointData) joint.Transl.y += lift;
    PoseWheels(state, visual);
    PoseDampers(state, visual);
    if (visual.DamageValues.size() == state.DamageLevels.size())
        std::ranges::copy(state.DamageLevels, visual.DamageValues.begin());
}

void CVehicleRig::PoseParts(const SVehicleVisState& state, SHmsDynaVisual& visual) const
{
    const auto show = [&](u16 joint, bool isVisible) {
        // At detail level 0 the flag is always set, so lost parts and broken panes stay visible
        // there.
        if (joint < visual.JointFlags.size()) visual.JointFlags[joint] = isVisible || !m_HidesLostParts;
    };
    // Reads the flags that the loop over the parts has just written, so that loop must come first.
    // A joint without a flag counts as shown.
    const auto isShown = [&](u16 joint) { return joint >= visual.JointFlags.size() || visual.JointFlags[joint]; };
    for (u32 i = 0; i < m_Parts.size(); ++i) {
        if (!HasPart(i)) continue;
        visual.JointData[m_Parts[i]] = GetPartPlaceInVehicle(i, state);
        show(m_Parts[i], state.PartModes[i] != SVehicleVisState::kDetached);
    }
    for (u32 i = 0; i < m_Panes.size(); ++i) {
        const SPane& pane = m_Panes[i];
        if (pane.Joint == kNoJoint) continue;
        visual.JointData[pane.Joint] = GetPanePlaceInVehicle(i, state);
        show(pane.Joint, !state.BrokenPanes[i] && (pane.Owner == kNoJoint || isShown(pane.Owner)));
    }
}

void CVehicleRig::PoseWheels(const SVehicleVisState& state, SHmsDynaVisual& visual) const
{
    const auto& rest = m_Skel->RefGlobalJoints;
    for (u32 i = 0; i < m_Wheels.size(); ++i) {
        const SWheel& wheel = m_Wheels[i];
        const SVehicleVisState::SWheel& of = state.Wheels[i];
        const GmMat3 steer = GmMat3().RotateY(of.SteerAngle), ownSteer = wheel.IsSteerable ? steer : GmMat3();
        // A longer damper puts the wheel lower: an offset of 0.1 and a damper of 0.03 place it
        // 0.07 above its rest.
        const float drop = m_Body.WheelOffsetY - of.DamperLen;
        const auto place = [&](u16 joint, const GmMat3& turn) {
            if (joint == kNoJoint) return;
            GmIso4& target = visual.JointData[joint];
            // The turn is on the left of the rest, so it happens about the axes of the vehicle,
            // whichever way the joint's own axes point.
            target.GmMat3::SetMult(turn, rest[joint]);
            target.Transl = rest[joint].Transl + GmVec3{ 0, drop, 0 };
        };
        GmMat3 spin;
        // The twist comes before the roll, so the tilt goes round with the wheel and makes it
        // wobble. After the roll it would be a steady lean.
        if (of.IsBroken && m_Shared) spin.RotateY(m_Shared->DamageWheelTwistAngleDeg * kPi / 180);
        // Steering is applied last, so that the axle about which the wheel rolls turns with it.
        place(wheel.Joint, spin.RotateX(of.RotAngle).MultLeft(ownSteer));
        place(wheel.SuspendedJoint, {});
        place(wheel.SteeredJoint, ownSteer);
        if (wheel.Projector < 0) continue;
        // Starts from the light in the model and not from the record, which still holds the turn
        // of the last frame.
        const GmIso4& light = visual.Model->Lights[size_t(wheel.Projector)].Location;
        GmIso4& target = visual.LightRecords[size_t(wheel.Projector)].Location;
        target.GmMat3::SetMult(light, steer);
        target.Transl = light.Transl + GmVec3{ 0, drop, 0 };
    }
}

void CVehicleRig::PoseDampers(const SVehicleVisState& state, SHmsDynaVisual& visual) const
{
    for (const SDamper& damper : m_Dampers) {
        const GmVec3 top = GmVec3(damper.TopPoint).MultIso4(visual.JointData[damper.Top]);
        const GmVec3 way = GmVec3(damper.BottomPoint).MultIso4(visual.JointData[damper.Bottom]) - top;
        const float length = Length(way);
        // Ends that meet give no direction and would divide by zero, so the joint keeps the place
        // it has.
        if (length < 1e-5f) continue;
        GmMat3 turn = GmMat3().SetFromDir(way / length);
        // The scale acts on the damper's own z axis before the damper is aimed. A damper of 0.5
        // whose ends are 0.3 apart is scaled by 0.6.
        if (damper.Stretches && damper.RestLength >= 1e-5f)
            turn = GmMat3(GmIso4().SetDiagTrans({ 1, 1, length / damper.RestLength }, {})).MultLeft(turn);
        if (damper.Spins && damper.Wheel < state.Wheels.size())
            turn.MultRight(
                GmMat3().RotateZ(state.Wheels[damper.Wheel].RotAngle).RotateY(state.Wheels[damper.Wheel].SteerAngle));
        visual.JointData[damper.Joint] = { turn, top };
    }
}

void CVehicleRig::UpdateLights(const SVehicleVisState& state, bool isDisplayed, float dt, SHmsDynaVisual& visual)
{
    if (m_MainLight >= 0 && size_t(m_MainLight) < visual.Lights.size())
        visual.Lights[size_t(m_MainLight)]->SetIsActive(isDisplayed && state.LightsOn);
    const float target = state.IsBraking ? 1 : 0;
    // Closes 15 * dt of the gap: with dt 0.01 the level goes from 0 to 0.15, then to about 0.28. A
    // dt above 1/15 would overshoot, which the clamp cuts off. A hidden vehicle loses its brake
    // light at once.
    m_BrakeLevel = isDisplayed ? ClampReal(m_BrakeLevel + (target - m_BrakeLevel) * dt * 15, 0, 1) : 0;
    for (const SLight& light : m_Lights) {
        if (light.LightRecord < 0) continue;
        // The easing only creeps towards 0, so a threshold decides when a light is off. With the
        // lights off, a rear light goes out once the brake level is down to 0.01.
        constexpr float kDark = 0.001f;
        const size_t index = size_t(light.LightRecord);
        const float on = state.LightsOn ? 1 : 0;
        const float intensity = !isDisplayed ? 0 : light.IsRear ? on * 0.05f + m_BrakeLevel * 0.1f : on;
        visual.LightRecords[index].Intensity = intensity;
        if (index < visual.Lights.size()) visual.Lights[index]->SetIsActive(intensity > kDark);
    }
}

void CVehicleRig::UpdateLampsAndDirt(const SVehicleVisState& state, CHmsSolidVisCst_SkCar& body) const
{
    if (!m_Shared) return;
    const float on = state.LightsOn ? 1 : 0;
    body.Dirt = state.Dirt;
    body.LightFront = on * m_Shared->ILightFront;
    // The stronger of the two wins, so braking does not add to rear lamps that are already on.
    body.LightRear = std::max(on * m_Shared->ILightRear, m_BrakeLevel * m_Shared->ILightRearBrake);
    body.LightSelfIllum = on * m_Shared->ILightSelfIllum;
}
