#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "curve/func.h"
#include "function/path_finding_mesh.h"

// A named place on a path mesh.
class CFuncPathMeshLocation : public CFunc {
    MW_CLASS(CFuncPathMeshLocation, CFunc)

    CFastString Name = "None";
    GmIso4 Location;
};

// The ground that characters walk on, made from a visual. Files only hold `Locations`.
class CFuncPathMesh : public CFunc {
    MW_CLASS(CFuncPathMesh, CFunc)

    void SetVisual(CPlugVisual3D* visual);
    void SetOffsetVisualPos(const GmVec3& offsetForTools);

    s32 FindCell(const GmVec3& point) const { return s32(m_Mesh.FindPlane(point)); } // -1: there are no triangles
    bool FindPath(u32 startCell, const GmVec3& from, const GmVec3& to, std::vector<CPfmMesh::SPathPoint>* path)
    {
        return m_Mesh.FindPath(startCell, from, to, path);
    }

    CMwNodRef<CPlugVisual3D> Visual;
    GmVec3 OffsetVisualPos; // kept for tools; has no effect
    CFastArray<CMwNodRef<CFuncPathMeshLocation>> Locations;

private:
    void Rebuild();

    CPfmMesh m_Mesh;
};
