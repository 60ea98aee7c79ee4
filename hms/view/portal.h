#pragma once

#include "core/gm/gm_frustum.h"
#include "core/id.h"
#include "core/nod_link.h"

#include <optional>

// Converts between the view and the local space of what is drawn, such as a zone or an item.
struct SHmsViewTransform {
    GmIso4 LocalToView, ViewToLocal;
    bool IsMirrored = false;
};

// A flat opening in an item, through which the zone of Target is seen. Each corpus of the item places the opening in a
// zone. `holderToView` leads from the space of one such corpus to the view.
class CHmsPortal : public CMwNod {
    MW_CLASS(CHmsPortal, CMwNod)

    enum EVisibility { kNotVisible, kVisible, kEyeInside }; // kEyeInside: the eye is in the opening and looks through

    // The rectangle around the mesh. The tree of the mesh must have no location of its own. The z axis of `Frame`
    // points to the side from which the opening is seen.
    struct SOpening {
        GmIso4 Frame;
        float HalfWidth = 0, HalfHeight = 0;
    };

    // The opening is the mesh of the tree `name` below `root`, or of `root` itself if there is no name. If that tree
    // gets another mesh, GetOpening() takes the new one.
    void SetGeometry(CPlugTree* root, CMwId name = {});
    void AttachGeometry();
    const SOpening* GetOpening(); // null without three vertices that span a plane
    CPlugTree* GetTree() const;

    EVisibility TestVisible(const GmFrustum& frustum, const GmIso4& holderToView);
    // Returns the part of a view that looks through the opening, or nothing if there is none. An orthographic view
    // stays whole.
    std::optional<GmFrustum> ClipFrustum(const GmFrustum& frustum, const GmIso4& holderToView);
    SHmsViewTransform GoThrough(const SHmsViewTransform& transform) const;

    CMwNodLink<CHmsZoneElem> Target; // an element of the zone that the portal leads to
    GmIso4 ThroughTransform;         // from this zone into the zone of Target
    bool IsMirror = false;

    bool IsActive = true;
    bool NeedClipping2D = false, NeedClipping3D = false;
    bool CanSeeThrough = false;
    float SeeThroughOpacity = 0.5f;
    bool IsVisualVisible = true, IsPickingPossible = false, CanPassThrough = false;

    bool SoundCanPassThrough = true, IsDirectPathSet = false;
    s32 DirectOcclusion = 0, IndirectOcclusion = 0, IndirectObstruction = 0;
    float DirectOcclusionSpectralRatio = 0.25f, DirectOcclusionRatio = 0.5f;
    float IndirectOcclusionSpectralRatio = 0.25f, IndirectOcclusionRatio = 0.5f;
    float IndirectObstructionSpectralRatio = 0;

private:
    CMwNodLink<CPlugTree> m_Root, m_Tree;
    CMwId m_TreeName;
    CMwNodLink<CPlugVisual> m_Visual;
    std::optional<SOpening> m_Opening;
};

// Whether sight and sound pass between two portals.
class CHmsPortalProperty : public CMwNod {
    MW_CLASS(CHmsPortalProperty, CMwNod)

    CMwNodRef<CHmsPortal> Portal1, Portal2;
    bool Visibility = false, Audibility = false;
};
