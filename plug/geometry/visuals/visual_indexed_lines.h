#pragma once

#include "core/gm/gm_frustum.h"
#include "plug/geometry/visuals/visual_indexed.h"

// Lines with a width, for example for debugging, editors, menus and particles. The Add functions keep the shapes that
// are already there, and most of these functions add nothing once there are more than 10,000 indices. Code that adds
// shapes marks the visual as changed afterwards.
class CPlugVisualIndexedLines : public CPlugVisualIndexed {
    MW_CLASS(CPlugVisualIndexedLines, CPlugVisualIndexed)

    void OnArchiveRead() override;
    u32 GetPrimitiveKind() const override { return 1; }
    CPlugVisualIndexedLines* NewInstance() const override { return new CPlugVisualIndexedLines(*this); }
    void SetShaderHint(CPlugShader* shader) override { ShowVertexColors(shader); }
    void Inverse() override {}
    void TransformVertices(const GmIso4& place) override { TransformByLocation(place); }
    void TransformByLocation(const GmIso4& matrix) override;
    // Treats the line from each vertex to the next one, whatever the indices say, as a ball around its middle.
    std::optional<SPlugVisualRayHit> RayIntersect(const SPlugVisualRay& ray) override;
    GmBoxAligned GetVertexRangeBBox(u32 first, u32 count) const override;

    void SetIsWorldWidth(bool isWorldWidth); // whether widths are measured in the visual's own space, not on the screen

    // One end of a line. PlaceOnLine is for renderers: AddLine sets it to 0 at the first end and to 1 at the second
    // one.
    struct SEnd {
        GmVec3 Pos;
        GmVec4 Color;
        float Width = 1;
        float PlaceOnLine = 0;
    };
    void AddLineEx(const SEnd& a, const SEnd& b);
    void AddVertexLinked(u32 previous, const SEnd& end); // adds a line from the vertex `previous` to `end`
    void ContinueLine(const SEnd& end) { AddVertexLinked(GetOwnVertexCount() - 1, end); }
    void LinkLastTo(u32 vertex);

    void AddLine(const GmVec3& from, const GmVec3& to, const GmVec4& color, float width = 1);
    void AddLineDir(const GmVec3& from, const GmVec3& direction, const GmVec4& color, float width = 1);
    void AddLineXY(GmVec2 from, GmVec2 to, const GmVec4& color, float width = 1);
    void AddPolygon(std::span<const GmVec3> points, const GmVec4& color, const GmIso4& location = {});

    void SetBox(const GmBoxAligned& box, const GmVec4& color); // replaces all lines
    void AddOrientedBox(const GmBoxOriented& box, const GmVec4& color, float width = 1);
    void AddAlignedBox(const GmBoxAligned& box, const GmIso4& location, const GmVec4& color, float width = 1);
    void AddFrustum(const GmFrustum& frustum, const GmIso4& location, const GmVec4& color);

    void AddCircle(const GmVec4& color, const GmVec3& center, const GmVec3& axis, float radius, u32 segmentCount,
                   float width = 1);
    void AddSphereCircles(float radius, const GmVec3& center, const GmVec4& color);
    // Adds the outline of a square with sides of length `size`. The axis 0, 1 or 2 (x, y or z) is perpendicular to it.
    void AddSquare(const GmVec4& color, const GmVec3& center, float size, float width, u32 axis);
    void AddAxes(const GmIso4& location, float length, float width = 1, float alpha = 1);

    struct SGridSteps {
        float Small = 1, Medium = 5, Major = 10;
    };
    // Adds a square grid with sides of length `size`, perpendicular to `axis`. Its lines lie at multiples of
    // `steps.Small`; those at multiples of the other steps are brighter.
    void AddGridLines(const GmVec3& center, u32 axis, const SGridSteps& steps, float size, const GmIso4& location = {});

private:
    bool IsFull() const { return GetIndexArray().size() > 10000; }
    bool CanAdd(u32 vertexCount) const { return GetOwnVertexCount() + vertexCount <= 0x10000; }
    void AddBoxEdges(const std::array<GmVec3, 8>& corners, const GmVec4& color, float width);

    bool IsWorldWidth = false;
};
