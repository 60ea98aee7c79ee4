#pragma once

#include "core/nod.h"

struct SHmsCameraDesc;

// Decides where a camera stands and through which lens it looks. The code that owns the camera and the controller asks
// the controller once a frame.
class CSceneController : public CMwNod {
    MW_CLASS(CSceneController, CMwNod)

    virtual void Update(u32 /*timeMs*/, float /*period*/) {}
    virtual void GetCameraDesc(SHmsCameraDesc*) {}
};
