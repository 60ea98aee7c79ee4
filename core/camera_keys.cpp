/*
 * Converts, blends and archives camera positions and lenses. A free key holds a position and three
 * angles, an orbital key a target, a distance and two angles; both turn into a location matrix,
 * and an orbital key can also become a free one. The archive methods read and write through the
 * same calls, so the order of the fields is the file layout and must not change.
 */
#include "core/camera_keys.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <algorithm>

static float Lerp(float a, float b, float t) { return a + (b - a) * t; }

void SCameraLens::SetInterpolated(const SCameraLens& a, const SCameraLens& b, float t)
{
    // A lens can leave StereoScreenDist, NearZ and FarZ unset. If only one of the two lenses sets such a distance, it
    // is taken as it is.
    const auto lerpSet = [t](float x, float y, bool hasX, bool hasY) {
        // If neither lens sets the distance, the result is -1, which is unset again.
        return hasX && hasY ? Lerp(x, y, t) : hasX ? x : hasY ? y : -1.0f;
    };
    *this = { Lerp(a.Fov, b.Fov, t),
              Lerp(a.DofFocusZ, b.DofFocusZ, t),
              Lerp(a.DofLensSize, b.DofLensSize, t),
              lerpSet(a.StereoScreenDist, b.StereoScreenDist, !(a.StereoScreenDist < 0), !(b.StereoScreenDist < 0)),
              lerpSet(a.NearZ, b.NearZ, a.NearZ != -1, b.NearZ != -1),
              lerpSet(a.FarZ, b.FarZ, a.FarZ != -1, b.FarZ != -1) };
}

static void DoVersion(CClassicArchive& archive)
{
    u8 version = 0; // there is only one version so far
    archive.DoNat8(&version);
}

// Leaves out StereoScreenDist, which keeps its value on reading.
void SCameraLens::Archive(CClassicArchive& archive)
{
    for (float* value : { &Fov, &DofFocusZ, &DofLensSize, &NearZ, &FarZ }) archive.DoReal(value);
}

void SCameraLens::ArchiveVersioned(CClassicArchive& archive)
{
    DoVersion(archive);
    for (float* value : { &Fov, &DofFocusZ, &DofLensSize, &StereoScreenDist, &NearZ, &FarZ }) archive.DoReal(value);
}

void SCameraLens::ArchiveFovNearFar(CClassicArchive& archive)
{
    for (float* value : { &Fov, &NearZ, &FarZ }) archive.DoReal(value);
}

// SetFromLocation undoes this order of turns, so the two must change together.
GmIso4 SCameraFreeKey::GetLocation() const { return { GmMat3().RotateZ(Roll).RotateX(Pitch).RotateY(Yaw), Position }; }

void SCameraFreeKey::SetFromLocation(const GmIso4& location)
{
    Position = location.Transl;
    // Rounding can push the entry slightly past 1, for which asin would give NaN.
    Pitch = std::asin(std::clamp(-location.RotL3C2, -1.0f, 1.0f));
    if (std::fabs(location.RotL3C2) > 0.99999f) { // for a view straight up or down, yaw and roll are the same turn
        Yaw = std::atan2(-location.RotL1C3, location.RotL1C1);
        Roll = 0;
    } else {
        Yaw = std::atan2(location.RotL3C1, location.RotL3C3);
        Roll = std::atan2(location.RotL1C2, location.RotL2C2);
    }
}

void SCameraFreeKey::Archive(CClassicArchive& archive)
{
    Position.Archive(archive);
    for (float* angle : { &Pitch, &Yaw, &Roll }) archive.DoReal(angle);
}

GmVec3 SCameraOrbitalKey::GetForward() const
{
    // With both angles 0 this is (0, 0, 1). A positive pitch looks down.
    return { std::sin(Yaw) * std::cos(Pitch), -std::sin(Pitch), std::cos(Yaw) * std::cos(Pitch) };
}
GmVec3 SCameraOrbitalKey::GetRight() const { return { std::cos(Yaw), 0, -std::sin(Yaw) }; }

GmIso4 SCameraOrbitalKey::GetLocation() const
{
    const GmVec3 forward = GetForward(), right = GetRight();
    // The camera stands `Distance` behind the target, looking at it.
    return { GmMat3().SetFromAxes(right, Cross(forward, right), forward), Target - forward * Distance };
}

// The right axis of an orbital key is level, so the roll is 0.
SCameraFreeKey SCameraOrbitalKey::GetFreeKey() const { return { Target - GetForward() * Distance, Pitch, Yaw, 0 }; }

// Yaw is blended as an angle that can wrap around, the rest as plain numbers.
void SCameraOrbitalKey::SetInterpolated(const SCameraOrbitalKey& a, const SCameraOrbitalKey& b, float t)
{
    *this = { Lerp(a.Distance, b.Distance, t), AngleLerp(a.Yaw, b.Yaw, t), Lerp(a.Pitch, b.Pitch, t),
              a.Target + (b.Target - a.Target) * t };
}

void SCameraFree::Archive(CClassicArchive& archive)
{
    Key.Archive(archive);
    Lens.Archive(archive);
}

// The lens is stored with only Fov, NearZ and FarZ, so its other fields stay as they were on
// reading.
void SCameraOrbital::Archive(CClassicArchive& archive)
{
    DoVersion(archive);
    for (float* value : { &Key.Distance, &Key.Yaw, &Key.Pitch }) archive.DoReal(value);
    Key.Target.Archive(archive);
    Lens.ArchiveFovNearFar(archive);
}

void SCameraDesc::SetInterpolated(const SCameraDesc& a, const SCameraDesc& b, float t)
{
    Location.SetInterpolated(a.Location, b.Location, t);
    Lens.SetInterpolated(a.Lens, b.Lens, t);
}

void SCameraDesc::Archive(CClassicArchive& archive)
{
    DoVersion(archive);
    Location.Archive(archive);
    Lens.ArchiveFovNearFar(archive);
}
