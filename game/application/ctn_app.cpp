/*
 * Joins the modules of the game in one application object. The constructor fills global hooks
 * through which players, ghosts, clips and the pack manager call back into it, and the destructor
 * clears them. The class table says which members tools see and how the object is stored, with
 * ArchiveCampaigns for the official campaigns. The running map lives in m_Map, which SetChallenge
 * replaces and GetChallenge reads. The methods of CGameFlow in between tell the player about
 * failed saves and a lost sign-in, with coroutines that wait until no other dialog is open.
 */
#include "game/application/ctn_app.h"

#include "core/chunk_rows.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_random.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "game/application/avatars.h"
#include "game/application/clip_page.h"
#include "game/application/content/countries.h"
#include "game/application/content/start_up.h"
#include "game/application/flow.h"
#include "game/application/input_routing.h"
#include "game/application/links.h"
#include "game/application/maps/load_screen.h"
#include "game/application/maps/running_map.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/page_host.h"
#include "game/application/profiles/input_bindings.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/remote_control.h"
#include "game/application/settings.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/clips/block_services.h"
#include "game/local_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/document/challenge_script.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map/object_info.h"
#include "game/menus/dialog_answers.h"
#include "game/mobils/skinned_mobils.h"
#include "game/online/advertising/advertising.h"
#include "game/online/official_record.h"
#include "game/play_actions.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/profile/own_content.h"
#include "game/profile/profile.h"
#include "game/replays/scene_ghosts.h"
#include "game/user_folders.h"
#include "plug/engine.h"
#include "plug/file/file_text.h"
#include "plug/skin/game_skin.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"

// Steps over a list of files that only older programs use, or writes an empty one.
static void SkipOldFiles(CClassicArchive& archive)
{
    std::vector<FidNodRef<CMwNod>> files;
    DoList(archive, files);
}

// Returns the folder in which the stored paths of all campaigns begin. This is the folder above that of the first
// campaign, or the nearest one above it that contains all campaigns, but never one above `highest`.
static CMwNodRef<CSystemFids> FindCommonFolder(std::span<CSystemFid* const> files, CSystemFids& highest)
{
    const auto hasAll = [&](const CSystemFids& folder) {
        return std::ranges::all_of(files, [&](const auto* file) { return folder.IsAncestorOrSelfOf(*file->Folder); });
    };
    // Needs at least one file, and all files have to lie in or below `highest`. ArchiveCampaigns
    // sees to both. Otherwise, the walk upwards could miss `highest` and run past the topmost
    // folder.
    CSystemFids* folder = files[0]->Folder;
    // Starts one folder higher, so that the stored paths keep the name of the campaign's own
    // folder. For files in "Campaigns\White\" and "Campaigns\Green\", the walk starts and ends at
    // "Campaigns\", and the paths begin with "White\" and "Green\".
    if (folder != &highest) folder = folder->Parent;
    while (folder != &highest && !hasAll(*folder)) folder = folder->Parent;
    return folder;
}

void CGameCtnApp::ArchiveCampaigns(CClassicArchive& archive)
{
    CSystemFids* const data = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    CMwNodRef<CSystemFids> root; // the folder from which paths count; null: the data folder
    if (archive.IsWriting) {
        std::vector<CSystemFid*> files;
        for (const CMwNodRef<CGameCtnCampaign>& campaign : BaseOfficialCampaigns) {
            CSystemFid* const file = campaign ? campaign->Fid : nullptr;
            // Campaigns without a file, or with one outside of the data folder, are not written.
            // The count is therefore that of `files`, not that of BaseOfficialCampaigns.
            if (file && file->Folder && data && data->IsAncestorOrSelfOf(*file->Folder)) files.push_back(file);
        }
        // Without files, `root` stays null, and no path follows that would need it.
        if (!files.empty()) root = FindCommonFolder(files, *data);
        DoFields(archive, u32(files.size()));
        archive.DoFids(&root);
        for (const CSystemFid* file : files) {
            CFastStringInt path;
            file->GetRelativePath(*root, &path);
            archive.DoStringInt(&path);
        }
        return;
    }
    // Reads in the order in which the part above writes: the count, the root folder, then one path
    // for each campaign. A change to one part needs the same change in the other.
    archive.DoCount(&BaseOfficialCampaigns, sizeof(u32));
    archive.DoFids(&root);
    if (!root) root = data;
    for (CMwNodRef<CGameCtnCampaign>& campaign : BaseOfficialCampaigns) {
        const auto path = ReadField<CFastStringInt>(archive);
        CSystemFid* const file = root && !path.empty() ? root->GetFidByPath(path) : nullptr;
        // A campaign whose file is not found leaves a null entry in the list, so code that goes
        // through BaseOfficialCampaigns has to test for null, as the writing part does.
        campaign = file ? LoadNodRefFromFid<CGameCtnCampaign>(*file) : nullptr;
        // The mark is not part of what is stored here, so it is set again after each load. Chunk
        // 0x006, which reads the same list in another form, does this as well.
        if (campaign) campaign->IsInternal = true;
    }
}

