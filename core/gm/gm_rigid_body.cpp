/*
 * Computes the inverse inertia of a sphere or a box as a diagonal matrix.
 */
#include "core/gm/gm_rigid_body.h"

// Set Mass first, since a later change does not update InvInertia.
void GmRigidBodyParams::SetSphereInertia(float radius)
{
    const double volume = 4 * double(kPi) * radius * radius * radius / 3;
    InvInertia = GmMat3().Scale(float(1 / volume)).Scale(1 / Mass);
}

void GmRigidBodyParams::SetBoxInertia(float inertiaMass, const GmVec3& halfDiag)
{
    const GmVec3 size = halfDiag * 2;
    // A box resists turning about x with inertiaMass * (y + z) / 12.
    const float k = 12 / inertiaMass, x = size.x * size.x, y = size.y * size.y, z = size.z * size.z;
    InvInertia = GmMat3().SetFromAxes({ k / (y + z), 0, 0 }, { 0, k / (x + z), 0 }, { 0, 0, k / (x + y) });
}
