#pragma once

#include "core/nod_link.h"

class CHmsSolidVisCst_Dynamic;

// What the skin painter needs from a renderer. A renderer that offers this derives its viewport from this class, too.
// Bitmaps that are drawn into have their pixels in surfaces on the device.
class CHmsPaintDevice {
public:
    // Gives the bitmap a surface if it has none yet. Returns false if there is no room.
    virtual bool CreateSurface(CPlugBitmap& bitmap) = 0;
    virtual bool RestoreSurface(CPlugBitmap& bitmap) = 0; // to be called once a lost device is back
    virtual void ExchangeSurfaces(CPlugBitmap& a, CPlugBitmap& b) = 0;
    virtual void RenderBitmap(CPlugBitmap& bitmap) = 0;   // draws now what the bitmap's CPlugBitmapRender asks for
    virtual bool ReadBackBitmap(CPlugBitmap& bitmap) = 0; // copies the surface into the bitmap's image

    // Sets the shader constants of an item that shows a moving model, such as a car. Null removes the constants.
    virtual void SetModelConstants(CHmsItem& item, const CHmsSolidVisCst_Dynamic* constants) = 0;

    CMwNodCall<> OnRestored; // the renderer calls this once a lost device is back

protected:
    ~CHmsPaintDevice() = default;
};
