#pragma once

#include "core/gm/gm_frustum.h"
#include "hms/zone.h"

// Which buffers are cleared before something is drawn, and to which colour.
struct SHmsClearDesc {
    bool IsClearColorEnable = false, IsClearDepthEnable = false, IsClearStencilEnable = false;
    GmColor ClearColor;
    float ClearAlpha = 1;
};

// A zone that is drawn as a layer in front of or behind what the cameras see: a menu, a display, a pass over the
// screen.
class CHmsZoneOverlay : public CHmsZone {
    MW_CLASS(CHmsZoneOverlay, CHmsZone)

    enum EPickEnableMode : u32 { Disabled, Foreground, Always };
    enum EAdaptRatio : u32 { None, ReSizeX, ReSizeY }; // which axis follows the shape of the screen

    bool ApplyZoneScale(GmVec3& vector) const override; // multiplies the vector by half the size of the view
    // Returns the part of the zone that the screen shows. `AdaptRatio` makes it as wide or as high as the screen needs.
    GmBoxAligned GetShownBox() const;

    // Rectangles to which corpora are clipped. CHmsCorpus2d::ClipRectIndex names one of them. A free place holds a
    // rectangle whose minimum is above its maximum.
    static constexpr GmRect kWholeClipRect{ -2, -2, 2, 2 };
    u32 AllocateClipRect();
    void ReleaseClipRect(u32 index);
    std::vector<GmRect> ClipRects;

    EPickEnableMode PickEnableMode = Always;
    EAdaptRatio AdaptRatio = None;
    bool UseZBuffer = false;
    GmVec2 DrawRectMin{ -1, -1 }, DrawRectMax{ 1, 1 }; // the screen reaches from -1 to 1
    GmFrustum Frustum{ true, -1, -1, -1, 1, 1, 1 };
    u32 SortOrder = 0; // overlays of a higher order are in front
    SHmsClearDesc Desc;
    CFastBuffer<CHmsCorpus*> CorpusVisibles;
    CMwNodLink<CHmsCamera> In3d_Camera; // the camera for a layer that is shown in space

protected:
    CHmsCorpus* NewCorpus() const override { return new CHmsCorpus2d; }
    void AddCorpus(CHmsCorpus& corpus) override;
    void RemoveCorpus(CHmsCorpus& corpus) override;
    void OnCorpusVisibilityChanged(CHmsCorpus& corpus) override;
    void UpdateRenderPassLists(CHmsCorpus&) override {} // does nothing, because a layer has no special passes

private:
    GmBoxAligned GetFrustumBoxOrMinMax() const;
    void SetFrustumBoxOrMinMax(const GmBoxAligned& values);
    GmVec3 GetFrustumCenter() const { return GetFrustumBoxOrMinMax().Center; }
    void SetFrustumCenter(GmVec3 center) { SetFrustumBoxOrMinMax({ center, GetFrustumHalfDiag() }); }
    GmVec3 GetFrustumHalfDiag() const { return GetFrustumBoxOrMinMax().HalfDiag; }
    void SetFrustumHalfDiag(GmVec3 halfDiag) { SetFrustumBoxOrMinMax({ GetFrustumCenter(), halfDiag }); }
};
template <>
inline constexpr SMwEnum EnumOf<CHmsZoneOverlay::EPickEnableMode> = { "", { "Disabled", "Foreground", "Always" } };
template <> inline constexpr SMwEnum EnumOf<CHmsZoneOverlay::EAdaptRatio> = { "", { "None", "ReSizeX", "ReSizeY" } };
