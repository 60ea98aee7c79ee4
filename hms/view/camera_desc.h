#pragma once

#include "core/gm/gm.h"

// The location and the lens of a camera. If NearZ or FarZ is -1, it is not given.
struct SHmsCameraDesc {
    GmIso4 Location = {};
    float Fov = 60;
    float DofFocusZ = 100, DofLensSize = 0;
    float StereoScreenDist = -1;
    float NearZ = -1, FarZ = -1;
};
