/*
 * Registers four chunks that each store a single field. Three of them just pass it to the archive.
 * The chunk of script variables also makes sure that its object exists and has its limit, both on
 * construction and after archiving, and Merge relies on this when it dereferences the objects of
 * all three chunks unchecked.
 */
#include "game/profile/chunks/held_objects.h"

#include "core/chunk_rows.h"
#include "script/traits/containers.h"

MW_CLASS_TABLE(CGamePlayerProfileChunk_InputBindingsConfig) = {
    .ClassId = 0x0312F000,
    .Factory = MwNew<CGamePlayerProfileChunk_InputBindingsConfig>,
    .Members = {
        NODE(Config, CInputBindingsConfig),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.Config))},
    },
};

MW_CLASS_TABLE(CGamePlayerProfileChunk_Challenge) = {
    .ClassId = 0x03131000,
    .Factory = MwNew<CGamePlayerProfileChunk_Challenge>,
    .Members = {
        FIELD(ChallengeName),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.ChallengeName))},
    },
};

MW_CLASS_TABLE(CGamePlayerProfileChunk_Campaign) = {
    .ClassId = 0x03132000,
    .Factory = MwNew<CGamePlayerProfileChunk_Campaign>,
    .Members = {
        NODE(Campaign, CGameCtnCampaign),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.Campaign))},
    },
};

// Archiving can leave the reference null or pointing to another object than the constructor
// prepared. The row therefore creates one if needed and sets the limit on whichever object is held
// afterwards.
MW_CLASS_TABLE(CGamePlayerProfileChunk_ScriptPersistentTraits) = {
    .ClassId = 0x03170000,
    .Factory = MwNew<CGamePlayerProfileChunk_ScriptPersistentTraits>,
    .Members = {
        NODE(ScriptPersistentTraits, CScriptTraitsPersistent),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.ScriptPersistentTraits);
            if (!it.ScriptPersistentTraits) it.ScriptPersistentTraits = new CScriptTraitsPersistent;
            it.ScriptPersistentTraits->Limit = kTraitsContainerLimit;
        })},
    },
};

// A chunk that has never been read must hold an object too, because Merge does not test for null.
CGamePlayerProfileChunk_ScriptPersistentTraits::CGamePlayerProfileChunk_ScriptPersistentTraits()
    : ScriptPersistentTraits(new CScriptTraitsPersistent)
{
    ScriptPersistentTraits->Limit = kTraitsContainerLimit;
}

bool CGamePlayerProfileChunk_ScriptPersistentTraits::Merge(const CGamePlayerProfileChunk& saved,
                                                           const CGamePlayerProfileChunk& former)
{
    using FChunk = CGamePlayerProfileChunk_ScriptPersistentTraits;
    // The container does the merging in the object held here. The casts require both arguments to
    // be chunks of this same class.
    ScriptPersistentTraits->MergeSavedChanges(*static_cast<const FChunk&>(saved).ScriptPersistentTraits,
                                              *static_cast<const FChunk&>(former).ScriptPersistentTraits);
    return true;
}
