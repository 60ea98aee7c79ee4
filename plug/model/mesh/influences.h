#pragma once

class CPlugModelMesh;

// Leaves a mesh the bones that move its vertices.
void CompactInfluences(CPlugModelMesh& mesh);
