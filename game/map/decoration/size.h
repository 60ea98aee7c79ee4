#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "system/fid_nod_ref.h"

// How large a map is, and the scene that surrounds it.
class CGameCtnDecorationSize : public CMwNod {
    MW_CLASS(CGameCtnDecorationSize, CMwNod)

    void ArchiveEditionZone(CClassicArchive& archive);
    void ArchiveSizes(CClassicArchive& archive);
    void ArchiveHeightAndSizes(CClassicArchive& archive);
    // Fills SceneResources and VertexCount, and marks the objects of the scene as background. `Scene` must be loaded.
    void MarkBackgroundAndCountVertices();

    FidNodRef<CScene3d> Scene;
    u32 SizeX = 30, SizeY = 2, SizeZ = 30; // in cells, never 0
    u32 BaseHeight = 0;                    // the ground of an empty map lies in the cells at height BaseHeight + 1
    bool OffsetBlockY = true;              // moves the grid down, so that the ground of an empty map begins at y = 0
    GmVec2 EditionZoneMin, EditionZoneMax{ -1, -1 };
    u32 VertexCount = 0; // the number of vertices in the scene; 0 until the scene was shown
    // Parts of the scene that have files of their own. They stay loaded until the scene is loaded again.
    CFastBuffer<CMwNodRef<CMwNod>> SceneResources;

private:
    void SetSizeX(u32 size) { SizeX = std::max(size, 1u); }
    void SetSizeY(u32 size) { SizeY = std::max(size, 1u); }
    void SetSizeZ(u32 size) { SizeZ = std::max(size, 1u); }
};
