/*
 * Moves a rigid body and turns forces and impulses into changes of its velocities. Orientation
 * holds the rotation, from which Integrate rebuilds the matrix in Location. WorldInvInertia
 * depends on that matrix and must be updated whenever it turns, since torques and impulses go
 * through it.
 */
#include "hms/physics/dyna_item.h"

#include "hms/physics/coll_item.h"

// Keeps a pointer to `params`, which must outlive the body.
SHmsDynaItem::SHmsDynaItem(const SHmsDynaParams& params, SHmsCollItem* item1, SHmsCollItem* item2,
                           const GmIso4& location)
    : Params(&params), CollItem1(item1), CollItem2(item2)
{
    SetLocation(location);
    for (SHmsCollItem* item : { CollItem1, CollItem2 })
        if (item) item->DynaItem = this;
}

SHmsDynaItem::~SHmsDynaItem()
{
    for (SHmsCollItem* item : { CollItem1, CollItem2 })
        if (item) item->DynaItem = nullptr;
}

void SHmsDynaItem::SetLocation(const GmIso4& location)
{
    Location = location;
    Orientation.SetFromMat3(Location);
    UpdateWorldInvInertia();
    TakeSnapshot();
}

void SHmsDynaItem::UpdateWorldInvInertia()
{
    // Turns a vector into the body's axes, applies the inverse inertia there and turns it back.
    WorldInvInertia = GmMat3(Location).Transpose().MultLeft(Params->InvInertia).MultLeft(Location);
}

// Moves the body with the velocities it has, and only then changes them by the forces.
void SHmsDynaItem::Integrate(float dt)
{
    Location.Transl += LinearVelocity * dt;
    if (SquaredLength(AngularVelocity) > 1e-10f) {
        const GmQuat q = Orientation, spin = GmQuat{ 0, AngularVelocity.x, AngularVelocity.y, AngularVelocity.z } * q;
        const float k = dt * 0.5f;
        Orientation = GmQuat{ q.w + k * spin.w, q.x + k * spin.x, q.y + k * spin.y, q.z + k * spin.z }.Normalize();
        const GmVec3 oldCenter = ToWorld(Params->CenterOfMass);
        Location.SetFromQuat(Orientation);
        // The matrix turns about the body's origin, so this shift keeps the centre of mass in
        // place. If a half turn takes its offset from (0, 1, 0) to (0, -1, 0), the origin moves by
        // (0, 2, 0).
        Location.Transl += oldCenter - ToWorld(Params->CenterOfMass);
    }
    LinearVelocity += Force * (dt / Params->Mass);
    AngularVelocity += GmVec3(Torque).MultMat3(WorldInvInertia) * dt;
    const float limit = Params->AngularSpeedClamp, speed = Length(AngularVelocity);
    // A limit of about 0 means no limit.
    if (limit > 1e-5f && speed > limit) AngularVelocity *= limit / speed;
    UpdateWorldInvInertia();
}

void SHmsDynaItem::AddForceAtPoint(const GmVec3& force, const GmVec3& point)
{
    AddForce(force);
    AddTorqueFromForceAtPoint(force, point);
}

void SHmsDynaItem::AddLocalForceAtLocalPoint(const GmVec3& force, const GmVec3& point)
{
    AddForceAtPoint(ToWorld(force), PointToWorld(point));
}

void SHmsDynaItem::ApplyImpulseAtPoint(const GmVec3& impulse, const GmVec3& point)
{
    ApplyLinearImpulse(impulse);
    AngularVelocity += Cross(ArmTo(point), impulse).MultMat3(WorldInvInertia);
}

void SHmsDynaItem::ApplyLocalImpulseAtLocalPoint(const GmVec3& impulse, const GmVec3& point)
{
    ApplyImpulseAtPoint(ToWorld(impulse), PointToWorld(point));
}

float SHmsDynaItem::GetInverseMassAlong(const GmVec3& dir, const GmVec3& point) const
{
    const GmVec3 arm = ArmTo(point);
    // The speed along `dir` that a unit impulse gives to the point. `dir` must have length 1. With
    // no arm, only 1 / Mass remains.
    return Dot(dir, Cross(Cross(arm, dir).MultMat3(WorldInvInertia), arm)) + 1 / Params->Mass;
}
