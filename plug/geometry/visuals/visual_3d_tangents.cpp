// Computes the tangents: the directions in which texture coordinates grow on the surface. Normal maps need them.
#include "core/gm/gm_triangle.h"
#include "core/text/format.h"
#include "plug/geometry/visuals/visual_3d.h"

namespace {

// Sums over the triangles around one vertex: the directions of the texture's u and v axes.
struct SSum {
    GmVec3 AlongU, AlongV;
    // Whether some of the triangles show the texture as it is, and whether some show it mirrored. Both flags are true
    // where the texture meets its mirror image.
    bool HasUnmirrored = false, HasMirrored = false;

    bool IsNothing() const
    {
        const GmVec3 size = Max(Abs(AlongU), Abs(AlongV));
        return size.x <= 1e-5f && size.y <= 1e-5f && size.z <= 1e-5f;
    }
};

// Sets both tangents. They are perpendicular to `normal`, and point along the directions in `sum` as well as possible.
void SetTangentFrame(const SSum& sum, const GmVec3& normal, GmVec3* tangentU, GmVec3* tangentV)
{
    GmVec3 alongU = sum.AlongU, alongV = sum.AlongV;
    alongU.Normalize();
    alongV.Normalize();
    GmVec3 u = Cross(alongV, normal), v = Cross(normal, alongU);
    if (SquaredLength(v) < SquaredLength(u)) { // the direction of the longer of `u` and `v` is more certain
        u.Normalize();
        v = Cross(normal, u);
    } else {
        v.Normalize();
        u = Cross(v, normal);
    }
    *tangentU = Dot(u, alongU) < 0 ? -u : u;
    *tangentV = Dot(v, alongV) < 0 ? -v : v;
}

struct SCounts {
    u32 Failed = 0, Mirrored = 0;
};

struct SVertexLists {
    SPlugVertexValues<GmVec3> Positions, Normals;
    SPlugVertexValues<GmVec2> Uvs;
    SPlugVertexValues<GmVec3> TangentsU, TangentsV; // a list is empty if the caller does not want its tangents
};

std::vector<SSum> SumTriangles(const SVertexLists& lists, const SPlugVisualFrame& frame, std::span<const u16> indices)
{
    std::vector<SSum> sums(frame.VertexCount);
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const u32 a = frame.FirstVertex + indices[i], b = frame.FirstVertex + indices[i + 1],
                  c = frame.FirstVertex + indices[i + 2];
        GmUvGradients gradients;
        if (!GmTriangleUvGradients({ lists.Positions[a], lists.Positions[b], lists.Positions[c] },
                                   { lists.Uvs[a], lists.Uvs[b], lists.Uvs[c] }, &gradients))
            continue;
        for (u32 corner = 0; corner < 3; ++corner) {
            SSum& sum = sums[indices[i + corner]];
            sum.AlongU += gradients.AlongU;
            sum.AlongV += gradients.AlongV;
            (gradients.IsCounterClockwise ? sum.HasUnmirrored : sum.HasMirrored) = true;
        }
    }
    return sums;
}

void SetTangents(const SVertexLists& lists, u32 vertex, const SSum& sum, SCounts* counts)
{
    if (sum.IsNothing()) {
        ++counts->Failed;
        return;
    }
    counts->Mirrored += sum.HasUnmirrored && sum.HasMirrored;
    const GmVec3 normal = lists.Normals ? lists.Normals[vertex] : GmVec3();
    if (lists.TangentsU && lists.TangentsV)
        SetTangentFrame(sum, normal, &lists.TangentsU[vertex], &lists.TangentsV[vertex]);
    else if (lists.TangentsU)
        counts->Failed += !(lists.TangentsU[vertex] = Cross(sum.AlongV, normal)).Normalize();
    else if (lists.TangentsV)
        counts->Failed += !(lists.TangentsV[vertex] = Cross(normal, sum.AlongU)).Normalize();
}

CFastString Describe(SCounts counts, u32 vertexCount)
{
    const auto part = [&](u32 count, const char* what) {
        return count ? Format("  %.3g%% of the tangents %s", double(float(count * 100. / vertexCount)), what) : "";
    };
    const CFastString text = part(counts.Failed, "could not be computed") + part(counts.Mirrored, "were mirrored");
    return text.empty() ? text : text + "\r\n";
}

} // namespace

bool CPlugVisual3D::ComputeTangents(u32 layer, bool wantsU, bool wantsV, CFastString* qualityReport)
{
    SVertexLists lists;
    lists.Positions = FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    if (lists.Positions) lists.Uvs = FindVertexData<GmVec2>(TexCoordUsage(layer));
    m_TangentsU.assign(lists.Uvs && wantsU ? GetOwnVertexCount() : 0, {});
    m_TangentsV.assign(lists.Uvs && wantsV ? GetOwnVertexCount() : 0, {});
    if (!lists.Uvs) return false;
    lists.Normals = FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    if (wantsU) lists.TangentsU = FindVertexData<GmVec3>(EPlugVertexUsage::TangentU);
    if (wantsV) lists.TangentsV = FindVertexData<GmVec3>(EPlugVertexUsage::TangentV);

    SCounts counts;
    std::vector<u16> room;
    const std::span<const u16> indices = GetTriangles(room);
    for (const SPlugVisualFrame& frame : GetFrames()) {
        const std::vector<SSum> sums = SumTriangles(lists, frame, indices.subspan(frame.FirstIndex, frame.IndexCount));
        for (u32 i = 0; i < frame.VertexCount; ++i) SetTangents(lists, frame.FirstVertex + i, sums[i], &counts);
    }
    MarkChanged();
    const CFastString text = Describe(counts, lists.Uvs.Count);
    if (qualityReport && !text.empty()) *qualityReport = text;
    return true;
}

void CPlugVisual3D::SetUseTgtU(bool use)
{
    if (use == UseTgtU()) return;
    if (use)
        ComputeTangents(0, true, UseTgtV());
    else
        m_TangentsU.clear();
}

void CPlugVisual3D::SetUseTgtV(bool use)
{
    if (use == UseTgtV()) return;
    if (use)
        ComputeTangents(0, UseTgtU(), true);
    else
        m_TangentsV.clear();
}
