#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "game/clips/block.h"

// A row of a clip: blocks one after the other.
class CGameCtnMediaTrack : public CMwNod {
    MW_CLASS(CGameCtnMediaTrack, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 FindBlockAfter(float time) const; // the first block that starts later
    u32 FindBlockAt(float time) const;
    float GetEnd() const { return Blocks.empty() ? 0 : Blocks.back()->GetEnd(); }
    bool CanExtendBlockTo(u32 index, float time) const;

    void InsertBlock(u32 index, CGameCtnMediaBlock& block); // an `index` beyond the end adds the block as the last one
    void RemoveBlock(u32 index);

    void TransformPositions(const SMediaPlacement& place);
    void CropBlocksToRange(float min, float max);
    void ShiftBlocks(float delta);
    void ExtendLastBlockTo(float time);

    CFastStringInt Name;
    bool IsReadOnly = false;
    bool IsKeepPlaying = false; // the last block stays when it has ended
    CFastBuffer<CMwNodRef<CGameCtnMediaBlock>> Blocks;

private:
    void AddBlockAtFront(CGameCtnMediaBlock* block);
    void ArchiveNameAndBlocks(CClassicArchive& archive);
    void ReadKeepPlaying(CClassicArchive& archive);
    void ReadOldGhost(CClassicArchive& archive);
};
