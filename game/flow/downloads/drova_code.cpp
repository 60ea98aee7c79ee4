/*
 * Works through the actions of a Drova code one at a time, in document order, inside a single
 * coroutine. A table maps the kind of an action to a handler, and a handler that returns false has
 * failed, upon which the player is asked whether to go on. The handlers share one `SRun`, which
 * lives as long as the whole run. What would leave the menus, such as playing a map or joining a
 * server, is not started here: it is appended to the app's pending actions, and the menus are
 * resumed once the list has ended. Handlers that install a file are wrapped so that a refused file
 * gives way to the former one.
 */
#include "game/flow/downloads/drova_code.h"

#include "core/text/format.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/links.h"
#include "game/application/translated.h"
#include "game/flow/account/friends.h"
#include "game/flow/downloads/install.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

namespace {

using FDownloads = CMwNodRef<CGameDownloads>;
// Lives in the frame of `ProcessDrovaCodeActionsList`. The handlers may keep a reference to it
// across their waits, because the list awaits each handler before it goes on.
struct SRun {
    FDownloads Downloads;
    // Initialised from `Downloads`, so it has to stay declared after it, and `Downloads` must not
    // be null.
    CGameCtnApp& App = Downloads->App;
    bool HasSeveralMaps = false;
    bool HasQueued = false; // an action waits until the menus can start it
    u32 MessageCount = 0;
};
using EKind = SDrovaCodeAction::EKind;
using EPending = SGamePendingAction::EKind;

// Downloads the file of an action. If there is a former file, it stays until the new one has come completely.
CMwRoutineOf<bool> Download(SRun& run, const SDrovaCodeAction& action)
{
    // An action without a file counts as failed, so the player is asked whether to go on.
    if (!action.File) co_return false;
    const SGameDownloadResult end = co_await run.Downloads->DownloadFile(
        action.File, { .Url = action.Url, .Restrictions = action.Restrictions }, action.Name, 0, false);
    co_return end.IsOk;
}

// Appends at the end, so that several queued actions keep the order of the document.
void Queue(SRun& run, SGamePendingAction action)
{
    run.App.PendingDrovaCodeActions.push_back(std::move(action));
    run.HasQueued = true;
}

CMwRoutineOf<bool> ShowMessageOf(SRun& run, const SDrovaCodeAction& action)
{
    // How many messages are shown at most. Nobody reads more, and the player can do nothing else while they are shown.
    constexpr u32 kMax = 10;
    // The counter also rises for messages that are not shown. The tenth message still appears; the
    // eleventh is skipped, but counts as done, so it raises no question.
    if (++run.MessageCount <= kMax) co_await ShowMessage(run.App.BasicDialogs, action.Message);
    co_return true;
}

// Brings back the file that a download has replaced, if the new one is not installed.
class CReplacement {
public:
    // Copies the former file before the download begins, as the download writes to the same place.
    // The path is kept as text, so that the destructor can restore the file without asking
    // `m_File` for it.
    CReplacement(CSystemFid& file, const CFastStringInt& cache) : m_File(&file), m_Path(file.GetFullFileName())
    {
        // Without a former file, `m_Former` stays empty and `MayBegin` stays true: the download
        // may start, and a refused file is just deleted.
        if (!file.Exists()) return;
        m_Former = CreateTempFileName(cache, "former");
        // If there is no temporary name or the copy fails, the download must not begin, because
        // the former file could not be brought back.
        MayBegin = !m_Former.empty() && CopyFileEnsuringFolder(m_Path, m_Former, false);
    }
    // A second object with the same paths would restore and remove the same copy twice.
    CReplacement(const CReplacement&) = delete;
    ~CReplacement()
    {
        // Moving the former file back also replaces the refused one. If there is none, the refused
        // file is deleted, so that it does not stay under a name that the game may look up.
        if (IsRefused && (m_Former.empty() || !MoveFileEnsuringFolder(m_Former, m_Path))) DeleteFileAndForget(*m_File);
        // Removes the copy if it was not needed, which is so after an accepted file and after a
        // failed download.
        if (!m_Former.empty()) RemoveFile(m_Former);
    }

