#pragma once

#include "plug/fbx/scene.h"
#include "plug/model/model_mesh.h"

// Binds each vertex of a model's mesh to the bones that move it most strongly, at most `influenceCount` of them, the
// strongest first. A mesh without a skin stays as it is. Returns false for a kind of skin that the engine cannot play.
bool ReadFbxSkin(const SFbxObject& model, u32 influenceCount, CPlugModelMesh& mesh);
