// Creates a pack: writes it, registers it with the master server, and installs it. An older version stays installed
// until the new one is registered.
#include "core/text/format.h"
#include "game/application/content/skins.h"
#include "game/application/files.h"
#include "game/application/maps/load.h"
#include "game/application/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/asset_editors/packs/pack_files.h"
#include "game/map/lists/campaign.h"
#include "game/menus/dialog_answers.h"
#include "game/typed_name.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/font/text_state.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

struct CGameEditorPacks::SDestination {
    CMwNodRef<CSystemFid> File;
    CFastString UsageSubDir;
    bool IsForOneFolder = false; // the pack holds one skin or media file, and lies in the folder of that file
};

namespace {

// Uninstalls an older pack while the new file takes its place. If `IsInstalled` is set, the destructor installs the
// file that is there by then, be it the new or the old one.
class CPackAside {
public:
    CPackAside(CGameDrovaSphere& app, CSystemFid& file)
        : IsInstalled(app.Packs.Uninstall(file)), m_App(&app), m_File(&file)
    {
    }
    CPackAside(const CPackAside&) = delete;
    ~CPackAside()
    {
        if (IsInstalled && m_App) m_App->MountPack(*m_File);
    }

    bool IsInstalled;

private:
    const CMwNodLink<CGameDrovaSphere> m_App;
    const CMwNodRef<CSystemFid> m_File;
};

// A message that shows how far the creation of a pack has come. The player can cancel it.
class CCreationDialog {
public:
    explicit CCreationDialog(CGameDialogs& dialogs) : m_Dialogs(dialogs) {}

    void Say(const char16_t* message, float progress)
    {
        m_Shown.reset();
        m_Shown.emplace(m_Dialogs, m_Dialogs.DoWaitMessage({ Translated(message), true, Translated(u"Cancel") }));
        m_Shown->SetProgress(progress);
    }
    bool IsCancelled() const { return m_Shown && m_Shown->IsWaitCancelled(); }

private:
    CGameDialogs& m_Dialogs;
    std::optional<CShownDialog> m_Shown;
};

// Returns the result of the routine, or `ifCancelled` as soon as the player cancels.
template <class T>
CMwRoutineOf<T> RunUntilCancelled(const CCreationDialog* dialog, CMwRoutineOf<T> routine, T ifCancelled)
{
    while (routine.Resume()) {
        co_await NextFrame();
        if (dialog->IsCancelled()) co_return ifCancelled;
    }
    co_return co_await std::move(routine);
}

// Returns an error without a text if the player cancels.
CMwRoutineOf<SGameMasterResult> Ask(const CCreationDialog* dialog, CGameMasterServer::FRequest request)
{
    return RunUntilCancelled(dialog, AskMasterServer(request), { .Error = -1 });
}

struct SRegistered {
    SGameMasterResult End = { .Error = -1 };
    CFastStringInt Message = {};
};
CMwRoutineOf<SRegistered> Register(CCreationDialog* dialog, const SPackRegistration* pack)
{
    dialog->Say(u"Please wait, registering pack...", 0.9f);
    const auto request = RegisterPackage(*pack);
    SGameMasterResult end = co_await Ask(dialog, request.Get());
    const auto followUp = GetPackageRegistration(request->Answer);
    if (end) end = co_await Ask(dialog, followUp.Get());
    if (end && pack->CampaignMedals)
        end = co_await Ask(dialog, RegisterCampaign(pack->Pack.TitleId, *pack->CampaignMedals));
    co_return SRegistered{ end, followUp->Answer };
}

// Returns whether the file belongs into the impostor, the small pack that shows a title to players who do not have it.
bool IsForTitleStub(const CSystemFid& file, const CSystemFids* folder)
{
    constexpr std::u16string_view kNames[] = { u"DrovaSphereTitle.xml", u"contents.xml", u"PackImage.jpg",
                                               u"Logos.png" };
    return file.Folder == folder &&
           std::ranges::any_of(kNames, [&](auto name) { return EqualsNoCase(file.FileName, name); });
}

CFastString MakeTitleStub(const CPackFiles& files, CPlugFilePack::SHeader header, const CSystemFids* folder)
{
    constexpr u32 kMaxSize = 0x400000;
    const CTemporaryFile file(u"Impostor.Title.Pack.Kvz");
    const CMwNodRef<CPlugFilePack> pack = new CPlugFilePack;
    pack->Header = std::move(header);
    pack->Header.Flags |= CPlugFilePack::kIsTitleStub;
    if (!files.Write(*pack, *file.File, [=](const CSystemFid& each) { return IsForTitleStub(each, folder); }))
        return {};
    const std::unique_ptr<CClassicBuffer> written = file.File->OpenForReading();
    if (!written || written->GetSize() > kMaxSize) return {};
    CFastString bytes(written->GetSize(), '\0');
    return written->ReadAll(bytes.data(), u32(bytes.size())) ? bytes : CFastString();
}

} // namespace

