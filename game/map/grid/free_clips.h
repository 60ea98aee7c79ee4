#pragma once

#include "game/map/blocks/block.h"

#include <map>

// The free clips of a map: blocks that close an open face of another block's cell. They stand in the cell beyond that
// face, maybe outside the map, together with whatever else is there.
class CFreeClips {
public:
    explicit CFreeClips(const GmNat3& size) : m_Size(size) {}

    // The clip that closes `face` of `cell`; null for none.
    CGameCtnBlock* GetFreeClip(const GmNat3& cell, u32 face) const;
    // Sets the clip that closes `face` of `cell`, which must be on the map. If `clip` is null, removes the one that is
    // there.
    void SetFreeClip(const GmNat3& cell, u32 face, CGameCtnBlock* clip);
    std::vector<CGameCtnBlock*> GetAll() const; // ordered by the cells that they close

    // The variants that free clips have in the map's BakedBlocks. While the map is being opened, new clips get these
    // variants, so that the map looks the same again.
    std::optional<u32> GetStoredVariant(const GmNat3& cell, u32 face) const;
    void SetStoredVariant(const GmNat3& cell, u32 face, u32 variant);
    void ForgetStoredVariants() { m_StoredVariants.clear(); }

private:
    u64 GetKey(const GmNat3& cell, u32 face) const
    {
        return ((u64(cell.x) * m_Size.y + cell.y) * m_Size.z + cell.z) * 6 + face;
    }

    GmNat3 m_Size;
    std::map<u64, CMwNodRef<CGameCtnBlock>> m_Clips;
    std::unordered_map<u64, u32> m_StoredVariants;
};
