#pragma once

#include "plug/crystal/crystal.h"

// What an artist can get wrong in a mesh, as bits of the elements' error words.
enum EMeshVertexError : u32 { kVertexWithoutEdge = 1, kVertexSuperposed = 2, kVertexOnForeignEdge = 4 };
enum EMeshEdgeError : u32 {
    kEdgeWithoutLength = 1,
    kEdgeDoubled = 2,
    kEdgeOfManyFaces = 8,
    kEdgeOfOpposedFaces = 0x10
};
enum EMeshFaceError : u32 { kFaceOfWrongSize = 1, kFaceWithoutSurface = 2, kFaceAtFullEdge = 4, kFaceOpposed = 8 };

void CheckMeshErrors(CCrystal& mesh); // writes them anew

// The first of an element's errors in the user's language; empty when nothing is wrong.
CFastStringInt GetErrorMessage(const CCrystalVertex& vertex);
CFastStringInt GetErrorMessage(const CCrystalEdge& edge);
CFastStringInt GetErrorMessage(const SCrystalFace& face);
