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
// Of all polygons, or only of those at the marked vertices.
void RemoveDegeneratePolygons(CPlugModelMesh& mesh, float areaTolerance, const std::vector<bool>& atVertices = {});
// For each vertex that is left whether others joined it; empty when nothing was near.
std::vector<bool> WeldVertices(CPlugModelMesh& mesh, float tolerance, float enlargement = 1);
