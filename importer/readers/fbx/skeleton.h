#pragma once

#include "importer/readers/reader_fbx.h"
#include "plug/anim/skel.h"

class CFbxScene;

// The skeleton that the parameters ask for, which may be none. Their scale is the one to use.
bool ReadFbxSkeleton(const CFbxScene& scene, const SFbxImportParams& params, CMwNodRef<CPlugSkel>* skel,
                     CFastStringInt* error);
