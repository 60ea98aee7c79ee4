#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

class CPlugShaderApply;
class CPlugVisual3D;

// A translucent body with outlined edges that an editor shows in its scene: a cursor, a selection, a zone. The owner
// fills the box anew whenever the body changes.
class CGameOutlineBox : public CMwNod {
    MW_CLASS(CGameOutlineBox, CMwNod)

    ~CGameOutlineBox() override;
    void Create(float verticalOffset); // to be called before all other functions

    // The functions that fill the box return true if the box has anything to show.
    bool SetFromBox(const GmBoxAligned& box);
    // Shows the body that the full cells of a grid form. `cells` has a value for each cell, in the order of
    // CellGridIndex; 0 is an empty cell. The grid covers `blocks` cells of the map, and divides each of them by
    // `subdivisions`.
    bool SetFromCells(std::span<const u8> cells, const GmNat3& blocks, const GmNat3& subdivisions = { 1, 1, 1 });
    // Makes a marker for each block, which shows in which direction the block is turned. The translucent body stays as
    // it is.
    bool SetFromBlocks(std::span<const GmNat3> markerCoords, std::span<const u32> markerDirs);
    void Show();
    void Hide();

    GmVec4 Color{ 1, 1, 1, 1 }; // takes effect with the next SetFromBox or SetFromCells
    bool AdditiveElseBlendSrcA = true;
    bool IsShowQuads = true, IsShowLines = true;
    // SoftLinesColorCoef has no effect: lines within flat faces are not drawn.
    float HardLinesColorCoef = 5, SoftLinesColorCoef = 0.8f;
    CMwNodRef<CSceneMobil> Mobil;

private:
    struct SPart {
        CMwNodRef<CPlugTree> Tree;
        CMwNodRef<CPlugShaderApply> Shader, Overlay;
    };
    void UpdateShaders() const;
    bool UpdateVisibility() const;
    void AddEdges(std::span<const u8> cells, const GmNat3& size, const GmVec3& cellSize) const;
    template <class T> T& GetVisual(const SPart& part) const;

    SPart m_Quads, m_Lines, m_Markers;
};

// Returns the index of a cell in the list of all cells of a grid.
inline size_t CellGridIndex(const GmNat3& cell, const GmNat3& size)
{
    return (size_t(cell.x) * size.y + cell.y) * size.z + cell.z;
}
