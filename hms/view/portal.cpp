/*
 * Finds the opening of a portal in a model, tests and narrows the view through it, and loads and
 * saves portal settings. SetGeometry() stores a tree and a name, and AttachGeometry() reduces the
 * visual found there to a flat rectangle, which GetOpening() hands out. TestVisible() and
 * ClipFrustum() both start from that rectangle and need a holderToView that takes the visual's own
 * coordinates to the view, with z growing forward. GoThrough() uses only ThroughTransform and
 * IsMirror.
 */
#include "hms/view/portal.h"

#include "core/archive_fields.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"

// clang-format off
MW_CLASS_TABLE(CHmsPortal) = {
    .ClassId = 0x06006000,
    .Factory = MwNew<CHmsPortal>,
    .Members = {
        FIELD(IsActive),
        FIELD(NeedClipping2D),
        FIELD(NeedClipping3D),
        FIELD(CanSeeThrough),
        FIELD(SeeThroughOpacity, .Min = 0, .Max = 1),
        FIELD(IsVisualVisible),
        FIELD(IsPickingPossible),
        FIELD(CanPassThrough),
        FIELD(SoundCanPassThrough),
        FIELD(IsDirectPathSet),
        FIELD(DirectOcclusion),
        FIELD(DirectOcclusionSpectralRatio),
        FIELD(DirectOcclusionRatio),
        FIELD(IndirectOcclusion),
        FIELD(IndirectOcclusionSpectralRatio),
        FIELD(IndirectOcclusionRatio),
        FIELD(IndirectObstruction),
        FIELD(IndirectObstructionSpectralRatio),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& portal, CClassicArchive& archive) {
            // This chunk is read but not written. It leaves CanSeeThrough and SeeThroughOpacity as
            // they are, while 0x002 holds them too.
            DoFields(archive, portal.NeedClipping2D, portal.NeedClipping3D, portal.IsVisualVisible,
                     portal.IsPickingPossible, portal.CanPassThrough);
        }},
        {0x001, kSaved, [](Self& portal, CClassicArchive& archive) {
            DoFields(archive, portal.SoundCanPassThrough, portal.IsDirectPathSet,
                     portal.DirectOcclusion, portal.DirectOcclusionSpectralRatio, portal.DirectOcclusionRatio,
                     portal.IndirectOcclusion, portal.IndirectOcclusionSpectralRatio, portal.IndirectOcclusionRatio,
                     portal.IndirectObstruction, portal.IndirectObstructionSpectralRatio);
        }},
        {0x002, kSaved, [](Self& portal, CClassicArchive& archive) {
            // The order of the arguments is the order in the file, so moving or inserting one here
            // would misread existing data.
            DoFields(archive, portal.NeedClipping2D, portal.NeedClipping3D, portal.CanSeeThrough,
                     portal.SeeThroughOpacity, portal.IsVisualVisible, portal.IsPickingPossible, portal.CanPassThrough);
        }},
    },
};

MW_CLASS_TABLE(CHmsPortalProperty) = {
    .ClassId = 0x0600E000,
    .Factory = MwNew<CHmsPortalProperty>,
    .Members = {
        NODE(Portal1, CHmsPortal),
        NODE(Portal2, CHmsPortal),
        FIELD(Visibility),
        FIELD(Audibility),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& property, CClassicArchive& archive) { DoFields(archive, property.Portal1); }},
        {0x001, kSaved, [](Self& property, CClassicArchive& archive) { DoFields(archive, property.Portal2); }},
        {0x002, kSaved, [](Self& property, CClassicArchive& archive) { DoFields(archive, property.Visibility); }},
        {0x003, kSaved, [](Self& property, CClassicArchive& archive) { DoFields(archive, property.Audibility); }},
    },
};
// clang-format on

