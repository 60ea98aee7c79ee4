#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/asset_editors/painter/surfaces.h"

class CPlugFont;

// What the player typed, to paint with: white on nothing.
class CPaintText {
public:
    explicit CPaintText(CHmsPaintDevice& device);
    bool Acquire();
    void Restore();
    void Draw(const CPlugFont& font, std::u16string_view text);
    const CMwNodRef<CPlugBitmap>& GetBitmap() const { return m_Picture.Bitmap; }

private:
    CHmsPaintDevice& m_Device;
    SPaintPicture m_Picture;
};

// The skin's icon: the model as a camera sees it, without what is around.
class CPaintIcon {
public:
    CPaintIcon(CHmsPaintDevice& device, CHmsCamera& camera);
    bool Acquire();
    CMwNodRef<CPlugFileImg> Draw(CPlugTree& model); // null when the device does not give it back
    const CMwNodRef<CPlugBitmap>& GetBitmap() const { return m_Bitmap; }

private:
    CHmsPaintDevice& m_Device;
    const CMwNodRef<CPlugBitmapRenderCamera> m_Render;
    const CMwNodRef<CPlugBitmap> m_Bitmap;
};
