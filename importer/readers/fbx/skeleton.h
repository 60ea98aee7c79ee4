#pragma once

#include "importer/readers/reader_fbx.h"
#include "plug/anim/skel.h"

class CFbxScene;

// Reads the skeleton that the parameters ask for, which may be none. `params.Scale` has to be greater than 0. Returns
// false, with the reason in `error`, if the skeleton cannot be read.
bool ReadFbxSkeleton(const CFbxScene& scene, const SFbxImportParams& params, CMwNodRef<CPlugSkel>* skel,
                     CFastStringInt* error);