namespace {

constexpr float kEpsilon = 1e-5f;
constexpr float kHuge = std::numeric_limits<float>::max();
// The sides are inside out, so the first point passed to Extend() sets all four of them.
constexpr GmRect kNoBounds{ kHuge, kHuge, -kHuge, -kHuge };

void Extend(GmRect* bounds, float x, float y)
{
    *bounds = { std::min(bounds->XMin, x), std::min(bounds->YMin, y), std::max(bounds->XMax, x),
                std::max(bounds->YMax, y) };
}

// Returns the axes of the plane through the first three vertices that do not lie on one line. The y axis is as upright
// as possible. Returns nothing if all vertices lie on one line.
std::optional<GmMat3> FindAxes(const SPlugVertexValues<const GmVec3>& points)
{
    GmVec3 x, normal;
    u32 i = 1;
    // Skips vertices that coincide with the first one. `i` then stands behind the vertex that gave
    // x, and the search for the normal goes on from there.
    for (; i < points.Count && !(Length(x) > kEpsilon); ++i) x = points[i] - points[0];
    if (!(Length(x) > kEpsilon)) return {};
    x = x / Length(x);
    // As x has length 1, the length of this product is the distance of the vertex from the line
    // through x.
    for (; i < points.Count && !(Length(normal) > kEpsilon); ++i) normal = Cross(x, points[i] - points[0]);
    if (!(Length(normal) > kEpsilon)) return {};
    normal = normal / Length(normal);

    // In a level opening, such as a hatch in a floor, no direction points upward. The y axis below
    // would have almost no length to normalize, so the first edge sets the axes instead.
    if (1 - std::fabs(normal.y) <= kEpsilon) return GmMat3().SetFromAxes(x, Cross(normal, x), normal);
    // Takes the part along the normal out of the upward direction. For the normal (0, 0.6, 0.8)
    // this leaves (0, 0.64, -0.48), normalized to (0, 0.8, -0.6).
    GmVec3 y = GmVec3{ 0, 1, 0 } - normal * normal.y;
    y.Normalize();
    return GmMat3().SetFromAxes(Cross(y, normal), y, normal);
}

std::optional<CHmsPortal::SOpening> ComputeRectangle(const CPlugVisual& visual)
{
    const auto points = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const std::optional<GmMat3> axes = FindAxes(points);
    if (!axes) return {};
    GmRect bounds = kNoBounds;
    for (u32 i = 0; i < points.Count; ++i)
        Extend(&bounds, Dot(points[i], axes->GetAxisX()), Dot(points[i], axes->GetAxisY()));
    const GmVec2 center = bounds.GetCenter(), half = bounds.GetSize() * 0.5f;
    // The center is measured along the axes, and MultMat3 turns it back into the visual's
    // coordinates. The depth comes from the first vertex alone, so the vertices are expected to
    // lie in one plane.
    const GmVec3 place = GmVec3{ center.x, center.y, Dot(points[0], axes->GetAxisZ()) }.MultMat3(*axes);
    return CHmsPortal::SOpening{ { *axes, place }, half.x, half.y };
}

// Returns the rectangle that an outline covers in the view, measured at a distance of 1. A point with a z below `zNear`
// counts as if its z were `zNear`.
GmRect ProjectOutline(const std::array<GmVec3, 4>& corners, float zNear)
{
    GmRect slopes = kNoBounds;
    // Without the lower limit, a corner beside or behind the eye would divide by zero or land on
    // the opposite side. This needs a zNear above 0.
    const auto add = [&](const GmVec3& p) { Extend(&slopes, p.x / std::max(p.z, zNear), p.y / std::max(p.z, zNear)); };
    // The remainder joins the last corner to the first. On an edge from z = 3 to z = -1 with zNear
    // = 1, the crossing lies at (1 - 3) / (-1 - 3) = 0.5, the middle of the edge.
    for (u32 i = 0; i < 4; ++i) {
        const GmVec3 &a = corners[i], &b = corners[(i + 1) % 4];
        add(a);
        // A tilted opening may be widest where it crosses the near plane.
        if ((a.z < zNear) != (b.z < zNear)) add(a + (b - a) * ((zNear - a.z) / (b.z - a.z)));
    }
    return slopes;
}

} // namespace

void CHmsPortal::SetGeometry(CPlugTree* root, CMwId name)
{
    m_Root = root;
    m_TreeName = name;
    AttachGeometry();
}

void CHmsPortal::AttachGeometry()
{
    // Without a name the root itself is the tree. A name that is not found gives no tree, and so
    // no visual and no opening.
    m_Tree = m_Root && m_TreeName != CMwId() ? m_Root->FindById(m_TreeName) : m_Root.Get();
    m_Visual = m_Tree ? m_Tree->Visual.Get() : nullptr;
    m_Opening = m_Visual ? ComputeRectangle(*m_Visual) : std::nullopt;
}

const CHmsPortal::SOpening* CHmsPortal::GetOpening()
{
    // Only an exchanged visual is noticed. After changing vertices within the same visual, call
    // SetGeometry() to measure again. The returned pointer leads into m_Opening, which the next
    // AttachGeometry() overwrites.
    if (!m_Tree || !m_Visual || m_Visual.Get() != m_Tree->Visual.Get()) AttachGeometry();
    return m_Opening ? &*m_Opening : nullptr;
}

CPlugTree* CHmsPortal::GetTree() const { return m_Tree.Get(); }

