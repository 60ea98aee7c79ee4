#pragma once

#include "core/gm/gm.h"
#include "plug/file/file_img.h"

enum class EPlugTexAddress : u32 { Wrap, Mirror, Clamp, BorderSM3 };
template <> inline constexpr SMwEnum EnumOf<EPlugTexAddress> = { "", { "Wrap", "Mirror", "Clamp", "BorderSM3" } };

// A texture: an image, and how it covers a surface.
class CPlugBitmap : public CPlug {
    MW_CLASS(CPlugBitmap, CPlug)

    enum EUsage : u32 { kColor = 0, kRender = 3, kFloat = 14, kRenderFloat = 15, kUsageCount = 36 };
    enum EColorDepth : u32 { kDefaultColorDepth, kColor16b, kColor32b };
    struct SFlags {
        bool IsOneBitAlpha : 1 = false;
        bool NoShaderSetBlendMap : 1 = false;
        bool AlphaToCoverage : 1 = false;
        bool LdrColorSpace : 1 = false;
        bool CanBeDeletedFromSystemMemory : 1 = false;
        bool WantMipMapping : 1 = true;
        bool IsOriginTop : 1 = false;
        bool IsNonPow2Conditional : 1 = false;
        bool RenderRequireBlending : 1 = false;
        bool RenderTexelsMustPersist : 1 = false;
        bool MipMapAlpha01 : 1 = false;
        bool IgnoreImageAlpha01 : 1 = false;
        u32 Unused : 10 = 0;
        bool IsImageFromFile : 1 = false; // may be loaded again
        u32 UnusedToo : 9 = 0;
    };

    ~CPlugBitmap() override { SetImage({}); }
    void OnArchiveRead() override;

    void SetImage(CMwNodRef<CPlugFileImg> image);
    u32 GetImageNbComp() const { return Image ? Image->Layout().NbComp : 0; }
    bool HoldsColors() const; // by its usage
    bool HoldsReals() const { return Usage == kFloat || Usage == kRenderFloat; }
    void SetUsage(u32 usage); // not for those that no bitmap can have

    CMwNodRef<CPlugFileImg> Image;
    u32 Usage = kColor;
    EPlugTexAddress TexAddressU = EPlugTexAddress::Wrap;
    EPlugTexAddress TexAddressV = EPlugTexAddress::Wrap;
    EPlugTexAddress TexAddressW = EPlugTexAddress::Wrap;
    EColorDepth WantedColorDepth = kDefaultColorDepth;
    u32 TexFilter = 2;
    u32 MipLevelSkipCountMax = 0; // how many of the largest levels a load may leave out
    SFlags Flags;
    GmVec2 DefaultTexCoordScale{ 1, 1 }, DefaultTexCoordTrans;
    float DefaultTexCoordRotate = 0; // in degrees
    CMwNodRef<CPlugSpriteParam> SpriteParam;
    CMwNodRef<CPlugBitmapAtlas> Atlas;
    CMwNodRef<class CPlugBitmapRender> Render; // given: a renderer draws the pixels
};
