/*
 * Walks a folder recursively into one flat list of files and compares it with the list kept from
 * the last time. Update builds the new list aside and replaces FolderName and Files together, only
 * after the whole walk has succeeded. Saving and loading go through the chunk, which archives
 * these same two members.
 */
#include "plug/container/file_fid_cache.h"

#include "core/archive_fields.h"
#include "system/fids.h"
#include "system/file_operations.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugFileFidCache) = {
    .ClassId = 0x0910C000,
    .Factory = MwNew<CPlugFileFidCache>,
    .Chunks = {
        {0x000, kSaved, [](Self& cache, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoStringInt(&cache.FolderName);
            DoList(archive, cache.Files, 20);
        }},
    },
};

void CPlugFileFidCache::SFile::Archive(CClassicArchive& archive) { DoFields(archive, Path, Size, LastWriteTime); }

static bool ListBelow(const CFastStringInt& root, const CFastStringInt& path,
                      std::vector<CPlugFileFidCache::SFile>& files)
{
    // `path` is empty at the root and ends with a backslash below it, so a file b.txt in the
    // folder a is listed as a\b.txt.
    const std::optional<SFolderListing> listing = ListFolder(root + path);
    if (!listing) return false;
    for (const SFileEntry& file : listing->Files) files.push_back({ path + file.Name, file.Size, file.LastWriteTime });
    return std::ranges::all_of(
        listing->Folders, [&](const SFileEntry& folder) { return ListBelow(root, path + folder.Name + u'\\', files); });
}

bool CPlugFileFidCache::Update(const CSystemFids& folder)
{
    const CFastStringInt name = folder.GetFullDirName(true);
    std::vector<SFile> files;
    // The comparison includes the order of the files, so the same files listed in another order
    // count as a change.
    if (!ListBelow(folder.GetFullDirName(), {}, files) || (name == FolderName && files == Files)) return false;
    FolderName = name;
    Files = std::move(files);
    return true;
}
