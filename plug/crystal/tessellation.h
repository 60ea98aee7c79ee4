#pragma once

#include "plug/crystal/face.h"

class CCrystal;

struct SCrystalTessVertex {
    GmVec3 Position, Normal;
    std::array<GmVec2, SCrystalFace::kMaxUvLayers> Uvs;
};

// The triangles of one face. An object that is used again for the next face mostly needs no new memory.
struct SCrystalFaceTessellation {
    std::vector<SCrystalTessVertex> Vertices;
    std::vector<std::array<u32, 3>> Triangles;
};

// Returns the number of points along a curved side. Levels above 7 count as 7: a finer quad has more vertices than a
// visual can hold.
constexpr u32 SubdivisionCount(u32 level) { return (1u << std::min(level, 7u)) + 1; }

// Divides a face into triangles. A curved face with a curved side gets a grid that follows the curve, any other face
// one or two triangles. A UV layer that the face lacks gets default coordinates. The crystal has to be up to date.
void TessellateFace(const CCrystal& crystal, SCrystalFace& face, u32 level, SCrystalFaceTessellation* result);
