/*
 * Picks the map's own reference for a scene, so that assigning through the result changes the map.
 */
#include "game/clips/tracker_context.h"

#include "game/map/document/challenge.h"

CMwNodRef<CGameCtnMediaClipGroup>& GetSlot(CGameCtnChallenge& map, EMapClipGroup group)
{
    // None also ends at ClipGroupGamePlay.
    return group == EMapClipGroup::InGame    ? map.ClipGroupInGame
           : group == EMapClipGroup::EndRace ? map.ClipGroupEndRace
                                             : map.ClipGroupGamePlay;
}

CMwNodRef<CGameCtnMediaClip>& GetSlot(CGameCtnChallenge& map, EMapClip clip)
{
    // Every value but Intro gives the podium clip.
    return clip == EMapClip::Intro ? map.ClipIntro : map.ClipPodium;
}
