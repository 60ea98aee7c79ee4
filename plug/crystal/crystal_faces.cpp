#include "core/gm/gm_real.h"
#include "plug/crystal/crystal.h"

#include <algorithm>

namespace {

// A triangle, and the one that makes a quad with it, if there is one.
struct STrianglePair {
    SCrystalFace* First;
    SCrystalFace* Second = nullptr;
    u32 FirstTip = 0, SecondTip = 0; // the slots of the corners that only one of the triangles has
};

// Returns the slot of the one corner of `triangle` that `other` lacks. Returns nothing if it lacks none, or several.
std::optional<u32> FindTip(const SCrystalFace& triangle, const SCrystalFace& other)
{
    std::optional<u32> tip;
    for (u32 slot = 0; slot < 3; ++slot) {
        if (other.HasCorner(triangle.Corners[slot])) continue;
        if (tip) return {};
        tip = slot;
    }
    return tip;
}

// Tells whether the four points form a convex quad: seen in the plane of the first three points, each diagonal must
// separate the ends of the other one.
bool IsStrictlyConvex(const GmVec3& tip, const GmVec3& left, const GmVec3& right, const GmVec3& otherTip)
{
    const GmVec3 normal = Cross(left - tip, right - tip);
    const auto parts = [&](const GmVec3& from, const GmVec3& to, const GmVec3& a, const GmVec3& b) {
        const float sideA = Dot(Cross(to - from, a - from), normal), sideB = Dot(Cross(to - from, b - from), normal);
        return (sideA > 0 && sideB < 0) || (sideA < 0 && sideB > 0);
    };
    return parts(left, right, tip, otherTip) && parts(tip, otherTip, left, right);
}

std::optional<STrianglePair> TryPair(SCrystalFace& first, SCrystalFace& second)
{
    const std::optional<u32> tip = FindTip(first, second), otherTip = FindTip(second, first);
    if (!tip || !otherTip || !first.Normal.IsNearlyEqual(second.Normal)) return {};
    const auto at = [&](u32 step) { return first.GetCornerAt(*tip + step)->Position; };
    if (!IsStrictlyConvex(at(0), at(1), at(2), second.Corners[*otherTip]->Position)) return {};
    return STrianglePair{ &first, &second, *tip, *otherTip };
}

// Pairs each triangle with the first earlier triangle that fits and has no partner yet. A triangle that finds no
// partner stands alone in its pair. All face marks must be 0 before. Afterwards the mark of a triangle is the number of
// its pair, counted from 1.
std::vector<STrianglePair> PairTriangles(CCrystalFaces faces)
{
    std::vector<STrianglePair> pairs;
    for (SCrystalFace* face : faces) {
        if (face->CornerCount != 3 || face->Mark) continue;
        // A partner shares two corners of the triangle, so one corner can be left out of the search. The corner with
        // the most faces is left out, because the search there would take longest.
        const CCrystalVertex* const hub =
            std::ranges::max(face->GetCorners(), {}, [](const CCrystalVertex* corner) { return corner->Faces.size(); });
        std::optional<STrianglePair> best;
        for (const CCrystalVertex* corner : face->GetCorners()) {
            if (corner == hub) continue;
            for (SCrystalFace* other : corner->Faces) {
                if (!other->Mark || pairs[other->Mark - 1].Second || (best && best->First->Mark <= other->Mark))
                    continue;
                if (const auto pair = TryPair(*other, *face)) best = pair;
            }
        }
        if (best)
            pairs[best->First->Mark - 1] = *best;
        else
            pairs.push_back({ face });
        face->Mark = best ? best->First->Mark : u32(pairs.size());
    }
    return pairs;
}

SCrystalUvLayer JoinUvs(const STrianglePair& pair, u32 layer)
{
    SCrystalUvLayer joined;
    auto& uv = joined.Uv;
    for (u32 slot = 0; slot < 3; ++slot) uv[slot] = pair.First->UvLayers[layer].Uv[(pair.FirstTip + slot) % 3];
    if (layer >= pair.Second->UvLayerCount) return joined;
    // If the triangles were textured one by one, the tip of the second triangle may have the coordinates of a corner
    // that both triangles share. The tip then gets the coordinates of the other shared corner.
    const GmVec2 tip = pair.Second->UvLayers[layer].Uv[pair.SecondTip];
    const auto isTip = [&](GmVec2 at) { return RealsAreNearlyEqual(at.x, tip.x) && RealsAreNearlyEqual(at.y, tip.y); };
    uv[3] = isTip(uv[1]) ? uv[2] : isTip(uv[2]) ? uv[1] : tip;
    return joined;
}

bool IsSideOfAFace(const CCrystalEdge& edge)
{
    const auto &faces0 = edge.Vertex0->Faces, &faces1 = edge.Vertex1->Faces;
    return std::ranges::any_of(faces0.size() < faces1.size() ? faces0 : faces1,
                               [&](const SCrystalFace* face) { return face->HasEdge(edge); });
}

} // namespace

