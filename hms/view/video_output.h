#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"
#include "hms/view/view_rect.h"

class CPlugFileSnd;

// What the viewport of a renderer also offers if it can write videos. Other viewports do not derive from this class.
class CVideoOutput {
public:
    struct SVideo {
        CFastStringInt FileName;
        SHmsNat2 Size;
        u32 FramesPerSecond;
        bool HasSound;
    };
    virtual bool StartVideo(const SVideo& video) = 0; // returns false if there is no codec for this video
    virtual void AddNextDrawnFrame() = 0;
    virtual void AddVideoSound(CPlugFileSnd& sound) = 0;
    virtual void EndVideo() = 0;
    // Returns the last picture that the renderer has saved, or null if the renderer does not keep it.
    virtual CMwNodRef<CPlugBitmap> GetLastSavedPicture() = 0;

    // How the renderer draws a shot or its preview. The renderer only reads these options.
    struct SShotOptions {
        bool HqCarReflects = false, ReflectSubSample = false, ReflectRayCast = false;
        // A picture can be drawn in parts, the tiles. If TileSplit is true, each tile gets a file of its own. Otherwise
        // all tiles become one picture.
        bool TileSplit = true;
    } ShotOptions;

protected:
    ~CVideoOutput() = default;
};
