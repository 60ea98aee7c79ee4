#pragma once

#include "game/asset_editors/painter/surfaces.h"

class CPlugShaderApply;

// Returns a shader that draws everything white, whatever lights, shadows and fog there are.
CMwNodRef<CPlugShaderApply> NewWhiteShader();

// Fills the gutter: the texels around the parts of the texture that the model shows. The colours at the edges of these
// parts spread into it, because filtering and smaller versions of the texture mix neighbouring texels. The device does
// the work: the mask tells it what the model shows, and the colour and alpha pictures grow from there.
class CPaintGutter {
public:
    CPaintGutter(CHmsPaintDevice& device, const SPaintPicture& target);
    bool CreateSurfaces();
    void Fill(SPaintPicture& target, CPlugSolid& solid);

private:
    enum EPicture { kMask, kColor, kAlpha, kPictureCount };

    CHmsPaintDevice& m_Device;
    std::vector<SPaintPicture> m_Pictures;
};
