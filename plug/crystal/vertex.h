#pragma once

#include "core/gm/gm.h"
#include "plug/crystal/element_list.h"

class CCrystalEdge;
struct SCrystalFace;

// A point of a crystal. It knows the faces and edges that meet in it, so that its neighbours are found without a search
// through the whole mesh.
class CCrystalVertex : public SCrystalElement {
public:
    bool IsUsed() const { return !Edges.empty() || !Faces.empty(); }

    GmVec3 Position;
    u32 Mark = 0; // scratch value of the operations

    // The crystal keeps the following two lists up to date.
    std::vector<SCrystalFace*> Faces; // in the order of SetCorner calls; a face with two corners here is listed twice
    std::vector<CCrystalEdge*> Edges; // in the order of the crystal's list
};

using CCrystalVertices = std::span<CCrystalVertex* const>;
