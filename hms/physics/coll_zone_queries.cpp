/*
 * Answers the queries of a collision zone from the leaves and trees of its last updates. Most
 * queries describe their shape as a box that travels along a displacement and hand it to
 * ForEachCandidate(), which picks leaves by box and filter. The exact surface tests then run on
 * these candidates and append to a hit set or a contact list. SweepContinuous() instead goes
 * through the continuous leaves directly. Nothing here changes the zone, so a moved item is found
 * at its old place until it is updated.
 */
#include "hms/physics/coll_zone.h"

#include "hms/physics/reused_list.h"

#include <algorithm>

static bool Passes(const SHmsCollLeaf& leaf, const SHmsCollFilter& filter)
{
    // The item is tested first because a removed item leaves blank leaves behind. An item without
    // a group has the mask 0 and passes no filter.
    return leaf.Item && leaf.Item != filter.Owner && (leaf.Item->GetGroupMask() & filter.GroupMask) &&
           !leaf.Box.IsEmpty();
}

// Calls `use` for the leaves that meet `bounds`, in the order of their items, because that order is part of the
// results.
template <class F> void CHmsCollZone::ForEachMovingLeaf(const SList& list, const GmBoxAligned& bounds, const F& use)
{
    const std::span leaves(list.Leaves);
    SHmsReusedList<u32> firstLeaves;
    for (GmBoxTreeBoxQuery query(list.Tree, bounds); query.Next();) firstLeaves.push_back(query.Current);
    // The tree returns items in its own order; sorting by first leaf restores the order of the
    // items.
    std::ranges::sort(firstLeaves);
    for (const u32 first : firstLeaves)
        for (const SHmsCollLeaf& leaf : leaves.subspan(first)) {
            // The leaves of an item end where another item begins. The test for null also stops at
            // once at a removed item, whose blank leaves would otherwise match each other.
            if (!leaf.Item || leaf.Item != leaves[first].Item) break;
            if (leaf.Box.Intersects(bounds)) use(leaf);
        }
}

// Calls `use` for the leaves that `box` may meet on its way along `displacement`. Static leaves are picked by the box
// around the whole way, the few others by the motion itself.
template <class F>
void CHmsCollZone::ForEachCandidate(const GmBoxAligned& box, const GmVec3& displacement, const SHmsCollFilter& filter,
                                    const F& use) const
{
    if (box.IsEmpty()) return;
    const GmVec3 half = displacement * 0.5f;
    // A box with half size 1 that moves from 0 to 10 gets the centre 5 and the half size 6, so it
    // covers -1 to 11.
    const GmBoxAligned bounds = { box.Center + half, box.HalfDiag + Abs(half) };
    if (filter.Categories & SHmsCollFilter::kStatic) {
        for (GmBoxTreeBoxQuery query(m_Lists[kStatic].Tree, bounds); query.Next();)
            if (const SHmsCollLeaf& leaf = m_Lists[kStatic].Leaves[query.Current]; Passes(leaf, filter)) use(leaf);
        // The landscape has no tree, so each of its leaves is tested, unless the whole way lies
        // inside the exclusion box. It shares the filter bit of static items.
        if (!bounds.IsInside({ WarpExclusionBoxCenter, WarpExclusionBoxHalf }))
            for (const SHmsCollLeaf& leaf : m_Lists[kSurroundings].Leaves)
                if (leaf.Box.Intersects(bounds) && Passes(leaf, filter)) use(leaf);
    }
    const auto useIfOnTheWay = [&](const SHmsCollLeaf& leaf) {
        // Growing the leaf by the size of the moving box reduces that box to a point, so a segment
        // test is enough. A leaf of half size 2 and a box of 1 meet where the centre comes within
        // 3 on every axis.
        const GmBoxAligned widened = { leaf.Box.Center, leaf.Box.HalfDiag + box.HalfDiag };
        if (Passes(leaf, filter) && widened.IntersectsSegment(bounds.Center, half)) use(leaf);
    };
    // The number of a list is also the number of its bit in ECategories: list 2 belongs to
    // kDiscrete, which is 4.
    for (const EList list : { kContinuous, kDiscrete })
        if (filter.Categories >> list & 1) ForEachMovingLeaf(m_Lists[list], bounds, useIfOnTheWay);
}

CHmsCollZone::Leaves CHmsCollZone::QuerySweptBox(const GmBoxAligned& box, const GmVec3& displacement,
                                                 const SHmsCollFilter& filter) const
{
    Leaves leaves;
    ForEachCandidate(box, displacement, filter, [&](const SHmsCollLeaf& leaf) { leaves.push_back(&leaf); });
    return leaves;
}

CHmsCollZone::Leaves CHmsCollZone::QueryBox(const GmBoxAligned& box, const SHmsCollFilter& filter) const
{
    return QuerySweptBox(box, {}, filter);
}

