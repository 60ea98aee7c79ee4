#pragma once

#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_quads.h"

// A translucent rectangle with an outline and a grid, for editors. In files, it is an ordinary CPlugTree.
class CPlugTreeVisualPlane : public CPlugTree {
public:
    enum EPlane : u32 { YZ, XZ, XY };
    struct SPlane {
        EPlane Plane = XY;
        bool FacesAgainstNormal = true;
        // The first grid line lies at the distance Margin + Step from the edge.
        GmVec2 Size{ 5, 5 }, Step{ 1, 1 }, Margin;
        float LineOffset = 0;      // moves the grid lines along the normal
        float QuadOffset = -0.01f; // moves the rectangle behind the lines, so that they stay visible
    };

    CPlugTreeVisualPlane();
    void SetPlane(const SPlane& plane);
    void SetDefault() { SetPlane({}); }

    // SetQuadShaderColor sets the colour in which the rectangle is seen. SetQuadColor only sets the colour that the
    // next SetPlane writes into the vertices. Where a component of the colour is -1, both functions keep the old value.
    void SetQuadColor(const GmVec4& vertexColor);
    void SetQuadShaderColor(const GmVec4& color);
    void SetLineColor(const GmVec4& color);

    static u32 GetLineCount(float size, float margin, float step);

private:
    const CMwNodRef<CPlugVisualLines> m_Lines;
    const CMwNodRef<CPlugVisualQuads> m_Quads;
    CMwNodRef<CPlugShaderApply> m_QuadShader, m_LineShader;
    GmVec4 m_QuadColor{ 0.4f, 0.4f, 0.7f, 0.2f };
    GmVec4 m_LineColor{ 0, 0, 0, 0.5f };
};

// A CPlugTreeVisualPlane, and lines to draw on it.
class CPlugTreeVisualGrider : public CPlugTree {
public:
    CPlugTreeVisualGrider();

    const CMwNodRef<CPlugTreeVisualPlane> Plane;
    const CMwNodRef<CPlugVisualLines> LinesVisual;
};
