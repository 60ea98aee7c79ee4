/*
 * Builds the tree that shows the focus area of a control. The size comes from the control's box
 * plus margins, with a minimum. The area is then either a copy of the style's solid, whose
 * vertices are moved apart to fit the size, or a single quad with the material for the control's
 * state. The caller keeps the tree between calls, and the quad is reused where possible.
 */
#include "control/base.h"
#include "control/style/style.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>

namespace {

// Returns where a coordinate of a model lies after the model has been stretched from the size 1 to `size`. Each half of
// the model moves as a whole, together with its edge, so that borders keep their thickness.
float MoveApart(float x, float size)
{
    // For a size of 3, each half moves by 1: an edge at 0.5 goes to 1.5, and the inner side of its
    // border from 0.4 to 1.4, so the border stays 0.1 thick. A size below 1 moves the halves
    // inwards.
    const float by = size * 0.5f - 0.5f;
    return x > 0.00001f ? x + by : x < -0.00001f ? x - by : x;
}

void Stretch(CPlugTree& solid, GmVec2 size)
{
    for (CPlugTree* tree : solid.GetHierarchy()) {
        if (!tree->Visual) continue;
        // The positions are changed in place, so each tree first gets an instance of its own.
        // Otherwise the next stretching could start from positions that have already been moved.
        tree->Visual = tree->Visual->NewInstance();
        for (GmVec3& position : tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position))
            position = { MoveApart(position.x, size.x), MoveApart(position.y, size.y), position.z };
        if (auto* const visual = NodAs<CPlugVisual2D>(tree->Visual.Get()))
            for (SPlugVertex2D& vertex : visual->GetVertexArray())
                vertex.Pos = { MoveApart(vertex.Pos.x, size.x), MoveApart(vertex.Pos.y, size.y) };
        // Has to come after both loops, as the bounding box is computed from the moved positions.
        tree->Visual->MarkChanged();
        tree->Visual->ComputeBBox();
    }
}

} // namespace

void CControlStyle::BuildFocusArea(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SFocusArea& area) const
{
    const GmBoxAligned box = area.UseStoredBox ? control.Box : control.ComputeBox();
    // An empty box counts as size 0, so that the margins and the minimum alone decide.
    const GmVec2 content = box.IsEmpty() ? GmVec2() : GmVec2{ 2 * box.HalfDiag.x, 2 * box.HalfDiag.y };
    const GmVec2 size{ std::max(content.x + FocusAreaXMargin, FocusAreaMinWidth),
                       std::max(content.y + FocusAreaYMargin, FocusAreaMinHeight) };
    if (area.UseSolid && FocusAreaSolid && FocusAreaSolid->GetTree()) {
        CControlBase::ReleaseTree(*tree);
        *tree = FocusAreaSolid->GetTree()->DeepCopy();
        // The solid's own offset is kept, and the centre of the box is added to it.
        GmIso4 location = (*tree)->Flags.UseLocation ? (*tree)->Location : GmIso4();
        location.Transl += { box.Center.x, box.Center.y, FocusAreaZOffset };
        (*tree)->SetLocation(location);
        Stretch(**tree, size);
    } else {
        if (!*tree) *tree = new CPlugTree;
        (*tree)->DeleteChilds();
        CMwNodRef<CPlugVisualQuads2D> quads = NodAs<CPlugVisualQuads2D>((*tree)->Visual.Get());
        if (!quads) quads = new CPlugVisualQuads2D;
        quads->SetQuadCount(1);
        quads->SetQuad(0, { box.Center.x, box.Center.y }, size, { 1, 1, 1, 1 }, GetQuadSkew());
        // The quad may come from an earlier call and have its layer already.
        if (quads->GetTexCoordLayerCount() == 0) quads->AddTexCoordLayer();
        const auto texCoords = quads->FindVertexData<GmVec2>(TexCoordUsage(0));
        // Gives the corners 0 to 3 the coordinates (0, 0), (0, 1), (1, 0) and (1, 1).
        for (u32 corner = 0; corner < 4; ++corner) texCoords[corner] = { float(corner / 2), float(corner % 2) };
        quads->SetIsGeometryStatic(!area.IsDynamic);
        quads->MarkChanged();
        quads->ComputeBBox();
        const auto firstOf = [](std::initializer_list<CPlugMaterial*> materials) {
            const auto* const found = std::ranges::find_if(materials, [](CPlugMaterial* each) { return each; });
            return found == materials.end() ? nullptr : *found;
        };
        // The order sets the priority. A state without a material of its own falls through: a
        // selected, read-only control without a material for selection gets the read-only one.
        CPlugMaterial* const material =
            firstOf({ area.IsSelected ? FocusAreaMaterialSelected.Get() : nullptr,
                      area.IsReadOnly ? FocusAreaMaterialReadOnly.Get() : nullptr,
                      area.IsFocused ? FocusAreaMaterialFocused.Get() : nullptr, FocusAreaMaterial.Get() });
        CMwNodRef<CPlugShaderApply> black; // shown if the area has neither a material nor a shader
        if (!material && !(*tree)->GetShader()) {
            black = new CPlugShaderApply;
            black->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, {});
        }
        (*tree)->SetVisual(quads.Get(), black.Get(), material);
        // The quad's vertices already include the centre of the box, so only the depth is set
        // here.
        GmIso4 location;
        location.Transl.z = FocusAreaZOffset;
        (*tree)->SetLocation(location);
    }
    for (CPlugTree* each : (*tree)->GetHierarchy()) each->Flags.IsPickable = false;
}
