#pragma once

class CPlugModelMesh;

// Leaves a mesh the bones that move its vertices.
void CompactInfluences(CPlugModelMesh& mesh);

// Why no visual can have the bones of a mesh, which a resource file may hold all the same. Null when one can.
const char* FindUnsupportedInfluences(const CPlugModelMesh& mesh);
