#include "game/flow/titles/load.h"

#include "core/text/format.h"
#include "game/application/content/caches.h"
#include "game/application/content/catalog.h"
#include "game/application/content/media.h"
#include "game/application/content/scripts.h"
#include "game/application/content/start_up.h"
#include "game/application/flow.h"
#include "game/application/maps/map_facts.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/title_core.h"
#include "game/application/translated.h"
#include "game/flow/account/online_profile.h"
#include "game/flow/main_loop.h"
#include "game/flow/online.h"
#include "game/flow/titles/install.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/menu_look.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/session/drova_sphere_network.h"
#include "game/session/wait.h"
#include "game/user_folders.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/packs/pack_manager.h"

#include <algorithm>
#include <unordered_set>

// What changes with the loaded title, part by part. `title` is null when a title is unloaded.

static void ChangeCore(CGameDrovaSphere& app, CGameDrovaTitle* title)
{
    CMwNod* const nod = title ? title->TitleCoreFid.GetOrLoadNod() : nullptr;
    const CMwNodRef<CGameDrovaTitleCore> core = NodAs<CGameDrovaTitleCore>(nod);
    if (core != app.LoadedCore) {
        if (core) core->Attach(app);
        if (const auto former = std::exchange(app.LoadedCore, core)) former->Detach(app);
    }
    if (CGameMasterServer* const server = app.Game.MasterServer.Get())
        server->TitleNetwork = core ? core->NameForMasterServer : CFastString();
    if (auto* const network = dynamic_cast<CGameDrovaSphereNetwork*>(app.Network.Nod())) {
        network->TitleModule = core ? core->GetTitleModule() : nullptr;
        network->LastRaceReplay = {}; // it would be saved as a replay of the new title
    }
}

// Makes the catalogue offer the environments of the title. Returns the first one.
static CMwId ChangeCollections(CGameDrovaSphere& app, const CGameDrovaTitle* title)
{
    for (const auto& chapter : app.GlobalCatalog->Chapters)
        if (chapter->CollectionFid) chapter->Unlocked = !title && !chapter->Header.NeedUnlock;
    const auto offer = [&app](const CGameDrovaTitle::FileRef& file) {
        if (!file.Fid) return CMwId();
        // The catalogue may know the environment already, but there may be new items.
        if (file.Fid->Exists()) AddOrRefreshCollectionChapter(app, file.Fid.Get());
        CGameCtnChapter* const chapter = app.GlobalCatalog->FindChapterByCollectionFid(file.Fid.Get());
        if (chapter) chapter->Unlocked = true;
        return chapter ? chapter->CollectionId : CMwId();
    };
    app.GlobalCatalog->CommonCollectionId = app.LoadedCore ? offer(app.LoadedCore->CollectionCommonFid) : CMwId();
    CMwId first;
    for (u32 i = 0; title && i < title->CollectionFids.size(); ++i)
        if (const CMwId id = offer(title->CollectionFids[i]); !first.IsAssigned()) first = id;
    app.Game.DefaultVehicle = title ? title->VehicleIdent : SGameCtnIdentifier();
    const CMwId ofVehicles = app.Game.DefaultVehicle.Collection;
    if (ofVehicles.IsAssigned())
        if (CGameCtnChapter* const chapter = app.GlobalCatalog->FindChapterByCollection(ofVehicles))
            chapter->Unlocked = true;
    return first;
}

// Sets the Kind of each map of a former campaign back to what the map's file says, unless another campaign has this
// map, too.
static void ReleaseMaps(const CGameDrovaSphere& app, const CGameCtnCampaign& campaign)
{
    for (const auto& group : campaign.ChallengeGroups)
        for (const auto& map : group->Maps)
            if (map->Kind == EMapKind::Campaign && !IsChallengeInCampaigns(app, map.Get())) map->ResetCampaignKind();
}

static void ChangeCampaign(CGameDrovaSphere& app, CGameDrovaTitle* title)
{
    const CMwNodRef<CGameCtnCampaign> former = app.TitleCampaign;
    if (app.TitleCampaign) std::erase(app.OfficialCampaigns, app.TitleCampaign);
    // The campaign of the title is about to change, so it cannot stay the current one.
    if (app.CurrentCampaign == app.TitleCampaign) app.CurrentCampaign = nullptr;
    app.TitleCampaign = !title ? nullptr : app.CampaignOverride ? app.CampaignOverride : title->GeneratedCampaign;
    CSystemFid* const file = title && !app.TitleCampaign ? title->SoloCampaignFid.Fid.Get() : nullptr;
    if (file && file->Exists()) app.TitleCampaign = LoadNodRefFromFid<CGameCtnCampaign>(*file);
    if (app.TitleCampaign) {
        app.TitleCampaign->IsInternal = true;
        app.TitleCampaign->LoadMaps(true);
    }
    SelectOfficialCampaigns(app, app.TitleCampaign.Get());
    if (former) ReleaseMaps(app, *former);
}

