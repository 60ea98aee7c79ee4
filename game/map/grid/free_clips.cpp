/*
 * Keeps free clips and stored variants in two separate tables, both keyed by a number made of cell
 * and face.
 */
#include "game/map/grid/free_clips.h"

CGameCtnBlock* CFreeClips::GetFreeClip(const GmNat3& cell, u32 face) const
{
    // A cell outside the map could have the key of another one: with a size of 8 in y and z, { 0,
    // 0, 8 } and { 0, 1, 0 } both give 48 for face 0.
    const bool isInside = cell.x < m_Size.x && cell.y < m_Size.y && cell.z < m_Size.z && face <= kDown;
    const auto found = isInside ? m_Clips.find(GetKey(cell, face)) : m_Clips.end();
    return found == m_Clips.end() ? nullptr : found->second.Get();
}

void CFreeClips::SetFreeClip(const GmNat3& cell, u32 face, CGameCtnBlock* clip)
{
    if (face > kDown) return;
    if (!clip) {
        m_Clips.erase(GetKey(cell, face));
        return;
    }
    m_Clips[GetKey(cell, face)] = clip;
    if (face == kUp) clip->IsTopClip = true;
    if (face == kDown) clip->IsBottomClip = true;
}

std::vector<CGameCtnBlock*> CFreeClips::GetAll() const
{
    std::vector<CGameCtnBlock*> clips;
    for (const auto& [key, clip] : m_Clips) clips.push_back(clip.Get());
    return clips;
}

std::optional<u32> CFreeClips::GetStoredVariant(const GmNat3& cell, u32 face) const
{
    const auto found = m_StoredVariants.find(GetKey(cell, face));
    return found == m_StoredVariants.end() ? std::nullopt : std::optional(found->second);
}

void CFreeClips::SetStoredVariant(const GmNat3& cell, u32 face, u32 variant)
{
    m_StoredVariants[GetKey(cell, face)] = variant;
}
