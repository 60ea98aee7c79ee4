#pragma once

#include "game/drovalink/elements/control.h"

// A rectangle: a style of the page's sheet, or else a picture, or else a colour.
class CGameDrovalinkQuad : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkQuad, CGameDrovalinkControl)

    CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                       CGameDrovalinkFrame* parent);
    // Gives the images of `node` to `control`, which belongs to an old table.
    CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                       CControlBase& control);

    void LookForPictures(bool asks); // called in the next frame while pictures are missing; `asks`: asks for them again
    void ChangeImageUrl(const CFastString& fieldName);

private:
    void ReadImages(const TiXmlElement& node);
    void UpdateVisual();
    void Await();
    CMwNodRef<CPlugMaterial> GetPicture(const CFastString& url);
    void ShowChangedImage();
    template <CFastString CGameDrovalinkQuad::*Field> void SetText(const CFastString& text);
    bool IsDownloading() const;

    CFastString ImageUrl, Style, Substyle;
    CFastString m_FocusUrl, m_Type;
    SDrovalinkFormat m_FrameFormat, m_Format; // pictures take their margins from m_FrameFormat
    bool m_IsImageChanged = false;            // a script has changed the image, and nothing else of the look
    bool m_IsOldTable = false;
    std::vector<CMwNodRef<CSystemData>> m_Awaited; // the pictures that the present look still lacks
    bool m_IsWaiting = false;                      // the page is going to call LookForPictures
};
