#pragma once

#include "plug/crystal/crystal.h"

// How an artist finds elements of a mesh by others.

enum class EMeshGrowth : u32 { Adjacent, Planar, Object, Material };
template <>
inline constexpr SMwEnum EnumOf<EMeshGrowth> = { "ESelectionMode", { "Adjacent", "Planar", "Object", "Material" } };

// What a selection of one element grows to. Edges only know their neighbours and the whole object.
std::vector<SCrystalFace*> GrowFaces(const CCrystal& mesh, SCrystalFace& face, EMeshGrowth growth);
std::vector<CCrystalEdge*> GrowEdges(const CCrystal& mesh, CCrystalEdge& edge, EMeshGrowth growth);

// Vertices in their order around a triangle or a quad.
using CMeshLoop = std::vector<CCrystalVertex*>;
// That the edges form, if there is room for a face.
CMeshLoop FindFreeLoop(CCrystalEdges edges);
// Each one with the edge and others in which a flat face would have room.
std::vector<std::vector<CCrystalEdge*>> FindFlatLoops(CCrystalEdge& edge);
