#pragma once

#include "plug/model/model.h"
#include "plug/model/model_tree.h"

// What is read from an FBX file, and how it is changed. By default, only the meshes are read, and they are not scaled.
struct SFbxImportParams {
    u32 MaxInfluenceCount = 0; // bones for each vertex, up to 8; 0: no skin
    u32 MaxUvLayerCount = 2;
    enum ESkeletonMode { ByPrefix, FromHips } SkeletonMode = ByPrefix; // FromHips: a humanoid, from the joint "Hips" on
    const char* JointNamePrefix = nullptr;                             // for `ByPrefix`; null: no skeleton
    float Scale = 1;                                                   // 0 or less: converts the file's unit to metres
    GmIso4 BaseTransform = {};                                         // moves all meshes and joints
    bool IsJointRotationReset = false;
};

// Read the scene of an FBX file, whose path is for the messages. Return null, with the reason in `error`, if it cannot
// be read, and without a reason if it has no meshes. ImportFbxModel() puts the skeleton into the model's LinkedNod.
CMwNodRef<CPlugModel> ImportFbxModel(std::string_view file, std::u16string_view path, const SFbxImportParams& params,
                                     CFastStringInt* error);
CMwNodRef<CPlugModelTree> ReadFbxModel(std::string_view file, std::u16string_view path, CFastStringInt* error);
