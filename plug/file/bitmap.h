#pragma once

#include "core/gm/gm_2d.h"
#include "plug/file/file_img.h"

class CPlugBitmapRender;
struct SPlugPixelRequest;

enum class EPlugTexAddress : u32 { Wrap, Mirror, Clamp, BorderSM3 };
template <> inline constexpr SMwEnum EnumOf<EPlugTexAddress> = { "", { "Wrap", "Mirror", "Clamp", "BorderSM3" } };

// A texture: an image, and how it covers a surface.
class CPlugBitmap : public CPlug {
    MW_CLASS(CPlugBitmap, CPlug)

    enum EUsage : u32 { kColor = 0, kRender = 3, kFloat = 14, kRenderFloat = 15, kUsageCount = 36 };
    enum EColorDepth : u32 { kDefaultColorDepth, kColor16b, kColor32b };
    enum EPixelUpdate : u32 { kNoUpdate, kCopied, kBlended, kWrittenByOwner, kRendered };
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
        bool RenderAutoFitSize : 1 = false;
        bool RenderAutoFitSS : 1 = false;
        bool ForceBorderAlpha : 1 = false;
        bool OriginOption : 1 = false, RenderOption : 1 = false; // options that only the renderer reads
        u32 Unused : 5 = 0;
        bool IsImageFromFile : 1 = false; // the image can be loaded again
        u32 BorderAlpha : 8 = 0;
        u32 UnusedToo : 1 = 0;
    };

    CPlugBitmap();
    ~CPlugBitmap() override;
    void OnArchiveRead() override;

    void SetImage(CMwNodRef<CPlugFileImg> image);
    u32 GetImageNbComp() const { return Image ? Image->Layout().NbComp : 0; }
    bool HoldsColors() const; // whether `Usage` is one of those for colours
    bool HoldsReals() const { return Usage == kFloat || Usage == kRenderFloat; }
    void SetUsage(u32 usage); // ignores numbers that no bitmap can have
    bool IsLdrColor() const;  // whether the bitmap holds colours with at most eight bits for each channel
    // Saves the image as the kind of file that the name in `path` tells. Returns false if the image cannot be saved,
    // for example because that kind of file cannot hold it.
    bool SaveImageToFile(std::u16string_view path) const;

    // The Init functions give the bitmap a new image of its own, but InitAsCopyTarget keeps one that fits already, and
    // does nothing if `source` has no image. The pixels of render and copy targets exist only on the graphics device.
    void InitAsRenderTarget(u32 width, u32 height, bool hasAlpha, bool isNonPow2, EPixelUpdate update = kNoUpdate);
    void InitAsFloatRenderTarget(u32 width, u32 height, u32 nbComp, bool isNonPow2);
    void InitAsCopyTarget(u32 width, u32 height, bool wantsMips, const CPlugBitmap& source);
    CPlugFileGen& InitAsGenerated(u32 width, u32 height, EPlugImgFormat format, u32 nbComp,
                                  EPixelUpdate update = kNoUpdate); // all pixels are 0 at first; the caller fills them
    void SetGeneratedImage(const GmVec4& color, u32 width, u32 height, u32 nbComp = 4);

    // Sets how the pixels are made. With kRendered, a renderer draws what `render` says. With kCopied and kBlended,
    // GetPixelRequest then returns a new request, which the caller fills.
    void SetPixelUpdate(EPixelUpdate update, CPlugBitmapRender* render = nullptr);
    EPixelUpdate GetPixelUpdate() const { return Render ? kRendered : m_PixelUpdate; }
    SPlugPixelRequest* GetPixelRequest() const { return m_PixelRequest.get(); }

    void SetRenderAutoFit(bool fitsSize, bool fitsSuperSampled);
    void SetOriginFlags(bool isOriginTop, bool option);
    void SetRenderOption(bool option);
    void SetForceBorderAlpha(bool force, float alpha);
    void SetIsNonPow2Conditional(bool value);
    void SetRenderRequireBlending(bool value);
    void SetWantMipMapping(bool value);
    void SetRenderTexelsMustPersist(bool value);
    void SetCanBeDeletedFromSystemMemory(bool value);
    void SetTexFilter(u32 filter); // 0 (sharp texels) to 3; 2 is usual
    void SetTexCoordScale(GmVec2 scale);
    void DisableRepeatAndMips(); // for a picture that is not repeated and needs no smaller versions, like an icon

    // SetChanged is to be called after writing into the fields or the image. A renderer clears IsChanged.
    void SetChanged();
    bool IsChanged = true;

    CMwNodRef<CPlugFileImg> Image;
    u32 Usage = kColor;
    EPlugTexAddress TexAddressU = EPlugTexAddress::Wrap;
    EPlugTexAddress TexAddressV = EPlugTexAddress::Wrap;
    EPlugTexAddress TexAddressW = EPlugTexAddress::Wrap;
    EColorDepth WantedColorDepth = kDefaultColorDepth;
    u32 TexFilter = 2;
    u32 MipLevelSkipCountMax = 0; // how many of the largest mip levels a renderer may leave out
    SFlags Flags;
    GmVec2 DefaultTexCoordScale{ 1, 1 }, DefaultTexCoordTrans;
    float DefaultTexCoordRotate = 0; // in degrees
    CMwNodRef<CPlugSpriteParam> SpriteParam;
    CMwNodRef<CPlugBitmapAtlas> Atlas;
    CMwNodRef<CPlugBitmapRender> Render; // if set, a renderer draws the pixels
    CMwNodRef<CPlugBitmapDecals> Decals;

private:
    void InitAsTarget(CPlugFileGen* image, EUsage usage, bool isNonPow2);
    void SetPixelUpdateForTools(EPixelUpdate update) { SetPixelUpdate(update); }
    void OnBitFieldSet() { SetChanged(); }

    EPixelUpdate m_PixelUpdate = kNoUpdate;
    std::unique_ptr<SPlugPixelRequest> m_PixelRequest;
};

// For renderers: what they show of all bitmaps, for developers. 0 is the usual picture, and 10 shows the light maps.
inline u32 g_BitmapDebugMode = 0;
inline void SetBitmapDebugMode(u32 mode) { g_BitmapDebugMode = mode; }