// clang-format off
#define INFOS(name, target, list, ...) ROW(name, EMwParam(u8(EMwParam::Class) + 2), .Array = ArrayOps<CGameFid::List>, \
    .Slot = { ClassIdOf<target>, MwGetCounted }, .Access = kRead | kAdd | kRemove, GET(list), __VA_ARGS__)

// Members lists what tools can reach by name, and Chunks how the object is read and written.
// Chunks with kReadOnly take in data that is no longer saved; their rows have to consume exactly
// what such files contain, even if the values are dropped. Some rows read into a local copy first:
// 0x000 so that SetResources runs, and 0x007 so that a dedicated server reads the advertising but
// does not keep it.
MW_CLASS_TABLE(CGameCtnApp) = {
    .ClassId = 0x030D3000,
    .Factory = NewUnlessOneRuns<CGameCtnApp>,
    .Members = {
        VALUE(EGameCollection, VehicleCollectionId, .Access = kReadWrite | kNamedValuesOnly, GET(GetVehicleCollection), SET(SetVehicleCollection)),
        NODE(Resources, CGameResources, SET(SetResources)),
        NODE(Advertising, CGameAdvertising),
        NODE(Editor, CGameCtnEditor, .Access = kRead),
        NODE(Switcher, CGameSwitcher, .Access = kRead),
        NODE(CurrentPlayground, CGamePlayground, .Access = kRead),
        NODE(BaseOfficialCampaigns, CGameCtnCampaign, .Access = kReadWrite | kAdd | kRemove),
        NODE(BaseDynamicCampaigns, CGameCtnCampaign, .Access = kRead),
        NODE(OfficialCampaigns, CGameCtnCampaign, .Access = kReadWrite | kAdd | kRemove),
        NODE(DynamicCampaigns, CGameCtnCampaign, .Access = kRead),
        NODE(CurrentCampaign, CGameCtnCampaign, .Access = kRead),
        NODE(CollectionFids, CGameCtnCollection, .Access = kRead | kAdd | kRemove, ADD(AddCollection)),
        NODE(AdditionalSkinsFids, CMwNod, .Access = kRead | kAdd | kRemove, ADD(AddAdditionalSkin)),
        INFOS(ChallengeInfos, CGameCtnChallengeInfo, GetChallengeInfos, ADD(AddChallengeInfo), SUB(RemoveChallengeInfo)),
        INFOS(ReplayRecordInfos, CGameCtnReplayRecordInfo, GetReplayRecordInfos, SUB(RemoveReplayRecordInfo)),
        NODE(OfficialRecorder, CMwNod),
        NODE(CurrentOfficialRecord, CGameOfficialRecord),
        FIELD(MenuBackground_MustLoopIntro),
        VALUE(u32, MessagesCount, .Access = kRead, GET(GetMessagesCount)),
        NODE(GameCamera, CGameCamera, .Access = kRead),
        NODE(GameScene, CGameScene, .Access = kRead),
        VALUE(CGameCtnChallenge*, Challenge, GET(GetChallenge), SET(Keep)),
        VALUE(CFastStringInt, Money, .Access = kRead, GET(GetMoney)),
        NODE(PlayerProfiles, CGamePlayerProfile, .Access = kRead),
        VALUE(CGamePlayerProfile*, CurrentProfile, GET(GetCurrentProfile), SET(Keep)),
        NODE(GlobalCatalog, CGameCtnCatalog, .Access = kRead),
        FIELD(Network, .Target = ClassIdOf<CGameCtnNetwork>),
        FIELD(CanModifyWithoutInvalidate),
        NODE(DefaultCollectorVehicle, CGameCtnObjectInfo),
        VALUE(bool, StereoscopyEnable, GET(GetStereoscopyEnable), SET(SetStereoscopyEnable)),
        NODE(EditorModel, CMwNod, .Access = kRead),
    },
    .Chunks = {
        {0x0300500A, kReadOnly, STORES(it.VehicleCollection)},
        {0x000, kSaved, RUNS(
            auto resources = it.Resources;
            DoField(archive, resources);
            it.SetResources(resources.Nod()))},
        {0x001, kReadOnly, RUNS(SkipOldFiles(archive))},
        {0x002, kReadOnly, STORES(OldNod())},
        {0x003, kReadOnly, STORES(OldNods<2>())},
        {0x004, kReadOnly, STORES(OldNods<3>())},
        {0x005, kReadOnly, STORES(OldNods<4>())},
        {0x006, kReadOnly, RUNS(
            DoList(archive, it.BaseOfficialCampaigns);
            for (const auto& campaign : it.BaseOfficialCampaigns) if (campaign) campaign->IsInternal = true)},
        {0x007, kSaved, RUNS(
            auto advertising = it.Advertising;
            DoField(archive, advertising);
            if (!CPlugEngine::s_IsDedicatedServer) it.Advertising = advertising)},
        {0x008, kReadOnly, STORES(OldNod())},
        {0x009, kSaved, RUNS(
            DoField(archive, it.DefaultCollectorVehicle);
            if (!archive.IsWriting) it.ReadSkinRulesOfDefaultVehicle())},
        {0x00A, kReadOnly, RUNS(CMwNodRef<CPlugFileText>(new CPlugFileText)->Archive(archive))},
        {0x00B, kReadOnly, STORES(OldNod())},
        {0x00C, kSaved, RUNS(DoList(archive, it.CollectionFids); SkipOldFiles(archive))},
        {0x00D, kReadOnly, STORES(OldNod())},
        {0x00E, kSaved, STORES(it.MenuBackground_MustLoopIntro)},
        {0x00F, kSaved, RUNS(it.ArchiveCampaigns(archive))},
        {0x010, kSaved, RUNS(DoList(archive, it.AdditionalSkinsFids))},
        {0x011, kReadOnly, STORES(OldNod())},
        {0x012, kSaved, STORES(it.VehicleCollection)},
        {0x013, kSaved, STORES(FidNodRef<CMwNod>())},
    },
};
// clang-format on

