#include "plug/crystal/tessellation.h"

#include "plug/crystal/crystal.h"

namespace {

// A side of a face. `from` and `to` are the slots of the corners at its ends.
class CSide {
public:
    CSide(const SCrystalFace& face, u32 from, u32 to) : m_From(face.Corners[from]), m_To(face.Corners[to])
    {
        const CCrystalEdge* const edge = CCrystal::FindEdge(m_From, m_To);
        if (edge && edge->IsOnCurve() && !edge->IsStraight) m_Curve = edge;
    }

    bool IsCurved() const { return m_Curve; }
    bool IsGuided() const { return m_Curve && m_Curve->GetGuide(); }

    SCrystalCurvePoint Evaluate(float t) const
    {
        if (!m_Curve) return { m_From->Position * (1 - t) + m_To->Position * t, GetChord() };
        if (m_Curve->Vertex0 == m_From) return m_Curve->Evaluate(t);
        const auto [point, tangent] = m_Curve->Evaluate(1 - t);
        return { point, -tangent };
    }

    // Returns the tangents at the start and at the end of the side. Both tangents are `withoutLength` if the side is
    // straight and has no length.
    std::array<GmVec3, 2> GetEndTangents(const GmVec3& withoutLength = {}) const
    {
        if (!m_Curve) {
            const GmVec3 tangent = Length(GetChord()) < 1e-5f ? withoutLength : GetChord();
            return { tangent, tangent };
        }
        const float sign = m_Curve->Vertex0 == m_From ? 1 : -1;
        return { m_Curve->GetEndTangent(m_From) * sign, m_Curve->GetEndTangent(m_To) * sign };
    }

private:
    GmVec3 GetChord() const { return m_To->Position - m_From->Position; }

