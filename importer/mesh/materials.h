#pragma once

class CPlugModelMesh;

// Leaves a mesh the material slots that it uses, each material once.
void CompactMaterials(CPlugModelMesh& mesh);
