#include "plug/geometry/tree_frustum.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugTreeFrustum) = {
    .ClassId = 0x0906B000,
    .Factory = MwNew<CPlugTreeFrustum>,
    .Members = {
        FIELD(Update),
        ROW(ResetGrid, EMwParam::Action, .Access = kWrite, .Call = CallOf<&Self::ResetToDefault>(&Self::ResetToDefault)),
        FIELD(FarZ),
        FIELD(NbVisualX, SET(SetNbVisualX)),
        FIELD(NbVisualZ, SET(SetNbVisualZ)),
        FIELD(NbPointX, SET(SetNbPointX)),
        FIELD(NbPointZ, SET(SetNbPointZ)),
    },
    .Chunks = {
        // Whatever grid an older file describes, the tree gets a new one of 20 x 20 points.
        {0x000, kReadOnly, [](Self& tree, CClassicArchive& archive) {
            CMwNodRef<CMwNod> former;
            archive.DoReal(&tree.FarZ);
            archive.DoNodRef(&former);
            tree.ResetGrid(1, 1, 20, 20);
        }},
        {0x001, kReadOnly, [](Self& tree, CClassicArchive& archive) {
            archive.DoReal(&tree.FarZ);
            archive.DoNat32(&tree.NbPointX);
            archive.DoNat32(&tree.NbPointZ);
            tree.ResetGrid(1, 1, 20, 20);
        }},
        {0x002, kSaved, [](Self& tree, CClassicArchive& archive) {
            archive.DoReal(&tree.FarZ);
            for (u32* count : { &tree.NbVisualX, &tree.NbVisualZ, &tree.NbPointX, &tree.NbPointZ }) archive.DoNat32(count);
        }},
    },
};

CPlugTreeFrustum::CPlugTreeFrustum()
{
    Flags.UseRenderBefore = true; // keeps the grid out of meshes that are merged from several trees
    Flags.TestBBoxVisibility = false;
}

CMwNodRef<CPlugTree> CPlugTreeFrustum::Copy(bool withGenerated) const
{
    const CMwNodRef<CPlugTreeFrustum> copy = CopyAs(*this, withGenerated);
    if (Visual) copy->Visual = Visual->NewInstance();
    for (const auto& child : copy->GetChilds())
        if (child->Visual) child->Visual = child->Visual->NewInstance();
    return copy.Get();
}

void CPlugTreeFrustum::OnArchiveRead()
{
    CPlugTree::OnArchiveRead();
    if (Flags.UseRenderBefore) return;
    Flags.UseRenderBefore = true;
    Flags.TestBBoxVisibility = false;
    for (const auto& child : GetChilds())
        if (child->Visual && !child->Visual->GetTexCoordLayerCount()) child->Visual->AddTexCoordLayer();
}

void CPlugTreeFrustum::ResetGrid(u32 visualsX, u32 visualsZ, u32 totalPointsX, u32 totalPointsZ)
{
    // The limits along each side of the grid: for its visuals, for the points of one visual, and for the points of all
    // visuals. One visual has at most 256 x 256 points, because its indices cannot name more. The limit for all visuals
    // saves time, because their points may be written anew for each view.
    constexpr u32 kMaxVisuals = 64, kMaxPoints = 256, kMaxPointsOfAll = 1024;
    NbVisualX = std::clamp(visualsX, 1u, kMaxVisuals);
    NbVisualZ = std::clamp(visualsZ, 1u, kMaxVisuals);
    const auto share = [&](u32 points, u32 visuals) {
        return std::clamp(std::min(points, kMaxPointsOfAll) / visuals, 2u, kMaxPoints);
    };
    const u32 ownX = share(totalPointsX, NbVisualX), ownZ = share(totalPointsZ, NbVisualZ);
    NbPointX = NbVisualX * ownX;
    NbPointZ = NbVisualZ * ownZ;

    // The new grid takes over the look of the old one: the shader, the material, and whether vertices have colours.
    const CPlugTree& model = GetChilds().empty() ? *this : *GetChilds()[0];
    const CMwNodRef<CPlugShader> shader = model.Shader;
    const CMwNodRef<CPlugMaterial> material = model.Material;
    const bool usesColor = model.Visual && model.Visual->GetFlags().UseVertexColor;
    DeleteChilds();
    Visual = nullptr;
    const auto show = [&](CPlugTree& tree) {
        CMwNodRef<CPlugVisualGrid> grid(new CPlugVisualGrid);
        grid->SetGrid(ownX, ownZ, 100, 100);
        grid->AddTexCoordLayer();
        grid->SetUseVertexColor(usesColor);
        tree.SetVisual(grid.Get(), shader.Get(), shader ? nullptr : material.Get());
        tree.Material = material;
        return grid;
    };
    if (NbVisualX * NbVisualZ == 1)
        show(*this)->SetOptimizeInVision(true);
    else
        for (u32 i = 0; i < NbVisualX * NbVisualZ; ++i) {
            const CMwNodRef<CPlugTree> child(new CPlugTree);
            show(*child);
            AddChild(child.Get());
        }
    UpdateBBox();
}

