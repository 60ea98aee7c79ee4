#pragma once

#include "core/nod.h"
#include "plug/crystal/vertex.h"

class CCrystalLink;

// Curved faces follow the curves along their sides. Files contain the numbers of the kinds.
enum class ECrystalFaceKind : u32 { Quad, CurvedQuad, Triangle, CurvedTriangle };

constexpr u32 GetCornerCount(ECrystalFaceKind kind) { return kind < ECrystalFaceKind::Triangle ? 4 : 3; }
constexpr ECrystalFaceKind GetFaceKind(u32 cornerCount, bool isCurved)
{
    return ECrystalFaceKind((cornerCount == 3 ? 2 : 0) + isCurved);
}

// The slots of a quad's corners, in the order in which the corners follow each other around the quad. Slots 0 and 1 are
// one side of the quad; slots 2 and 3 are the opposite side, in the same direction.
inline constexpr std::array<u32, 4> kSlotsAroundQuad = { 0, 1, 3, 2 };

// Texture coordinates, one pair for each corner slot of a face.
struct SCrystalUvLayer {
    std::array<GmVec2, 4> Uv = { { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } } };

    bool operator==(const SCrystalUvLayer&) const = default;
};

// A triangle or quad of a crystal. Seen from its front, the corners that GetCornerAt returns for 0, 1, 2 and so on
// follow each other counter-clockwise.
struct SCrystalFace : SCrystalElement {
    static constexpr u32 kMaxUvLayers = 2;
    static constexpr s32 kNoPlaneGroup = -1;

    bool IsCurved() const { return Kind == ECrystalFaceKind::CurvedQuad || Kind == ECrystalFaceKind::CurvedTriangle; }

    CCrystalVertices GetCorners() const { return { Corners.data(), CornerCount }; } // in the order of `Corners`
    // A `place` is the number of a corner on the way around the face. After the last corner, the way begins again.
    u32 GetSlotAt(u32 place) const { return CornerCount == 4 ? kSlotsAroundQuad[place % 4] : place % 3; }
    CCrystalVertex* GetCornerAt(u32 place) const { return Corners[GetSlotAt(place)]; }
    u32 FindSlot(const CCrystalVertex* vertex) const; // returns CornerCount if `vertex` is no corner
    bool HasCorner(const CCrystalVertex* vertex) const { return FindSlot(vertex) < CornerCount; }
    bool HasDuplicateCorner() const;
    bool HasSide(const CCrystalVertex* from, const CCrystalVertex* to) const; // false for the opposite direction
    bool HasEdge(const CCrystalEdge& edge) const;

    // Returns the index of the new layer, or -1 if the face has kMaxUvLayers already.
    s32 AddUvLayer(const SCrystalUvLayer& layer);
    s32 AddDefaultUvLayer() { return AddUvLayer({}); }
    void SetLayerUvs(u32 layer, std::span<const GmVec2> uvs); // `uvs` are in the order of `Corners`
    void CopyUvs(const SCrystalFace& source);      // replaces all UV layers by those of `source`, slot by slot
    void CopyLookFrom(const SCrystalFace& source); // copies UV layers, smoothing group and material

    GmVec3 ComputeNormal() const;
    void UpdateNormal() { Normal = ComputeNormal(); }
    GmVec3 GetCentre() const;

    // The crystal keeps Kind, CornerCount and Corners in step with each other and with the vertices. A dead face has no
    // corners.
    ECrystalFaceKind Kind = ECrystalFaceKind::Quad;
    u32 CornerCount = 0;
    std::array<CCrystalVertex*, 4> Corners = {};

    s32 PlaneGroupId = kNoPlaneGroup; // shared by the faces of a portal, which are not part of the solid
    bool Enabled = true;              // not saved
    u32 SmoothGroup = 0;              // index into the crystal's SmoothFactors
    u32 UvLayerCount = 0;
    std::array<SCrystalUvLayer, kMaxUvLayers> UvLayers;
    CMwNodRef<CPlugMaterial> Material;
    GmVec3 Normal;
    u32 Mark = 0;                      // scratch value of the operations
    CCrystalLink* OwnerLink = nullptr; // during an update, the link that copied this face from another mesh
};

using CCrystalFaces = std::span<SCrystalFace* const>;
