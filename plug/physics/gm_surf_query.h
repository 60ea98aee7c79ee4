#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"

// Finds where surfaces overlap. Only some pairs of shapes can meet: for the others, nothing is ever found.

struct SGmSurfPlaced {
    template <class S> const S& As() const { return static_cast<const S&>(*Surf); } // the caller must know the type

    const GmSurf* Surf = nullptr;
    GmIso4 Location;
};

// Two surfaces that overlap.
struct SGmSurfContact {
    void Reverse(); // swaps the two surfaces

    GmVec3 Depth;  // moves the first surface out of the second, sometimes only in part; 0 for two ellipsoids
    GmVec3 Normal; // points towards the first surface
    GmVec3 PointOnFirst, PointOnSecond;
    u8 FirstSurfaceId = 0, SecondSurfaceId = 0;
    bool IsOnFace = false; // true if a round shape touches a triangle's face, not its edges, or if two boxes overlap
    // The normal of the triangle if the second surface is a mesh, or its opposite if the first one is. Otherwise the
    // same as Normal.
    GmVec3 TriangleNormal;
    const SGmSurfPlaced *First = nullptr, *Second = nullptr;
};

// Appends the contacts. Returns false if there are none.
bool GmSurfFindContacts(const SGmSurfPlaced& first, const SGmSurfPlaced& second, CFastBuffer<SGmSurfContact>* contacts);
