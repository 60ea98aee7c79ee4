/*
 * Finds out which kinds of rendered bitmaps a tree's shader samples, and how a surface-mapped one
 * lies on its surface. BuildSurfaceMapping() picks the tree by the mask of kinds and then solves
 * the mapping from the first triangle of its visual. Nothing is kept between calls.
 */
#include "hms/render_uses.h"

#include "plug/geometry/visuals/visual.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

void SHmsSampledRenderKinds::AddFromOwnShader(const CPlugTree& tree)
{
    if (!tree.GetShader()) return;
    for (const CMwNodRef<CPlugBitmapApply>& sampler : tree.GetShader()->BitmapApply)
        if (sampler && sampler->Bitmap && sampler->Bitmap->Render) m_Kinds |= 1u << sampler->Bitmap->Render->Kind;
}

static std::optional<GmIso4> ComputeUvToVisual(const CPlugVisual& visual)
{
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto uvs = visual.FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    const std::span<const u16> indices = visual.GetIndexArray();
    if (indices.size() < 3) return {};
    const u16 a = indices[0], b = indices[1], c = indices[2];
    // An index beyond the shorter of the two arrays gives no mapping, which also covers a missing
    // array with a count of 0.
    if (std::max({ a, b, c }) >= std::min(positions.Count, uvs.Count)) return {};

    const GmVec3 ab = positions[b] - positions[a], ac = positions[c] - positions[a];
    const GmVec2 uvAb = uvs[b] - uvs[a], uvAc = uvs[c] - uvs[a];
    const float area = uvAb.x * uvAc.y - uvAc.x * uvAb.y;
    GmVec3 normal = Cross(ab, ac);
    // Written as a negated comparison so that NaN is refused too.
    if (!(std::fabs(area) > 1e-10f) || !normal.Normalize()) return {};
    // Solves ab = alongU * uvAb.x + alongV * uvAb.y and the same for ac. With uvAb = (1, 0) and
    // uvAc = (0, 1), alongU is ab and alongV is ac.
    const GmVec3 alongU = (ab * uvAc.y - ac * uvAb.y) / area, alongV = (ac * uvAb.x - ab * uvAc.x) / area;
    GmIso4 uvToVisual;
    uvToVisual.SetFromAxes(alongU, alongV, normal);
    uvToVisual.Transl = positions[a] - alongU * uvs[a].x - alongV * uvs[a].y;
    return uvToVisual;
}

std::optional<SHmsSurfaceMapping> BuildSurfaceMapping(CPlugTree& root)
{
    for (const CPlugTree* tree : root.GetHierarchy()) {
        if (!SHmsSampledRenderKinds(*tree).Has(CPlugBitmapRender::SurfaceMapped)) continue;
        if (!tree->Visual || !tree->Visual->IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>)) return {};
        const std::optional<GmIso4> uvToVisual = ComputeUvToVisual(*tree->Visual);
        // The first tree that matches decides; later ones are not tried.
        if (!uvToVisual) return {};
        return SHmsSurfaceMapping{ *uvToVisual, tree->GetLocationToAncestor() };
    }
    return {};
}
