#include "game/map/document/thumbnail_camera.h"

#include "core/archive_fields.h"

#include <algorithm>

void SGameCtnThumbnailCamera::Archive(CClassicArchive& archive)
{
    DoFields(archive, Position, Pitch, Yaw, Roll, Lens.Fov, Lens.DofFocusZ, Lens.DofLensSize, Lens.NearZ, Lens.FarZ);
}

void SGameCtnThumbnailCamera::ArchiveOld(CClassicArchive& archive)
{
    bool isThere = false;
    DoFields(archive, isThere);
    if (!isThere) return;
    std::array<float, 9> m;
    *this = {};
    DoFields(archive, u8(), m, Position, Lens.Fov, Lens.NearZ, Lens.FarZ);

    const float a = std::asin(std::clamp(m[6], -1.f, 1.f)), c = std::cos(a);
    // If the yaw is a quarter turn, pitch and roll turn the camera about the same axis. `isTilted` is false then, and
    // the roll gets the whole turn.
    const bool isTilted = std::fabs(c) > 0.005f;
    const float u = isTilted ? std::atan2(-m[7] / c, m[8] / c) : 0;
    const float v = isTilted ? std::atan2(-m[3] / c, m[0] / c) : std::atan2(m[1], m[4]);
    Pitch = kPi - u;
    Yaw = a - kPi;
    Roll = v + kPi;
    // If the camera has no roll, describes the same view by simpler angles.
    if (const float roll = Roll - kPi; std::fabs(roll) < 0.00001f) {
        Pitch = -u;
        Yaw = -a;
        Roll = roll;
    }
}
