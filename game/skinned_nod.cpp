/*
 * Loads a file while some of the files that it refers to are swapped for others. Replacements are
 * paired by index with the skin's CustomizableFids, turned into parameters and pushed for the time
 * of the load. Edits through the member table pass CheckRemaps or ClearRemap, which treat
 * m_FormerRemaps as the last accepted state, so each change that is to last must end by refreshing
 * that copy.
 */
#include "game/skinned_nod.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "plug/geometry/solid.h"

// clang-format off
MW_CLASS_TABLE(CGameSkinnedNod) = {
    .ClassId = 0x0305F000,
    .Factory = MwNew<CGameSkinnedNod>,
    .Members = {
        NODE(BaseNodFid, CMwNod),
        NODE(GameSkin, CPlugGameSkin),
        NODE(RemapFids, CMwNod, .Access = kReadWrite | kFixedLength, SET(CheckRemaps), SUB(ClearRemap)),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, DoFields(archive, it.GameSkin, it.BaseNodFid))},
        {0x001, kSaved, VERSIONED(0, it.ArchiveRemaps(archive))},
    },
};
// clang-format on

void CGameSkinnedNod::ArchiveRemaps(CClassicArchive& archive)
{
    archive.DoCount(&RemapFids, 2 * sizeof(u32));
    // The file has no separate count for the names, so the array must get its size before the loop
    // indexes both.
    RemapNames.resize(RemapFids.size());
    for (size_t i = 0; i < RemapFids.size(); ++i) DoFields(archive, RemapFids[i], RemapNames[i]);
    m_FormerRemaps = RemapFids;
}

// Undoes each change that a tool has made to RemapFids, unless the new file is of the class that the skin demands for
// this index.
void CGameSkinnedNod::CheckRemaps(const CFastArray<FidNodRef<CMwNod>>& /*changed*/)
{
    m_FormerRemaps.resize(RemapFids.size());
    for (size_t i = 0; i < RemapFids.size(); ++i) {
        const CMwNod* const nod = RemapFids[i].Nod.Get();
        const bool isKnown = GameSkin && i < GameSkin->CustomizableClassIds.size();
        // An unchanged Fid skips the class test, so entries that came from a file are kept. With
        // two CustomizableClassIds, a new file at index 2 is undone whatever its class.
        if (RemapFids[i].Fid != m_FormerRemaps[i].Fid &&
            !(nod && isKnown && nod->IsKindOf(GameSkin->CustomizableClassIds[i])))
            RemapFids[i] = m_FormerRemaps[i];
    }
    m_FormerRemaps = RemapFids;
}

// Empties a place directly, because CheckRemaps would reject the null nod. Without the refreshed
// copy, the next check would bring the old file back.
void CGameSkinnedNod::ClearRemap(u32 index)
{
    if (index >= RemapFids.size()) return;
    RemapFids[index] = {};
    m_FormerRemaps = RemapFids;
}

void CGameSkinnedNod::AddRemapParams(CSystemFidParameters& parameters) const
{
    // The lists may differ in length: with 3 remaps and 2 customizable files, only indices 0 and 1
    // count.
    const size_t count = GameSkin ? std::min(RemapFids.size(), GameSkin->CustomizableFids.size()) : 0;
    for (size_t i = 0; i < count; ++i) {
        auto* const original = dynamic_cast<CSystemFid*>(GameSkin->CustomizableFids[i].Get());
        if (original && RemapFids[i].Fid)
            parameters.SetParam(CSystemFidParameters::SParam_Fid(original->GetMaster(), RemapFids[i].Fid.Get()));
    }
}

CMwNodRef<CMwNod> CGameSkinnedNod::LoadBaseNod(const CSystemFidParameters& otherParameters) const
{
    if (!BaseNodFid.Fid) return {};
    CSystemFidParameters all = otherParameters;
    AddRemapParams(all);
    // Must live until the load is done; its destructor then ends the push, also if loading fails.
    std::optional<CSystemFidParameters::CPush> push;
    if (!all.IsDefault()) push.emplace(all);
    return CSystemArchiveNod::LoadNodFromFid(*BaseNodFid.Fid);
}

CMwNodRef<CPlugSolid> CGameSkinnedNod::LoadSolidInstance(const CSystemFidParameters& otherParameters) const
{
    return CPlugSolid::CreateFromModel(LoadBaseNod(otherParameters).Get());
}
