#pragma once

#include "game/clips/run_clips.h"

class CGameCtnGhost;
class CGameCtnReplayRecord;
class CMapGrid;
struct SGhostSamples;

SMediaRun MakeMediaRun(CGameCtnGhost& ghost);
std::vector<SMediaTriggerHit> FindTriggerHits(const CGameCtnMediaClipGroup& group, const SGhostSamples& samples,
                                              const CMapGrid& map);
// Returns the replay's own clip, or one that is made of its ghosts and the clips of its map. Returns null if that needs
// clips of the map while the map is not open.
CMwNodRef<CGameCtnMediaClip> GetReplayClip(CGameCtnReplayRecord& replay, SMediaClipParts parts);
