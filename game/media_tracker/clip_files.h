#pragma once

#include "game/clips/clip.h"
#include "game/clips/tracker_context.h"
#include "game/map/clip_trigger.h"

#include <optional>

class CGameCtnGhost;

// The place from which positions in a clip's file count, so that the clip also fits other maps. Clips without such a
// place have positions in the world.
struct SClipOrigin {
    SGameCtnMediaClipTrigger::SLocation Location;
    CGameCtnMediaClip::EOrigin Kind;
};
std::optional<SClipOrigin> FindClipOrigin(const CGameCtnChallenge* map, EMapClip kind);
// Returns the place of the trigger's reference cell.
SClipOrigin FindClipOrigin(const CGameCtnChallenge* map, const SGameCtnMediaClipTrigger& trigger);

// MakeClipForFile returns a new clip with copies of the tracks of `clip`, to be saved in a file. CopyTracksOfFile
// returns copies of the tracks of such a file, to be used on the map.
CMwNodRef<CGameCtnMediaClip> MakeClipForFile(CGameCtnMediaClip& clip, const std::optional<SClipOrigin>& origin);
std::vector<CMwNodRef<CGameCtnMediaTrack>> CopyTracksOfFile(CGameCtnMediaClip& clip, std::optional<SClipOrigin> origin,
                                                            const CGameCtnChallenge* map = nullptr);
std::vector<CMwNodRef<CGameCtnGhost>> CopyGhostsOfFile(CMwNod& nod); // `nod` is a ghost or a replay

// `folder` is a path below the folder of the user's replays. Returns the file in which to save a clip. The file may
// exist already. Returns null if the folder of the user's replays is missing.
CMwNodRef<CSystemFid> GetClipFile(std::u16string_view folder, std::u16string_view name);
[[nodiscard]] SResult SaveClipFile(CGameCtnMediaClip& clip, CSystemFid& file);
SMwNodResult<CMwNod> LoadClipFile(std::u16string_view folder, std::u16string_view name);
