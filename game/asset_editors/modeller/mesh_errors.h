#pragma once

#include "plug/crystal/crystal.h"

// Mistakes that an artist can make in a mesh, as bits of the `Errors` of each element.
enum EMeshVertexError : u32 { kVertexWithoutEdge = 1, kVertexSuperposed = 2, kVertexOnForeignEdge = 4 };
enum EMeshEdgeError : u32 {
    kEdgeWithoutLength = 1,
    kEdgeDoubled = 2,
    kEdgeOfManyFaces = 8,
    kEdgeOfOpposedFaces = 0x10
};
enum EMeshFaceError : u32 {
    kFaceOfWrongSize = 1,
    kFaceWithoutSurface = 2,
    kFaceAtEdgeOfManyFaces = 4,
    kFaceOpposed = 8
};

void CheckMeshErrors(CCrystal& mesh); // sets the `Errors` of each element anew

// Returns a text about the first error of the element, in the user's language. The text is empty if nothing is wrong,
// and also for kEdgeWithoutLength.
CFastStringInt GetErrorMessage(const CCrystalVertex& vertex);
CFastStringInt GetErrorMessage(const CCrystalEdge& edge);
CFastStringInt GetErrorMessage(const SCrystalFace& face);
