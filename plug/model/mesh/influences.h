#pragma once

class CPlugModelMesh;

// Removes the bones that no vertex of the mesh refers to.
void CompactInfluences(CPlugModelMesh& mesh);

// Returns why a visual cannot have the bones of a mesh, or null if it can. Files may hold meshes with too many bones.
const char* FindInfluenceCountFault(const CPlugModelMesh& mesh);
