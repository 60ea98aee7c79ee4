#pragma once

#include "core/camera_keys.h"
#include "core/text/text.h"
#include "game/clips/block.h"

// Gives the renderer a picture, and the location and the lens of the camera that took it, in the scene's
// PicturesWithCameras.
class CGameCtnMediaBlockFxCameraMap : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockFxCameraMap, CGameCtnMediaBlock)

    void TransformPositions(const SMediaPlacement& place) override { Camera.Location.MultLeft(place.GetLocation()); }
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void ReloadFile(); // sets ImageFile to the file with this FileName among the user's pictures
    // Saves a picture for this block. The picture always gets a new file, because other clips may show the existing
    // ones, and undo may bring them back. The new picture is seen after the next Install.
    SResult StorePicture(const CPlugFileImg& picture, const SCameraDesc& camera);

    CFastStringInt FileName = u"CameraMap0"; // with or without the ending .png
    CMwNodRef<CSystemPackDesc> ImageFile;
    SCameraDesc Camera;

protected:
    void OnInstall() override;
    void OnSwitchOn() override;
    void OnSwitchOff() override;

private:
    CSystemFid* GetOrCreateFidByName() const;
    // Returns a file that does not exist yet. Changes FileName if there already is a file with this name.
    CSystemFid* ChooseNewFile();
    void SetFileNameFromImageFile();

    CMwNodRef<CPlugBitmap> m_Bitmap; // null without an image
};
