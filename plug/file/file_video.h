#pragma once

#include "plug/file/file_img.h"

// A film. Without a decoder no file of one loads, and it is a still that has ended, without sound.
class CPlugFileVideo : public CPlugFileImg {
    MW_CLASS(CPlugFileVideo, CPlugFileImg)

    virtual bool HasSound() const { return false; }
    virtual void Play(bool /*isLooping*/) {}
    virtual void Stop(bool /*rewinds*/) {}
    virtual bool IsFinished() const { return true; }

    bool IsLooping = false;
    u32 TimeMode = 0;
};
