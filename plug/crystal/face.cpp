/*
 * Answers questions about the corners and sides of one face, copies its look, and derives its
 * normal and centre from the positions of its corners. Searches and texture coordinates go by
 * slot, the order of `Corners`, while sides and the normal go by place, the way around the face.
 * For a quad these two orders differ.
 */
#include "plug/crystal/face.h"

#include "plug/crystal/edge.h"

#include <algorithm>

u32 SCrystalFace::FindSlot(const CCrystalVertex* vertex) const
{
    u32 slot = 0;
    while (slot < CornerCount && Corners[slot] != vertex) ++slot;
    return slot;
}

bool SCrystalFace::HasDuplicateCorner() const
{
    // FindSlot returns the first slot that holds a vertex, so a repeated corner yields a lower
    // slot than its own.
    for (u32 slot = 1; slot < CornerCount; ++slot)
        if (FindSlot(Corners[slot]) != slot) return true;
    return false;
}

bool SCrystalFace::HasSide(const CCrystalVertex* from, const CCrystalVertex* to) const
{
    for (u32 place = 0; place < CornerCount; ++place)
        if (GetCornerAt(place) == from && GetCornerAt(place + 1) == to) return true;
    return false;
}

bool SCrystalFace::HasEdge(const CCrystalEdge& edge) const
{
    return HasSide(edge.Vertex0, edge.Vertex1) || HasSide(edge.Vertex1, edge.Vertex0);
}

s32 SCrystalFace::AddUvLayer(const SCrystalUvLayer& layer)
{
    if (UvLayerCount == kMaxUvLayers) return -1;
    UvLayers[UvLayerCount] = layer;
    return s32(UvLayerCount++);
}

void SCrystalFace::SetLayerUvs(u32 layer, std::span<const GmVec2> uvs)
{
    std::copy_n(uvs.begin(), std::min<size_t>(uvs.size(), CornerCount), UvLayers[layer].Uv.begin());
}

void SCrystalFace::CopyUvs(const SCrystalFace& source)
{
    UvLayerCount = source.UvLayerCount;
    for (u32 layer = 0; layer < UvLayerCount; ++layer) {
        // The copy keeps the values even if `source` is this face, since the next line resets the
        // layer. After the reset, a quad that copies from a triangle has the default (1, 1) in
        // slot 3.
        const SCrystalUvLayer from = source.UvLayers[layer];
        UvLayers[layer] = {};
        SetLayerUvs(layer, std::span(from.Uv).first(source.CornerCount));
    }
}

void SCrystalFace::CopyLookFrom(const SCrystalFace& source)
{
    CopyUvs(source);
    SmoothGroup = source.SmoothGroup;
    Material = source.Material;
}

// For a quad, returns the mean of the normals of its two halves. Both halves count the same, whatever their sizes.
GmVec3 SCrystalFace::ComputeNormal() const
{
    GmVec3 sum;
    // A quad splits into the slots 0, 1, 3 and 0, 3, 2.
    for (u32 place = 1; place + 1 < CornerCount; ++place) {
        const GmVec3& first = Corners[0]->Position;
        const GmVec3 normal = Cross(GetCornerAt(place)->Position - first, GetCornerAt(place + 1)->Position - first);
        // A half with almost no area is added unscaled, which avoids dividing by a length near
        // zero.
        sum += SquaredLength(normal) > 1e-20f ? normal / Length(normal) : normal;
    }
    sum.Normalize();
    return sum;
}

GmVec3 SCrystalFace::GetCentre() const
{
    GmVec3 sum;
    for (const CCrystalVertex* corner : GetCorners()) sum += corner->Position;
    return CornerCount ? sum / float(CornerCount) : sum;
}
