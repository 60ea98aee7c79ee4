#pragma once

#include "game/clips/run_clips.h"

class CGameCtnGhost;
class CGameCtnReplayRecord;
class CMapGrid;
struct SGhostSamples;

SMediaRun MakeMediaRun(CGameCtnGhost& ghost);
std::vector<SMediaTriggerHit> FindTriggerHits(const CGameCtnMediaClipGroup& group, const SGhostSamples& samples,
                                              const CMapGrid& map);
// Returns the replay's own clip, or a new clip that is made of the replay's ghosts and the clips of its map. Returns
// null if the new clip needs clips of the map while the map is not open.
CMwNodRef<CGameCtnMediaClip> GetReplayClip(CGameCtnReplayRecord& replay, SMediaClipParts parts);