    bool MayBegin = true; // false if the former file could not be copied
    bool IsRefused = false;

private:
    const CMwNodRef<CSystemFid> m_File;
    const CFastStringInt m_Path;
    CFastStringInt m_Former;
};

// `Install` is a template argument, so that each instance has the plain signature that the handler
// table needs. The steps are copy, download, install; the destructor of `file` then decides which
// version stays.
template <CMwRoutineOf<bool> (*Install)(SRun&, const SDrovaCodeAction&)>
CMwRoutineOf<bool> DownloadAnd(SRun& run, const SDrovaCodeAction& action)
{
    if (!action.File) co_return false;
    // The temporary copy goes to the cache folder or, if there is none, next to the file itself.
    const CSystemFids& cache = run.App.CacheFolder ? *run.App.CacheFolder : *action.File->Folder;
    CReplacement file(*action.File, cache.GetFullDirName());
    // If this returns, `IsRefused` is still false, so the destructor only drops the copy and does
    // not touch the file.
    if (!file.MayBegin || !co_await Download(run, action)) co_return false;
    // `IsRefused` is set before the installation, so that the file also counts as refused if the game ends meanwhile.
    file.IsRefused = true;
    file.IsRefused = !co_await Install(run, action);
    co_return !file.IsRefused;
}

// Downloads the light map of a map, so that its shadows need not be computed. The map can be played without it, too.
CMwRoutine FetchLightMap(SRun& run, const SDrovaCodeAction& action, CMwNodRef<CSystemFid> map)
{
    // Has no result to pass on: a light map that is absent or fails to download does not make the
    // action fail.
    if (!action.LightMapFile) co_return;
    const SGameDownloadResult end = co_await run.Downloads->DownloadFile(
        action.LightMapFile, { .Url = action.LightMapUrl, .Restrictions = action.Restrictions },
        action.Name + u" LightMap", 0, false);
    // The installation checks that the light map belongs to this map, and removes the downloaded
    // file in either case.
    if (end.IsOk) InstallLightMapFile(run.App, *map, *action.LightMapFile);
}

CMwRoutineOf<bool> InstallMap(SRun& run, const SDrovaCodeAction& action)
{
    // Has to come before the installation, which moves the map away and deletes `action.File`. The
    // light map can only be compared with a map that can still be loaded.
    co_await FetchLightMap(run, action, action.File);
    // `InstallDownloadedMap` appends to the pending actions itself, not through `Queue`, if the
    // player wants to play at once. The changed size tells this run about it.
    const size_t queued = run.App.PendingDrovaCodeActions.size();
    const bool isInstalled = co_await InstallDownloadedMap(
        run.App, { .File = action.File, .Folder = action.Folder, .AsksToPlay = !run.HasSeveralMaps });
    // `|=` keeps the mark that an earlier action has set.
    run.HasQueued |= run.App.PendingDrovaCodeActions.size() != queued;
    co_return isInstalled;
}
// Passes on the routine of the installer without being a coroutine itself; the caller awaits it.
CMwRoutineOf<bool> InstallReplay(SRun& run, const SDrovaCodeAction& action)
{
    return InstallDownloadedReplay(run.App, action.File);
}
CMwRoutineOf<bool> InstallSkin(SRun& run, const SDrovaCodeAction& action)
{
    return InstallDownloadedSkin(run.App, action.File, action.Url);
}
CMwRoutineOf<bool> InstallMacroblock(SRun& run, const SDrovaCodeAction& action)
{
    co_return AddMacroblockToCatalog(run.App, *action.File);
}

// Looks for the map by its uid among the known maps first, and downloads it only if the player has
// no file of it. The file in `action.File` is thus used only in the second case.
CMwRoutineOf<bool> PlayMap(SRun& run, const SDrovaCodeAction& action)
{
    const CGameCtnChallengeInfo* const known = MapInfoCache().FindByUidText(action.Uid);
    const CMwNodRef<CSystemFid> local = known ? known->GetFid() : nullptr;
    if (!local && !co_await Download(run, action)) co_return false;
    const CMwNodRef<CSystemFid> map = local ? local : action.File;
    // Done for a local map too, as it may still lack its shadows.
    co_await FetchLightMap(run, action, map);
    const SDrovaCodeAction::SOfficialServer& records = action.OfficialServer;
    // The kind tells the player's own map from one that was just downloaded. The entries of
    // `Texts` and `Wides` have no names, so their order must match what the reader of the queue
    // expects.
    Queue(run, { .Kind = local ? EPending::PlayMap : EPending::PlayDownloadedMap,
                 .ReopensDrovalinkBrowser = 1,
                 .Texts = { records.UploadUrl, records.LadderUrl, records.StartUrl, records.StopUrl, records.AdSuffix },
                 .Wides = { map->GetFullFileName(), records.Name } });
    co_return true;
}

// Playing and viewing differ only in the queued kind. The replay is not added to the user's files
// here; the queue gets the path of the downloaded file.
template <EPending Kind> CMwRoutineOf<bool> ShowReplay(SRun& run, const SDrovaCodeAction& action)
{
    if (!co_await Download(run, action)) co_return false;
    Queue(run, { .Kind = Kind, .ReopensDrovalinkBrowser = 1, .Wides = { action.File->GetFullFileName() } });
    co_return true;
}

CMwRoutineOf<bool> GetSkin(SRun& run, const SDrovaCodeAction& action)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    const CMwNodRef<CSystemPackDesc> desc =
        &PreferUrlToOwnFile(run.App, packs.GetPackDescForNameAndUrl(action.FileName, action.Url), action.Url);
    // The skin is already there, so the action is done without a download.
    if (desc->GetFid()) co_return true;
    // The download below gets no restrictions of its own, so the ban on private addresses has to
    // be put into `desc` before it starts.
    desc->MayUrlBeInPrivateNetwork = !action.Restrictions.NoPrivateAddress;
    const SGameDownloadResult end = co_await run.Downloads->DownloadOrUpdatePackDesc(desc, action.Name, 0, {});
    // The address is only stored for a skin that now has a file, and only if the action names one.
    if (end.IsOk && desc->GetFid() && !action.Url.empty()) SaveLocator(*desc, action.Url);
    co_return end.IsOk;
}

