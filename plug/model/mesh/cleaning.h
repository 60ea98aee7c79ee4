#pragma once

#include "core/gm/gm.h"
#include "plug/model/convert_params.h"

class CPlugModelMesh;

// Leaves out what shows nothing: unused materials and vertices, polygons without area. Vertices that lie together
// become one. The tolerances are lengths of the model: say how many times larger than in its own space the mesh stands
// there.
void CleanMesh(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement = 1);

// How many times larger things become in a location; 1 when they become smaller.
float GetEnlargement(const GmMat3& location);

// The steps. They leave meshes alone whose sprites, lines or blend shapes use vertices too.
void RemoveUnusedVertices(CPlugModelMesh& mesh);
void RemoveDegeneratePolygons(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement = 1);
// With the polygons that lose their area by it.
void WeldVertices(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float enlargement = 1);
