#pragma once

#include "plug/physics/gm_surf_query.h"

// What happens when a body touches something: the groups of the two items decide who is told and who bounces.

u32 GetCollidingGroupMask(u32 group); // of the groups that have a rule with this one

// Of two surface ids that meet.
struct SHmsContactMaterial {
    SHmsContactMaterial(u8 first, u8 second);
    float Friction, Restitution;
};

// The change that stops a velocity against the normal, and along it as far as the friction holds.
GmVec3 ComputeContactStop(const GmVec3& velocity, const GmVec3& normal, float friction);

// Answers the contacts that one body's items have, in an order that does not depend on how they were found. Returns
// the motion that takes this body out of all it lies in.
GmVec3 ResolveContacts(std::span<const SGmSurfContact> contacts, u64 timeNs, float dt);
