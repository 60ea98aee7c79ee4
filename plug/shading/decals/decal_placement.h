#pragma once

#include "core/gm/gm.h"
#include "plug/shading/decals/decal_model.h"

// A decal on a surface: of which model, which of its pictures or bodies, how large.
struct SDecalRef {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id; // a sprite of the atlas, or a tree of the model's solid
    GmVec3 Size{ 1, 1, 1 };
    float Opacity = 1;
    bool FlipU = false;
};
struct SDecalPlacement : SDecalRef {
    float U = 0, V = 0; // on the bitmap that carries the decal, from 0 to 1
    GmMat3 Orientation;
};

// Files name the models by their place in the list. A decal may have none.
void ArchiveDecalPlacements(std::span<const CMwNodRef<CPlugDecalModel>> models,
                            std::vector<SDecalPlacement>& placements, CClassicArchive& archive, u32 version);

enum class EDecalFault : u32 {
    None,
    NullModel,
    UnknownAtlasId,
    UnknownTreeId,
    InvalidModel,
    InvalidPosition,
    InvalidSize,
    NullSize,
};
EDecalFault ValidateDecalRef(const SDecalRef& decal);
EDecalFault ValidateDecalPlacement(const SDecalPlacement& placement);

// The faults of many decals, each with the number of decals that have it.
struct SDecalError {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id;
    EDecalFault Fault;
    u32 Count = 0;

    CFastString GetText() const;
};
void ReportDecalError(std::vector<SDecalError>& errors, const SDecalRef& decal, EDecalFault fault);

// Near positions have near keys, but for the order of their bits: the low ones come first.
u32 DecalMortonKey(float u, float v);