    const CCrystalVertex *m_From, *m_To;
    const CCrystalEdge* m_Curve = nullptr;
};

// Returns the curve from `from` to `to` that leaves and arrives with half the given tangents.
GmCurveSegment MakeHermite(const GmVec3& from, const GmVec3& to, const std::array<GmVec3, 2>& tangents)
{
    return { to - tangents[0], from, to, from + tangents[1] };
}

std::array<GmVec3, 2> Blend(const std::array<GmVec3, 2>& a, const std::array<GmVec3, 2>& b, float t)
{
    return { a[0] * (1 - t) + b[0] * t, a[1] * (1 - t) + b[1] * t };
}

float GetFraction(u32 index, u32 count) { return count > 1 ? float(index) / float(count - 1) : 0; }

// Computes texture coordinates within a face: for each layer, a mean of those at the corners.
class CUvs {
public:
    explicit CUvs(const SCrystalFace& face) : m_Layers(face.UvLayers)
    {
        for (u32 layer = face.UvLayerCount; layer < m_Layers.size(); ++layer) m_Layers[layer] = {};
    }
    template <class F> auto Get(F mean) const { return std::array{ mean(m_Layers[0].Uv), mean(m_Layers[1].Uv) }; }

private:
    std::array<SCrystalUvLayer, SCrystalFace::kMaxUvLayers> m_Layers;
};
static_assert(SCrystalFace::kMaxUvLayers == 2);

void TessellateFlat(const CCrystal& crystal, SCrystalFace& face, SCrystalFaceTessellation& result)
{
    const CUvs uvs(face);
    for (u32 slot = 0; slot < face.CornerCount; ++slot) {
        const CCrystalVertex& corner = *face.Corners[slot];
        result.Vertices.push_back(
            { corner.Position, crystal.GetVertexNormal(corner, face), uvs.Get([=](auto& uv) { return uv[slot]; }) });
    }
    result.Triangles.push_back({ 0, 1, 2 });
    if (face.CornerCount == 4) result.Triangles.push_back({ 1, 3, 2 });
}

// Covers a quad with a net of curves: rows from the left side to the right one, columns from the bottom to the top.
// Returns false if no side is curved.
bool TessellateCurvedQuad(const CCrystal& crystal, SCrystalFace& face, u32 count, SCrystalFaceTessellation& result)
{
    const CSide bottom(face, 0, 1), top(face, 2, 3), left(face, 0, 2), right(face, 1, 3);
    const bool areRowsCurved = bottom.IsCurved() || top.IsCurved();
    const bool areColumnsCurved = left.IsCurved() || right.IsCurved();
    if (!areRowsCurved && !areColumnsCurved) return false;
    const u32 columns = areRowsCurved ? count : 2, rows = areColumnsCurved ? count : 2;
    const auto alongBottom = bottom.GetEndTangents({ 1, 0, 0 }), alongTop = top.GetEndTangents({ 1, 0, 0 });
    const auto alongLeft = left.GetEndTangents({ 0, 1, 0 }), alongRight = right.GetEndTangents({ 0, 1, 0 });
    // The points lie on the curves of the rows, or on those of the columns if the bottom or top side has a guide. A row
    // along such a side may leave the side, but the columns end exactly on it.
    const bool followsColumns = bottom.IsGuided() || top.IsGuided();
    const CUvs uvs(face);

    for (u32 row = 0; row < rows; ++row) {
        const float v = GetFraction(row, rows);
        const GmCurveSegment rowCurve =
            MakeHermite(left.Evaluate(v).Point, right.Evaluate(v).Point, Blend(alongBottom, alongTop, v));
        for (u32 column = 0; column < columns; ++column) {
            const float u = GetFraction(column, columns);
            const GmCurveSegment columnCurve =
                MakeHermite(bottom.Evaluate(u).Point, top.Evaluate(u).Point, Blend(alongLeft, alongRight, u));
            GmVec3 normal = Cross(CatmullRomTangent(u, rowCurve), CatmullRomTangent(v, columnCurve));
            if (!normal.Normalize()) normal = crystal.GetVertexNormal(*face.Corners[0], face);
            const auto getUv = [=](auto& uv) {
                const GmVec2 atBottom = uv[0] + (uv[1] - uv[0]) * u, atTop = uv[2] + (uv[3] - uv[2]) * u;
                return atBottom + (atTop - atBottom) * v;
            };
            result.Vertices.push_back({ followsColumns ? CatmullRomPoint(v, columnCurve) : CatmullRomPoint(u, rowCurve),
                                        normal, uvs.Get(getUv) });
            if (row + 1 == rows || column + 1 == columns) continue;
            const u32 here = row * columns + column, above = here + columns;
            result.Triangles.push_back({ here, here + 1, above + 1 });
            result.Triangles.push_back({ here, above + 1, above });
        }
    }
    return true;
}

// The vertices of a triangle stand in rows along its side from corner 0 to corner 1, each row one shorter.
u32 GetRowStart(u32 row, u32 count) { return row * (2 * count + 1 - row) / 2; }

void LayOutTriangle(const SCrystalFace& face, u32 count, SCrystalFaceTessellation& result)
{
    const CUvs uvs(face);
    for (u32 row = 0; row < count; ++row)
        for (u32 column = 0; row + column < count; ++column) {
            const float u = GetFraction(column, count), v = GetFraction(row, count);
            result.Vertices.push_back(
                { {}, {}, uvs.Get([=](auto& uv) { return uv[0] * (1 - u - v) + uv[1] * u + uv[2] * v; }) });
            const u32 here = GetRowStart(row, count) + column, above = GetRowStart(row + 1, count) + column;
            if (row + column + 1 < count) result.Triangles.push_back({ here, here + 1, above });
            if (row + column + 2 < count) result.Triangles.push_back({ above, here + 1, above + 1 });
        }
}

// Moves the side of a triangle that begins at the corner `from` towards the opposite corner, with its ends on the other
// two sides. Adds the positions and normals of the surface that the side passes over to those of `vertices`.
void Sweep(const SCrystalFace& face, u32 from, u32 count, std::span<SCrystalTessVertex> vertices)
{
    const u32 to = (from + 1) % 3, tip = (from + 2) % 3;
    const CSide startSide(face, from, tip), endSide(face, to, tip);
    const auto sideTangents = CSide(face, from, to).GetEndTangents();
    for (u32 line = 0; line < count; ++line) {
        const SCrystalCurvePoint start = startSide.Evaluate(GetFraction(line, count));
        const SCrystalCurvePoint end = endSide.Evaluate(GetFraction(line, count));
        auto tangents = sideTangents;
        // limits the tangents, because long ones would put loops into the short lines near the opposite corner
        const float limit = 3 * Length(end.Point - start.Point);
        if (line > 0 && line + 1 < count)
            for (GmVec3& tangent : tangents)
                if (Length(tangent) > limit) tangent *= limit / Length(tangent);
        const GmCurveSegment curve = MakeHermite(start.Point, end.Point, tangents);

        for (u32 step = 0; line + step < count; ++step) {
            const float t = GetFraction(step, count - line);
            GmVec3 normal = Cross(CatmullRomTangent(t, curve), start.Tangent * (1 - t) + end.Tangent * t);
            normal.Normalize();
            u32 towards[3]; // for each corner, the number of steps from the opposite side to the vertex
            towards[from] = count - 1 - line - step, towards[to] = step, towards[tip] = line;
            SCrystalTessVertex& vertex = vertices[GetRowStart(towards[2], count) + towards[1]];
            vertex.Position += CatmullRomPoint(t, curve);
            vertex.Normal += normal;
        }
    }
}

// Sweeps each curved side of a triangle across it, and places the vertices at the mean of the surfaces that this gives.
// Returns false if no side is curved.
bool TessellateCurvedTriangle(const SCrystalFace& face, u32 count, SCrystalFaceTessellation& result)
{
    u32 sweepCount = 0;
    for (const u32 from : { 0, 2, 1 }) {
        if (!CSide(face, from, (from + 1) % 3).IsCurved()) continue;
        if (sweepCount++ == 0) LayOutTriangle(face, count, result);
        Sweep(face, from, count, result.Vertices);
    }
    if (sweepCount > 1)
        for (SCrystalTessVertex& vertex : result.Vertices) {
            vertex.Position = vertex.Position / float(sweepCount);
            vertex.Normal.Normalize();
        }
    return sweepCount > 0;
}

} // namespace

void TessellateFace(const CCrystal& crystal, SCrystalFace& face, u32 level, SCrystalFaceTessellation* result)
{
    result->Vertices.clear();
    result->Triangles.clear();
    if (!face.IsAlive) return;
    const u32 count = SubdivisionCount(level);
    if (face.Kind == ECrystalFaceKind::CurvedQuad && TessellateCurvedQuad(crystal, face, count, *result)) return;
    if (face.Kind == ECrystalFaceKind::CurvedTriangle && TessellateCurvedTriangle(face, count, *result)) return;
    TessellateFlat(crystal, face, *result);
}
