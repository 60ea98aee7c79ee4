/*
 * Gives a layer its own view volume, clip rectangles and list of visible corpora on top of what a
 * zone does. The view is published as two vectors whose meaning depends on the kind of projection,
 * and both accessors go through one pair of conversion functions. Changes to the zone's corpora
 * pass through the overridden hooks, which keep CorpusVisibles up to date.
 */
#include "hms/zone_overlay.h"

#include "core/archive_fields.h"
#include "core/gm/gm_by_axis.h"
#include "hms/item.h"
#include "hms/view/viewport.h"

#include <algorithm>
#include <cfloat>

// clang-format off
MW_CLASS_TABLE(CHmsZoneOverlay) = {
    .ClassId = 0x06009000,
    .Factory = MwNew<CHmsZoneOverlay>,
    .Members = {
        FIELD(PickEnableMode),
        FIELD(AdaptRatio),
        FIELD(UseZBuffer),
        FIELD(DrawRectMin),
        FIELD(DrawRectMax),
        VALUE(GmVec3, FrustumCenter, GET(GetFrustumCenter), SET(SetFrustumCenter)),
        VALUE(GmVec3, FurstrumHfDiag, GET(GetFrustumHalfDiag), SET(SetFrustumHalfDiag)),
        FIELD(SortOrder, .Access = kRead),
        FIELD_AS(DescIsClearColorEnable, Desc.IsClearColorEnable),
        FIELD_AS(DescIsClearDepthEnable, Desc.IsClearDepthEnable),
        FIELD_AS(DescIsClearStencilEnable, Desc.IsClearStencilEnable),
        FIELD_AS(DescClearColor, Desc.ClearColor),
        NODE(CorpusVisibles, CHmsCorpus, .Access = kRead),
        NODE(In3d_Camera, CHmsCamera),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& overlay, CClassicArchive& archive) {
            // The older chunk has a flag where the newer one has AdaptRatio, and two more numbers
            // after it. These are read into a temporary, so that the fields behind them are found
            // at the right place.
            bool adapts = false;
            DoFields(archive, overlay.Frustum, adapts, GmVec2(), overlay.UseZBuffer, overlay.Desc.ClearColor,
                     overlay.Desc.ClearAlpha);
            overlay.AdaptRatio = adapts ? ReSizeX : None;
        }},
        {0x001, kSaved, [](Self& overlay, CClassicArchive& archive) {
            DoFields(archive, overlay.Frustum, overlay.AdaptRatio, overlay.UseZBuffer, overlay.Desc.ClearColor,
                     overlay.Desc.ClearAlpha);
        }},
    },
};
// clang-format on

// Returns the view as the six numbers that files hold: the centre and the half size of the box of an orthographic view,
// or XMin, YMin, ZNear and XMax, YMax, ZFar of a perspective view.
GmBoxAligned CHmsZoneOverlay::GetFrustumBoxOrMinMax() const
{
    if (Frustum.IsOrtho) return Frustum.GetBoundingBox();
    // The box type merely carries the numbers here: Center holds the minimum and HalfDiag the
    // maximum.
    return { { Frustum.XMin, Frustum.YMin, Frustum.ZNear }, { Frustum.XMax, Frustum.YMax, Frustum.ZFar } };
}

void CHmsZoneOverlay::SetFrustumBoxOrMinMax(const GmBoxAligned& values)
{
    // For an orthographic view, these names are misleading: `min` is then the centre and `max` the
    // half size, and `values` is passed on whole.
    const auto& [min, max] = values;
    if (Frustum.IsOrtho)
        Frustum.SetOrtho(values);
    else
        Frustum.SetPerspectiveRect({ min.x, min.y, max.x, max.y }, min.z, max.z);
}

static constexpr GmRect kFreeClipRect{ FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX };

// Reuses the first free place and appends one if there is none. Places are never erased, so the
// indices that corpora hold stay valid.
u32 CHmsZoneOverlay::AllocateClipRect()
{
    const auto place = std::ranges::find(ClipRects, kFreeClipRect);
    const u32 index = u32(place - ClipRects.begin());
    if (place == ClipRects.end()) ClipRects.emplace_back();
    ClipRects[index] = kWholeClipRect;
    return index;
}

void CHmsZoneOverlay::ReleaseClipRect(u32 index)
{
    // An index beyond the list, such as the 4294967295 of a corpus without a rectangle, is
    // ignored.
    if (index < ClipRects.size()) ClipRects[index] = kFreeClipRect;
}

bool CHmsZoneOverlay::ApplyZoneScale(GmVec3& vector) const
{
    // Uses the view as it is set, without the adaptation to the screen that GetShownBox() makes.
    const GmVec3 scale = Frustum.GetBoundingBox().HalfDiag;
    vector = Scaled(vector, scale);
    return true;
}

GmBoxAligned CHmsZoneOverlay::GetShownBox() const
{
    GmBoxAligned box = Frustum.GetBoundingBox();
    // With a half height of 2 and an aspect of 1.5, the half width becomes 3. The centre stays
    // where it is.
    if (AdaptRatio == ReSizeX) box.HalfDiag.x = box.HalfDiag.y * CHmsViewport::s_Aspect;
    if (AdaptRatio == ReSizeY) box.HalfDiag.y = box.HalfDiag.x / CHmsViewport::s_Aspect;
    return box;
}

void CHmsZoneOverlay::AddCorpus(CHmsCorpus& corpus)
{
    CHmsZone::AddCorpus(corpus);
    OnCorpusVisibilityChanged(corpus);
}

void CHmsZoneOverlay::RemoveCorpus(CHmsCorpus& corpus)
{
    // Done whether or not the corpus is visible, and before the base class takes the corpus out of
    // the zone.
    SetListed(CorpusVisibles, corpus, &CHmsCorpus::OverlayIndex, false);
    CHmsZone::RemoveCorpus(corpus);
}

void CHmsZoneOverlay::OnCorpusVisibilityChanged(CHmsCorpus& corpus)
{
    // A corpus of category 0 is not listed, even if its item is visible.
    SetListed(CorpusVisibles, corpus, &CHmsCorpus::OverlayIndex, corpus.GetCategory() && corpus.Item->Groups.IsVisible);
}