void SetStartupCampaign(CGameDrovaSphere& app, CSystemFid& file)
{
    const bool isThere = file.Exists();
    const auto campaign = isThere ? LoadNodRefFromFid<CGameCtnCampaign>(file) : nullptr;
    if (isThere && !campaign) return;
    app.CampaignOverride = campaign;
    if (!app.LoadedDrovaTitle) return;
    ChangeCampaign(app, app.LoadedDrovaTitle.Get());
    app.Scores->RefreshForTitle(); // the new campaign has other records
}

// Takes over the modes and the map type of the title. Each is known by the name of its script, without the folder
// "Modes\" or "MapTypes\" in which it lies.
static void ChangeScripts(CGameDrovaSphere& app, const CGameDrovaTitle* title)
{
    const auto getName = [&](const char16_t* context, CGameDrovaTitle::FileRef CGameDrovaTitle::*member) {
        const CSystemFid* const file = title ? (title->*member).Fid.Get() : nullptr;
        CFastStringInt path;
        if (!file || !UserFolders().GetFidRelativePath(*file, kScriptsFolder, &path)) return CFastStringInt();
        return GetScriptRelativeName(app, context, path, false).value_or(CFastStringInt());
    };
    app.SoloModeScriptName = getName(u"Modes", &CGameDrovaTitle::SoloModeFid);
    app.Flow->NetworkModeScriptName = getName(u"Modes", &CGameDrovaTitle::NetModeFid);
    app.Flow->SplitScreen.ModeScriptName = getName(u"Modes", &CGameDrovaTitle::SplitScreenModeFid);
    app.DefaultMapType = getName(u"MapTypes", &CGameDrovaTitle::EditorMapTypeFid);
    if (app.Menus) app.Menus->Part<CMapTypeDialog>().MapTypeSuggestedByTitle = app.DefaultMapType;
}

static void ChangeMod(CGameDrovaSphere& app, const CGameDrovaTitle* title, CMwId collection)
{
    app.TitleMapOverrides = nullptr;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!title || !title->ModFid.Fid || !collection.IsAssigned() || !packs) return;
    SGameCtnMapOverrides overrides;
    overrides.Mods.push_back({ collection, &packs->GetPackDescForFid(*title->ModFid.Fid) });
    app.TitleMapOverrides = std::make_shared<SGameCtnMapOverrides>(std::move(overrides));
}

static void ChangeMusics(CGameDrovaSphere& app, CGameDrovaTitle* title)
{
    auto& musics = app.Sounds->SlotZeroList;
    musics = {};
    for (u32 i = 0; title && i < title->MusicFids.size(); ++i)
        if (const auto music = NewMusic(title->MusicFids[i])) musics.Musics.push_back(music);
}

void MarkOfficialArticles(const CGameDrovaSphere& app)
{
    std::unordered_set<const CSystemFid*> ofTitle;
    for (const CSystemFid* const file : app.Packs.GetFilesInOpenTitle()) ofTitle.insert(file);
    const CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    for (const auto& chapter : app.GlobalCatalog->Chapters) {
        chapter->RemoveArticlesWithoutCollector();
        for (const auto& article : chapter->GetArticles()) {
            const CSystemFid* const file = article->CollectorFid ? &article->CollectorFid->GetMaster() : nullptr;
            article->IsAvailableForLoadedTile =
                file && (!app.LoadedDrovaTitle || !file->Folder || !user.IsAncestorOrSelfOf(*file->Folder) ||
                         ofTitle.contains(file));
        }
    }
}

void MakeTitleCurrent(CGameDrovaSphere& app, FTitle title)
{
    if (title == app.LoadedDrovaTitle) return;
    app.LoadedDrovaTitle = title;
    app.Game.Title = title.Get();
    ChangeCore(app, title.Get());
    const CMwId collection = ChangeCollections(app, title.Get());
    ChangeCampaign(app, title.Get());
    ChangeScripts(app, title.Get());
    ChangeMod(app, title.Get(), collection);
    ChangeMusics(app, title.Get());
    MarkOfficialArticles(app);
}

