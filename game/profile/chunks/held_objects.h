#pragma once

#include "game/profile/chunk.h"

class CGameCtnCampaign;
class CInputBindingsConfig;
class CScriptTraitsPersistent;

// how much each container of a player's script variables may hold, as CScriptTraitStorage::GetTotalCost counts it
inline constexpr u32 kTraitsContainerLimit = 10240;

// Chunks that hold one object, or only its name.

class CGamePlayerProfileChunk_InputBindingsConfig : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_InputBindingsConfig, CGamePlayerProfileChunk)

    CMwNodRef<CInputBindingsConfig> Config;
};

// The persistent variables that scripts of a title keep with the player.
class CGamePlayerProfileChunk_ScriptPersistentTraits : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_ScriptPersistentTraits, CGamePlayerProfileChunk)

    CGamePlayerProfileChunk_ScriptPersistentTraits();

    CMwNodRef<CScriptTraitsPersistent> ScriptPersistentTraits;

protected:
    bool Merge(const CGamePlayerProfileChunk& saved, const CGamePlayerProfileChunk& former) override;
};

// A campaign that the player has put together.
class CGamePlayerProfileChunk_Campaign : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Campaign, CGamePlayerProfileChunk)

    CMwNodRef<CGameCtnCampaign> Campaign;
};

class CGamePlayerProfileChunk_Challenge : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Challenge, CGamePlayerProfileChunk)

    CFastStringInt ChallengeName;
};
