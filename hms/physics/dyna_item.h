#pragma once

#include "core/gm/gm_rigid_body.h"

#include <functional>

struct SHmsCollItem;
using SHmsDynaParams = GmRigidBodyParams;

struct SHmsDynaState {
    GmIso4 Location;
    GmQuat Orientation; // the same rotation as in Location
    GmVec3 LinearVelocity, AngularVelocity;
};

// A rigid body of a dynamic zone. Points and vectors are those of the world unless they are called local.
struct SHmsDynaItem : SHmsDynaState {
    // `params` belongs to the caller, and must outlive the body.
    SHmsDynaItem(const SHmsDynaParams& params, SHmsCollItem* item1, SHmsCollItem* item2, const GmIso4& location);
    SHmsDynaItem(const SHmsDynaItem&) = delete;
    ~SHmsDynaItem();

    void SetLocation(const GmIso4& location);
    void StopMotion() { LinearVelocity = AngularVelocity = Force = Torque = {}; }
    void TakeSnapshot() { Snapshot = *this; }
    void Integrate(float dt);
    GmVec3 GetCenterOfMass() const { return PointToWorld(Params->CenterOfMass); }

    void AddForce(const GmVec3& force) { Force += force; }
    void AddForceAtPoint(const GmVec3& force, const GmVec3& point);
    void AddTorqueFromForceAtPoint(const GmVec3& force, const GmVec3& point) { Torque += Cross(ArmTo(point), force); }
    GmVec3 GetForceAtPoint(const GmVec3& point) const { return Force + Cross(Torque, ArmTo(point)); }
    void ApplyLinearImpulse(const GmVec3& impulse) { LinearVelocity += impulse / Params->Mass; }
    void ApplyImpulseAtPoint(const GmVec3& impulse, const GmVec3& point);
    GmVec3 GetPointVelocity(const GmVec3& point) const { return LinearVelocity + Cross(AngularVelocity, ArmTo(point)); }
    // Returns how much faster `point` moves along `dir` after an impulse of 1.
    float GetInverseMassAlong(const GmVec3& dir, const GmVec3& point) const;

    void AddLocalForce(const GmVec3& force) { Force += ToWorld(force); }
    void AddLocalTorque(const GmVec3& torque) { Torque += ToWorld(torque); }
    void SetLocalForce(const GmVec3& force) { Force = ToWorld(force); }
    void SetLocalTorque(const GmVec3& torque) { Torque = ToWorld(torque); }
    GmVec3 GetLocalForce() const { return ToLocal(Force); }
    void AddLocalForceAtLocalPoint(const GmVec3& force, const GmVec3& point);
    GmVec3 GetLocalForceAtLocalPoint(const GmVec3& p) const { return ToLocal(GetForceAtPoint(PointToWorld(p))); }
    void ApplyLinearImpulseLocal(const GmVec3& impulse) { ApplyLinearImpulse(ToWorld(impulse)); }
    void ApplyLocalImpulseAtLocalPoint(const GmVec3& impulse, const GmVec3& point);
    GmVec3 GetLocalPointVelocity(const GmVec3& point) const { return ToLocal(GetPointVelocity(PointToWorld(point))); }
    void SetLocalLinearVelocity(const GmVec3& velocity) { LinearVelocity = ToWorld(velocity); }
    GmVec3 GetLocalLinearVelocity() const { return ToLocal(LinearVelocity); }
    void SetLocalAngularVelocity(const GmVec3& velocity) { AngularVelocity = ToWorld(velocity); }
    GmVec3 GetLocalAngularVelocity() const { return ToLocal(AngularVelocity); }

    const SHmsDynaParams* Params;
    GmMat3 WorldInvInertia;
    GmVec3 Force, Torque;   // gathered anew for each sub-step
    SHmsDynaState Snapshot; // the state at the start of the step, or at a later SetLocation()
    float GravityScale = 1;
    // Collision items of the category Discrete, which follow the body; without CollItem1, the body never collides.
    SHmsCollItem *CollItem1, *CollItem2;
    u32 UserValue1 = 0, UserValue2 = 0;

    // The zone calls these functions in each sub-step, but PreCollide and PostCollide only if the body can collide. The
    // functions must neither add nor remove items or bodies.
    std::function<void(u64 timeNs, float dt, u32 stepTimeMs, SHmsDynaItem& body)> ApplyForces;
    std::function<void()> PreCollide, PostCollide;

private:
    GmVec3 ToWorld(GmVec3 v) const { return v.MultMat3(Location); }
    GmVec3 ToLocal(GmVec3 v) const { return v.MultMat3Transposed(Location); }
    GmVec3 PointToWorld(GmVec3 p) const { return p.MultIso4(Location); }
    GmVec3 ArmTo(const GmVec3& point) const { return point - GetCenterOfMass(); }
    void UpdateWorldInvInertia();
};
