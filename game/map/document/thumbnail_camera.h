#pragma once

#include "hms/view/camera_desc.h"

// The camera that takes the picture of a map. Pitch, Yaw and Roll are in radians, the Fov of the lens is in degrees.
struct SGameCtnThumbnailCamera {
    static constexpr float kUnset = std::numeric_limits<float>::max();
    bool IsSet() const { return Position.x < kUnset / 10; }

    void Archive(CClassicArchive& archive);
    // Reads the camera of old files, which hold a matrix in place of angles. When writing, only notes that there is no
    // such camera.
    void ArchiveOld(CClassicArchive& archive);

    GmVec3 Position{ kUnset, kUnset, kUnset };
    float Pitch = 0, Yaw = 0, Roll = 0;
    SHmsCameraDesc Lens{ .Fov = 90, .DofFocusZ = 10, .DofLensSize = 0.02f };
};
