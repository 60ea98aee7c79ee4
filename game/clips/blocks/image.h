#pragma once

#include "game/clips/blocks/screen_block.h"

// Shows a picture.
class CGameCtnMediaBlockImage : public CGameCtnMediaBlockOnScreen {
    MW_CLASS(CGameCtnMediaBlockImage, CGameCtnMediaBlock)

    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void SetImageFile(CSystemPackDesc* file);
    CSystemPackDesc* GetImageFile() const;

protected:
    CMwNodRef<CControlBase> CreateControl() override;
    void OnDetach() override;

private:
    CMwNodRef<CPlugBitmap> Bitmap; // only set while the block belongs to a clip player
    CMwNodRef<CSystemPackDesc> m_ImageFile;
};
