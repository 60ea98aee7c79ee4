#pragma once

#include "plug/physics/gm_surf_query.h"

// What happens when a body touches something. The groups of the two items decide whose callback is called, and whether
// the bodies may bounce.

u32 GetContactGroupMask(u32 group); // the groups that have a rule with `group`

// How two surfaces rub against each other and bounce, by their surface ids.
struct SHmsContactMaterial {
    SHmsContactMaterial(u8 first, u8 second);
    float Friction, Restitution;
};

// Returns the change of velocity that stops the motion into the surface, and the motion along it as far as friction
// can.
GmVec3 ComputeContactStop(const GmVec3& velocity, const GmVec3& normal, float friction);

// Calls the callbacks for the contacts of one body's items, and makes the bodies bounce. Handles the contacts in the
// order of their positions, not in that of the list. Returns the move by which this body gives way.
GmVec3 ResolveContacts(std::span<const SGmSurfContact> contacts, u64 timeNs, float dt);
