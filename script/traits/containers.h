#pragma once

#include "core/nod.h"
#include "script/traits/storage.h"

#include <unordered_map>

// The variables that scripts keep in a player's profile. Each container has the name of what its variables belong to,
// such as the id of a map or the host of a page.
class CScriptTraitsPersistent : public CMwNod {
    MW_CLASS(CScriptTraitsPersistent, CMwNod)

    CScriptTraitStorage& GetContainer(const CFastString& name);
    bool HasContainer(const CFastString& name) const { return m_ByName.contains(name); }
    u32 GetCount() const; // returns the number of variables in all containers
    // Takes over the variables that another program has changed in the player's profile: `saved` holds them as they are
    // in the file now, `former` as this program has last read or saved them. Variables that have changed here, too,
    // stay as they are.
    void MergeSavedChanges(CScriptTraitsPersistent& saved, CScriptTraitsPersistent& former);

    u32 Limit = 0; // how much each container may hold: the `Limit` of its storage

private:
    struct SContainer {
        const CFastString Name;
        CScriptTraitStorage Storage{};
    };
    std::vector<std::unique_ptr<SContainer>> m_Containers;
    std::unordered_map<std::string_view, SContainer*> m_ByName;

    void ArchiveContainers(CClassicArchive& archive);
};

// The variables that scripts keep with a map or a macroblock.
class CScriptTraitsMetadata : public CMwNod {
    MW_CLASS(CScriptTraitsMetadata, CMwNod)

    u32 GetCount() const { return Storage.GetCount(); }
    void ClearMetadata() { Storage.Clear(); }

    CScriptTraitStorage Storage{ 10240 };

private:
    void ArchiveStorage(CClassicArchive& archive);
};
