#pragma once

#include "core/nod.h"
#include "script/traits/storage.h"

#include <unordered_map>

// The variables that scripts keep with a player, by the name of whom they belong to.
class CScriptTraitsPersistent : public CMwNod {
    MW_CLASS(CScriptTraitsPersistent, CMwNod)

    CScriptTraitStorage& GetContainer(const CFastString& name);
    bool HasContainer(const CFastString& name) const { return m_ByName.contains(name); }
    u32 GetCount() const; // of the variables of all containers
    // Another program has saved them since the former state. Containers that have changed here, too, stay.
    void TakeChanges(CScriptTraitsPersistent& saved, CScriptTraitsPersistent& former);

    u32 Limit = 0; // of each container

private:
    struct SContainer {
        const CFastString Name;
        CScriptTraitStorage Storage{};
    };
    std::vector<std::unique_ptr<SContainer>> m_Containers;
    std::unordered_map<std::string_view, SContainer*> m_ByName;

    void ArchiveContainers(CClassicArchive& archive);
};

// The variables that scripts keep with a map.
class CScriptTraitsMetadata : public CMwNod {
    MW_CLASS(CScriptTraitsMetadata, CMwNod)

    u32 GetCount() const { return Storage.GetCount(); }
    void ClearMetadata() { Storage.Clear(); }

    CScriptTraitStorage Storage{ 10240 };

private:
    void ArchiveStorage(CClassicArchive& archive);
};
