// What the player has published already. He goes on with what he has now: his disk first, then the pack that is here.
#include "core/text/format.h"
#include "game/application/content/start_up.h"
#include "game/application/files.h"
#include "game/application/maps/load.h"
#include "game/application/maps/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/asset_editors/packs/former_pack.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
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
    if (!isAnyGone || !m_FormerPack || GetIsTitlePack() || !m_App->Packs.IsInstalled(*m_FormerPack)) return;
    // Its file may have gone, too.
    if (const CGamePacks::FPack pack = CGamePacks::Read(*m_FormerPack)) m_App->Packs.Install(*m_FormerPack, pack);
}

static CFastStringInt ListNames(std::span<CSystemFid* const> files)
{
    constexpr size_t kMaxShown = 10;
    CFastStringInt names;
    for (const CSystemFid* const file : files.first(std::min(files.size(), kMaxShown))) {
        CFastStringInt path;
        file->GetRelativePath(*CSystemEngine::s_Instance->GetUserFolder(), &path);
        names += u"$<" + path + u"$>\n";
    }
    return files.size() > kMaxShown ? names + u"...\n" : names;
}

CMwRoutine CGameEditorPacks::EditExistingPack(SExistingPack pack)
{
    const CMwId title(pack.TitleId);
    if (title.IsAssigned() && FetchNewer && !co_await FetchNewer(title)) co_return;
    const CMwNodRef<CSystemFid> file = FindPackFile(pack),
                                descriptor = title.IsAssigned() ? GetTitleFile(title) : nullptr;
    LookAtDiskFirst();
    CFormerPack former;
    std::vector<CSystemFid*> others;
    if (file) {
        const CShownDialog wait(*m_Dialogs, m_Dialogs->DoWaitMessage({ .Message = Translated(u"Please wait...") }));
        co_await NextFrame(); // which shows that
        former = CFormerPack(*file, descriptor.Get());
        others = former.ListOthersHere();
    }
    CFastStringInt question;
    if (!file && !(descriptor && descriptor->Exists()))
        question =
            FormatArgs(Translated(u"The files of \"$<%1$>\" are not on this computer.\nBegin it anew?"), { pack.Name });
    else if (!others.empty())
        question = FormatArgs(Translated(u"\"$<%1$>\" has come from another computer, with other versions of these "
                                         u"files:\n%2Go on with yours? To have those, move yours away first."),
                              { pack.Name, ListNames(others) });
    if (!question.empty() && !co_await AskConsent(m_Dialogs, { .Message = question })) co_return;
    if (descriptor && !former.UnpackMissing()) {
        co_await ShowMessage(m_Dialogs, FormatArgs(Translated(u"Could not unpack \"$<%1$>\"."), { pack.Name }));
        co_return;
    }
    const std::vector<CSystemFid*> files = former.ListFiles();
    ResetPackInfo();
    ExistingPackId = pack.Id;
    m_Contents.Desc.Name = pack.Name;
    m_Contents.Desc.Desc = pack.Comment;
    m_Contents.Desc.Url = pack.Url;
    m_FormerPack = file;
    if (!descriptor)
        for (CSystemFid* const each : files) m_Contents.Extra.Add(each, false, true);
    m_Stored = { m_Contents.Desc, m_Contents.Extra };
    if (descriptor) SetTitleById(title);
    if (descriptor && !files.empty()) {
        AddContent(*m_App, files); // maps know their blocks by name
        co_await ListContents();
        for (CSystemFid* const each : files) // what only a folder has brought at the other computer
            if (!m_Contents.OfTitle.Holds(*each) && !m_Needed.Holds(*each)) m_Contents.Extra.Add(each, false, true);
        if (UpdateTitleDescription() && others.empty()) NoteFilesAreHere(*file, *descriptor);
    }
    SetControlText(FindControl("CardOk"), Translated(u"Update"));
    if (!descriptor && file && std::ranges::find(files, file.Get()) != files.end())
        PackInfo_EditContents(); // he sees that it is made of the old pack, not of the file that he works on
    else
        ShowFrames({ "FramePackInfo" });
}

// For all others, a new pack with the name of one that he has published is that one.
CMwRoutineOf<bool> CGameEditorPacks::MayReplace(CMwNodRef<CSystemFid> file)
{
    // One that he has cancelled may have got there.
    if (!m_AreExistingKnown && !co_await AskForExistingPacks()) co_return false;
    const SDrovaTitleDesc& desc = m_Contents.Desc;
    const auto same = std::ranges::find_if(m_Existing, [&](const SExistingPack& pack) {
        return pack.TitleId == desc.Id.GetText(true) &&
               (desc.Id.IsAssigned() || EqualsNoCase(GetFileName(pack.Name), GetFileName(desc.Name)));
    });
    if (ExistingPackId.empty() && same != m_Existing.end()) {
        const CFastStringInt question =
            FormatArgs(Translated(u"You have already published \"$<%1$>\".\nReplace it?"), { same->Name });
        if (!co_await AskConsent(m_Dialogs, { .Message = question, .Yes = u"Overwrite", .No = u"Cancel" }))
            co_return false;
        ExistingPackId = same->Id;
        m_FormerPack = FindPackFile(*same);
        SetControlText(FindControl("CardOk"), Translated(u"Update"));
        co_await ListContents(); // none of them is from another pack now
    }
    co_return IsFormerVersion(*file) || co_await MayOverwrite(m_Dialogs, file, file->FileName);
}