// Serves three kinds. The role is the distance of the kind from `JoinServer`, added to `Player`:
// `JoinServer` gives distance 0 and so `Player`, and a kind 1 further on gives the role after
// `Player`. The join kinds must therefore stand in the same order as the roles.
CMwRoutineOf<bool> JoinServer(SRun& run, const SDrovaCodeAction& action)
{
    // The login takes precedence over the address. If both are empty, nothing is queued, yet the
    // action counts as done.
    const CFastString& server = action.Login.empty() ? action.Ip : action.Login;
    if (!server.empty())
        Queue(run, { .Kind = EPending::Join,
                     .ReopensDrovalinkBrowser = 1,
                     .Server = { .Kind = SGameServerRequest::Join,
                                 .IsLan = false,
                                 .Server = server,
                                 .Password = action.Password,
                                 .Role = EGameRole(action.Kind - EKind::JoinServer + u32(EGameRole::Player)),
                                 .SkipsRoleQuestion = false } });
    co_return true;
}

CMwRoutineOf<bool> AddBuddy(SRun& run, const SDrovaCodeAction& action)
{
    return BuddyDoAndTell(run.App, action.Login, EBuddyAction::Add);
}
CMwRoutineOf<bool> InviteBuddy(SRun& run, const SDrovaCodeAction& action)
{
    return BuddyDoAndTell(run.App, action.EMail, EBuddyAction::Invite);
}
CMwRoutineOf<bool> AddFavourite(SRun& run, const SDrovaCodeAction& action)
{
    return FavouriteAddOrRemove(run.App, action.Login, true);
}
CMwRoutineOf<bool> Goto(SRun& run, const SDrovaCodeAction& action)
{
    run.App.LinkHandler->OpenLink(action.Link, CGameLinkHandler::Page);
    co_return true;
}

CMwRoutineOf<bool> InstallPack(SRun& run, const SDrovaCodeAction& action)
{
    // If nobody has set `MountPack`, the result is false, and `DownloadAnd` brings back the former
    // file.
    const auto& mount = run.Downloads->MountPack;
    co_return mount ? mount(*action.File) : false;
}

// A kind without an entry is treated like a failed action. `IsInstalling` marks the entries that
// run only with the permission to install.
constexpr struct SHandler {
    EKind Kind;
    CMwRoutineOf<bool> (*Run)(SRun& run, const SDrovaCodeAction& action);
    bool IsInstalling = false;
} kHandlers[] = {
    { EKind::ShowMessage, ShowMessageOf },
    { EKind::InstallMap, DownloadAnd<InstallMap>, true },
    { EKind::InstallReplay, DownloadAnd<InstallReplay>, true },
    { EKind::InstallSkin, DownloadAnd<InstallSkin>, true },
    { EKind::PlayMap, PlayMap },
    { EKind::PlayReplay, ShowReplay<EPending::PlayReplay> },
    { EKind::ViewReplay, ShowReplay<EPending::ViewReplay> },
    { EKind::GetSkin, GetSkin },
    { EKind::JoinServer, JoinServer },
    { EKind::JoinAsSpectator, JoinServer },
    { EKind::JoinAsReferee, JoinServer },
    { EKind::AddBuddy, AddBuddy },
    { EKind::InviteBuddy, InviteBuddy },
    { EKind::Goto, Goto },
    { EKind::AddFavourite, AddFavourite },
    { EKind::InstallPack, DownloadAnd<InstallPack>, true },
    { EKind::InstallMacroblock, DownloadAnd<InstallMacroblock>, true },
    { EKind::InstallScript, Download, true },
};

