#pragma once

#include "core/gm/gm.h"

class CPlugModelMesh;

// Moves vertices to the nearest points of a grid around the origin of the model.
void QuantizeMeshVertices(CPlugModelMesh& mesh, float step, const GmIso4& locationInModel);
