#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"

// What moving things ask about the surfaces around them. Pairs of shapes that never meet have no results.

struct SGmSurfPlaced {
    template <class S> const S& As() const { return static_cast<const S&>(*Surf); } // the caller must know the type

    const GmSurf* Surf = nullptr;
    GmIso4 Location;
};

// Two surfaces that overlap.
struct SGmSurfContact {
    void Reverse(); // swaps the two surfaces

    GmVec3 Depth;  // the first surface leaves the second by this motion
    GmVec3 Normal; // points towards the first surface
    GmVec3 PointOnFirst, PointOnSecond;
    u8 FirstSurfaceId = 0, SecondSurfaceId = 0;
    bool IsOnFace = false; // on the face of a triangle, not at its edges; or between boxes
    GmVec3 SecondNormal;   // the normal of the triangle, if it is one
    const SGmSurfPlaced *First = nullptr, *Second = nullptr;
};

// Appends the contacts. Returns false if there are none.
bool GmSurfFindContacts(const SGmSurfPlaced& first, const SGmSurfPlaced& second, CFastBuffer<SGmSurfContact>* contacts);
