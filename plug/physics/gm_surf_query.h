#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"

// What moving things ask of the surfaces around them. A pair of forms that never meet answers with nothing.

struct SGmSurfPlaced {
    template <class S> const S& As() const { return static_cast<const S&>(*Surf); } // whose type is known

    const GmSurf* Surf = nullptr;
    GmIso4 Location;
};

// Two surfaces that lie in each other.
struct SGmSurfContact {
    void Reverse(); // as seen from the other one

    GmVec3 Depth;  // the first surface leaves the second by this motion
    GmVec3 Normal; // towards the first one
    GmVec3 PointOnFirst, PointOnSecond;
    u8 FirstSurfaceId = 0, SecondSurfaceId = 0;
    bool IsOnFace = false; // of a triangle, not at its edges; or between boxes
    GmVec3 SecondNormal;   // of the triangle, if it is one
    const SGmSurfPlaced *First = nullptr, *Second = nullptr;
};

// Appends the contacts; false when there are none.
bool GmSurfFindContacts(const SGmSurfPlaced& first, const SGmSurfPlaced& second, CFastBuffer<SGmSurfContact>* contacts);
