#pragma once

#include "game/clips/run_clips.h"

class CGameCtnGhost;
class CGameCtnReplayRecord;
class CMapGrid;
struct SGhostSamples;

SMediaRun MakeMediaRun(CGameCtnGhost& ghost);
std::vector<SMediaTriggerHit> FindTriggerHits(const CGameCtnMediaClipGroup& group, const SGhostSamples& samples,
                                              const CMapGrid& map);
// The replay's own clip, or one that is made of its ghosts. Null while its map is not open, where that has clips, too.
CMwNodRef<CGameCtnMediaClip> GetReplayClip(CGameCtnReplayRecord& replay, SMediaClipParts parts);
