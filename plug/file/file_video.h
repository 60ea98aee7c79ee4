#pragma once

#include "plug/file/file_img.h"

// A video. The program has no decoder, so video files do not load. Each CPlugFileVideo is a still picture without
// sound, and IsFinished returns true.
class CPlugFileVideo : public CPlugFileImg {
    MW_CLASS(CPlugFileVideo, CPlugFileImg)

    virtual bool HasSound() const { return false; }
    virtual void Play(bool /*isLooping*/) {}
    virtual void Stop(bool /*rewinds*/) {}
    virtual bool IsFinished() const { return true; }

    bool IsLooping = false;
    u32 TimeMode = 0;
};