// Reads from the header of the default vehicle's file which parts of the vehicle a skin may replace.
void CGameCtnApp::ReadSkinRulesOfDefaultVehicle()
{
    // Without a vehicle, or with one that has no file, there is no header to read, and nothing
    // changes. Chunk 0x009 calls this after reading, because only then is the vehicle known.
    CGameCtnObjectInfo* const vehicle = DefaultCollectorVehicle.Get();
    if (vehicle && vehicle->Fid) vehicle->Skin = CPlugGameSkin::LoadFromHeader(*vehicle->Fid);
}

CGameCtnApp::CGameCtnApp()
    : PageHost(new CGamePageHost(*this)), GlobalCatalog(new CGameCtnCatalog), Countries(new CGameCountries),
      MobilFactory(new CGameSkinnedMobils(DefaultCollectorVehicle)), OfficialRunTerms(new CGameOfficialRecorder),
      RemoteControl(new CGameRemoteControl(*this)), Scores(new CGameOnlineScores(*this)),
      Flow(std::make_shared<CGameFlow>(*this)), UndoStack(new SGameCtnChallengeUndoStack(*this))
{
    LoadProgress = new CGameCtnLoadProgress(*this);
    Game.Catalog = GlobalCatalog.Get();
    InputRouting->OnNewDevices = [this] { BindNewInputDevices(*this); };
    RegisterInputBindingSet(*this, { "PlaygroundCommonBase", "", 13, AddCommonPlayButtons, BindCommonPlayButtons });
    RegisterInputBindingSet(*this,
                            { "PlaygroundCommon", "PlaygroundCommonBase", 12, AddCommonPlayAxes, BindCommonPlayAxes });
    // These hooks are global and capture `this`, so they must not outlive the app. Whatever is
    // added here also has to be undone in the destructor.
    g_PlayerServices.FindBuiltInSkin = [this](const SGameCtnIdentifier& model, std::u16string_view name) {
        return Countries->FindSkinInCountries(name, model);
    };
    g_PlayerServices.FindZoneSkin = [this](const SGameCtnIdentifier& model, std::u16string_view zonePath) {
        return Countries->FindCountrySkin(zonePath, model);
    };
    g_PlayerServices.FindZoneAvatar = [this](std::u16string_view zonePath) {
        const SGameCountry* const country = Countries->FindCountry(zonePath);
        return country ? country->Avatar.Get() : nullptr;
    };
    g_PlayerServices.FindAvatar = [this](const CFastStringInt& name) {
        return CreateAvatar(*this, FindAvatarIndex(*this, name));
    };
    g_PlayerServices.ShowsAvatars = [this] { return CanDisplayAvatars(*this); };
    g_PlayerServices.OnNickNameChanged = [this](CGamePlayerProfile& profile) {
        // The profile that got a new name need not be the current one. Only the current one is
        // copied to the local player, but the map infos are refreshed and the profile is saved in
        // both cases.
        if (&profile == Game.Profile.Get() && Game.LocalPlayer) Game.LocalPlayer->FillFromProfile(profile);
        RefreshChallengeInfos(*this);
        SavePlayerProfile(profile);
    };
    g_PlayerServices.OnSignedOut = [this](const CFastStringInt& reason) { Flow->OnSignedOut(reason); };
    g_SceneGhostServices.CreateMobil = [this](const SGameMobilSkinDesc& desc, CGameScene& scene) {
        return MobilFactory->CreateVehicleFromMobilDesc(desc, scene);
    };
    g_MediaBlockServices.ShowPage = ShowPageOverClip;
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance)
        packs->FileAddressHook = [this](std::string_view url) { return ResolveAvatarUrl(*this, url); };
    AddFastCall(MwBind<&CGameCtnApp::UpdateShownContent>(*this), kMomentUpdate);
    // The clock counts whole seconds, so each start gets other random numbers, unless two starts
    // fall into the same second.
    GmRandSeed(s32(u32(time(nullptr)) ^ 0xBB40E64E));
}

