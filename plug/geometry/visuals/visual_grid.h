#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// A grid of points around the origin, row after row from +z to -z, each row along x. It is flat until its vertices are
// moved.
class CPlugVisualGrid : public CPlugVisual3D {
    MW_CLASS(CPlugVisualGrid, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 0; }
    CPlugVisualGrid* NewInstance() const override { return new CPlugVisualGrid(*this); }
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;
    void Inverse() override;
    std::vector<u16> GetAdjacentVertices(u32 vertex) const override;

    // Returns false, and changes nothing, if there would be more points than indices can name.
    bool SetGrid(u32 countX, u32 countZ, float rangeX, float rangeZ);
    u32 GetPointCountX() const { return NbPointX; }
    u32 GetPointCountZ() const { return NbPointZ; }
    void SetDefaultTexCoords(u32 layer); // the coordinates run from 0 to 1 along both sides
    void Courbificateur();               // makes the heights of the vertices, in their order, follow a sine curve

private:
    void SetNbPointX(u32 count);
    void SetNbPointZ(u32 count);
    void SetRangeX(float range);
    void SetRangeZ(float range);

    float Courbifiant = 1;  // how many waves Courbificateur makes
    float Courbifiant2 = 1; // how high the waves of Courbificateur rise above 0
    u32 NbPointX = 0;
    u32 NbPointZ = 0;
    float RangeX = 0;
    float RangeZ = 0;
};

// Does the same as CPlugVisualGrid. The class only exists because files may name it.
class CPlugVisualPath : public CPlugVisualGrid {
    MW_CLASS(CPlugVisualPath, CPlugVisualGrid)

    CPlugVisualPath* NewInstance() const override { return new CPlugVisualPath(*this); }
};
