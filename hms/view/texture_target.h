#pragma once

#include "core/gm/gm_frustum.h"
#include "hms/view/view_rect.h"

// With which eye a pass is drawn.
enum class EHmsEye : u32 { Left, Right, Both };

// A renderer's texture, for a camera whose picture goes through effects before it is shown.
class CHmsTextureTarget {
public:
    virtual ~CHmsTextureTarget() = default;
    virtual void Render() = 0;

    // Set by the viewport for each pass.
    GmFrustum Projection;
    SHmsPixelRect Pixels;
    SHmsNat2 ViewportSize;
    EHmsEye StereoEye = EHmsEye::Both;
    bool IsPicking = false, IsTiled = false;
    bool IsCapturing = false; // the picture is taken from the target, not from the screen
};
