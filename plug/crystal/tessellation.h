#pragma once

#include "plug/crystal/face.h"

class CCrystal;

struct SCrystalTessVertex {
    GmVec3 Position, Normal;
    std::array<GmVec2, SCrystalFace::kMaxUvLayers> Uvs;
};

// The triangles of one face. Used again for the next face, it needs no new memory.
struct SCrystalTessellation {
    std::vector<SCrystalTessVertex> Vertices;
    std::vector<std::array<u32, 3>> Triangles;
};

// The points along a curved side. Levels above 7 count as 7: a finer quad has more vertices than a visual can hold.
constexpr u32 SubdivisionCount(u32 level) { return (1u << std::min(level, 7u)) + 1; }

// A flat face gives one or two triangles, a curved one a grid that follows the curves along its sides. Where it lacks a
// layer of texture coordinates they are those of a default layer. The crystal has to be up to date.
void TessellateFace(const CCrystal& crystal, SCrystalFace& face, u32 level, SCrystalTessellation* result);