CGameCtnApp::~CGameCtnApp()
{
    Shutdown();
    // Names the class, because a virtual call in a destructor would not reach a derived class
    // anyway.
    CGameCtnApp::UnloadChallenge();
    Switcher = {};
    // If a newer app exists, its constructor has replaced the hooks with its own. Clearing them
    // here, or emptying the shared caches below, would take them away from that app.
    if (s_Newest != this) return;
    g_PlayerServices = {};
    g_SceneGhostServices = {};
    g_MediaBlockServices = {};
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->FileAddressHook = nullptr;
    MapInfoCache().ClearCache();
    ReplayRecordInfos().DeleteAll();
}

void CGameCtnApp::SetConfig(CSystemConfig* config)
{
    if (const CSystemEngine* const system = CSystemEngine::s_Instance) {
        // The folders are based on the one that the app's own file lies in, or on the data folder
        // if the app was not loaded from a file.
        CSystemFids& base = Fid && Fid->Folder ? *Fid->Folder : *system->GetDataFolder();
        CacheFolder = &system->GetSharedFolder()->GetOrCreateFolderByPath(u"Cache");
        CacheFolder->CreateOnDisk();
        // Has to come before SetStdFolders, which is given the result of UserFolders().
        CreateUserFolders(&base);
        if (CSystemPackManager* const packs = CSystemPackManager::s_Instance)
            // The folder in which the files of "file://" addresses are looked for. It is not the whole user folder,
            // because strangers write such addresses, too.
            packs->SetStdFolders(UserFolders(), kMediaFolder);
    }
    // Without a config, the stereoscopy setting stays as it is.
    if (config) Stereoscopy.IsEnabled = config->ActiveDisplay().StereoscopyByDefault;
    CGameApp::SetConfig(config);
}

bool CGameCtnApp::ProcessLink(const SUrlLinkInfo& link) { return PageHost->OpenPage(link); }

// The conversion of `this` makes a counted reference, which the routine holds as its parameter.
// The app thus stays alive while ScanContent waits between its steps.
CMwRoutine CGameCtnApp::InitAfterProfiles() { return ScanContent(this); }

void CGameCtnApp::UpdatePacksAvailabilityAndUse(bool releaseUnused)
{
    Sounds->UpdateMenuMusic();
    // UpdatePacks may send reports about the advertisements. It is not called while a map is shown without menus,
    // because the reports would disturb a race.
    const bool isRacing = m_Map && ActiveMenus.empty();
    if (Advertising && !isRacing) Advertising->UpdatePacks();
    MobilFactory->ReapplySkinsToSkinnedMobils();
    if (m_Map) m_Map->ShowNewContent();
    // Comes after the skins have been applied again and the map has shown its new content, so that
    // what is unused is judged by the new state.
    if (releaseUnused) MobilFactory->Looks.RemoveUnused();
    CGameApp::UpdatePacksAvailabilityAndUse(releaseUnused);
}

