#pragma once

#include "core/gm/gm_plane.h"
#include "hms/solid_vis_cst.h"
#include "hms/zone_elem.h"

// How a zone sorts its corpora. The static corpora are the scenery, whose meshes may be merged.
enum EHmsCategory : u32 { kStatic, kStaticCaster, kDynamicCaster, kDynamic, kBackground, kCategoryCount };

// The presence of an item in one zone. The zone keeps the corpus alive. When the item leaves the zone, `Item` and
// `Zone` become null, for other code that still refers to the corpus.
class CHmsCorpus : public CHmsZoneElem {
    MW_CLASS(CHmsCorpus, CHmsZoneElem)

    CHmsSolidVisCst_Static& GetVisCst(); // creates the constants when they are first asked for
    std::optional<GmPlane> GetWaterPlane() const;

    // The category under which the zone lists this corpus; none if it is only in the zone's AttachedCorpora.
    std::optional<EHmsCategory> GetCategory() const { return m_Category; }

    CHmsItem* Item = nullptr;
    std::unique_ptr<CHmsSolidVisCst_Static> VisCst;
    u32 OverlayIndex = kNoPlace; // the place in CHmsZoneOverlay::CorpusVisibles

private:
    friend CHmsZone;
    std::optional<EHmsCategory> m_Category;
    // The places of this corpus in the lists of its zone.
    u32 m_Place = kNoPlace;
    u32 m_PlaceInPortals = kNoPlace, m_PlaceInReflected = kNoPlace, m_PlaceInVehicles = kNoPlace;
    u32 m_PlaceInLightFromMap = kNoPlace, m_PlaceInLightOcc = kNoPlace, m_PlaceInHemisphere = kNoPlace;
    u32 m_PlaceInSurfaceMapped = kNoPlace;
};

// A corpus of an overlay. It may be clipped to one of the overlay's `ClipRects`. Only renderers use `In3dQuadIndex`.
class CHmsCorpus2d : public CHmsCorpus {
    MW_CLASS(CHmsCorpus2d, CHmsCorpus)

    u32 ClipRectIndex = kNoPlace, In3dQuadIndex = kNoPlace;
};