static void CloseTitlePack(CGameDrovaSphere& app, bool scansMedia)
{
    if (app.Packs.GetFilesInOpenTitle().empty()) return;
    const std::vector<CSystemFid*> back = app.Packs.GetFilesHiddenByTitle();
    // Keeps the files alive that the title has hidden, because their own packs may have been removed meanwhile.
    const std::vector<CMwNodRef<CSystemFid>> held(back.begin(), back.end());
    app.Packs.CloseTitle();
    if (app.IsQuitting()) return;
    WithdrawContent(app, back); // the lists may still describe the title's versions of these files
    DropGoneContent(app);
    AddCollectors(app, back);
    if (scansMedia) ScanUserMedia(app); // the title's media are gone, and media that it had hidden may be back
}

void UnloadTitle(CGameDrovaSphere& app, bool scansMedia)
{
    CloseTitlePack(app, scansMedia);
    if (!app.LoadedDrovaTitle) return;
    ApplyTitleMenuSkin(app, nullptr);
    MakeTitleCurrent(app, nullptr);
    if (const auto pack = std::exchange(app.NewPackOfTitle, {})) app.MountPack(*pack);
}

// Loading and unloading a title. The master server and the scores are told of both.

// Shows a message while a title is loaded or unloaded, unless this is a dedicated server, or other code shows a message
// already. When the program starts, the message about the loading content is there.
class CWaitMessage {
public:
    explicit CWaitMessage(const CGameDrovaSphere& app) : m_App(app) { Show(); }
    void Show()
    {
        const CGameDialogs::CAnswer& loading = m_App.Flow->ContentLoadingMessage;
        if (m_App.Game.IsDedicatedServer || CShownDialog::IsWaitCancelled(m_Answer)) return;
        m_Waited = {};
        if (!m_App.BasicDialogs->IsDialogShown())
            Show({});
        else if (loading && *loading == EDialogAnswer::None)
            m_Answer = loading;
    }
    void Hide() { m_Shown.reset(); }
    // To be called in each frame. "Cancel" goes on without the master server, which may not answer. The button comes
    // after a while, because the player may still press the key that has chosen the title, or answered another message.
    bool IsCancelled()
    {
        constexpr u32 kQuietTime = 5000; // ms
        if (!m_Shown || !IsSeen()) m_Waited = {};
        if (m_Waited.Get() >= kQuietTime && !m_HasCancel) {
            Hide(); // the dialog has to open anew, so that its new button gets the focus
            Show(Translated(u"Cancel"));
        }
        return CShownDialog::IsWaitCancelled(m_Answer);
    }

private:
    void Show(const CFastStringInt& cancel)
    {
        CGameDialogs& dialogs = *m_App.BasicDialogs;
        m_HasCancel = !cancel.empty();
        m_Answer = dialogs.DoWaitMessage({ .Message = Translated(u"Please wait..."), .Abort = cancel });
        m_Shown.emplace(dialogs, m_Answer);
    }
    bool IsSeen() const
    {
        const CGameDialogs& dialogs = *m_App.BasicDialogs;
        const CGameMenuFrame* const frame = dialogs.FindDialogFrame("FrameWaitMessage");
        return frame && dialogs.IsDialogShown() && dialogs.Dialogs->GetCurrentFrame() == frame;
    }

    const CGameDrovaSphere& m_App;
    CWaitTimer m_Waited;
    bool m_HasCancel = false;
    CGameDialogs::CAnswer m_Answer;
    std::optional<CShownDialog> m_Shown;
};

static CMwRoutine TearDown(CGameDrovaSphere& app, bool scansMedia, CWaitMessage& wait)
{
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    const CFastString title = app.LoadedDrovaTitle ? app.LoadedDrovaTitle->GetTitleId() : CFastString();
    app.Scores->CloseTitleDependents();
    {
        struct CUnload { // unloads the title also if this routine is destroyed while it waits
            ~CUnload() { UnloadTitle(App, ScansMedia); }
            CGameDrovaSphere& App;
            const bool ScansMedia;
        } unload{ app, scansMedia };
        CMwRoutine farewell = DisconnectFromTitle(app, title, 4); // also sends the medals of the title's campaign
        while (!wait.IsCancelled() && farewell.Resume()) co_await NextFrame();
    }
    app.Scores->ReleaseTitle();
    for (const auto& profile : app.PlayerProfiles) profile->BindTitle({});
    ApplyCurrentProfile(app);
    if (server) server->Title.clear();
}

CMwRoutine UnloadAndTeardownDrovaTitle(CGameDrovaSphere& app, bool scansMedia)
{
    CWaitMessage wait(app);
    co_await TearDown(app, scansMedia, wait);
}

