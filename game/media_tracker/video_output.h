#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"
#include "hms/view/view_rect.h"

class CPlugFileSnd;

// What a renderer's viewport can do besides drawing on the screen. Those that cannot write videos are none.
class CVideoOutput {
public:
    struct SVideo {
        CFastStringInt FileName;
        SHmsNat2 Size;
        u32 FramesPerSecond;
        bool HasSound;
    };
    virtual bool StartVideo(const SVideo& video) = 0; // false: there is no codec for it
    virtual void AddVideoFrame() = 0;                 // the next one that is drawn
    virtual void AddVideoSound(CPlugFileSnd& sound) = 0;
    virtual void EndVideo() = 0;
    virtual CMwNodRef<CPlugBitmap> GetPicture() = 0; // what it has last written into a file; null: it keeps none

    // How it draws what is captured. It only reads them.
    struct SShotOptions {
        bool HqCarReflects = false, ReflectSubSample = false, ReflectRayCast = false;
        bool TileSplit = true; // into a file for each; else they become one picture
    } ShotOptions;

protected:
    ~CVideoOutput() = default;
};