CCrystalVertex* CCrystal::SplitEdge(CCrystalEdge* edge, const GmVec3& position, CNewFaces* newFaces)
{
    newFaces->clear();
    CCrystalVertex* const existing = FindVertexAt(position);
    if (existing || !edge->IsAlive) return existing;
    CCrystalVertex* const middle = AddVertex(position);
    AddEdge(edge->Vertex0, middle);
    AddEdge(edge->Vertex1, middle);

    const CCrystalEdge::SSharedFaces shared = edge->GetSharedFaces();
    for (SCrystalFace* face : { shared.First, shared.Second }) {
        if (!face || !face->HasEdge(*edge)) continue;
        u32 place = 0;
        while (std::minmax({ face->GetCornerAt(place)->Id, face->GetCornerAt(place + 1)->Id }) !=
               std::pair(edge->Vertex0->Id, edge->Vertex1->Id))
            ++place;
        const auto corner = [&](u32 step) { return face->GetCornerAt(place + step); };
        const bool isQuad = face->CornerCount == 4;
        newFaces->push_back(
            AddFace(isQuad ? ECrystalFaceKind::Triangle : face->Kind, { middle, corner(1), corner(2) }));
        newFaces->push_back(
            AddFace(isQuad ? ECrystalFaceKind::Quad : face->Kind, { middle, corner(2), corner(0), corner(3) }));
        AddEdge(middle, corner(2));
        DeleteFace(face);
    }
    DeleteEdge(edge);
    return nullptr;
}

CCrystal::CNewFaces CCrystal::TrianglesToQuads(CCrystalFaces faces)
{
    if (std::ranges::count(faces, 3u, &SCrystalFace::CornerCount) < 2) return {};
    ClearFaceMarks();
    const std::vector<STrianglePair> pairs = PairTriangles(faces);
    CNewFaces result;
    for (const STrianglePair& pair : pairs) {
        if (!pair.Second) continue;
        const auto corner = [&](u32 step) { return pair.First->GetCornerAt(pair.FirstTip + step); };
        SCrystalFace* const quad = AddFace(GetFaceKind(4, pair.First->IsCurved()),
                                           { corner(0), corner(1), corner(2), pair.Second->Corners[pair.SecondTip] });
        quad->CopyLookFrom(*pair.First);
        quad->PlaneGroupId = pair.First->PlaneGroupId;
        for (u32 layer = 0; layer < quad->UvLayerCount; ++layer) quad->UvLayers[layer] = JoinUvs(pair, layer);
        DeleteFace(pair.First);
        DeleteFace(pair.Second);
        CCrystalEdge* const diagonal = FindEdge(quad->Corners[1], quad->Corners[2]);
        if (diagonal && !IsSideOfAFace(*diagonal)) DeleteEdge(diagonal);
        result.push_back(quad);
    }
    for (const STrianglePair& pair : pairs)
        if (!pair.Second) result.push_back(pair.First);
    MarkDirty();
    return result;
}

CCrystal::CNewFaces CCrystal::QuadsToTriangles(CCrystalFaces faces)
{
    constexpr u32 kHalves[2][3] = { { 0, 1, 2 }, { 3, 2, 1 } };
    CNewFaces triangles;
    for (SCrystalFace* quad : faces) {
        if (quad->CornerCount != 4) continue;
        const auto& corners = quad->Corners;
        for (const auto& [a, b, c] : kHalves) {
            SCrystalFace* const half =
                AddFace(GetFaceKind(3, quad->IsCurved()), { corners[a], corners[b], corners[c] });
            half->CopyLookFrom(*quad);
            half->PlaneGroupId = quad->PlaneGroupId;
            for (u32 layer = 0; layer < quad->UvLayerCount; ++layer) {
                const auto& uv = quad->UvLayers[layer].Uv;
                half->SetLayerUvs(layer, std::array{ uv[a], uv[b], uv[c] });
            }
            triangles.push_back(half);
        }
        GetOrCreateEdge(corners[1], corners[2]);
        DeleteFace(quad);
    }
    MarkDirty();
    return triangles;
}

void CCrystal::InvertFaces(CCrystalFaces faces)
{
    for (SCrystalFace* face : faces) {
        for (u32 place = 0; place < face->CornerCount / 2; ++place) {
            const u32 a = face->GetSlotAt(place), b = face->GetSlotAt(face->CornerCount - 1 - place);
            std::swap(face->Corners[a], face->Corners[b]);
            for (SCrystalUvLayer& layer : std::span(face->UvLayers).first(face->UvLayerCount))
                std::swap(layer.Uv[a], layer.Uv[b]);
        }
        face->UpdateNormal();
    }
    MarkDirty();
}
