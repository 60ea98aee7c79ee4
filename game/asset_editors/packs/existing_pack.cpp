// A pack that was published before: its author edits it, and replaces it by the next version.
#include "core/text/format.h"
#include "game/application/maps/load.h"
#include "game/application/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/asset_editors/packs/pack_files.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/user_folders.h"
#include "net/master/errors.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"

#include <algorithm>

// Finds the published pack that the edited one will replace: the pack that the player has chosen, otherwise a pack with
// the same title id or, if there is no id, with the same name, because other players cannot tell two such packs apart.
// Returns a pack without Id if there is none.
SExistingPack CGameEditorPacks::FindPublishedToReplace() const
{
    const SDrovaTitleDesc& desc = m_Contents.Desc;
    const auto same = std::ranges::find_if(m_Existing, [&](const SExistingPack& pack) {
        if (!ExistingPackId.empty()) return pack.Id == ExistingPackId;
        return pack.TitleId == desc.Id.GetText(true) &&
               (desc.Id.IsAssigned() || EqualsNoCase(GetFileName(pack.Name), GetFileName(desc.Name)));
    });
    return same == m_Existing.end() ? SExistingPack{ .TitleId = desc.Id.GetText(true) } : *same;
}

// Reads `file` if it is a version of the published pack. Returns null otherwise.
CGamePacks::FPack CGameEditorPacks::ReadIfVersionOf(const SExistingPack& published, CSystemFid& file) const
{
    const bool isNamed = !published.TitleId.empty() || // the packs of titles may have any file name
                         std::ranges::any_of(std::array{ u".Pack.Kvz", u".Skin.Pack.Kvz", u".Media.Pack.Kvz" },
                                             [&, name = GetFileName(published.Name)](const char16_t* ending) {
                                                 return EqualsNoCase(file.FileName, name + ending);
                                             });
    const CGamePacks::FPack pack = isNamed ? CGamePacks::Read(file) : nullptr;
    const bool isVersion = pack && pack->Header.TitleId == published.TitleId &&
                           (pack->Header.Flags & CPlugFilePack::kIsTitleStub) == 0 &&
                           IsOwnLogin(*m_App, pack->Header.AuthorLogin);
    return isVersion ? pack : nullptr;
}

// Returns the file with the last version of the published pack on this computer, or null if there is none.
CMwNodRef<CSystemFid> CGameEditorPacks::FindPackFile(const SExistingPack& published) const
{
    // The installed pack of a title is the last version, whatever its date says, because FetchLastPack was called
    // before.
    if (!published.TitleId.empty()) {
        const FTitle title = m_App->FindTitle(CMwId(published.TitleId));
        CSystemFid* const file = title ? title->Pack.Fid.Get() : nullptr;
        return file && ReadIfVersionOf(published, *file) ? file : nullptr;
    }
    std::vector<CSystemFid*> files;
    for (const s32 kind : { kSkinsFolder, kMediaFolder })
        std::ranges::copy(UserFolders().ListFids(kind, ClassIdOf<CPlugFilePack>), std::back_inserter(files));
    for (const auto& pack : m_App->Packs.Get())
        if (pack->Fid) files.push_back(&pack->Fid->GetMaster());
    CMwNodRef<CSystemFid> newest;
    u64 date = 0;
    for (CSystemFid* const file : files) {
        const CGamePacks::FPack pack = ReadIfVersionOf(published, *file);
        if (!pack || pack->Header.CreationDate < date) continue;
        newest = file;
        date = pack->Header.CreationDate;
    }
    return newest;
}

// Makes files on the disk take the place of packed files at the same paths, because the player may have written the
// files on the disk since the packs were installed.
void CGameEditorPacks::PreferFilesOnDisk()
{
    for (const auto& pack : m_App->Packs.Get()) {
        if (IsTitlePack(*pack)) continue; // the files of title packs lie in a folder of their own
        for (CSystemFid* const file : pack->ListFids())
            if (file->HasBytesElsewhere() && FileExists(file->GetFullFileName())) file->SetLoader(nullptr);
    }
}

void CGameEditorPacks::EditExistingPack(const SExistingPack& pack)
{
    ResetPackInfo();
    ExistingPackId = pack.Id;
    m_Contents.Desc.Name = pack.Name;
    m_Contents.Desc.Desc = pack.Comment;
    m_Contents.Desc.Url = pack.InfoUrl;
    const CMwNodRef<CSystemFid> file = pack.TitleId.empty() ? FindPackFile(pack) : nullptr;
    const CGamePacks::FPack former = file ? CGamePacks::Read(*file) : nullptr;
    // the pack of a single skin or media file is left out, because it does not tell from which file it was made
    if (former && former->Header.UsageSubDir.empty())
        for (const auto& [path, packed] : InstallAndListFiles(*former))
            m_Contents.Extra.AddIfAllowed(CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(path), false, true);
    m_Stored = { m_Contents.Desc, m_Contents.Extra };
    if (!pack.TitleId.empty()) SetTitleById(CMwId(pack.TitleId));
    SetControlText(FindControl("CardOk"), Translated(u"Update"));
    ShowFrames({ "FramePackInfo" });
}

static CFastStringInt ListNames(std::span<const CFastStringInt> paths)
{
    constexpr size_t kMaxShown = 10;
    CFastStringInt names;
    for (const CFastStringInt& path : paths.first(std::min(paths.size(), kMaxShown))) names += u"$<" + path + u"$>\n";
    return paths.size() > kMaxShown ? names + u"...\n" : names;
}

// Asks the author whether to replace the published pack, because it may have been made of other files, perhaps on
// another computer. Returns true without asking if the author has chosen this pack to edit it, its last version is at
// hand, and no file of that version would be lost.
CMwRoutineOf<bool> CGameEditorPacks::ConfirmReplacePack(const SExistingPack& published, const CPackFiles& files)
{
    const bool isLastHere =
        published.TitleId.empty() || !FetchLastPack || co_await FetchLastPack(CMwId(published.TitleId));
    const CGameMasterServer* const server = m_App->Game.MasterServer.Get();
    if (!isLastHere && server && server->LastError == kNetCancelled) co_return false; // the author has pressed "Cancel"
    const CMwNodRef<CSystemFid> former = isLastHere ? FindPackFile(published) : nullptr;
    const std::vector<CFastStringInt> lost =
        former ? files.ListMissingOrOutdated(*former) : std::vector<CFastStringInt>();
    CFastStringInt question;
    if (!former)
        question = FormatArgs(
            Translated(u"The version of \"$<%1$>\" that you published last could not be found.\nReplace it?"),
            { published.Name });
    else if (!lost.empty())
        question = FormatArgs(Translated(u"The version of \"$<%1$>\" that you published last has files that the new "
                                         u"one lacks, or holds in another version:\n%2Replace it?"),
                              { published.Name, ListNames(lost) });
    else if (ExistingPackId.empty())
        question = FormatArgs(Translated(u"You have already published \"$<%1$>\".\nReplace it?"), { published.Name });
    co_return question.empty() ||
        co_await AskConsent(m_Dialogs, { .Message = question, .Yes = u"Overwrite", .No = u"Cancel" });
}
