/*
 * Gathers files under the names they will have in a pack, tells what a former pack would lose, and
 * writes the new one. Whatever is added ends in AddFile, which keeps the first file of each name.
 * Archives are unpacked into numbered temporary folders, and content from memory goes to temporary
 * files. Write reads the sources only at the end, so the object holds on to these archives and
 * files until it is destroyed.
 */
#include "game/asset_editors/packs/pack_files.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/application/maps/load.h"
#include "game/titles/packs.h"
#include "game/user_folders.h"
#include "platform/files.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/engine.h"

#include <algorithm>

static bool Is(CSystemFid& file, u32 classId) { return IsClassIdKindOf(file.GetContentClassId(), classId); }

// Puts a number before the name, so that no two temporary files or folders have the same name.
static CFastStringInt GetFreeName(std::u16string_view name)
{
    // Files and folders share the counter: `content` may become `1content`, and the next folder
    // `2\`.
    static u32 s_Count = 0;
    return WidenLatin1(Format("%u", ++s_Count)) + CFastStringInt(name);
}

// If the pack cannot be installed, the result is empty, just as for a pack without files.
std::map<CFastStringInt, CSystemFid*> InstallAndListFiles(CPlugFilePack& pack)
{
    std::map<CFastStringInt, CSystemFid*> files;
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\" + GetFreeName(u"\\"));
    if (!pack.Install(folder, false)) return files;
    for (CSystemFid* const file : pack.ListFids())
        if (CFastStringInt path; file->GetRelativePath(*folder, &path)) files.emplace(path, file);
    return files;
}

CTemporaryFile::CTemporaryFile(std::u16string_view name)
    : File(CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(
          CFastStringInt(UserFolders().GetPath(kTemporaryFolder)) + GetFreeName(name)))
{
}

void CPackFiles::AddFile(CSystemFid& file, const CFastStringInt& name, u64 lastWritten)
{
    // The index is taken before the file is appended, so it is the file's place in the list. After
    // `Media\A.dds`, a file `media\a.dds` is ignored.
    if (m_Places.emplace(FoldCase(name), m_Files.size()).second) m_Files.push_back({ &file, name, lastWritten });
}

bool CPackFiles::AddContent(std::span<const u8> content, const CFastStringInt& name)
{
    CSystemFid& file = *m_TemporaryFiles.emplace_back(std::make_unique<CTemporaryFile>(u"content"))->File;
    if (!file.WriteContent(content)) return false;
    AddFile(file, name);
    return true;
}

// `depth` tells how many levels of archives inside this one are opened as well. With 1, an archive
// in `archive` is opened, but one inside that is added as a file. Names count from the innermost
// opened archive: `b.dds` in `a.zip` is added as `b.dds`. The files of inner archives take over
// `lastWritten` from the outermost.
bool CPackFiles::AddFilesOf(CSystemFid& archive, u32 depth, u64 lastWritten)
{
    const CMwNodRef<CMwNod> nod(CreateNodByClassId(archive.GetContentClassId()));
    // The cast is unchecked: callers must have made sure that the class is a kind of container.
    const CMwNodRef<CPlugFileFidContainer> container = static_cast<CPlugFileFidContainer*>(nod.Get());
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\" + GetFreeName(u"\\"));
    if (!container || !container->LoadFromFid(archive) || !container->Install(folder, false)) return false;
    m_Archives.push_back(container);
    for (CSystemFid* const file : container->ListFids()) {
        CFastStringInt name;
        if (Is(*file, ClassIdOf<CGamePlayerProfile>) || !file->GetRelativePath(*folder, &name)) continue;
        if (depth == 0 || !Is(*file, ClassIdOf<CPlugFileFidContainer>))
            AddFile(*file, name, lastWritten);
        else if (!AddFilesOf(*file, depth - 1, lastWritten))
            return false;
    }
    return true;
}

bool CPackFiles::Add(CSystemFid& file, const CFastStringInt& name, bool opensArchives)
{
    if (!file.Exists()) return false;
    const u64 lastWritten = GetFileStatus(file.GetFullFileName()).LastWriteTime;
    if (opensArchives && Is(file, ClassIdOf<CPlugFileFidContainer>)) return AddFilesOf(file, 1, lastWritten);
    if (!Is(file, ClassIdOf<CPlugFileZip>)) {
        AddFile(file, name, lastWritten);
        return true;
    }
    // Depth 0 leaves archives inside the ZIP as they are. The new archive belongs to this object,
    // not to the local `files`, so it outlasts this call. It is listed with the date of the
    // original, since its own would make old content look new.
    CPackFiles files;
    const CMwNodRef<CPlugFileZip> zip = new CPlugFileZip;
    CSystemFid& target = *m_TemporaryFiles.emplace_back(std::make_unique<CTemporaryFile>(u"archive.zip"))->File;
    if (!files.AddFilesOf(file, 0) || !files.Write(*zip, target)) return false;
    AddFile(target, name, lastWritten);
    return true;
}

// Two archives of the same files differ in the dates of packing, so their files are compared.
static bool HaveSameContent(CSystemFid& one, CSystemFid& other)
{
    // The sizes are compared first, which spares reading both files when they differ.
    if (!Is(one, ClassIdOf<CPlugFileZip>))
        return one.GetSize() == other.GetSize() && ComputeFileDigest(one) == ComputeFileDigest(other);
    // Entries are compared in pairs, in their stored order. An archive that cannot be opened
    // counts as different.
    const auto a = CZipReader::Open(one.OpenForReading()), b = CZipReader::Open(other.OpenForReading());
    return a && b && std::ranges::equal(a->GetEntries(), b->GetEntries(), [&](const auto& first, const auto& second) {
               return first.Path == second.Path && a->Unpack(first) == b->Unpack(second);
           });
}

std::vector<CFastStringInt> CPackFiles::ListMissingOrOutdated(CSystemFid& former) const
{
    std::vector<CFastStringInt> losses;
    const CGamePacks::FPack pack = CGamePacks::Read(former);
    if (!pack) return losses;
    // A pack from the online storage may have been made on another computer: the dates of the files here tell nothing.
    const u64 date = IsFromOnlineStorage(former, *pack) ? kLatestDate : pack->Header.CreationDate;
    for (const auto& [name, packed] : InstallAndListFiles(*pack)) {
        const auto place = m_Places.find(FoldCase(name));
        const SFile* const here = place == m_Places.end() ? nullptr : &m_Files[place->second];
        if (!here || (here->LastWritten < date && !HaveSameContent(*packed, *here->Source))) losses.push_back(name);
    }
    return losses;
}

SResult CPackFiles::Write(CPlugFileFidContainer& pack, CSystemFid& target, const FIsWanted& isWanted) const
{
    if (SResult opened = pack.OpenForWriting(target); !opened) return opened;
    for (const SFile& file : m_Files)
        if ((!isWanted || isWanted(*file.Source)) && !pack.AddFile(*file.Source, file.Name))
            return { u"The pack cannot hold the file " + file.Name };
    return pack.CloseWriting();
}
