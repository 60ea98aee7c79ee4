#pragma once

#include "core/gm/gm.h"

// The mass of a simulated body and how it resists being turned.
struct GmRigidBodyParams {
    float Mass = 1;
    float MaxDistPerStep = 0.3f;
    GmVec3 CenterOfMass;
    GmMat3 InvInertia;
    float AngularSpeedClamp = 10000;

    GmRigidBodyParams() { SetSphereInertia(1); }
    void SetSphereInertia(float radius); // takes Mass times the sphere's volume as the moment of inertia
    void SetBoxInertia(float inertiaMass, const GmVec3& halfDiag);
};