CFastStringInt CGameEditorPacks::GetFileName(const CFastStringInt& packName)
{
    return PathSanitize(StripStyleCodes(packName), 0);
}

// Returns what is wrong with the pack, or an empty text if it can be made. Writes the descriptor, too, if the pack is a
// title.
CFastStringInt CGameEditorPacks::SaveTitleAndFindFault()
{
    const SDrovaTitleDesc& desc = m_Contents.Desc;
    if (m_Contents.OfTitle.Get().empty() &&
        std::ranges::none_of(m_Contents.Extra.Get(), [](auto& entry) { return entry.File->Exists(); }))
        return Translated(u"You need to select some data to include in the pack.");
    if (!IsLongEnough(desc.Name, 2) || GetFileName(desc.Name).empty())
        return Translated(u"You need to chose a name for the pack.");
    if (!GetIsTitlePack()) return {};
    if (const SResult updated = UpdateTitleDescription(); !updated)
        return Translated(u"Error: couldn't update title description.", updated.Why);
    const bool hasMaps = m_Contents.GeneratedCampaign && m_Contents.GeneratedCampaign->GetMapCount() != 0;
    return desc.SoloCampaignFolder.empty() || hasMaps ? u"" : Translated(u"Error: invalid campaign.");
}

CGameEditorPacks::SDestination CGameEditorPacks::FindDestination() const
{
    const SSystemStdFolders& folders = UserFolders();
    const CFastStringInt name = GetFileName(m_Contents.Desc.Name);
    CSystemFids& packs =
        CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(folders.GetPath(kPacksFolder));
    if (GetIsTitlePack()) return { packs.GetOrCreateFidByPath(name + u".Title.Pack.Kvz"), "TitlePack" };
    CPackContents packed = m_Contents.Extra;
    packed.DropMissing();
    const auto& extra = packed.Get();
    if (extra.size() == 1 && m_Contents.OfTitle.Get().empty() && m_Needed.Get().empty())
        for (const auto& [kind, ending] :
             { std::pair(kSkinsFolder, u".Skin.Pack.Kvz"), { kMediaFolder, u".Media.Pack.Kvz" } }) {
            CSystemFids& folder = *extra[0].File->Folder;
            CFastStringInt path;
            const CSystemFids* const ofKind = folders.GetFolder(SSystemStdFolders::kOfUser, kind);
            if (!ofKind || !ofKind->IsAncestorOrSelfOf(folder)) continue;
            folder.GetDirNameRelativeTo(*CSystemEngine::s_Instance->GetUserFolder(), &path);
            return { folder.GetOrCreateFidByPath(name + ending), ToUtf8(path), true };
        }
    return { packs.GetOrCreateFidByPath(name + u".Pack.Kvz"), "" };
}

bool CGameEditorPacks::CollectExistingFiles(const SDestination& destination, CPackFiles* files) const
{
    for (const CPackContents* const contents : { &m_Contents.OfTitle, &m_Contents.Extra, &m_Needed })
        for (const CPackContents::SEntry& entry : contents->Get()) {
            if (contents != &m_Contents.OfTitle && m_Contents.OfTitle.Holds(*entry.File)) continue;
            // Missing files are left out; the list of contents on the card names them.
            if (!entry.File->Exists()) continue;
            CFastStringInt name = entry.File->FileName;
            if (!destination.IsForOneFolder) entry.File->GetRelativePath(*entry.BaseFolder, &name);
            if (!files->Add(*entry.File, name, destination.IsForOneFolder)) return false;
        }
    if (!m_Contents.GeneratedCampaign) return true;
    CClassicBufferMemory campaign;
    return CSystemArchiveNod::SaveNodToBuffer(campaign, *m_Contents.GeneratedCampaign) &&
           files->AddContent(campaign.Bytes, m_Contents.GeneratedCampaignFile->FileName);
}

