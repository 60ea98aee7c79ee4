#pragma once

#include "core/gm/gm.h"

// The places and lenses of cameras, for cut scenes, games and editors. There are three forms of a camera's place. Each
// can be converted into a location, whose y axis points up and whose z axis points forward.

struct SCameraLens {
    void SetInterpolated(const SCameraLens& a, const SCameraLens& b, float t);
    void Archive(CClassicArchive& archive); // leaves out StereoScreenDist
    void ArchiveVersioned(CClassicArchive& archive);
    void ArchiveFovNearFar(CClassicArchive& archive);
    bool operator==(const SCameraLens&) const = default;

    float Fov = 90; // in degrees, vertical unless the ViewportRatio of the camera is FovX
    float DofFocusZ = 10, DofLensSize = 0.02f;
    float StereoScreenDist = -1; // below 0: not set
    float NearZ = -1, FarZ = -1; // -1: not set
};

struct SCameraFreeKey {
    GmIso4 GetLocation() const;
    void SetFromLocation(const GmIso4& location);
    void Archive(CClassicArchive& archive);

    GmVec3 Position;
    float Pitch = 0, Yaw = 0, Roll = 0; // angles about x, y and z; the roll comes first, then the pitch, then the yaw
};

// A camera that looks at its target from a distance.
struct SCameraOrbitalKey {
    GmVec3 GetForward() const;
    GmVec3 GetRight() const;
    GmIso4 GetLocation() const;
    SCameraFreeKey GetFreeKey() const;
    void SetInterpolated(const SCameraOrbitalKey& a, const SCameraOrbitalKey& b, float t); // yaw turns the shorter way

    float Distance = 1, Yaw = 0, Pitch = 0;
    GmVec3 Target;
};

struct SCameraFree {
    void Archive(CClassicArchive& archive);

    SCameraFreeKey Key;
    SCameraLens Lens;
};

struct SCameraOrbital {
    void Archive(CClassicArchive& archive);

    SCameraOrbitalKey Key;
    SCameraLens Lens;
};

struct SCameraDesc {
    void SetInterpolated(const SCameraDesc& a, const SCameraDesc& b, float t);
    void Archive(CClassicArchive& archive);

    GmIso4 Location;
    SCameraLens Lens;
};
