#pragma once

#include "game/asset_editors/painter/surfaces.h"

class CPlugShaderApply;

// White, whatever stands around.
CMwNodRef<CPlugShaderApply> NewWhiteShader();

// Lets the colours at the edges of what is painted run out into the texels around, which filtering and smaller versions
// of the texture mix in. The device does it: the mask tells it what is painted, and the other two grow from there.
class CPaintGutter {
public:
    CPaintGutter(CHmsPaintDevice& device, const SPaintPicture& target);
    bool Acquire();
    void Fill(SPaintPicture& target, CPlugSolid& solid);

private:
    enum EPicture { kMask, kColor, kAlpha, kPictureCount };

    CHmsPaintDevice& m_Device;
    std::vector<SPaintPicture> m_Pictures;
};
