#pragma once

#include "scene/vis_item_flags.h"

// Whose a car or a character is: for its shadows, and for whoever mixes what is heard of it.

SSceneVisItemFlags* FindVisItemFlags(const CSceneMobil* mobil); // null for all else, and out of a scene

void EnsureAudioGroup(u32* group);           // for whoever has none yet, where there is sound at all
u32 GetAudioGroup(const CSceneMobil* mobil); // none: nobody's in particular
