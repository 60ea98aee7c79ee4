#pragma once

#include "hms/view/camera_desc.h"

// From where the picture of a map is taken. Angles are in radians.
struct SGameCtnThumbnailCamera {
    static constexpr float kUnset = std::numeric_limits<float>::max();
    bool IsSet() const { return Position.x < kUnset / 10; }

    void Archive(CClassicArchive& archive);
    void ArchiveOld(CClassicArchive& archive); // only read: as a place that was turned, if there was one

    GmVec3 Position{ kUnset, kUnset, kUnset };
    float Pitch = 0, Yaw = 0, Roll = 0;
    SHmsCameraDesc Lens{ .Fov = 90, .DofFocusZ = 10, .DofLensSize = 0.02f };
};
