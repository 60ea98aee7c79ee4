#pragma once

#include "game/clips/run_clips.h"

class CGameCtnChallenge;
class CGameCtnGhost;
class CGameCtnReplayRecord;
struct SGhostSamples;

SMediaRun MakeMediaRun(CGameCtnGhost& ghost);
std::vector<SMediaTriggerHit> FindTriggerHits(const CGameCtnMediaClipGroup& group, const SGhostSamples& samples,
                                              const CGameCtnChallenge& map);
// The replay's own clip, or one that is made of its ghosts.
CMwNodRef<CGameCtnMediaClip> GetReplayClip(CGameCtnReplayRecord& replay, SMediaClipParts parts);
