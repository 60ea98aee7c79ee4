#pragma once

#include "plug/geometry/visuals/visual_indexed.h"

// The visual of most meshes: three indices for each triangle.
class CPlugVisualIndexedTriangles : public CPlugVisualIndexed {
    MW_CLASS(CPlugVisualIndexedTriangles, CPlugVisualIndexed)

    u32 GetPrimitiveKind() const override { return 2; }
    CPlugVisualIndexedTriangles* NewInstance() const override { return new CPlugVisualIndexedTriangles(*this); }
    u32 GetIndexCount() const override { return u32(GetIndexArray().size()); }
    void CopyIndicesTo(u16* indices) const override { std::ranges::copy(GetIndexArray(), indices); }
    std::span<const u16> GetTriangles(std::vector<u16>&) const override { return GetIndexArray(); }
    std::vector<u16> GetAdjacentVertices(u32 vertex) const override;
    void Inverse() override;
    bool IsPackable() const override { return true; }

    struct SRoundShape {
        float Radius = 1;
        GmVec4 Color{ 1, 1, 1, 1 };
        GmIso4 Location = {};
        u32 Segments = 16; // the number of sides around the axis
    };
    // The Add functions keep the shapes that are already there. All of them use AddMesh, which adds nothing if there
    // would be more vertices than indices can name.
    bool AddMesh(std::span<const SPlugVisual3DVertex> vertices, std::span<const u16> triangles);
    void AddQuad(const std::array<GmVec3, 4>& corners, const GmVec4& color);
    void AddQuad2D(GmVec2 a, GmVec2 b, float z, const GmVec4& color);
    // The polygon must be convex.
    void AddPolygon(const std::vector<GmVec3>& points, const GmVec4& color, const GmIso4& location = {});
    void AddEllipse(GmVec2 halfSizes, const GmIso4& location, const GmVec4& color);
    void AddBox(const GmBoxAligned& box, const GmVec4& color, const GmIso4& location = {});
    void AddSphere(const SRoundShape& sphere);
    // Adds the part of a sphere around its pole at +z, out to `halfAngle` in radians. With `isClosed`, a flat disc
    // closes it.
    void AddSector(const SRoundShape& round, float halfAngle, const GmRect& texture, bool isClosed);
    // Adds the side of a cylinder, without its ends. It reaches along z from 0 to `length`, in `stepCount` equal
    // sections.
    void AddCylinder(const SRoundShape& round, float length, u32 stepCount, bool alsoShowsInside);
    void AddDirectionMarker(const GmIso4& location, const GmVec3& half, const GmVec4& color);

protected:
    u32 InsertTriangleIndices(u32 firstIndex, const CPlugVisual3D& source, u32 firstVertex) override;
    u32 RemoveTriangleIndices(u32 firstIndex, u32 endIndex, u32 vertexCount) override;

private:
    struct SRing {
        float Radius, Z, NormalOut, NormalZ;
    };
    template <class F> void AddRings(std::span<const SRing> rings, const SRoundShape& round, F textureAt);
};
