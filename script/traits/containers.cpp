#include "script/traits/containers.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CScriptTraitsPersistent) = {
    .ClassId = 0x11001000,
    .Factory = MwNew<CScriptTraitsPersistent>,
    .Members = {
        VALUE(u32, PersistentTraitsCount, .Access = kRead, GET(GetCount)),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveContainers(archive))},
        {0x0313C000, kReadOnly, RUNS(it.ArchiveContainers(archive))},
    },
};

MW_CLASS_TABLE(CScriptTraitsMetadata) = {
    .ClassId = 0x11002000,
    .Factory = MwNew<CScriptTraitsMetadata>,
    .Members = {
        VALUE(u32, MetadataTraitsCount, .Access = kRead, GET(GetCount)),
        ACTION(ClearMetadata),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveStorage(archive))},
        {0x11001000, kReadOnly, RUNS(it.ArchiveStorage(archive))},
        {0x0313C000, kReadOnly, RUNS(it.ArchiveStorage(archive))},
    },
};

CScriptTraitStorage& CScriptTraitsPersistent::GetContainer(const CFastString& name)
{
    const auto known = m_ByName.find(name);
    SContainer& container =
        known != m_ByName.end() ? *known->second : *m_Containers.emplace_back(new SContainer{ name });
    m_ByName.emplace(container.Name, &container);
    container.Storage.Limit = Limit; // files do not store the limit
    return container.Storage;
}

u32 CScriptTraitsPersistent::GetCount() const
{
    u32 count = 0;
    for (const std::unique_ptr<SContainer>& container : m_Containers) count += container->Storage.GetCount();
    return count;
}

// Returns the stored form of a variable, or that of an empty storage if there is no such variable.
static std::vector<u8> GetContent(const CScriptTraitStorage& storage, const CFastString& name)
{
    CScriptTraitStorage single;
    if (const auto* const variable = storage.Find(name)) single.Set(name, *variable->Type, variable->Value);
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    single.Archive(archive);
    return std::move(bytes.Bytes);
}

void CScriptTraitsPersistent::MergeSavedChanges(CScriptTraitsPersistent& saved, CScriptTraitsPersistent& former)
try {
    for (const std::unique_ptr<SContainer>& theirs : saved.m_Containers) {
        CScriptTraitStorage &own = GetContainer(theirs->Name), &before = former.GetContainer(theirs->Name);
        for (const auto& [name, type, value, size] : theirs->Storage.GetVariables())
            if (GetContent(own, name) == GetContent(before, name)) own.Set(name, *type, value);
    }
} catch (const SScriptFailure&) { // there is not enough memory for the values, so the other variables stay as they are
}

void CScriptTraitsPersistent::ArchiveContainers(CClassicArchive& archive)
{
    // Only containers with variables are written, because scripts also ask for many that stay empty.
    std::vector<CFastString> names;
    for (const std::unique_ptr<SContainer>& each : m_Containers)
        if (each->Storage.GetCount() != 0) names.push_back(each->Name);
    u32 version = 1, count = u32(names.size());
    if (!CheckChunkVersion(archive, &version)) return;
    archive.DoNat32(&count);
    for (u32 i = 0; i < count; ++i) {
        CFastString name = archive.IsWriting ? names[i] : CFastString();
        archive.DoString(&name);
        if (version >= 1)
            GetContainer(name).Archive(archive);
        else
            CScriptTraitStorage::SkipOldVariable(archive);
    }
}

void CScriptTraitsMetadata::ArchiveStorage(CClassicArchive& archive)
{
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    if (version >= 2) return Storage.Archive(archive);
    u32 count = 0;
    archive.DoNat32(&count);
    // Old files may hold several containers. The last one is kept if the version is 1, and none if the version is 0.
    for (u32 i = 0; i < count; ++i) {
        DoFields(archive, CFastString());
        if (version == 1)
            Storage.Archive(archive);
        else
            CScriptTraitStorage::SkipOldVariable(archive);
    }
}
