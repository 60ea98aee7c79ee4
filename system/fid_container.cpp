#include "system/fid_container.h"

#include "core/log.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/file_operations.h"

#include <algorithm>
#include <unordered_set>

namespace {

class CEntryLoader : public CSystemLoader {
public:
    CEntryLoader(const CSystemFidContainer& container, std::shared_ptr<CZipReader> archive,
                 const CZipReader::SEntry& entry)
        : m_Container(container), m_Archive(std::move(archive)), m_Entry(entry)
    {
    }

    u64 GetSize() const override { return m_Entry.Size; }
    std::unique_ptr<CClassicBuffer> Open() const override { return m_Archive->OpenEntry(m_Entry); }
    CSystemFid* GetFidWithBytes() const override { return m_Container.GetContainerFid(); }
    std::vector<u8> ReadStart(u32 size) const { return m_Archive->UnpackStart(m_Entry, size); }

private:
    const CSystemFidContainer& m_Container; // stays valid: a container removes its loaders before it is destroyed
    const std::shared_ptr<CZipReader> m_Archive;
    const CZipReader::SEntry& m_Entry;
};

using SFidSet = std::unordered_set<const CSystemFid*>;

// Removes the files `fids` from the tree, and the folders that this empties. Files and folders that other objects hold
// stay, and so do folders that exist on the disk. Returns true if it has emptied `folder`.
bool RemoveFids(CSystemFids& folder, const SFidSet& fids)
{
    const auto removeFiles = [&](bool aliases) {
        return std::erase_if(folder.Leaves, [&](const auto& fid) {
            return bool(fid->Master) == aliases && fids.contains(&fid->GetMaster()) && !fid->IsHeld();
        });
    };
    size_t removed = removeFiles(true); // aliases go first, because each keeps its master alive
    removed += removeFiles(false);
    removed += std::erase_if(folder.Trees, [&](const auto& below) {
        return RemoveFids(*below, fids) && below->GetRefCount() == 1 && !IsDirectory(below->GetFullDirName());
    });
    return removed != 0 && folder.Leaves.empty() && folder.Trees.empty();
}

} // namespace

std::vector<u8> ReadStart(const CSystemFid& file, u32 size)
{
    if (const auto* const entry = dynamic_cast<const CEntryLoader*>(file.GetLoader())) return entry->ReadStart(size);
    const std::unique_ptr<CClassicBuffer> stream = file.OpenForReading();
    std::vector<u8> bytes(stream ? std::min<u64>(stream->GetSize(), size) : 0);
    if (stream && !stream->ReadAll(bytes.data(), u32(bytes.size()))) bytes.clear();
    return bytes;
}

bool CSystemFidContainer::OpenArchive(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name)
{
    std::shared_ptr<CZipReader> archive = CZipReader::Open(std::move(stream));
    if (!archive) return false;
    m_Archive = std::move(archive);
    m_Name = std::move(name);
    return true;
}

// Removes the fid of a file on the disk from its folder, and returns a new one of the same name. Code that holds the
// old fid still reads the file on the disk, but the name now leads to the new one.
static CSystemFid& TakePlaceOf(const CMwNodRef<CSystemFid>& file)
{
    std::erase(file->Folder->Leaves, file);
    return file->Folder->AddFid(file->FileName);
}

static void GivePlaceBack(const CMwNodRef<CSystemFid>& file)
{
    CSystemFids& folder = *file->Folder;
    CSystemFid* const other = folder.GetFidByPath(file->FileName, false);
    if (other == file.Get()) return; // a hidden file of another container has never left its folder
    if (other) folder.RemoveFid(*other);
    folder.Leaves.push_back(file);
    folder.Sort();
}

bool CSystemFidContainer::Install(CSystemFids* folder, bool inSubFolder,
                                  const std::function<bool(const CSystemFid&)>& mayHide)
{
    if (!folder && CSystemEngine::s_Instance) folder = CSystemEngine::s_Instance->GetFolderByPath(u":data:");
    if (m_Root || !m_Archive || !folder) return false;
    m_TargetFolder = folder;
    m_Root = inSubFolder ? &folder->GetOrCreateFolderByPath(m_Name) : folder;
    for (const CZipReader::SEntry& entry : m_Archive->GetEntries()) {
        CSystemFid* fid = m_Root->GetOrCreateFidByPath(entry.Path);
        if (!fid) continue;
        if (fid->Exists()) {
            const bool isHidden = mayHide && mayHide(*fid);
            const bool isOnDisk = !fid->HasBytesElsewhere();
            if (isOnDisk)
                Log("[Files] \"" + HostPath(fid->GetFullFileName()) +
                    (isHidden ? "\" is not used while a file of the same name is in \""
                              : "\" is used, not the file of the same name in \"") +
                    ToUtf8(m_Name) + '"');
            if (!isHidden) continue;
            m_Hidden.emplace_back(fid);
            if (isOnDisk) fid = &TakePlaceOf(m_Hidden.back());
        }
        auto loader = std::make_unique<CEntryLoader>(*this, m_Archive, entry);
        m_Fids.push_back({ fid, loader.get() });
        fid->CoverLoader(std::move(loader));
    }
    return true;
}

void CSystemFidContainer::UninstallAndDeleteFids()
{
    if (!m_Root) return;
    SFidSet fids;
    for (const auto& [fid, loader] : m_Fids) {
        fid->RemoveLoader(loader);
        fids.insert(fid.Get());
    }
    for (const auto& fid : std::exchange(m_Hidden, {})) GivePlaceBack(fid);
    m_Fids.clear();
    m_Root = nullptr;
    RemoveFids(*m_TargetFolder, fids);
    m_TargetFolder = nullptr;
}

std::vector<CSystemFid*> CSystemFidContainer::ListFids() const
{
    std::vector<CSystemFid*> fids;
    for (const SInstalled& installed : m_Fids) fids.push_back(installed.Fid.Get());
    return fids;
}

bool CSystemFidContainer::HasInstalledFid(const CSystemFid& fid) const
{
    return std::ranges::find(m_Fids, &fid.GetMaster(), [](const auto& own) { return own.Fid.Get(); }) != m_Fids.end();
}

bool CSystemFidContainer::IsContentInUse() const
{
    constexpr u32 kOwnReferences = 2; // each file is held by its folder and by m_Fids
    return std::ranges::any_of(m_Fids, [](const SInstalled& installed) {
        const CMwNodRef<CSystemFid>& fid = installed.Fid;
        return fid->HasLoadedNod() || fid->GetRefCount() > kOwnReferences + fid->Aliases.size();
    });
}