bool CGameCtnApp::SaveCurrentProfile()
{
    const SResult saved = SaveChangedProfiles(*this);
    // Told about success as well as failure, because a success makes the next failure worth a new
    // warning.
    Flow->WarnOfFullDisk(saved);
    // Without a current profile, the result is false even if the saving worked.
    return saved && Game.Profile;
}

// Shows the message again until the player has pressed OK, because another page may close it.
static CMwRoutine TellInsistently(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message)
{
    do {
        // Waits at least one frame, and then until no dialog is open, so that the message does not
        // push another one aside. In the outer loop, any answer but Yes, which stands for the OK
        // button here, leads to another round.
        do co_await NextFrame();
        while (dialogs->IsDialogShown());
    } while (co_await WaitForAnswer(dialogs, dialogs->DoMessage(message, u"OK")) != EDialogAnswer::Yes);
}

void CGameFlow::WarnOfFullDisk(const SResult& saved)
{
    // Warns once for each series of failures. The exchange stores the new state and returns the
    // old one: after failure, failure, success, failure, the first and the last call show the
    // message. It stands first in the condition so that the state is updated in each call, even
    // when nothing is shown.
    if (std::exchange(m_IsWarned, !saved) || saved || App.Game.IsDedicatedServer) return;
    DiskWarning.Start(
        TellInsistently(App.BasicDialogs, Translated(u"Warning! Could not write to disk.\nYour scores and profile will "
                                                     u"not be saved \nif you continue playing!",
                                                     saved.Why)));
}

// Waits until the current game has ended before it shows the message, because the player needs the keys while playing.
static CMwRoutine TellAfterRace(CGameCtnApp& app, CFastStringInt message)
{
    while (app.CurrentPlayground) co_await NextFrame();
    // The race may have ended with a dialog of its own. TellInsistently waits for that one, too.
    co_await TellInsistently(app.BasicDialogs, std::move(message));
}

void CGameFlow::ShowSignedOut(const CFastStringInt& reason)
{
    // `reason` is added as it comes, on a line of its own, and does not go through Translated
    // here. The routine refers to App without a counted reference, so it must not run longer than
    // the app exists.
    SignedOutNotice.Start(
        TellAfterRace(App, Translated(u"You are not connected to an online account.") + u"\n" + reason));
}

// For code that must not go on before the player has read the warning. Since TellInsistently ends
// only with OK, DiskWarning is idle either after that or if no warning was started; in the latter
// case, this returns without waiting for a frame.
CMwRoutine CGameFlow::WaitForDiskWarning()
{
    while (!DiskWarning.IsIdle()) co_await NextFrame();
}

void CGameCtnApp::SetChallenge(CGameCtnChallenge* map, bool isForEditor)
{
    // Setting the same map again does nothing, even if `isForEditor` differs. To change that, the
    // map has to be set to null first.
    if (map == GetChallenge()) return;
    // Holds the new map while the old one ends. If the old CRunningMap had the last reference to
    // something that keeps `map` alive, `map` would otherwise be gone before the next one is made.
    const CMwNodRef<CGameCtnChallenge> next = map;
    m_Map = nullptr; // the old map ends first, because both maps may use the same decoration
    if (map) m_Map = std::make_unique<CRunningMap>(*this, *map, isForEditor);
}

CMwNodRef<CGameCtnChallengeParameters> CGameCtnApp::NewChallengeParameters() const
{
    return new CGameCtnChallengeParameters;
}
CMwNodRef<CGameCtnChallengeScript> CGameCtnApp::CreateChallengeScript() const { return new CGameCtnChallengeScript; }

CMwId CGameCtnApp::GetCurrentTitleId() const
{
    const CMwNod* const title = Game.Title.Nod();
    return title ? title->GetId() : CMwId();
}

bool CGameCtnApp::IsModeScriptAvailable() const
{
    // A split screen game counts as having a script without a look at the names. Other kinds have
    // to be play modes, and need a name either in SoloModeScriptName or in their campaign.
    if (LocalGame.Kind == kLocalSplitScreen) return true;
    const CGameCtnCampaign* const campaign = LocalGame.Campaign.Get();
    return IsPlayMode(LocalGame.Kind) &&
           (!SoloModeScriptName.empty() || (campaign && !campaign->ModeScriptName.empty()));
}

