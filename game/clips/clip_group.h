#pragma once

#include "game/clips/clip.h"
#include "game/map/clip_trigger.h"

// A group of clips for a map. Most of them start when the player comes into the cells of their triggers.
class CGameCtnMediaClipGroup : public CGameMapCutScene {
    MW_CLASS(CGameCtnMediaClipGroup, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    void OnArchiveRead() override;

    u32 AddClip(CGameCtnMediaClip* clip);
    void RemoveClip(u32 index);
    bool HasTracks() const; // returns false if no clip has a track
    // Returns the index of the first clip whose trigger contains the cell, or else of the last clip whose trigger has
    // no cells at all, or else kNone. Leaves out the clip `ExcludedClipIndex`. A clip without tracks and cells is new,
    // and does not count yet.
    u32 FindTriggeredClip(const GmNat3& cell) const;

    // How cells are placed in a map: mirrored and turned within the box `Size`, then moved by `Cell`.
    struct SPlacement {
        GmNat3 Cell;
        u32 Dir = 0;
        GmNat3 Size;
        bool IsMirrored = false; // mirrored along x
    };
    void TransformTriggers(const SPlacement& place, float squareSize, float squareHeight);
    void MoveWithMap(const GmNat3& cells, float squareSize, float squareHeight) override;
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    // Takes the trigger cells away from the first clip with the name `clipName`, and returns these cells.
    std::vector<GmNat3> TakeTriggerCells(std::u16string_view clipName) override;

    CFastBuffer<CMwNodRef<CGameCtnMediaClip>> Clips;
    std::vector<SGameCtnMediaClipTrigger> Triggers; // one for each clip
    u32 ExcludedClipIndex = kNone;                  // a clip that starts at once, without a trigger, beside the others

private:
    void AppendClip(CGameCtnMediaClip* clip) { AddClip(clip); }
    void ArchiveClips(CClassicArchive& archive);
    template <class F> void ReadClipsAndOldTriggers(CClassicArchive& archive, F readTrigger);
};