CHmsPortal::EVisibility CHmsPortal::TestVisible(const GmFrustum& frustum, const GmIso4& holderToView)
{
    // Compared with the cosine of the angle between the view direction and the opening's axis, so
    // kEyeInside needs an angle below about 37 degrees.
    constexpr float kHeadOn = 0.8f;
    const SOpening* opening = GetOpening();
    if (!opening) return kNotVisible;
    const GmIso4 place = GmIso4().SetMult(opening->Frame, holderToView);
    // The eye is the origin of the view. In the opening's coordinates its z is the distance in
    // front of the opening, and a negative z means that the eye is behind it, from where the
    // portal is not seen.
    const GmVec3 eye = GmVec3().InverseTransform(place);
    if (eye.z < -kEpsilon) return kNotVisible;

    // If the eye is close to the opening, the near plane would cut the opening away. So the opening counts as visible
    // then, without a test of its box.
    const float facing = -place.GetAxisZ().z;
    if (eye.z < frustum.ZNear + kEpsilon && facing > 0 && std::fabs(eye.x) < opening->HalfWidth &&
        std::fabs(eye.y) < opening->HalfHeight)
        return facing > kHeadOn ? kEyeInside : kVisible;
    return frustum.IntersectsBox(GmBoxAligned(m_Visual->GetBBox()).Transform(holderToView)) ? kVisible : kNotVisible;
}

std::optional<GmFrustum> CHmsPortal::ClipFrustum(const GmFrustum& frustum, const GmIso4& holderToView)
{
    const SOpening* opening = GetOpening();
    if (!opening) return {};
    // The slopes below divide by z, which has no meaning in an orthographic view, so that one is
    // passed on whole.
    if (frustum.IsOrtho) return frustum;

    const GmIso4 place = GmIso4().SetMult(opening->Frame, holderToView);
    const float w = opening->HalfWidth, h = opening->HalfHeight;
    // The corners go around the outline, since ProjectOutline() takes neighbors in the array as
    // edges.
    std::array<GmVec3, 4> corners = { { { w, h, 0 }, { -w, h, 0 }, { -w, -h, 0 }, { w, -h, 0 } } };
    for (GmVec3& corner : corners) corner.MultIso4(place);
    const auto [nearest, farthest] = std::ranges::minmax(corners, {}, &GmVec3::z);
    // An opening wholly nearer than the near plane, or behind the eye, gives no usable border, so
    // the view stays as it is.
    if (farthest.z < frustum.ZNear) return frustum;

    GmRect slopes = ProjectOutline(corners, frustum.ZNear);
    // On the side where the opening is nearer than the near plane, it can reach up to the border of the view.
    if (nearest.z < frustum.ZNear) {
        const GmVec3 normal = place.GetAxisZ();
        // A normal straight along z favors no side, so nothing can be cut. Otherwise, with the
        // normal (-0.6, 0, -0.8), z falls by 0.75 for each unit to the right, and the right border
        // is the one to open.
        if (std::fabs(normal.x) <= kEpsilon && std::fabs(normal.y) <= kEpsilon) return frustum;
        if (normal.x < -kEpsilon) slopes.XMax = frustum.XMax;
        if (normal.x > kEpsilon) slopes.XMin = frustum.XMin;
        if (normal.y < -kEpsilon) slopes.YMax = frustum.YMax;
        if (normal.y > kEpsilon) slopes.YMin = frustum.YMin;
    }
    const auto inX = [&](float x) { return ClampReal(x, frustum.XMin, frustum.XMax); };
    const auto inY = [&](float y) { return ClampReal(y, frustum.YMin, frustum.YMax); };
    // An opening beside the view collapses here: slopes from 1.5 to 3 in a view that ends at 1
    // become 1 to 1. The width of 0 then makes the function return nothing.
    slopes = { inX(slopes.XMin), inY(slopes.YMin), inX(slopes.XMax), inY(slopes.YMax) };
    // Moves the near plane up to the nearest corner, so that what stands before the opening is
    // left out while a tilted opening is not cut.
    const float zNear = std::max(nearest.z, frustum.ZNear);
    if (!(std::min({ slopes.GetSize().x, slopes.GetSize().y, frustum.ZFar - zNear }) > kEpsilon)) return {};
    return GmFrustum().SetPerspectiveRect(slopes, zNear, frustum.ZFar);
}

SHmsViewTransform CHmsPortal::GoThrough(const SHmsViewTransform& transform) const
{
    const GmIso4 viewToLocal = GmIso4().SetMult(transform.ViewToLocal, ThroughTransform);
    // The inverse is made from a copy, so both directions stay a matching pair. The comparison of
    // the flags lets two mirrors cancel each other out.
    return { GmIso4(viewToLocal).Invert(), viewToLocal, transform.IsMirrored != IsMirror };
}