CHmsCollZone::Leaves CHmsCollZone::QuerySegment(const SGmRay& segment, const SHmsCollFilter& filter) const
{
    return QuerySweptBox({ segment.Origin, {} }, segment.Displacement, filter);
}

static SHmsCollHit FirstOf(const SGmSurfHitSet& hits)
{
    // Relies on the hit set keeping its earliest hit in front.
    if (!hits.Hits.empty()) return { hits.Hits[0] };
    SHmsCollHit none;
    none.Time = SGmSurfHitSet::kBeyond;
    return none;
}

void CHmsCollZone::FindContacts(const SHmsCollFilter& filter, const SGmRay& segment, SGmSurfHitSet* hits) const
{
    ForEachCandidate({ segment.Origin, {} }, segment.Displacement, filter, [&](const SHmsCollLeaf& leaf) {
        // The leaf's own motion goes into the test, so a ray meets a continuous item where it is
        // at that moment of the step. Other leaves have no displacement.
        GmSurfCastRay(filter.Surfaces, segment, leaf, leaf.Displacement, hits);
    });
}

SHmsCollHit CHmsCollZone::FindFirstContact(const SHmsCollFilter& filter, const SGmRay& segment) const
{
    SGmSurfHitSet hits;
    FindContacts(filter, segment, &hits);
    return FirstOf(hits);
}

std::vector<SHmsCollHit> CHmsCollZone::FindFirstContacts(const SHmsCollFilter& filter,
                                                         std::span<const SGmRay> segments) const
{
    std::vector<SHmsCollHit> hits;
    // Each segment gets an entry, even without a hit, so results and segments share their indexes.
    for (const SGmRay& segment : segments) hits.push_back(FindFirstContact(filter, segment));
    return hits;
}

void CHmsCollZone::FindSurfaceContacts(const SHmsCollFilter& filter, const SGmSurfMoving& moving,
                                       SGmSurfHitSet* hits) const
{
    // The box is taken at the start of the motion; ForEachCandidate() stretches it along the way.
    ForEachCandidate(moving.Surf->GetBox(moving.Location), moving.Motion, filter, [&](const SHmsCollLeaf& leaf) {
        GmSurfSweep(filter.Surfaces, moving, leaf, leaf.Displacement, hits);
    });
}

SHmsCollHit CHmsCollZone::FindFirstSurfaceContact(const SHmsCollFilter& filter, const SGmSurfMoving& moving) const
{
    SGmSurfHitSet hits;
    FindSurfaceContacts(filter, moving, &hits);
    return FirstOf(hits);
}

bool CHmsCollZone::CollectOverlaps(const SHmsCollFilter& filter, const SGmSurfPlaced& placed, Contacts* contacts) const
{
    const size_t before = contacts->size();
    // Of the filter, Surfaces has no effect here, so walls that rays ignore do give contacts.
    ForEachCandidate(placed.Surf->GetBox(placed.Location), {}, filter,
                     [&](const SHmsCollLeaf& leaf) { GmSurfFindContacts(placed, leaf, contacts); });
    return contacts->size() > before;
}

// Drops contacts with edges that would make a smooth road bumpy: a body that rolls over a mesh also touches the edges
// of the triangles beside the one it stands on. An edge is dropped if its normal, or that of its triangle, is nearly
// the same as at a contact with a face. The remaining edges go behind the faces.
static void DropEdgesBesideFaces(CHmsCollZone::Contacts& contacts, size_t first, bool feelsSlightEdges)
{
    constexpr float kCos10Degrees = 0.98480775f, kCos30Degrees = 0.8660254f;
    SHmsReusedList<SGmSurfContact> edges;
    const auto takeEdge = [&](const SGmSurfContact& contact) {
        if (!contact.IsOnFace) edges.push_back(contact);
        return !contact.IsOnFace;
    };
    // The predicate also copies each edge it removes, so the faces close up in their old order and
    // no edge is lost.
    contacts.erase(std::remove_if(contacts.begin() + ptrdiff_t(first), contacts.end(), takeEdge), contacts.end());
    // Counted before edges return, so that an edge is compared with faces and not with other
    // edges.
    const size_t faceCount = contacts.size() - first;
    for (const SGmSurfContact& edge : edges) {
        const auto isBesideIt = [&](const SGmSurfContact& face) {
            // Between triangles 5 degrees apart, an edge is normally dropped. An item that feels
            // slight edges keeps it, unless the normal of the contact itself is within 30 degrees
            // of that of a face.
            const bool isSamePlane = feelsSlightEdges ? edge.TriangleNormal.IsNearlyEqual(face.TriangleNormal)
                                                      : Dot(edge.TriangleNormal, face.TriangleNormal) > kCos10Degrees;
            return isSamePlane || Dot(edge.Normal, face.Normal) > kCos30Degrees;
        };
        // The span is made anew for each edge because push_back may move the buffer. Without any
        // face, all edges stay.
        if (std::ranges::none_of(std::span(contacts).subspan(first, faceCount), isBesideIt)) contacts.push_back(edge);
    }
}