void CPlugTreeFrustum::UpdateForView(SPlugTreeView& view)
{
    if (!Update) return;
    if (CustomUpdateForView) return CustomUpdateForView(*this, view);

    GmFrustum wider = view.Frustum;
    wider.ScaleWindow(1.02f, 1.2f);
    const std::array inView = wider.GetCornersAtDepth(wider.ZNear);
    constexpr u32 kRound[] = { 0, 2, 3, 1 }; // goes round the corners of the view, which `inView` lists row by row
    struct SCorner {
        GmVec3 Dir, Point;
        float Dist = 0; // the distance to the ground along the ray; negative behind the camera, 0 if the ray is level

        bool IsAhead() const { return Dist > 0; }
    };
    std::array<SCorner, 4> corners;
    for (u32 i = 0; i < 4; ++i) {
        SCorner& corner = corners[i];
        corner.Dir = GmVec3(inView[kRound[i]]).MultMat3(view.Camera);
        corner.Dir.Normalize();
        if (m_GroundPlane.IntersectRay(view.Camera.Transl, corner.Dir, &corner.Dist))
            corner.Point = view.Camera.Transl + corner.Dir * corner.Dist;
    }
    view.IsShown = std::ranges::any_of(corners, &SCorner::IsAhead);
    if (!view.IsShown) return;

    // Each corner of the view gives a corner of the grid: the point where its ray meets the ground. A ray above the
    // horizon meets no ground: there, the grid ends FarZ beyond the point of another corner.
    std::array<GmVec3, 4> points;
    for (u32 i = 0; i < 4; ++i) {
        const SCorner& corner = corners[i];
        points[i] = corner.Point;
        if (corner.IsAhead()) continue;
        for (u32 step : { 1, 3, 2 }) {
            const SCorner& neighbour = corners[(i + step) % 4];
            if (!neighbour.IsAhead()) continue;
            GmVec3 away = corner.Dist < 0 ? neighbour.Point - corner.Point : corner.Dir;
            away.Normalize();
            points[i] = neighbour.Point + away * FarZ;
            break;
        }
    }
    FillGrid(points);
}

// Fills the grid from the far edge to the near one. The rows are spaced so that they look equally far apart in
// perspective.
void CPlugTreeFrustum::FillGrid(const std::array<GmVec3, 4>& corners)
{
    auto* const grid = NodAs<CPlugVisualGrid>(Visual.Get());
    if (!grid) return;
    const u32 columns = grid->GetPointCountX(), rows = grid->GetPointCountZ();
    if (columns < 2 || rows < 2 || grid->GetOwnVertexCount() != columns * rows) return;
    if (BeforeFillHook) BeforeFillHook(*this);
    const float nearEdge = Length(corners[3] - corners[0]), farEdge = Length(corners[2] - corners[1]);
    const float ratio = nearEdge > 0 ? farEdge / nearEdge : 1;
    const auto uvs = grid->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    for (u32 row = 0; row < rows; ++row) {
        const float w = float(row) / float(rows - 1), share = ratio * w / ((ratio - 1) * w + 1);
        const GmVec3 a = corners[1] + (corners[0] - corners[1]) * share,
                     b = corners[2] + (corners[3] - corners[2]) * share;
        for (u32 column = 0; column < columns; ++column) {
            const u32 vertex = row * columns + column;
            const GmVec3 point = a + (b - a) * (float(column) / float(columns - 1));
            grid->GetVertexArray()[vertex].Pos = point;
            if (uvs) uvs[vertex] = { point.x, point.z };
        }
    }
    if (AfterFillHook) AfterFillHook(*this);
    grid->MarkChanged();
}
