#pragma once

#include "core/buffer.h"
#include "game/nod.h"
#include "plug/skin/game_skin.h"
#include "system/fid_nod_ref.h"

// A model's file with other files in the place of some that it needs, as a skin description lists them.
class CGameSkinnedNod : public CGameNod {
    MW_CLASS(CGameSkinnedNod, CGameNod)

    void AddRemapParams(CSystemFidParameters& parameters) const;
    // Null when the file does not load, or holds no solid.
    CMwNodRef<CMwNod> LoadBaseNod(const CSystemFidParameters& parameters = CSystemFidParameters()) const;
    CMwNodRef<CPlugSolid> LoadSolidInstance(const CSystemFidParameters& parameters = CSystemFidParameters()) const;

    CMwNodRef<CPlugGameSkin> GameSkin;
    FidNodRef<CMwNod> BaseNodFid;
    CFastArray<FidNodRef<CMwNod>> RemapFids; // in the place of the skin's files, by their order
    CFastArray<CFastString> RemapNames;      // files hold one for each

private:
    void ArchiveRemaps(CClassicArchive& archive);
    void CheckRemaps(const CFastArray<FidNodRef<CMwNod>>& changed);
    void ClearRemap(u32 index);
    CFastArray<FidNodRef<CMwNod>> m_FormerRemaps; // that a tool has not replaced yet
};
