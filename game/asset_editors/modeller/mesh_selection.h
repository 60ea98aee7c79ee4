#pragma once

#include "plug/crystal/crystal.h"

// Finds elements of a mesh that belong together, starting from those that the artist has chosen.

enum class EMeshGrowth : u32 { Adjacent, Planar, Object, Material };
template <>
inline constexpr SMwEnum EnumOf<EMeshGrowth> = { "ESelectionMode", { "Adjacent", "Planar", "Object", "Material" } };

// Return the elements that a selection of one element grows to. For edges, only `Adjacent` and `Object` find any.
std::vector<SCrystalFace*> GrowFaces(const CCrystal& mesh, SCrystalFace& face, EMeshGrowth growth);
std::vector<CCrystalEdge*> GrowEdges(const CCrystal& mesh, CCrystalEdge& edge, EMeshGrowth growth);

// Vertices in their order around a triangle or a quad.
using CMeshLoop = std::vector<CCrystalVertex*>;
// Returns the loop that the edges form. Returns an empty one if they form none, or if there is no room for a face.
CMeshLoop FindLoopForNewFace(CCrystalEdges edges);
// Returns the flat loops of three or four edges through `edge` that hold neither a face nor a diagonal.
std::vector<std::vector<CCrystalEdge*>> FindEmptyFlatLoops(CCrystalEdge& edge);
