#pragma once

#include "plug/file/file_img.h"

// A film. Without a decoder it is a still that has ended, and has no sound.
class CPlugFileVideo : public CPlugFileImg {
    MW_CLASS(CPlugFileVideo, CPlugFileImg)

    bool ReadFromBuffer(CClassicBuffer&) override { return true; } // what plays it would read it piece by piece

    virtual bool HasSound() const { return false; }
    virtual void Play(bool /*isLooping*/) {}
    virtual void Stop(bool /*rewinds*/) {}
    virtual bool IsFinished() const { return true; }

    bool IsLooping = false;
    u32 TimeMode = 0;
};