void CHmsCollZone::CollideDiscreteItem(const SHmsCollItem& item, u32 groupMask, Contacts* contacts) const
{
    if (ListOf(item) != kDiscrete) return;
    // Uses the places of the last update, not item.Location, so a moved item needs
    // UpdateItemLeaves() first.
    const auto leaves = std::span(m_Lists[kDiscrete].Leaves).subspan(item.m_FirstLeaf, item.m_LeafCount);
    GmBoxAligned bounds;
    for (const SHmsCollLeaf& leaf : leaves) bounds.AddBox(leaf.Box);
    SHmsReusedList<const SHmsCollLeaf*> candidates;
    // The candidates are gathered once for all leaves of the item. Naming the item as owner keeps
    // it from colliding with itself, and if it has no leaves, the empty box finds nothing.
    ForEachCandidate(bounds, {}, { groupMask, &item }, [&](const SHmsCollLeaf& leaf) { candidates.push_back(&leaf); });
    for (const SHmsCollLeaf& leaf : leaves) {
        // Marks where the contacts of this leaf begin, so that the faces of one leaf do not drop
        // the edges of another, nor touch what the caller already had.
        const size_t first = contacts->size();
        for (const SHmsCollLeaf* candidate : candidates) GmSurfFindContacts(leaf, *candidate, contacts);
        if (leaf.Surf->Type == EGmSurfType::Sphere || leaf.Surf->Type == EGmSurfType::Ellipsoid)
            DropEdgesBesideFaces(*contacts, first, item.FeelsSlightEdges);
    }
}

std::vector<SHmsCollProximity> CHmsCollZone::SweepContinuous(const SHmsCollFilter& filter, const GmSegment& segment,
                                                             float maxDistance) const
{
    std::vector<SHmsCollProximity> found;
    if (!(filter.Categories & SHmsCollFilter::kContinuous)) return found;
    // The distance is measured to where each leaf is at the start of the step, and the results
    // keep the order of the leaves.
    for (const SHmsCollLeaf& leaf : m_Lists[kContinuous].Leaves)
        if (float distance = 0;
            Passes(leaf, filter) && GmSurfFindDistanceToSpheres(filter.Surfaces, segment, maxDistance, leaf, &distance))
            found.push_back({ distance, &leaf });
    return found;
}

std::optional<SHmsCollProximity> CHmsCollZone::SweepSphere(const SHmsCollFilter& filter, const GmSegment& segment,
                                                           float maxDistance) const
{
    const std::vector<SHmsCollProximity> found = SweepContinuous(filter, segment, maxDistance);
    if (found.empty()) return {};
    // If several are equally near, the first in leaf order is returned.
    return std::ranges::min(found, {}, &SHmsCollProximity::Distance);
}

float CHmsCollZone::GetVisibleFraction(const SHmsSightBeam& beam, u32 groupMask, const SHmsCollItem* owner,
                                       std::vector<SHmsSightBeam::SLine>* lines) const
{
    constexpr float k = 0.707f;
    // The centre and four diagonal points, which lie about 1 from it, since 0.707 squared twice
    // makes 1.
    constexpr GmVec2 kSamples[] = { { 0, 0 }, { k, k }, { -k, k }, { k, -k }, { -k, -k } };
    // Without a direction there is no frame to build, so a beam shorter than 1e-5 counts as free
    // and adds no lines.
    if (SquaredLength(beam.Displacement) < 1e-10f) return 1;
    const GmMat3 frame = GmMat3().SetFromDir(beam.Displacement);
    u32 clearCount = 0;
    for (const GmVec2 sample : kSamples) {
        const auto within = [&](const GmRect& rect) {
            const GmVec2 point = GmScaleOffset2().SetFromRect(rect).Map(sample);
            return frame.GetAxisX() * point.x + frame.GetAxisY() * point.y;
        };
        // Both ends use the same sample, so a line joins matching points of the two rectangles,
        // even if these differ in size.
        const GmVec3 start = beam.Origin + within(beam.AtStart),
                     end = beam.Origin + beam.Displacement + within(beam.AtEnd);
        const bool isBlocked = bool(FindFirstContact({ groupMask, owner }, { start, end - start }));
        clearCount += !isBlocked;
        if (lines) lines->push_back({ start, end, isBlocked });
    }
    // The result moves in steps of a fifth: one blocked line out of five gives 0.8.
    return float(clearCount) / float(std::size(kSamples));
}
