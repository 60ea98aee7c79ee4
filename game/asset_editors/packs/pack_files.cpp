#include "game/asset_editors/packs/pack_files.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/engine.h"
#include "system/paths.h"

static constexpr s32 kTemporaryFolder = 29; // of the user: game/user_folders.h

static bool Is(CSystemFid& file, u32 classId) { return IsClassIdKindOf(file.GetContentClassId(), classId); }

CFastStringInt GetOwnName(const CSystemFid& file)
{
    CFastStringInt name = file.FileName;
    for (const std::string_view ending : { ".Skin.Pack.Kvz", ".Media.Pack.Kvz", ".Pack.Kvz", ".Script.txt" })
        if (StringIntEndsWithNoCase(name, ending)) return name.substr(0, name.size() - ending.size());
    PathRemoveLastExtension(name);
    if (IsKvzFileName(file.FileName)) PathRemoveLastExtension(name);
    return name;
}

// No two of one name at a time.
static CFastStringInt GetFreeName(std::u16string_view name)
{
    static u32 s_Count = 0;
    return WidenLatin1(Format("%u", ++s_Count)) + CFastStringInt(name);
}

CPassingFile::CPassingFile(std::u16string_view name)
    : File(CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(
          CFastStringInt(UserFolders().GetPath(kTemporaryFolder)) + GetFreeName(name)))
{
}

void CPackFiles::AddAsItIs(CSystemFid& file, const CFastStringInt& name)
{
    if (m_Names.insert(FoldCase(name)).second) m_Files.push_back({ &file, name });
}

bool CPackFiles::AddContent(std::span<const u8> content, const CFastStringInt& name)
{
    CSystemFid& file = *m_Made.emplace_back(std::make_unique<CPassingFile>(u"content"))->File;
    if (!file.WriteContent(content)) return false;
    AddAsItIs(file, name);
    return true;
}

bool CPackFiles::AddFilesOf(CSystemFid& archive, u32 depth)
{
    const CMwNodRef<CMwNod> nod(CreateNodByClassId(archive.GetContentClassId()));
    const CMwNodRef<CPlugFileFidContainer> container = static_cast<CPlugFileFidContainer*>(nod.Get());
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\" + GetFreeName(u"\\"));
    if (!container || !container->LoadFromFid(archive) || !container->Install(folder, false)) return false;
    m_Archives.push_back(container);
    for (CSystemFid* const file : container->ListFids()) {
        CFastStringInt name;
        if (Is(*file, ClassIdOf<CGamePlayerProfile>) || !file->GetRelativePath(*folder, &name)) continue;
        if (depth == 0 || !Is(*file, ClassIdOf<CPlugFileFidContainer>))
            AddAsItIs(*file, name);
        else if (!AddFilesOf(*file, depth - 1))
            return false;
    }
    return true;
}

bool CPackFiles::Add(CSystemFid& file, const CFastStringInt& name, bool opensArchives)
{
    if (!file.Exists()) return false;
    if (opensArchives && Is(file, ClassIdOf<CPlugFileFidContainer>)) return AddFilesOf(file, 1);
    if (!Is(file, ClassIdOf<CPlugFileZip>)) {
        AddAsItIs(file, name);
        return true;
    }
    CPackFiles files;
    const CMwNodRef<CPlugFileZip> zip = new CPlugFileZip;
    CSystemFid& target = *m_Made.emplace_back(std::make_unique<CPassingFile>(u"archive.zip"))->File;
    if (!files.AddFilesOf(file, 0) || !files.Write(*zip, target)) return false;
    AddAsItIs(target, name);
    return true;
}

bool CPackFiles::Write(CPlugFileFidContainer& pack, CSystemFid& target, const FIsWanted& isWanted) const
{
    if (!pack.OpenForWriting(target)) return false;
    for (const auto& [source, name] : m_Files)
        if ((!isWanted || isWanted(*source)) && !pack.AddFile(*source, name)) return false;
    return pack.CloseWriting();
}
