// What the player has published already. He goes on with what he has now: his disk first, then the pack that is here.
// Only he knows whether he has published something newer from another computer, so he is asked before.
#include "core/text/format.h"
#include "game/application/files.h"
#include "game/application/maps/load.h"
#include "game/application/maps/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/asset_editors/packs/pack_files.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packed_date_time.h"
#include "system/paths.h"

#include <algorithm>

// The newest that is his own; null when it is not here.
CMwNodRef<CSystemFid> CGameEditorPacks::FindPackFile(const SExistingPack& published) const
{
    const bool isTitle = !published.TitleId.empty();
    std::vector<CSystemFid*> files;
    for (const s32 kind : { kSkinsFolder, kMediaFolder })
        if (!isTitle)
            std::ranges::copy(UserFolders().ListFids(kind, ClassIdOf<CPlugFilePack>), std::back_inserter(files));
    for (const auto& pack : m_App->Packs.Get())
        if (pack->Fid) files.push_back(&pack->Fid->GetMaster());
    const CFastStringInt name = GetFileName(published.Name);
    CMwNodRef<CSystemFid> newest;
    u64 date = 0;
    for (CSystemFid* const file : files) {
        const bool isNamed =
            isTitle || // its id tells, whatever the file is called
            std::ranges::any_of(std::array{ u".Pack.Kvz", u".Skin.Pack.Kvz", u".Media.Pack.Kvz" },
                                [&](const char16_t* ending) { return EqualsNoCase(file->FileName, name + ending); });
        const CGamePacks::FPack pack = isNamed ? CGamePacks::Read(*file) : nullptr;
        if (!pack || pack->Header.TitleId != published.TitleId || (pack->Header.Flags & CPlugFilePack::kImpostor) ||
            !IsOwnLogin(*m_App, pack->Header.AuthorLogin) || pack->Header.CreationDate < date)
            continue;
        newest = file;
        date = pack->Header.CreationDate;
    }
    return newest;
}

