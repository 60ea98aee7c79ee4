#pragma once

#include "core/camera_keys.h"
#include "core/text/text.h"
#include "game/clips/block.h"

// Lays a picture over the scene, from the camera that took it.
class CGameCtnMediaBlockFxCameraMap : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockFxCameraMap, CGameCtnMediaBlock)

    void TransformPositions(const SMediaPlacement& place) override { Camera.Location.MultLeft(place.GetLocation()); }
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void ReloadFile(); // that of the name, among the user's pictures
    // Over a picture that this block has taken before, else into a new file: other films may show what it was loaded
    // with. Seen once it is installed.
    bool StorePicture(const CPlugFileImg& picture, const SCameraDesc& camera);

    CFastStringInt FileName = u"CameraMap0"; // with or without its ending
    CMwNodRef<CSystemPackDesc> ImageFile;
    SCameraDesc Camera;

protected:
    void OnInstall() override;
    void OnSwitchOn() override;
    void OnSwitchOff() override;

private:
    CSystemFid* FindFile() const;
    CSystemFid* FindOwnFile(); // of no other block; it may need another name
    void ReadName();

    CMwNodRef<CPlugBitmap> m_Bitmap;    // null without an image
    CMwNodRef<CSystemPackDesc> m_Taken; // the latest picture of its own
};
