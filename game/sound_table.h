#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "plug/sound/audio.h"

// The sounds and musics for the moments of a game, which files know by name. The game's resources hold them all, and
// the decoration of a map its own for the first of them.
inline constexpr u32 kGameSoundCount = 40, kGameMusicCount = 5;

EAudioBalanceGroup GetGameSoundGroup(u32 index); // Auto for none

// Files name what they have. What one does not name stays as it is, and names that are not known are dropped.
void ArchiveGameSounds(CClassicArchive& archive, std::span<CMwNodRef<CPlugSound>> sounds,
                       std::span<CMwNodRef<CPlugMusic>> musics);

// Many are ready on the audio port, if there is one, as long as their owner is in use: one place for each.
using CReadySounds = CFastBuffer<CMwNodLink<CAudioSound>>;
void CreateReadySounds(std::span<const CMwNodRef<CPlugSound>> sounds, CReadySounds& ready);
void DestroyReadySounds(CReadySounds& ready);
