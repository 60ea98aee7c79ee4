#pragma once

#include "core/gm/gm_plane.h"
#include "hms/solid_vis_cst.h"
#include "hms/zone_elem.h"

// How a zone sorts its corpora. The static ones are the scenery, whose meshes may be merged.
enum EHmsCategory : u32 { kStatic, kStaticCaster, kDynamicCaster, kDynamic, kBackground, kCategoryCount };

// An item's presence in one zone, which makes and holds it. Whoever else holds one finds it without item and zone
// once the item has left.
class CHmsCorpus : public CHmsZoneElem {
    MW_CLASS(CHmsCorpus, CHmsZoneElem)

    CHmsSolidVisCst_Static& GetVisCst(); // made when first asked for
    std::optional<GmPlane> GetWaterPlane() const;

    // The category under which its zone lists it; none for an attached one.
    std::optional<EHmsCategory> GetCategory() const { return m_Category; }

    CHmsItem* Item = nullptr;
    std::unique_ptr<CHmsSolidVisCst_Static> VisCst;
    u32 OverlayIndex = kNoPlace; // among the visible ones of an overlay

private:
    friend CHmsZone;
    std::optional<EHmsCategory> m_Category;
    // In the lists of its zone.
    u32 m_Place = kNoPlace;
    u32 m_PlaceInPortals = kNoPlace, m_PlaceInReflected = kNoPlace, m_PlaceInVehicles = kNoPlace;
    u32 m_PlaceInLightFromMap = kNoPlace, m_PlaceInLightOcc = kNoPlace, m_PlaceInHemisphere = kNoPlace;
    u32 m_PlaceInSurfaceMapped = kNoPlace;
};

// The corpus of an overlay, which may be clipped to one of its layer's rectangles or drawn on one of its quads.
class CHmsCorpus2d : public CHmsCorpus {
    MW_CLASS(CHmsCorpus2d, CHmsCorpus)

    u32 ClipRectIndex = kNoPlace, In3dQuadIndex = kNoPlace;
};
