#pragma once

#include "plug/shading/shader_apply.h"
#include "scene/effects/fx.h"

// Copies a bitmap into an effect's destination, brighter or darker; it can also show where colours are too bright.
struct SFxCopyPass {
    // Whether a copy for the screen turns sRGB colours into linear ones: AsShown does, AsStored does not. OfSource only
    // does so if the source has more than eight bits for each channel.
    enum EColorSpace : u32 { AsShown, AsStored, OfSource };

    void Draw(CHmsTextureTarget& target, CPlugBitmap& source, float colorScale, EColorSpace colorSpace,
              bool usesCameraWindow);

    bool IsFiltered = false;
    bool ShowsAlpha = false; // shows the alpha channel instead of the colours, if the source has one
    float Exposure = 0;      // in stops
    bool IsHdrStops = false, IsInf = false, IsNan = false;

private:
    CMwNodRef<CPlugShaderApply> m_Shader;
};

// Returns the matrix by which a copy changes the colours, in the form that the GPU program needs.
std::array<GmVec4, 4> GetFxCopyMatrix(u32 componentCount, bool showsAlpha, float colorScale);
// Returns the change of texture coordinates by which the whole picture fills `cameraWindow`: x and y scale them, then z
// and w are added.
GmVec4 GetFxWindowScaleOffset(const GmRect& cameraWindow);
