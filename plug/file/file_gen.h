#pragma once

#include "core/gm/gm.h"
#include "plug/file/file_img.h"

u32 ToArgb(const GmColor& color, float alpha = 1); // returns a pixel for a Bgra image

// An image that the program makes. It has no file of its own, and is stored within its bitmap.
class CPlugFileGen : public CPlugFileImg {
    MW_CLASS(CPlugFileGen, CPlugFileImg)

    // A graphics device makes the pixels of the kinds kRender and kRenderF.
    enum EKind : u32 { kPlain = 0, kRender = 5, kRenderF = 12 };

    CPlugFileGen() = default;
    CPlugFileGen(EKind kind, const SPlugImgLayout& layout);

    void SetFlatColor(const GmVec4& color); // fills the image, which must be in Bgra
    // Images for choosing colours. GenerateHueStrip makes one row of hues. GenerateSvImage shows one hue, with the
    // saturation along each row and the value from row to row.
    void GenerateHueStrip(u32 width, float saturation, float value, float firstHue, float lastHue);
    void GenerateSvImage(u32 width, u32 height, float hue);

    EKind Kind = kPlain;

private:
    void ArchiveImage(CClassicArchive& archive);
};
