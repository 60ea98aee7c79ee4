#pragma once

#include "core/gm/gm.h"

// What scenes and clips know of a camera. Distances of -1 are not given.
struct SHmsCameraDesc {
    GmIso4 Location = {};
    float Fov = 60;
    float DofFocusZ = 100, DofLensSize = 0;
    float StereoScreenDist = -1;
    float NearZ = -1, FarZ = -1;
};
