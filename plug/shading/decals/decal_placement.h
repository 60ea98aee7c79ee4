#pragma once

#include "core/gm/gm.h"
#include "plug/shading/decals/decal_model.h"

// A decal on a surface: its model, which of the model's pictures or bodies it shows, and its size.
struct SDecalRef {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id; // what of the model is shown: a sprite of its atlas, or a tree of its solid
    GmVec3 Size{ 1, 1, 1 };
    float Opacity = 1;
    bool FlipU = false;
};
struct SDecalPlacement : SDecalRef {
    float U = 0, V = 0; // the place on the bitmap that carries the decal, from 0 to 1
    GmMat3 Orientation;
};

// Reads or writes `placements`. Files name the model of a decal by its place in `models`. A decal may have no model.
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

// A fault, and how many decals with the same model and the same id have it.
struct SDecalError {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id;
    EDecalFault Fault;
    u32 Count = 0;

    CFastString GetText() const;
};
void ReportDecalError(std::vector<SDecalError>& errors, const SDecalRef& decal, EDecalFault fault);

// The Morton key of a position, with its bits in reverse order: the low bits of `u` and `v` come first.
u32 DecalMortonKey(float u, float v);
