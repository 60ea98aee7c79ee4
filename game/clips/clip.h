#pragma once

#include "game/clips/track.h"
#include "game/map/cut_scene.h"

// A cut scene: tracks that play side by side.
class CGameCtnMediaClip : public CGameMapCutScene {
    MW_CLASS(CGameCtnMediaClip, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    float GetBlocksEnd() const;
    float GetDuration() const { return StopTime > 0 ? StopTime : GetBlocksEnd(); }
    bool HasKeepPlayingTrack() const;
    bool HasCameraBlock() const { return !CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCamera>).empty(); }
    std::vector<CGameCtnMediaBlock*> CollectBlocks() const;
    std::vector<CGameCtnMediaBlock*> CollectBlocksOfKind(u32 classId) const;
    std::vector<CGameCtnMediaBlockGhost*> CollectGhostBlocks() const;

    u32 AddTrack(CGameCtnMediaTrack* track);
    u32 AddTrackSorted(CGameCtnMediaTrack* track);
    void RemoveTrack(u32 index);
    void AppendTracksFrom(const CGameCtnMediaClip& other); // the tracks are shared, not copied
    void SortTracks(); // sorts the tracks by the kind of their first blocks: times come first, ghosts last

    void CropAll(float min, float max);
    void ShiftAll(float delta);
    void ExtendKeepPlayingTracks(float time);
    void TransformPositions(const SMediaPlacement& place);
    void RenumberGhosts(std::span<const s32> numbers); // replaces the numbers by which the clip refers to its ghosts
    void MoveWithMap(const GmNat3& cells, float squareSize, float squareHeight) override;
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void AddGhosts(std::span<const CMwNodRef<CGameCtnGhost>> ghosts) override;
    std::vector<CMwNodRef<CGameCtnGhost>> GetGhosts() const override;

    CFastStringInt Name;
    CFastBuffer<CMwNodRef<CGameCtnMediaTrack>> Tracks;
    u32 LocalPlayerGhostId = kNone; // the number of the local player's ghost; 0 and 1 both mean the first ghost
    // A script that runs before a clip viewer plays the clip, but not if the clip is one of a group.
    CFastString ConfigScript;
    float StereoSepMax = 0.2f;
    // What the positions in a clip file, such as those of cameras, are relative to. Older files do not hold this value.
    // Files hold the numbers: add new values at the end.
    enum class EOrigin : u32 { Unknown, World, Start, Podium, Cell } Origin = EOrigin::Unknown;

    // Files do not store the members from here on:
    float PlayStartTime = 0;
    float GameTimeAtStart = 0; // how long the recorded run has lasted when the clip starts, in seconds
    float StopTime = -1;       // above 0: GetDuration returns this value, however long the blocks are
    CMwNodRef<CGameCtnMediaShootParams> ShootParamsVideo, ShootParamsPicture;
    CFastString BenchReportText;

private:
    void AppendTrack(CGameCtnMediaTrack* track) { AddTrack(track); }
    void ArchiveTracks(CClassicArchive& archive);
    void ReadAndSortTracks(CClassicArchive& archive);
};
