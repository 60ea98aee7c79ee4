#pragma once

#include "plug/anim/anim_file.h"

class CFbxScene;

// What CPlugAnimFile::ImportFbxSkel and ImportFbxClips do with the scene of their file.
bool ImportFbxSkel(CPlugAnimFile& file, const CFbxScene& scene, const CMwId& initTake, const CMwId& name,
                   CFastStringInt* log);
bool ImportFbxClips(CPlugAnimFile& file, const CFbxScene& scene, u32 skel, const CMwId& initTake, bool addMissingClips,
                    CFastStringInt* log);
