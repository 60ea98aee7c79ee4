/*
 * Decides what happens when a car touches something. OnContact sorts out surfaces and gameplay
 * models, then the contact goes to the wheel or to the body. With Model03 dampers the car answers
 * with its own impulses and a wheel's damper takes up part of the push; with other dampers the
 * body is left to the collision zone, while wheels still get their own impulse. The handlers
 * change PushOut and Accept in the contact itself, which is how they tell the caller what remains
 * to be done.
 */
#include "scene/vehicles/physics/car_step.h"

// How cars answer contacts. The gameplay model "07" has its own way: see car_contacts_07.cpp.

GmVec3 ComputeContactImpulse(const SHmsDynaParams& body, float restitution, const GmVec3& velocity,
                             const GmVec3& normal, const GmVec3& arm, float rotationCoef)
{
    const GmVec3 turn = Cross(arm, normal).MultMat3(body.InvInertia) * rotationCoef;
    // This is the inverse of the mass felt at the contact point along the normal. An arm parallel
    // to the normal adds no turning, so a mass of 2 gives 0.5.
    const float inverseMass = 1 / body.Mass + Dot(normal, Cross(turn, arm));
    if (std::fabs(inverseMass) < 1e-5f) return {};
    // With that 0.5, a speed of -3 along the normal and a restitution of 0.5, the impulse is -1.5
    // * -3 / 0.5 = 9. It changes the speed by 9 / 2 = 4.5, from -3 to 1.5.
    return normal * ((-restitution - 1) * Dot(normal, velocity) / inverseMass);
}

// Returns the wheel that was touched, or null for the body. The simulation knows four wheels at most. Any further
// wheels of the model count as parts of the body.
SCarPhyWheel* CSceneVehicleCarPhy::GetWheelOf(const SHmsCollContactInfo& contact)
{
    const u32 part = contact.Leaf ? contact.Leaf->PartId : SHmsCollLeaf::kNoPart;
    // A part beyond the list gets kNoWheel, which must not be below WheelCount for the test in the
    // return to give null.
    const u32 wheel =
        part < PhyModel->WheelOfSurfacePart.size() ? PhyModel->WheelOfSurfacePart[part] : PhyModel->kNoWheel;
    return wheel < WheelCount ? &Wheels[wheel] : nullptr;
}

void CSceneVehicleCarPhy::OnContact(s64 timeNs, SHmsCollContactInfo& contact)
{
    // For later models the contact goes back unchanged and is not recorded.
    if (Tuning->GameplayModel > EVehicleGameplayModel::Model07) return;
    const ESurfaceId surface = ESurfaceId(contact.OtherSurfaceId);
    // Touching these neither pushes nor stops the car, and the contact is not recorded either.
    if (surface == ESurfaceId::Water || surface == ESurfaceId::GolfBall) {
        contact.PushOut = {};
        contact.Accept = false;
        return;
    }
    SCarPhyWheel* const wheel = GetWheelOf(contact);
    // Must come before the handlers, because they change the push and the Accept flag.
    RecordContact(contact, wheel, false);
    if (Tuning->GameplayModel == EVehicleGameplayModel::Model07)
        OnBodyContact07(*this, timeNs, contact, wheel);
    else
        OnBodyContact(contact, wheel);
}

void CSceneVehicleCarPhy::NoteContact(const SHmsCollContactInfo& contact, const SCarPhyWheel* wheel)
{
    HadContactThisStep = true;
    if (Vis) Vis->OnContact(contact, IndexOf(wheel));
}

void CSceneVehicleCarPhy::OnBodyContact(SHmsCollContactInfo& contact, SCarPhyWheel* wheel)
{
    NoteContact(contact, wheel);
    if (wheel) return ProcessWheelContact(*wheel, contact);

    const GmVec3& normal = contact.Normal;
    // For a normal that points mostly down, only the part of the push along the normal is kept:
    // with normal (0, -1, 0), a push of (0.2, -0.5, 0) becomes (0, -0.5, 0).
    if (normal.y < -0.75f && Tuning->GameplayModel == EVehicleGameplayModel::Model06)
        contact.PushOut = normal * Dot(contact.PushOut, normal);
    BodyContact = true;
    // With dampers other than Model03, the collision zone lets the body bounce.
    if (Tuning->DamperModel != EVehicleDamperModel::Model03) return;
    // BounceBody applies its own impulse, so the contact is not accepted; otherwise the body would
    // be bounced twice.
    contact.Accept = false;
    BounceBody(contact);
}

