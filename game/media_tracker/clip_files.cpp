/*
 * Converts media clips between positions on a map and positions relative to an origin, and stores
 * them as files below the folder of the user's replays. FindClipOrigin supplies the origin,
 * MakeClipForFile takes it out before a clip is saved, and CopyTracksOfFile puts it back once the
 * file is loaded, guided by the kind of origin that the clip carries. Both work on a clone made
 * through the archive, so the clip passed in keeps its positions.
 */
#include "game/media_tracker/clip_files.h"

#include "game/map/blocks/block.h"
#include "game/map/cells.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/paths.h"

constexpr std::string_view kEnding = ".Clip.Kvz";

using EOrigin = CGameCtnMediaClip::EOrigin;

static const SCellGeometry& GetCells(const CGameCtnChallenge* map)
{
    // A missing map or a map without a grid falls back to the global cell geometry.
    return map && map->Grid ? map->Grid->GetCellGeometry() : g_CellGeometry;
}

// Yields nothing without a map, without a matching block, or for a kind other than Intro and
// Podium.
std::optional<SClipOrigin> FindClipOrigin(const CGameCtnChallenge* map, EMapClip kind)
{
    if (!map) return {};
    const CGameCtnBlock* block = nullptr;
    if (kind == EMapClip::Intro) block = map->GetFirstStartBlock();
    // With two podiums it would be unclear which one counts, so a place is found only if there is
    // exactly one.
    if (kind == EMapClip::Podium)
        if (const auto podiums = map->GetPodiumBlocks(); podiums.size() == 1) block = podiums[0];
    if (!block) return {};
    return SClipOrigin{ { block->GetLocation(GetCells(map)).Transl, { 0, DirectionToAngle(block->Dir), 0 } },
                        kind == EMapClip::Intro ? EOrigin::Start : EOrigin::Podium };
}

SClipOrigin FindClipOrigin(const CGameCtnChallenge* map, const SGameCtnMediaClipTrigger& trigger)
{
    return { trigger.GetLocation(GetCells(map).SquareSize, GetCells(map).SquareHeight), EOrigin::Cell };
}

CMwNodRef<CGameCtnMediaClip> MakeClipForFile(CGameCtnMediaClip& clip, const std::optional<SClipOrigin>& origin)
{
    const CMwNodRef<CGameCtnMediaClip> copy = CloneNodViaArchive(clip);
    if (!copy) return {};
    // The negated location undoes what CopyTracksOfFile applies. With angles of 0, an origin at x
    // = 96 turns x = 100 into 4.
    if (origin) copy->TransformPositions({ origin->Location.Position * -1, origin->Location.Angles * -1, false });
    const CMwNodRef<CGameCtnMediaClip> file = new CGameCtnMediaClip; // `file` gets only the tracks of `clip`
    file->Origin = origin ? origin->Kind : EOrigin::World;
    file->AppendTracksFrom(*copy);
    file->SortTracks();
    return file;
}

std::vector<CMwNodRef<CGameCtnMediaTrack>> CopyTracksOfFile(CGameCtnMediaClip& clip, std::optional<SClipOrigin> origin,
                                                            const CGameCtnChallenge* map)
{
    const CMwNodRef<CGameCtnMediaClip> copy = CloneNodViaArchive(clip);
    if (!copy) return {};
    // World positions must stay as they are, even if the caller passes an origin.
    if (clip.Origin == EOrigin::World) origin.reset();
    // The caller's origin comes first, and the map is searched only without one. If no origin
    // turns up, the tracks keep the positions stored in the file.
    if (!origin && clip.Origin == EOrigin::Start) origin = FindClipOrigin(map, EMapClip::Intro);
    if (!origin && clip.Origin == EOrigin::Podium) origin = FindClipOrigin(map, EMapClip::Podium);
    if (origin) copy->TransformPositions({ origin->Location.Position, origin->Location.Angles, true });
    return { copy->Tracks.begin(), copy->Tracks.end() };
}

std::vector<CMwNodRef<CGameCtnGhost>> CopyGhostsOfFile(CMwNod& nod)
{
    std::vector<CMwNodRef<CGameCtnGhost>> ghosts;
    if (auto* const ghost = NodAs<CGameCtnGhost>(&nod)) ghosts = { ghost };
    if (const auto* const replay = NodAs<CGameCtnReplayRecord>(&nod)) ghosts = replay->GetGhosts();
    for (auto& ghost : ghosts) ghost = CloneNodViaArchive(*ghost);
    return ghosts;
}

// Saving and loading files.

static CFastStringInt GetPath(std::u16string_view folder, std::u16string_view name)
{
    return PathCanonical(CFastStringInt(folder), true) + PathSanitize(CFastStringInt(name), 0);
}

CMwNodRef<CSystemFid> GetClipFile(std::u16string_view folder, std::u16string_view name)
{
    CFastStringInt path = GetPath(folder, name);
    // "Race" becomes "Race.Clip.Kvz", while "race.clip.kvz" stays. LoadClipFile adds no ending, so
    // it needs the full name.
    if (!StringIntEndsWithNoCase(path, kEnding)) path += Widen(kEnding);
    return UserFolders().FindFid(kReplaysFolder, path, true);
}

SResult SaveClipFile(CGameCtnMediaClip& clip, CSystemFid& file)
{
    SResult saved = CSystemArchiveNod::SaveNodToFid(file, clip, kSaveCompressed | kSaveWithoutEditorData, true);
    file.UnlinkNod(); // the file forgets this clip, so that each load makes a new one
    return saved;
}

SMwNodResult<CMwNod> LoadClipFile(std::u16string_view folder, std::u16string_view name)
{
    const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kReplaysFolder, GetPath(folder, name));
    if (!file) return {};
    SMwNodResult<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*file);
    file->UnlinkNod();
    return nod;
}
