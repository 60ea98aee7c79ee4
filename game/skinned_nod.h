#pragma once

#include "core/buffer.h"
#include "game/nod.h"
#include "plug/skin/game_skin.h"
#include "system/fid_nod_ref.h"

// A file, such as a model or a style, and other files that replace some of the files that it needs. A skin description
// lists which files can be replaced.
class CGameSkinnedNod : public CGameNod {
    MW_CLASS(CGameSkinnedNod, CGameNod)

    void AddRemapParams(CSystemFidParameters& parameters) const;
    // LoadBaseNod and LoadSolidInstance return null if the file does not load. LoadSolidInstance also returns null if
    // the file holds no solid.
    CMwNodRef<CMwNod> LoadBaseNod(const CSystemFidParameters& otherParameters = CSystemFidParameters()) const;
    CMwNodRef<CPlugSolid> LoadSolidInstance(const CSystemFidParameters& otherParameters = CSystemFidParameters()) const;

    CMwNodRef<CPlugGameSkin> GameSkin;
    FidNodRef<CMwNod> BaseNodFid;
    CFastArray<FidNodRef<CMwNod>> RemapFids; // files that replace the `CustomizableFids` of the skin, in their order
    CFastArray<CFastString> RemapNames;      // files store a name for each of `RemapFids`, but no code uses it

private:
    void ArchiveRemaps(CClassicArchive& archive);
    void CheckRemaps(const CFastArray<FidNodRef<CMwNod>>& changed);
    void ClearRemap(u32 index);
    // a copy of `RemapFids`, by which CheckRemaps finds what a tool has changed
    CFastArray<FidNodRef<CMwNod>> m_FormerRemaps;
};
