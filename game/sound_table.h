#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "plug/sound/audio.h"

// The sounds that the game has for certain moments, such as a countdown. Files know these sounds, and the pieces of
// music, by their names in sound_table.cpp, where they stand in the same order. CGameResources holds them all. The
// decoration of a map can have its own versions of some: the sounds up to kSoundWooshEnd, and EMusic in
// CGameCtnDecorationAudio.
enum EGameSound : u32 {
    kSoundAmbient,
    kSoundRaceVictoryTavok,
    kSoundRaceVictoryGold,
    kSoundRaceVictorySilver,
    kSoundRaceVictoryBronze,
    kSoundRaceVictoryFinish,
    kSoundRaceVictoryNewRecord,
    kSoundRaceDefeat,
    kSoundZoomEditorToRace,
    kSoundZoomRaceToEditor,
    kSoundRaceFigure,
    kSoundListenerWind,
    kSoundWoosh,
    kSoundWooshStart,
    kSoundWooshEnd,
    kSoundOnDialogDisplayed,
    kSoundOnDialogHidden,
    kSoundOnStartChallenge,
    kSoundMoveBlock,
    kSoundPlaceBlock,
    kSoundPlaceBlockTerrain,
    kSoundJoinBlock,
    kSoundPlaceBlockError,
    kSoundRemoveBlock,
    kSoundRotateBlock,
    kSoundRaceCheckPoint,
    kSoundRaceLap,
    kSoundRaceGo,
    kSoundRaceCountdown3,
    kSoundRaceCountdown2,
    kSoundRaceCountdown1,
    kSoundDrovaSphereStartUp,
    kSoundDrovaSphereTearDown,
    kSoundDrovaSphereMenuDisplayed,
    kSoundDrovaSphereMenuHidden,
    kSoundEndMatchApplause,
    kSoundScoreIncrease,
    kSoundRankIncrease,
    kSoundScoreIncreaseTotal,
    kSoundRankIncreaseTotal,
    kGameSoundCount
};
inline constexpr u32 kGameMusicCount = 5;

EAudioBalanceGroup GetGameSoundGroup(u32 index); // returns Auto if there is no such sound

// Reads or writes sounds and musics by name. Those that a file does not name stay as they are, and unknown names are
// dropped.
void ArchiveGameSounds(CClassicArchive& archive, std::span<CMwNodRef<CPlugSound>> sounds,
                       std::span<CMwNodRef<CPlugMusic>> musics);

// Sounds that are kept ready on the audio port, if there is one, as long as their owner is in use. Each sound has a
// place, which is null if the sound is not kept ready.
using CReadySounds = CFastBuffer<CMwNodLink<CAudioSound>>;
void CreateReadySounds(std::span<const CMwNodRef<CPlugSound>> sounds, CReadySounds& ready);
void DestroyReadySounds(CReadySounds& ready);
