#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/asset_editors/painter/surfaces.h"

class CPlugFont;

// A picture of the text that the player has typed, to paint with: white on a transparent ground.
class CPaintText {
public:
    explicit CPaintText(CHmsPaintDevice& device);
    bool CreateSurfaces();
    void Restore();
    void Draw(const CPlugFont& font, std::u16string_view text);
    const CMwNodRef<CPlugBitmap>& GetBitmap() const { return m_Picture.Bitmap; }

private:
    CHmsPaintDevice& m_Device;
    SPaintPicture m_Picture;
};

// Draws the icon of the skin: the model as a camera sees it, without its surroundings.
class CPaintIcon {
public:
    CPaintIcon(CHmsPaintDevice& device, CHmsCamera& camera);
    bool CreateSurfaces();
    CMwNodRef<CPlugFileImg> Draw(CPlugTree& model); // returns null if the graphics device does not return the picture
    const CMwNodRef<CPlugBitmap>& GetBitmap() const { return m_Bitmap; }

private:
    CHmsPaintDevice& m_Device;
    const CMwNodRef<CPlugBitmapRenderCamera> m_Render;
    const CMwNodRef<CPlugBitmap> m_Bitmap;
};