// `publishedId` is the id of the pack that is replaced, or empty.
SResult CGameEditorPacks::WritePack(const CFastString& publishedId, const SDestination& destination,
                                    const CPackFiles& files, CSystemFid& target, SPackRegistration* registration) const
{
    const SDrovaTitleDesc& desc = m_Contents.Desc;
    const SGameCtnAuthorInfo author = GetAuthorIdentity(*m_App);
    const CMwNodRef<CPlugFilePack> pack = new CPlugFilePack;
    pack->Header = { .CreationDate = CurrentFileTime(),
                     .AuthorLogin = author.Login,
                     .AuthorNickName = author.NickName,
                     .AuthorZone = author.ZonePath,
                     .Comment = desc.Desc,
                     .Url = desc.Url,
                     .UsageSubDir = destination.UsageSubDir,
                     .TitleId = desc.Id.GetText(true) };
    pack->IncludedPacks = m_IncludedPacks;
    if (SResult written = files.Write(*pack, target); !written) return written;
    *registration = {
        .Pack = { publishedId, pack->Header.TitleId, desc.Name, desc.Desc, desc.Url },
        .BaseTitleId = desc.BaseId.GetText(true),
        .FileName = destination.File->FileName,
        .FileDigest = ComputeFileDigest(target),
        .PackChecksum = pack->Checksum,
        .TitleStubPackBytes =
            GetIsTitlePack() ? MakeTitleStub(files, pack->Header, m_DescriptorFile->Folder) : CFastString(),
        .IncludedPacks = pack->IncludedPacks,
        .CampaignMedals = m_Contents.GeneratedCampaign ? std::optional(desc.Medals) : std::nullopt,
    };
    return {};
}

CMwRoutine CGameEditorPacks::DoCreatePack()
{
    if (CFastStringInt fault = SaveTitleAndFindFault(); !fault.empty()) {
        co_await ShowMessage(m_Dialogs, std::move(fault));
        co_return;
    }
    // Asks the master server which packs exist, unless this is known. It is unknown after a registration that failed or
    // was cancelled, because the master server may have registered the pack all the same.
    if (!m_AreExistingUpToDate && !co_await AskForExistingPacks()) co_return;
    const SExistingPack published = FindPublishedToReplace();
    const SDestination destination = FindDestination();
    std::optional<CCreationDialog> dialog(std::in_place, *m_Dialogs);
    dialog->Say(u"Please wait, creating pack...", 0.1f);
    co_await NextFrame();
    CPackFiles files;
    const bool areRead = CollectExistingFiles(destination, &files) && !files.IsEmpty();
    if (areRead && !published.Id.empty() &&
        !co_await RunUntilCancelled(&*dialog, ConfirmReplacePack(published, files), false))
        co_return;
    if (!ReadIfVersionOf(published, *destination.File) &&
        !co_await ConfirmOverwrite(m_Dialogs, destination.File, destination.File->FileName))
        co_return;
    co_await NextFrame(); // after a question, the next frame shows the wait message again
    if (dialog->IsCancelled()) co_return;
    const CTemporaryFile written(u"Pack.Kvz");
    SPackRegistration pack;
    SResult made = { u"One of its files cannot be read" };
    if (areRead) made = WritePack(published.Id, destination, files, *written.File, &pack);
    SRegistered registered;
    if (made) {
        m_AreExistingUpToDate = false;
        registered = co_await Register(&*dialog, &pack);
    }

    // The old pack is only set aside now, because the new one may take files from it.
    std::optional<CPackAside> former;
    if (registered.End) {
        former.emplace(*m_App, *destination.File);
        made = MoveFileEnsuringFolder(written.File->GetFullFileName(), destination.File->GetFullFileName());
    }
    const bool isMade = registered.End && made;
    const bool isCancelled = dialog->IsCancelled();
    dialog.reset();
    if (isMade && destination.IsForOneFolder)
        InstallSkinFile(*m_App, *destination.File);
    else if (isMade)
        former->IsInstalled = true;
    former.reset();
    const CFastStringInt& fault = registered.End.Text;
    if (isMade) {
        CFastStringInt message =
            registered.Message.empty() ? Translated(u"Pack successfully registered") : registered.Message;
        // The author may not have opened the list of what the pack needs, which warns if something is missing. So this
        // message warns, too.
        if (Contents_IncludedContents.starts_with(kIncomplete)) message += u'\n' + CFastStringInt(kIncomplete);
        StartNewPack();
        co_await AskForExistingPacks();
        co_await ShowMessage(m_Dialogs, message);
    } else if (!isCancelled)
        co_await ShowMessage(m_Dialogs, fault.empty()
                                            ? Translated(u"Pack creation failed.", made.Why)
                                            : FormatArgs(Translated(u"Unable to register pack: %1\n"), { fault }));
}
