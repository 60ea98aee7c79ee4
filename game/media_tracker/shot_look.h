#pragma once

#include "game/clips/media_context.h"
#include "game/media_tracker/shoot_params.h"

// How the scene is drawn for a shot. All of it ends with this, however the shot ends.
class CShotLook {
public:
    virtual ~CShotLook() = default;
    virtual u32 CountFrames() const = 0; // that a pass takes, as the camera stands: its lens needs others
};
std::unique_ptr<CShotLook> ShowAsShot(CGameCtnMediaContext& context, const CGameCtnMediaShootParams& params,
                                      u32 passCount, bool isProgressive);

// The scene looks like that while they are held, as far as it can.
std::shared_ptr<void> ShowFinerDetails(CHmsViewport* viewport);
std::shared_ptr<void> ShowInHighQuality(const CGameCtnMediaContext& context);
std::shared_ptr<void> ShowInStereo(const CGameCtnMediaContext& context); // both eyes in one picture
