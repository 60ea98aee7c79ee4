// What the player has published already. He goes on with what this computer has of it: with nothing he would take it
// from all others.
#include "core/text/format.h"
#include "game/application/maps/load.h"
#include "game/application/maps/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

// The newest that is his own; null when it is not here.
CMwNodRef<CSystemFid> CGameEditorPacks::FindPackFile(const CFastStringInt& packName) const
{
    std::vector<CSystemFid*> files = UserFolders().ListFids(kSkinsFolder, ClassIdOf<CPlugFilePack>);
    std::ranges::copy(UserFolders().ListFids(kMediaFolder, ClassIdOf<CPlugFilePack>), std::back_inserter(files));
    for (const auto& pack : m_App->Packs.Get())
        if (pack->Fid) files.push_back(&pack->Fid->GetMaster());
    const CFastStringInt name = GetFileName(packName);
    CMwNodRef<CSystemFid> newest;
    u64 date = 0;
    for (CSystemFid* const file : files) {
        const bool isNamed =
            std::ranges::any_of(std::array{ u".Pack.Kvz", u".Skin.Pack.Kvz", u".Media.Pack.Kvz" },
                                [&](const char16_t* ending) { return EqualsNoCase(file->FileName, name + ending); });
        const CGamePacks::FPack pack = isNamed ? CGamePacks::Read(*file) : nullptr;
        if (!pack || !IsOwnLogin(*m_App, pack->Header.AuthorLogin) || pack->Header.CreationDate < date) continue;
        newest = file;
        date = pack->Header.CreationDate;
    }
    return newest;
}

// Of his own files, as they are now. What only the pack has comes from there.
static void AddContentsOf(CSystemFid& file, CPackContents* contents)
{
    const CGamePacks::FPack pack = CGamePacks::Read(file);
    if (!pack) return;
    if (!pack->Header.UsageSubDir.empty()) { // it was made of one file beside it
        const auto stripKind = [](CFastStringInt name) {
            PathRemoveLastExtension(name);
            return name;
        };
        const CFastStringInt name = stripKind(PathStripExtensions(file.FileName, ".Pack.Kvz"));
        const auto source = std::ranges::find_if(file.Folder->Leaves, [&](const auto& other) {
            return EqualsNoCase(stripKind(other->FileName), name) && other->Exists();
        });
        contents->Add(source == file.Folder->Leaves.end() ? &file : source->Get(), false, true);
        return;
    }
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\FormerPack\\");
    if (!pack->Install(folder, false)) return;
    for (const CSystemFid* const each : pack->ListFids())
        if (CFastStringInt path; each->GetRelativePath(*folder, &path))
            contents->Add(CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(path), false, true);
}

CMwRoutine CGameEditorPacks::EditExistingPack(SExistingPack pack)
{
    const CMwId title(pack.TitleId);
    const CMwNodRef<CSystemFid> file = pack.TitleId.empty() ? FindPackFile(pack.Name) : nullptr;
    const bool isHere = pack.TitleId.empty() ? bool(file) : IsTitleHere(title);
    const CFastStringInt question =
        FormatArgs(Translated(u"The files of \"$<%1$>\" are not on this computer.\nBegin it anew?"), { pack.Name });
    if (!isHere && !co_await AskYesNo(m_Dialogs, { .Message = question })) co_return;

    ResetPackInfo();
    ExistingPackId = pack.Id;
    m_Contents.Desc.Name = pack.Name;
    m_Contents.Desc.Desc = pack.Comment;
    m_Contents.Desc.Url = pack.Url;
    m_FormerPack = file;
    if (file) AddContentsOf(*file, &m_Contents.Extra);
    m_Stored = { m_Contents.Desc, m_Contents.Extra };
    if (!pack.TitleId.empty()) SetTitleById(title);
    SetControlText(FindControl("CardOk"), Translated(u"Update"));
    ShowFrames({ "FramePackInfo" });
}
