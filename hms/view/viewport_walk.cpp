/*
 * Walks the zones seen by a camera and draws their items. WalkZone() draws a zone together with
 * its child zones and portals, and these lead back into WalkZone() for the zones behind them. The
 * state of the walk is in m_Current, and each step that changes it for a nested part first opens a
 * CTraversalScope, which puts the old state back on return.
 */
#include "hms/view/viewport.h"

#include "hms/item.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

// Child zones are drawn before the zone itself and portals after it. When the eye stands in an
// opening, the closing hooks are skipped, since they belong to a zone that is not to be seen.
void CHmsViewport::WalkZone(CHmsZone& zone)
{
    const CTraversalScope scope(*this);
    m_Current.OuterZone = std::exchange(m_Current.Zone, &zone);
    if (AreOtherZonesDrawn)
        for (CHmsCorpus* corpus : zone.PortalCorpora) WalkChildZone(*corpus);
    RenderZone(zone);
    if (AreOtherZonesDrawn && ArePortalsActive && !WalkPortalsAndCheckEyeOutside(zone)) return;
    AfterZone(zone);
    AfterZoneLights(zone);
}

// PortalMaxRecur does not count child zones, so a zone within itself must be skipped here.
void CHmsViewport::WalkChildZone(CHmsCorpus& corpus)
{
    CHmsZone* const child = corpus.Item->ChildZone.Get();
    if (!child) return;
    // Follows the chain of child zones around the current one. If a room holds a yard whose shed
    // holds the room, the chain at the shed is yard, room, and the room is skipped.
    for (const STraversal* open = &m_Current; open; open = open->TraversalAroundChildZone)
        if (open->Zone == child) return;

    const CTraversalScope scope(*this);
    // This points into the scope on the stack, so the scope must live until WalkZone() returns.
    m_Current.TraversalAroundChildZone = &scope.Before;
    SHmsViewTransform& transform = m_Current.Transform;
    // MultRight() changes LocalToView in place. ViewToLocal starts as a copy of the result and is
    // then inverted.
    transform.ViewToLocal = transform.LocalToView.MultRight(corpus.Location);
    transform.ViewToLocal.Invert();
    m_Current.Corpus = &corpus;
    WalkZone(*child);
}

// Draws what is seen through the portals of the zone. Returns false if the eye stands in the opening of a portal to
// another zone, because only that zone is to be seen then.
bool CHmsViewport::WalkPortalsAndCheckEyeOutside(CHmsZone& zone)
{
    // At the limit portals are not looked at, and true lets the caller finish the zone as usual.
    // With a limit of 3, zones are drawn at depths 0 to 3.
    if (m_Current.PortalDepth >= PortalMaxRecur) return true;
    for (CHmsCorpus* corpus : zone.PortalCorpora)
        for (const CMwNodRef<CHmsPortal>& portal : corpus->Item->Portals)
            if (portal && portal->IsActive && !DrawPortalAndCheckEyeOutside(*portal, *corpus)) return false;
    return true;
}

bool CHmsViewport::DrawPortalAndCheckEyeOutside(CHmsPortal& portal, CHmsCorpus& holder)
{
    const GmIso4 holderToView = GmIso4().SetMult(holder.Location, m_Current.Transform.LocalToView);
    const CHmsPortal::EVisibility visibility = portal.TestVisible(m_Current.Frustum, holderToView);
    if (visibility == CHmsPortal::kNotVisible) return true;
    const std::optional<GmFrustum> frustum = portal.ClipFrustum(m_Current.Frustum, holderToView);
    CHmsZone* const beyond = portal.Target ? portal.Target->Zone : nullptr;
    // An opening without a zone behind it cannot take over the view, even with the eye in it.
    const bool isEyeInside = visibility == CHmsPortal::kEyeInside && beyond;
    if (!frustum) return !isEyeInside;

    const CTraversalScope scope(*this);
    m_Current.Corpus = &holder;
    if (isEyeInside || (beyond && CanEnterPortal(portal))) {
        EnterPortal(portal, *beyond, *frustum);
        if (!isEyeInside) AfterPortal(portal);
    } else {
        // The closed door is drawn in the space of its holder, so both directions of the transform
        // must be replaced together.
        m_Current.Transform.LocalToView = holderToView;
        m_Current.Transform.ViewToLocal = GmIso4(holderToView).Invert();
        RenderTreeVisual(*portal.GetTree());
    }
    return !isEyeInside;
}

void CHmsViewport::EnterPortal(CHmsPortal& portal, CHmsZone& beyond, const GmFrustum& frustum)
{
    const CTraversalScope scope(*this);
    m_Current.Transform = portal.GoThrough(m_Current.Transform);
    m_Current.Frustum = frustum;
    m_Current.IsPickingWhileDrawing = false;
    // Starting a new chain lets a zone appear again behind its own portal, as with mirrors.
    // PortalDepth ends that recursion instead.
    m_Current.TraversalAroundChildZone = nullptr;
    ++m_Current.PortalDepth;

    // Uses the whole window of the camera, because Frustum may already be cut by an outer portal.
    // Edges at -0.25 and 0.25 in a window from -1 to 1 become pixels 240 and 400 of 640.
    const auto toScreen =
        GmScaleOffset2().SetFromRects(m_Current.CameraFrustum.GetWindowAtDepth(1), m_Current.CameraRect.Rect);
    SHmsViewRect opening;
    opening.SetRect(frustum.GetWindowAtDepth(1).Map(toScreen));
    const SHmsPixelRect pixels = opening.ToCoveringPixels(m_Size);
    SetScissor(&pixels);
    WalkZone(beyond);
    SetScissor(nullptr);
}

void CHmsViewport::RenderTree(CPlugTree& tree)
{
    // Comes before the visibility test, so a hidden lamp still adds its light while its visual and
    // children are left out.
    if (const auto* const lamp = NodAs<CPlugTreeLight>(&tree); lamp && lamp->Light) AddLight(*lamp->Light);
    if (!tree.Flags.IsVisible) return;
    if (tree.Visual) {
        CPlugTree* const before = std::exchange(m_Current.Tree, &tree);
        if (BeforeDrawingEachTree) BeforeDrawingEachTree(m_Current);
        RenderVisual(*tree.Visual, tree.GetShader());
        m_Current.Tree = before;
    }
    for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) RenderTree(*child);
}

// Without a camera the first active one of the layer set is used, and without a zone that of the
// camera. A hidden root skips the whole tree, lights included.
void CHmsViewport::RenderTreeInZone(CPlugTree& tree, const CHmsItem* item, CHmsCamera* camera, CHmsZone* zone)
{
    if (!CanDraw() || !tree.Flags.IsVisible) return;
    for (const CMwNodLink<CHmsCamera>& listed : m_LayerSet->Cameras)
        if (!camera && listed && listed->IsActive) camera = listed.Get();
    if (!zone && camera) zone = camera->Zone;

    const CTraversalScope scope(*this);
    m_Current.Camera = camera;
    m_Current.Zone = zone;
    m_Current.Corpus = item && zone ? item->FindCorpus(zone) : nullptr;
    RenderTree(tree);
}

void CHmsViewport::RenderZoneItems(CHmsZone& zone)
{
    if (Device.IsLost) return;
    for (u32 category = 0; category < kCategoryCount; ++category)
        for (const CMwNodRef<CHmsCorpus>& corpus : zone.CorpusCats[category])
            if (CPlugTree* tree = corpus->Item->GetTree())
                RenderTreeInZone(*tree, corpus->Item, m_Current.Camera, &zone);
    AfterZoneItems();
}
