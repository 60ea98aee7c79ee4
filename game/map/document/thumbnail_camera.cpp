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
    // `isTilted` is false at a yaw of a quarter turn, because pitch and roll are the same turn there
    const bool isTilted = std::fabs(c) > 0.005f;
    const float u = isTilted ? std::atan2(-m[7] / c, m[8] / c) : 0;
    const float v = isTilted ? std::atan2(-m[3] / c, m[0] / c) : std::atan2(m[1], m[4]);
    Pitch = kPi - u;
    Yaw = a - kPi;
    Roll = v + kPi;
    if (const float roll = Roll - kPi; std::fabs(roll) < 0.00001f) { // the same view, described without half turns
        Pitch = -u;
        Yaw = -a;
        Roll = roll;
    }
}