static CSystemFids* GetPlaceToRead() { return CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\FormerPack\\"); }

static void AddContentsOf(CSystemFid& file, CPackContents* contents)
{
    const CGamePacks::FPack pack = CGamePacks::Read(file);
    if (!pack) return;
    if (!pack->Header.UsageSubDir.empty()) { // it was made of one file beside it
        const CFastStringInt name = GetOwnName(file);
        const auto source = std::ranges::find_if(file.Folder->Leaves, [&](const auto& other) {
            return other != &file && EqualsNoCase(GetOwnName(*other), name) && other->Exists();
        });
        contents->Add(source == file.Folder->Leaves.end() ? &file : source->Get(), false, true);
        return;
    }
    CSystemFids* const folder = GetPlaceToRead();
    if (!pack->Install(folder, false)) return;
    for (const CSystemFid* const each : pack->ListFids())
        if (CFastStringInt path; each->GetRelativePath(*folder, &path))
            contents->Add(CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(path), false, true);
}

// Where his computer has nothing but the title's pack. What stands in no folder that all players have is the title's
// own. Its descriptor comes last: it tells that the files are here.
static bool UnpackTitle(CSystemFid& file, CSystemFid& descriptor)
{
    const CGamePacks::FPack pack = CGamePacks::Read(file);
    CSystemFids* const folder = GetPlaceToRead();
    if (!pack || !pack->Install(folder, false)) return false;
    const CFastStringInt campaign = FromUtf8(pack->Header.TitleId) + u".Campaign.Kvz"; // it is made anew
    const CSystemFid* const packed = folder->GetFidByPath(descriptor.FileName);
    for (const CSystemFid* const each : pack->ListFids()) {
        CFastStringInt path;
        if (each == packed || !each->GetRelativePath(*folder, &path) || EqualsNoCase(path, campaign)) continue;
        CSystemFids& place =
            UserFolders().IsSharedName(path) ? *CSystemEngine::s_Instance->GetUserFolder() : *descriptor.Folder;
        CSystemFid* const target = place.GetOrCreateFidByPath(path);
        if (target && !target->Exists() && !(target->CanWrite() && each->CopyContentTo(*target))) return false;
    }
    return packed && descriptor.CanWrite() && packed->CopyContentTo(descriptor);
}

// He has written and deleted files since the packs were installed.
void CGameEditorPacks::LookAtDiskFirst()
{
    for (const auto& pack : m_App->Packs.Get()) {
        if (IsTitlePack(*pack)) continue; // it has a folder of its own
        for (CSystemFid* const file : pack->ListFids())
            if (file->IsInContainer() && FileExists(file->GetFullFileName())) file->SetLoader(nullptr);
    }
    const bool isAnyGone =
        std::ranges::any_of(m_Contents.Extra.Get(), [](auto& entry) { return !entry.File->Exists(); });
    if (isAnyGone && m_FormerPack && !GetIsTitlePack() && m_App->Packs.IsInstalled(*m_FormerPack))
        m_App->Packs.Install(*m_FormerPack, CGamePacks::Read(*m_FormerPack));
}

// As the player's clock has it.
static CFastStringInt ShowDate(u64 fileTime)
{
    SPackedDateTime date;
    PackedTimeFromFileTimeAsLocal(date, fileTime);
    return Widen(FormatPackedTimeDmyHm(date));
}

CMwRoutine CGameEditorPacks::EditExistingPack(SExistingPack pack)
{
    const CMwId title(pack.TitleId);
    const CMwNodRef<CSystemFid> file = FindPackFile(pack),
                                descriptor = title.IsAssigned() ? GetTitleFile(title) : nullptr;
    const bool hasFolder = descriptor && descriptor->Exists();
    // A title's folder counts, also when its pack has come from another computer since.
    const u64 date = hasFolder ? GetFileStatus(descriptor->GetFullFileName()).LastWriteTime
                     : file    ? CGamePacks::Read(*file)->Header.CreationDate
                               : 0;
    const CFastStringInt question =
        date != 0 ? FormatArgs(Translated(u"On this computer, \"$<%1$>\" is as of %2.\nGo on with that?"),
                               { pack.Name, ShowDate(date) })
                  : FormatArgs(Translated(u"The files of \"$<%1$>\" are not on this computer.\nBegin it anew?"),
                               { pack.Name });
    if (!co_await AskYesNo(m_Dialogs, { .Message = question })) co_return;
    if (file && descriptor && !hasFolder && !UnpackTitle(*file, *descriptor)) {
        co_await ShowMessage(m_Dialogs, FormatArgs(Translated(u"Could not unpack \"$<%1$>\"."), { pack.Name }));
        co_return;
    }

    ResetPackInfo();
    ExistingPackId = pack.Id;
    m_Contents.Desc.Name = pack.Name;
    m_Contents.Desc.Desc = pack.Comment;
    m_Contents.Desc.Url = pack.Url;
    m_FormerPack = file;
    if (file && !descriptor) AddContentsOf(*file, &m_Contents.Extra);
    m_Stored = { m_Contents.Desc, m_Contents.Extra };
    if (descriptor) SetTitleById(title);
    SetControlText(FindControl("CardOk"), Translated(u"Update"));
    ShowFrames({ "FramePackInfo" });
}

// For all others, a new pack with the name of one that he has published is that one.
CMwRoutineOf<bool> CGameEditorPacks::MayReplace(CMwNodRef<CSystemFid> file)
{
    const SDrovaTitleDesc& desc = m_Contents.Desc;
    const auto same = std::ranges::find_if(m_Existing, [&](const SExistingPack& pack) {
        return pack.TitleId == desc.Id.GetText(true) &&
               (desc.Id.IsAssigned() || EqualsNoCase(GetFileName(pack.Name), GetFileName(desc.Name)));
    });
    if (ExistingPackId.empty() && same != m_Existing.end()) {
        const CFastStringInt question =
            FormatArgs(Translated(u"You have already published \"$<%1$>\".\nReplace it?"), { same->Name });
        if (!co_await AskYesNo(m_Dialogs, { .Message = question, .Yes = u"Overwrite", .No = u"Cancel" }))
            co_return false;
        ExistingPackId = same->Id;
        m_FormerPack = FindPackFile(*same);
        SetControlText(FindControl("CardOk"), Translated(u"Update"));
        co_await ListContents(); // none of them is from another pack now
    }
    co_return IsFormerVersion(*file) || co_await MayOverwrite(m_Dialogs, file, file->FileName);
}