// m_Map is null while no map runs, so callers have to expect null. SetChallenge relies on this,
// too: null given while no map runs is no change.
CGameCtnChallenge* CGameCtnApp::GetChallenge() const { return m_Map ? m_Map->Map.Get() : nullptr; }
CGamePlayerProfile* CGameCtnApp::GetCurrentProfile() const { return Game.Profile.Get(); }

void CGameCtnApp::ResetModules()
{
    if (Switcher) Switcher->KeepModules(true);
}

CMwRoutineOf<CGameCtnApp::SServerScriptSettings> CGameCtnApp::GetServerScriptSettings()
{
    // Outside of a network game, the caller gets an empty routine. EditServerScriptSettings awaits
    // it all the same, and tells the cases apart by IsInNetworkGame.
    return NetworkGameServices ? NetworkGameServices->GetScriptSettings() : CMwRoutineOf<SServerScriptSettings>();
}
const CGameAvatar* CGameCtnApp::FindAvatarOfPlayer(const CFastString& login) const
{
    return NetworkGameServices ? NetworkGameServices->FindAvatarOfPlayer(login) : nullptr;
}

CMwRoutine CGameCtnApp::ChooseAvatarForPlayerInfo(CMwNodRef<CGamePlayerProfile> profile)
{
    const CFastStringInt name = co_await OnAction_ChooseAvatar();
    // An empty name leaves the old avatar. The tests come after the wait, because the choice can
    // stay open for many frames and the account settings may change meanwhile.
    if (!profile || !profile->AccountSettings || name.empty()) co_return;
    profile->AccountSettings->AvatarName = name;
    // Compares with the profile that is current now, not with the one at the start of the choice.
    // Another profile keeps its new avatar name, but the local player is not published again for
    // it.
    if (profile.Get() == Game.Profile.Get()) PublishLocalPlayer();
}

// Members for tools.

EGameCollection CGameCtnApp::GetVehicleCollection() const { return GetCollectionIndex(VehicleCollection); }
void CGameCtnApp::SetVehicleCollection(EGameCollection collection) { VehicleCollection = GetCollectionId(collection); }

template <class T> static void AddFileOnce(CFastBuffer<FidNodRef<T>>& files, CMwNod* nod)
{
    // Two objects count as the same entry if they come from the same file. An object without a
    // file is ignored, because nothing could be compared or stored for it.
    if (!nod || !nod->Fid || std::ranges::any_of(files, [=](const auto& each) { return each.Fid.Get() == nod->Fid; }))
        return;
    files.emplace_back().Set(nod);
}
void CGameCtnApp::AddCollection(CMwNod* collection) { AddFileOnce(CollectionFids, collection); }
void CGameCtnApp::AddAdditionalSkin(CMwNod* skin) { AddFileOnce(AdditionalSkinsFids, skin); }

const CGameFid::List& CGameCtnApp::GetChallengeInfos() const { return MapInfoCache().GetInfos(); }
void CGameCtnApp::AddChallengeInfo(CMwNod* info)
{
    // The cast checks nothing: the caller must pass a CGameCtnChallengeInfo, which is the class
    // that the table names for this member.
    if (info) MapInfoCache().AddToCache(static_cast<CGameCtnChallengeInfo&>(*info));
}
void CGameCtnApp::RemoveChallengeInfo(u32 index)
{
    const CGameFid::List& infos = GetChallengeInfos();
    // The index counts in the list that GetChallengeInfos returns at this moment. One past the end
    // is ignored, so an outdated index from a tool does no harm beyond naming another map.
    if (index < infos.size()) MapInfoCache().RemoveFromCache(static_cast<const CGameCtnChallengeInfo&>(*infos[index]));
}
const CGameFid::List& CGameCtnApp::GetReplayRecordInfos() const { return ::ReplayRecordInfos().GetInfos(); }
void CGameCtnApp::RemoveReplayRecordInfo(u32 index)
{
    const CGameFid::List& infos = GetReplayRecordInfos();
    // Follows the same rule as RemoveChallengeInfo, but for the list of replays.
    if (index < infos.size()) ::ReplayRecordInfos().Remove(static_cast<const CGameCtnReplayRecordInfo&>(*infos[index]));
}

CFastStringInt CGameCtnApp::GetMoney() const
{
    // If a player has signed in, this is the money of that player's account, even while somebody else has a turn at
    // this machine.
    const auto* const account = GetSignedInOrCurrentAccount();
    // Without an account, the text is that of the amount 0, not an empty one.
    return WidenLatin1(Grouped(account ? account->OnlineQuenzars : 0));
}
