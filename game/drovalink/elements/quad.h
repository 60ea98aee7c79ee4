#pragma once

#include "game/drovalink/elements/control.h"

// A rectangle. It shows a style of the page's style sheet, or else a picture, or else a colour.
class CGameDrovalinkQuad : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkQuad, CGameDrovalinkControl)

    CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                       CGameDrovalinkFrame* parent);
    // Shows the style, picture or colour of `node` in `control`, which the table of an old page has made already. An
    // icon also gets its action or link.
    CGameDrovalinkQuad(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                       CControlBase& control);

    // Shows the pictures that have arrived. While some are missing, the page calls this function again in the next
    // frame. `asks`: the missing pictures are requested again.
    void LookForPictures(bool asks);
    void ChangeImageUrl(const CFastString& newUrl);

private:
    void ReadImages(const TiXmlElement& node);
    void UpdateVisual();
    void LookAgainNextFrame();
    CMwNodRef<CPlugMaterial> GetPicture(const CFastString& url);
    void ShowChangedImage();
    template <CFastString CGameDrovalinkQuad::*Field> void SetText(const CFastString& text);
    bool IsDownloading() const;

    CFastString ImageUrl, Style, Substyle;
    CFastString m_FocusUrl, m_ImageExtension;
    SDrovalinkFormat m_FrameFormat, m_Format; // pictures take their margins from the frame's format
    bool m_UpdatesOnlyPicture = false;        // ChangeImageUrl was called after the last UpdateVisual
    bool m_IsOldTable = false;
    std::vector<CMwNodRef<CSystemData>> m_Awaited; // the pictures that the present look still lacks
    bool m_IsWaiting = false;                      // the page was asked to call LookForPictures
};
