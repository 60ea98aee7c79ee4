#pragma once

#include "game/clips/clip_group.h"
#include "game/clips/trigger_hits.h"

// Makes clips of recorded runs.

// Copies a clip, because playing changes it. The copy shares the ghosts of the original.
CMwNodRef<CGameCtnMediaClip> CopyClip(CGameCtnMediaClip& clip);

// A recorded run. Its times are in seconds.
struct SMediaRun {
    CMwNodRef<CGameGhost> Ghost = {};
    CFastStringInt PlayerName = {};
    float StartInRace = 0, Duration = 0;
};
struct SMediaRunLook {
    bool HideWhenInactive = true, SkinFlag = false;
};
CFastStringInt GetGhostTrackName(const CFastStringInt& playerName);
// Returns null for a run without duration. The track ends at `endLimit` at the latest, if that is above 0.
CMwNodRef<CGameCtnMediaTrack> CreateGhostTrack(const SMediaRun& run, float raceStart = 0, float endLimit = 0,
                                               SMediaRunLook look = {});

struct SMediaClipParts {
    bool WithCamera = false, WithTimeControl = false;
};
// Makes a clip that lasts until the last run has ended. Returns null without runs.
CMwNodRef<CGameCtnMediaClip> CreateClipFromGhosts(std::span<const SMediaRun> runs, SMediaClipParts parts,
                                                  SMediaRunLook look = {});

struct SMediaReplay {
    float Duration = 0;
    std::vector<SMediaRun> Runs = {};
    u32 LocalRun = 0xFFFFFFFF;               // the run that counts as the local player's, if there is one
    CGameCtnMediaClipGroup* Group = nullptr; // the clips of the map
    // the triggers that the local run has met; without a local run, those of the first run
    std::vector<SMediaTriggerHit> Hits = {};
};
// Makes a clip of the runs. The new clip also shows copies of the map's clips: the one that always plays, and those in
// `replay.Hits`. The last copies are left out if all together are too large.
CMwNodRef<CGameCtnMediaClip> CreateClipFromReplay(const SMediaReplay& replay, SMediaClipParts parts);
