#pragma once

#include "scene/vis_item_flags.h"

// Finds the display flags and the audio group of a car or a character. The audio group tells the sounds of one car or
// character from all others.

// Returns null unless `mobil` is a car or a character that a scene shows.
SSceneVisItemFlags* FindVisItemFlags(const CSceneMobil* mobil);

// Gives `group` the number of a new group of sounds, if it has none yet and there is an audio port.
void EnsureAudioGroup(u32* group);
u32 GetAudioGroup(const CSceneMobil* mobil); // CHmsSoundSource::kNone if the mobil has no group of sounds