CMwRoutineOf<bool> SetupDrovaTitle(CGameDrovaSphere& app, FTitle titleToLoad, std::function<bool()> isCancelled)
{
    if (app.LoadedDrovaTitle) co_return false;
    app.CampaignOverride = nullptr;
    const CFastString id = titleToLoad->GetTitleId();
    if (CGameMasterServer* const server = app.Game.MasterServer.Get()) server->Title = id;
    for (const auto& profile : app.PlayerProfiles) profile->BindTitle(id);
    app.Scores->SetUpTitle(id);
    if (titleToLoad == app.TestedTitle) co_return true;
    co_await GetTitleInfosFromInternet(app, isCancelled);
    app.Scores->StartUpdateLadderScores();
    co_return true;
}

// Returns the id of the base title that is missing here, or an unassigned id if no base title is missing. Without its
// base, a title could show its page in the menus, but no game.
static CMwId FindMissingBase(const CGameDrovaTitle& title)
{
    if (title.BaseTitle) return FindMissingBase(*title.BaseTitle);
    return title.Descriptor.BaseId == title.Id ? CMwId() : title.Descriptor.BaseId;
}

static CMwRoutineOf<bool> Load(CGameDrovaSphere& app, FTitle& title, bool asksForNewer)
{
    CWaitMessage wait(app);
    const STitleFiles files =
        co_await UpdateAndInstallFilesForTitle(app, title, app.Game.IsDedicatedServer, asksForNewer);
    if (!files.AreInstalled) co_return false;
    if (const CMwId base = FindMissingBase(*title); base.IsAssigned()) {
        wait.Hide();
        co_await Tell(app, u"This title isn't playable.\nIt is based on %1, which you don't have.",
                      CGameDrovaTitle::GetTitleDisplayText(base, app.DrovaTitles));
        co_return false;
    }
    MakeTitleCurrent(app, title);
    AddTitleContentToLists(app, files);
    if (!IsTitlePlayable(app)) {
        wait.Hide();
        co_await Tell(app, u"This title isn't playable.");
        co_return false;
    }
    app.Scores->RefreshForTitle();
    ApplyTitleMenuSkin(app, title.Get());
    co_await NextFrame();
    co_return true;
}

CMwRoutineOf<bool> LoadAndSetupDrovaTitle(CGameDrovaSphere& app, FTitle& title)
{
    const bool hasNewPack = bool(app.NewPackOfTitle);
    if (title == app.LoadedDrovaTitle && IsTitlePlayable(app) && !hasNewPack) co_return true;
    // Unloads the title unless loading has succeeded, even if this routine is destroyed while it waits.
    struct CUnlessLoaded {
        ~CUnlessLoaded()
        {
            if (IsLoaded) return;
            UnloadTitle(App, false);
            if (!App.IsQuitting()) ScanUserMedia(App);
        }
        CGameDrovaSphere& App;
        bool IsLoaded = false;
    } end{ app };
    CWaitMessage wait(app);
    // TearDown gets false, because the user's media are looked through later, when the new title is there.
    co_await TearDown(app, false, wait);
    if (const FTitle renewed = hasNewPack ? app.FindTitle(title->Id) : nullptr) title = renewed;
    co_await SetupDrovaTitle(app, title, [&wait] { return wait.IsCancelled(); });
    wait.Hide();
    end.IsLoaded = co_await Load(app, title, !wait.IsCancelled());
    if (end.IsLoaded) {
        // A new profile was just filled with default settings for this title. They are saved at once, because the
        // program may end at any time, and so that they do not replace what a player with the same profile chooses
        // meanwhile in another program.
        app.SaveCurrentProfile();
        co_return true;
    }
    wait.Show();
    co_await TearDown(app, false, wait);
    co_return false;
}

// Loads the title of a replay's map, or else a title that has the map's environment.
static CMwRoutineOf<CGameCtnApp::SLoadedTitle> LoadTitleOfMap(CGameDrovaSphere& app, CMwNodRef<CGameCtnChallenge> map)
{
    CGameCtnApp::SLoadedTitle end;
    if (!map) co_return end;
    FTitle title = map->TitleId.IsAssigned() ? app.FindTitle(map->TitleId) : nullptr;
    if (!title) title = FindTitleOfCollection(app, map->Identifier.Collection);
    if (!title) co_return end;
    end.Result = co_await LoadAndSetupDrovaTitle(app, title);
    end.Index = s32(std::ranges::find(app.DrovaTitles, title) - app.DrovaTitles.begin());
    co_return end;
}
CMwRoutineOf<CGameCtnApp::SLoadedTitle> CGameDrovaSphere::OnCmdLineReplay(CMwNodRef<CGameCtnChallenge> map)
{
    return LoadTitleOfMap(*this, std::move(map));
}
