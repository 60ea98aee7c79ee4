#pragma once

#include "game/clips/media_context.h"

// The cut scenes of a map, of which the editor edits one.
enum class EMapClipGroup : u32 { InGame, EndRace, GamePlay, None };
enum class EMapClip : u32 { Intro, Former1, Former2, Podium, None };
CMwNodRef<CGameCtnMediaClipGroup>& GetSlot(CGameCtnChallenge& map, EMapClipGroup group);
CMwNodRef<CGameCtnMediaClip>& GetSlot(CGameCtnChallenge& map, EMapClip clip); // the map's intro or podium

// What the editor of cut scenes is given to edit, and what the user may do there.
class CGameCtnZizuzUzevedaContext : public CMwNod {
public:
    struct SSelection {
        s32 Clip = 0, Track = -1, Block = -1, Key = -1;
    };

    CMwNodRef<CGameCtnMediaContext> MediaContext;
    CMwNodRef<CGameCtnChallenge> Map;
    // If set, the clips for the end of the race are edited with this replay's ghosts.
    CMwNodRef<CGameCtnReplayRecord> GhostsForEndRaceClips;
    EMapClipGroup ClipGroup = EMapClipGroup::None;
    EMapClip Clip = EMapClip::None;
    // If neither `GhostsForEndRaceClips` nor `ClipGroup` nor `Clip` is set: the clip to edit, such as that of a replay.
    // The user can also edit the script of this clip.
    CMwNodRef<CGameCtnMediaClip> ClipOutsideMap;

    std::vector<u32> BlockKinds; // the class ids of the blocks that the user may add
    SSelection InitialSelection; // what is selected when the editor opens
    bool IsReadOnly = false, CanImport = true;
    // The safe frame lies over the view, and shows what a picture of this size would hold. The size is in pixels. If
    // both values are -1, the editor opens without a safe frame.
    s32 SafeFrame[2] = { -1, -1 };
    CMwNodRef<CGameCtnMediaShootParams> DefaultVideoParams, DefaultPictureParams; // used for clips without own settings
};