void CSceneVehicleCarPhy::BounceBody(const SHmsCollContactInfo& contact)
{
    const GmVec3 &velocity = contact.RelativeVelocity, &normal = contact.Normal;
    // Parts that already move away from each other get no impulse.
    if (!(Dot(velocity, normal) < 0)) return;
    const bool isMetal = ESurfaceId(contact.OtherSurfaceId) == ESurfaceId::Metal;
    const float friction = isMetal ? Tuning->BodyFrictionCoef_Metal : Tuning->BodyFrictionCoef_Concrete;
    const float restitution = isMetal ? Tuning->BodyRestCoef_Metal : Tuning->BodyRestCoef_Concrete;

    const GmVec3 change = ComputeContactStop(velocity, normal, friction);
    const float size = Length(change);
    if (size <= 1e-5f) return;
    const GmVec3 arm = contact.PointB - MassProps.CenterOfMass;
    // The direction of the wanted velocity change takes the place of the normal, so that friction
    // is part of the same impulse. The size check above keeps the division from blowing up.
    ApplyImpulse(ComputeContactImpulse(MassProps, restitution, velocity, change / size, arm), contact.PointB, 1);
}

void CSceneVehicleCarPhy::ProcessWheelContact(SCarPhyWheel& wheel, SHmsCollContactInfo& contact)
{
    constexpr float kSinOf45Degrees = 0.70710677f;
    // A normal within 45 degrees of the x axis is a side contact: (0.6, 0.8, 0) counts as ground,
    // (0.8, 0.6, 0) does not. Each contact sets the flag anew, while the normals of ground
    // contacts add up.
    wheel.HasContact = std::fabs(contact.Normal.x) < kSinOf45Degrees;
    if (wheel.HasContact) {
        wheel.ContactNormalSum += contact.Normal;
        wheel.SurfaceMaterial = contact.OtherSurfaceId;
    } else
        SideContact = true;
    contact.Accept = false;
    // Without a leaf, the wheel keeps the axis and object it had before.
    if (contact.OtherLeaf) {
        wheel.SurfaceAxis = ToLocal(contact.OtherLeaf->Location.GetAxisY());
        wheel.SurfaceObject = contact.OtherLeaf->Item;
    }
    wheel.ContactPos = contact.PointB;
    if (Tuning->DamperModel != EVehicleDamperModel::Model03) return BounceWheel(wheel, contact, true);

    // The damper takes over the push as far as it can still move.
    float rise = contact.PushOut.y;
    // A push that does not point up cannot shorten the damper.
    bool isBlocked = rise <= 0;
    if (!isBlocked) {
        const float travel = wheel.DamperLength - Tuning->DamperLengthMin;
        isBlocked = Tuning->DamperLengthMin >= -1e-5f && travel <= rise;
        if (isBlocked) rise = travel;
        // With a length of 0.2 and a minimum of 0.05, the travel is 0.15. A push of 0.1 is taken
        // whole; one of 0.25 blocks the damper, which takes 0.15 and leaves 0.1 in PushOut.
        // Several contacts in a step count by their largest rise, not by their sum.
        wheel.DamperPush = std::max(wheel.DamperPush, rise);
        contact.PushOut.y -= rise;
    }
    BounceWheel(wheel, contact, isBlocked);
}

void CSceneVehicleCarPhy::BounceWheel(const SCarPhyWheel& wheel, const SHmsCollContactInfo& contact,
                                      bool isDamperBlocked)
{
    const bool isMetal = ESurfaceId(contact.OtherSurfaceId) == ESurfaceId::Metal;
    const float ofBody = isMetal ? Tuning->BodyRestCoef_Metal : Tuning->BodyRestCoef_Concrete;
    const float ofWheel = isMetal ? Tuning->WheelRestCoef_Metal : Tuning->WheelRestCoef_Concrete;
    const GmVec3& normal = contact.Normal;
    GmVec3 velocity = contact.RelativeVelocity, point = contact.PointB;
    const float approach = Dot(velocity, normal);
    if (!(approach < 0)) return;
    // On flat ground with normal (0, 1, 0) and velocity (0, -2, 5), fall is -2, so the vertical
    // speed becomes 0 and no impulse follows. On a slope with normal (0.6, 0.8, 0) and velocity
    // (0, -5, 0), fall is -3.2, and the remaining -1.8 still gives an impulse, now applied at the
    // wheel's location.
    if (const float fall = approach * normal.y; wheel.HasContact && !isDamperBlocked && fall < 0) {
        velocity.y -= fall; // the damper takes the vertical part of the impact
        point = wheel.Location.Transl;
        if (!(Dot(velocity, normal) < 0)) return;
    }
    const GmVec3 arm = point - MassProps.CenterOfMass;
    // A side contact bounces with the restitution of the body, a ground contact with that of the
    // wheel.
    ApplyImpulse(ComputeContactImpulse(MassProps, wheel.HasContact ? ofWheel : ofBody, velocity, normal, arm), point,
                 0);
}
