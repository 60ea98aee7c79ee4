#pragma once

#include "core/camera_keys.h"
#include "core/text/text.h"
#include "game/clips/block.h"

// Shows a picture that was taken from a camera in the scene, where that camera saw it.
class CGameCtnMediaBlockFxCameraMap : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockFxCameraMap, CGameCtnMediaBlock)

    CFastStringInt FileName = u"CameraMap0"; // within the user's pictures, with or without its ending
    CMwNodRef<CSystemPackDesc> ImageFile;
    SCameraDesc Camera;
};
