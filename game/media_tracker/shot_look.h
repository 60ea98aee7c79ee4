#pragma once

#include "game/clips/media_context.h"
#include "game/media_tracker/shoot_params.h"

// Makes the scene look as a shot needs it. The destructor restores the former look, however the shot ends.
class CShotLook {
public:
    virtual ~CShotLook() = default;
    // Returns how many frames the engine draws for one frame of a video, or for one of the `passCount` moments that a
    // single picture takes in. These can be several, because motion blur is made of many frames. Their number can
    // change with the camera, because a lens that blurs needs another number.
    virtual u32 CountFramesPerMoment() const = 0;
};
std::unique_ptr<CShotLook> ShowAsShot(CGameCtnMediaContext& context, const CGameCtnMediaShootParams& params,
                                      u32 passCount, bool isProgressive);

// The Show functions change the look of the scene, as far as possible, for as long as the returned object is held.
std::shared_ptr<void> ShowFinerDetails(CHmsViewport* viewport);
std::shared_ptr<void> ShowInHighQuality(const CGameCtnMediaContext& context);
std::shared_ptr<void> ShowInStereo(const CGameCtnMediaContext& context); // shows the views of both eyes in one picture
