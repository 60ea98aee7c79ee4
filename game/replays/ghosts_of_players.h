#pragma once

#include "game/replays/ghost_frame.h"
#include "game/replays/race_ghost.h"

class CGameCtnReplayRecord;
class CGamePlayerInfo;

// A scene's recording of all players together.
struct SSceneRecording {
    struct SFrame {
        u32 Time;
        std::vector<SSceneCharVisState> Characters;
        std::vector<SSceneLocatedState> Guns;
        std::vector<SSceneTimedState> Bullets;
    };
    std::vector<SFrame> Frames;
    std::vector<SSceneEvent> CharacterEvents, ShotEvents; // all events of the recording

    struct SPlayerRecord {
        u8 Player;
        SGhostRecord Record;
    };
    // Records that belong to one player each. A record only goes to the ghost of its player.
    std::vector<SPlayerRecord> AuxRecords, AuxTextRecords, ExtraBlocks;
};

// Gives the replay a ghost for each player of the recording, in place of the replay's former ghosts. Times count from
// `startTime`, or from the first frame if `startTime` is 0xFFFFFFFF. Does nothing if the recording has fewer than two
// frames.
void ConvertReplayToGhosts(const SSceneRecording& recording, std::span<CGamePlayerInfo* const> players,
                           const SGameCtnIdentifier& vehicle, std::span<const CMwId> bulletModels, u32 startTime,
                           CGameCtnReplayRecord& replay);
