#pragma once

#include "game/clips/clip_group.h"
#include "game/clips/trigger_hits.h"

// Makes clips of recorded runs.

// A run as a clip shows it, in seconds.
struct SMediaRun {
    CMwNodRef<CGameGhost> Ghost = {};
    CFastStringInt PlayerName = {};
    float Start = 0, Duration = 0;
};
struct SMediaRunLook {
    bool HideWhenInactive = true, SkinFlag = false;
};
CFastStringInt GetGhostTrackName(const CFastStringInt& playerName);
// Null for a run without duration. It ends at the limit, if that is above 0.
CMwNodRef<CGameCtnMediaTrack> CreateGhostTrack(const SMediaRun& run, float startTime = 0, float endLimit = 0,
                                               SMediaRunLook look = {});

struct SMediaClipParts {
    bool WithCamera = false, WithTime = false;
};
// Until the last one has arrived. Null for no run.
CMwNodRef<CGameCtnMediaClip> CreateClipFromGhosts(std::span<const SMediaRun> runs, SMediaClipParts parts,
                                                  SMediaRunLook look = {});

struct SMediaReplay {
    float Duration = 0;
    std::vector<SMediaRun> Runs = {};
    u32 LocalRun = 0xFFFFFFFF;               // of the one who recorded it
    CGameCtnMediaClipGroup* Group = nullptr; // of the map
    std::vector<SMediaTriggerHit> Hits = {}; // of that run, or else the first one
};
// Also shows copies of the clips of the map: the one that always plays, and those through whose triggers the run leads.
CMwNodRef<CGameCtnMediaClip> CreateClipFromReplay(const SMediaReplay& replay, SMediaClipParts parts);