bool IsLetter(const SDrovaCodeAction& action)
{
    return action.Kind == EKind::AddBuddy || action.Kind == EKind::InviteBuddy;
}

// Collects the receivers of all letters in the document, so that one question covers them all.
// `code` is only read before the routine is returned, which gets the list by move.
CMwRoutineOf<bool> MaySendLetters(CGameCtnApp& app, const SDrovaCode& code)
{
    std::vector<CFastString> receivers;
    for (const SDrovaCodeAction& action : code.Actions)
        if (IsLetter(action)) receivers.push_back(action.Kind == EKind::AddBuddy ? action.Login : action.EMail);
    return AskBeforeInviting(app, std::move(receivers));
}

// Keeps the menus from starting a queued action while the document can still queue others.
class CBusyMark {
public:
    // The mark is set back by the destructor, so also if the routine is destroyed in the middle of
    // a wait. The app is held by a link, which is checked then because the app may be gone.
    explicit CBusyMark(CGameCtnApp& app) : m_App(&app) { app.DrovaCodeIdle = false; }
    CBusyMark(const CBusyMark&) = delete;
    ~CBusyMark()
    {
        if (m_App) m_App->DrovaCodeIdle = true;
    }

private:
    const CMwNodLink<CGameCtnApp> m_App;
};

} // namespace

// Takes its arguments by value, because they must outlive every wait: the handlers hold references
// to the actions inside `code`.
CMwRoutine ProcessDrovaCodeActionsList(FDownloads downloads, SDrovaCode code, bool mayInstall)
{
    SRun run = { .Downloads = downloads, .HasSeveralMaps = code.HasSeveralMaps };
    const CGameMasterServer& server = downloads->Server;
    // Decided once before the first action, so a connection that changes during the run does not
    // alter what it may do.
    mayInstall = mayInstall && server.IsConnected && server.HasFeature("Drovacodes");
    {
        // The block ends before the menus are resumed, so that they find `DrovaCodeIdle` true
        // again and can start what is queued.
        const CBusyMark busy(run.App);
        bool isStopped = false;
        // Empty until the first letter comes up, so a document without letters asks nothing, and
        // the first answer holds for the later ones.
        std::optional<bool> maySendLetters;
        for (size_t i = 0; i < code.Actions.size() && !isStopped; ++i) {
            const SDrovaCodeAction& action = code.Actions[i];
            if (IsLetter(action) && !maySendLetters) maySendLetters = co_await MaySendLetters(run.App, code);
            // A letter that the player has declined is skipped. It is no failure, so no further
            // question follows.
            if (IsLetter(action) && !*maySendLetters) continue;
            const auto handler = std::ranges::find(kHandlers, action.Kind, &SHandler::Kind);
            // An unknown kind and a forbidden installation both fall through to the question
            // below, like a handler that returned false.
            const bool isAllowed = handler != std::end(kHandlers) && (mayInstall || !handler->IsInstalling);
            if (isAllowed && co_await handler->Run(run, action)) continue;
            const CFastStringInt question = Translated(u"Do you want to complete the execution of the DrovaCode?");
            // After the last action there is nothing left to go on with, so the run stops without
            // asking. With 3 actions, a failure at `i` = 2 gives 3 == 3 and stops; at `i` = 1 the
            // player is asked.
            isStopped = i + 1 == code.Actions.size() || !co_await AskYesNo(run.App.BasicDialogs, { question });
        }
        // Also reached by an empty list, and by a run in which the player went on after a failure
        // and the last action did not fail.
        if (!isStopped && !code.NoConfirmation)
            co_await ShowMessage(run.App.BasicDialogs, Translated(u"DrovaCode complete"));
    }
    // Also done after a stop: what was queued before it is still started.
    if (run.HasQueued && run.App.Menus) run.App.Menus->ResumeMenus();
}

// Does nothing unless the session and its web resources exist already, so it has to be called
// after they are made.
void InstallDrovaCodeHandler(const CGameCtnApp& app)
{
    const auto* const session = GetSession(app);
    CGameWebResources* const web = session ? session->WebResources.Get() : nullptr;
    if (web)
        web->ProcessDrovaCodeActionsList = [web](SDrovaCode code, bool mayInstall) {
            // Reads `Downloads` when a document is opened, not when the handler is set. The
            // callback is stored in `web` itself, which is why it can hold a plain pointer to it.
            return ProcessDrovaCodeActionsList(web->Downloads, std::move(code), mayInstall);
        };
}
