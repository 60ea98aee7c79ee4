#pragma once

#include "core/gm/gm_mat4.h"
#include "core/nod_link.h"

class CGameCtnPainterSetting;
class CPaintSurfaces;
class CPlugBitmapApply;

// Applies the painter's tools to the texture of the model. The shaders of the tools come with the game, except that of
// Multiply, and the canvas finds their samplers and constants by name. A tool whose shader is missing does nothing.
class CPaintCanvas {
public:
    CPaintCanvas(CPaintSurfaces& surfaces, CGameCtnPainterSetting& setting, CPlugTree& model);
    CPaintCanvas(const CPaintCanvas&) = delete;
    ~CPaintCanvas(); // the model shows its own texture again

    // The tools other than Multiply only paint where `image` is white, or everywhere if it is null.
    void SetMask(CMwNodRef<CPlugFileImg> image);
    void SetImage(CPlugBitmap* image); // the image that brush and sticker paint
    void SetDepthFade(CPlugBitmap* picture);
    const CPlugFileImg* GetImage() const; // returns the image that brush and sticker paint; null if there is none
    bool ShowsTexture(const CPlugTree& tree) const;
    const CPlugBitmap& GetShown() const; // the texture that the model shows

    // How an image is laid onto the model. The functions of projection.h make the matrices.
    struct SProjection {
        GmMat4 Image, Fade;
        GmColor Color;
        float Opacity, Shininess;
    };
    void Project(const SProjection& projection, bool commit);
    void Fill(const GmColor& color, float shininess);
    void BlendLayer(CPlugBitmap& layer, float shininess);
    void Multiply(CPlugBitmap& layer); // multiplies the texture by the layer, pixel by pixel

    CMwNodRef<CPlugSolid> UnwrappedSolid;   // the model, spread out over its texture
    CMwNodRef<CPlugShader> ToolImageShader; // draws `UnwrappedSolid`

private:
    CPaintSurfaces& m_Surfaces;
    const CMwNodRef<CPlugTree> m_Model;
    const CMwNodRef<CPlugBitmap> m_OriginalTexture, m_Mask;
    CMwNodRef<CPlugShader> m_FillShader, m_LayerShader;
};
