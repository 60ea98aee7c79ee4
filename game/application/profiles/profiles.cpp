#include "game/application/profiles/profiles.h"

#include "core/gm/gm_random.h"
#include "core/known_version.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/flow.h"
#include "game/application/maps/running_map.h"
#include "game/application/module.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/input_bindings.h"
#include "game/application/profiles/local_scores.h"
#include "game/map/catalog/catalog.h"
#include "game/online/master_server.h"
#include "game/player_name.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/chunks/letters.h"
#include "game/profile/chunks/stations.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/scores/league_manager.h"
#include "game/user_folders.h"
#include "net/master/account_rules.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "platform/text.h"
#include "scene/vehicles/vehicle.h"
#include "script/traits/containers.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

#include <algorithm>

using FProfile = CMwNodRef<CGamePlayerProfile>;

// The files of profiles.

constexpr const char *kEnding = ".Profile.Kvz", *kScriptEnding = ".ScriptCache.Kvz";

// The name of the profile that OpenServerProfile opens. No player's profile gets this name, because names that are made
// from nicknames have no blanks.
constexpr const char* kServerProfile = "Dedicated Server";

static CSystemFid* FindFile(const CFastString& profileName, const char* ending, bool create)
{
    return UserFolders().FindFid(kConfigFolder, Widen(profileName + ending), create);
}

static std::vector<u8> GetContent(CScriptTraitsPersistent& traits)
{
    CClassicBufferMemory content;
    CSystemArchiveNod::SaveNodToBuffer(content, traits);
    return std::move(content.Bytes);
}

template <class T> static CMwNodRef<T> Read(std::unique_ptr<CClassicBuffer> content, CSystemFids* folder)
{
    const CMwNodRef<CMwNod> nod = content ? CSystemArchiveNod::LoadNodFromBuffer(*content, folder) : nullptr;
    return NodAs<T>(nod.Get());
}

// Loads the script variables that belong to no title, from a file beside the profile.
static void LoadScriptTraits(CGamePlayerProfile& profile)
{
    CSystemFid* const file = FindFile(profile.ProfileName, kScriptEnding, false);
    if (file && file->Exists())
        profile.ScriptPersistentTraits_NoTitle = LoadNodRefFromFid<CScriptTraitsPersistent>(*file);
    if (!profile.ScriptPersistentTraits_NoTitle) profile.ScriptPersistentTraits_NoTitle = new CScriptTraitsPersistent;
    profile.ScriptPersistentTraits_NoTitle->Limit = kTraitsContainerLimit;
    profile.ScriptTraitsInFile = GetContent(*profile.ScriptPersistentTraits_NoTitle);
}

static SMwNodResult<CGamePlayerProfile> LoadProfile(const CGameCtnApp& app, CSystemFid& file)
{
    const CFastString fileName = ToUtf8(file.FileName);
    const size_t length = fileName.size() - std::min(fileName.size(), std::string_view(kEnding).size());
    const CFastString name = fileName.substr(0, length);
    // Ignores a file that does not lie directly in the folder of the profiles, such as a backup: it would be saved over
    // the player's own profile.
    if (!EqualsNoCase(fileName.substr(length), kEnding) || FindFile(name, kEnding, false) != &file) return {};
    SMwNodResult<CGamePlayerProfile> profile = LoadNodRefFromFid<CGamePlayerProfile>(file);
    if (!profile) return profile;
    // Ignores a profile with parts that only a newer program can read, because it could not be saved here.
    if (file.HoldsMoreThan(*profile)) return SResult{ kSavedByNewerProgram };
    profile->ProfileName = name; // a copied file may contain another name
    profile->FileDate = GetFileStatus(file.GetFullFileName()).LastWriteTime;
    CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
    account.AddLoginsOfOlderPrograms(name);
    const CGameLeagueManager* const zones = app.Game.WorldZones.Get();
    if (zones && account.League)
        if (CGameLeague* const known = zones->FindLeague(account.League->Path, account.League->Name))
            account.League = known;
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    // The search for a master server begins at the end of the list, with the one that was used last on this computer.
    // The servers of the profiles come after it, because they may be gone.
    const CFastString &address = account.LastUsedMSAddress, &path = account.LastUsedMSPath;
    if (server && !address.empty() && server->FindServer(address, path) == -1)
        server->Servers.insert(server->Servers.begin(), { address, path });
    LoadScriptTraits(*profile);
    return profile;
}

void LoadPlayerProfiles(CGameCtnApp& app)
{
    SetCurrentProfile(app, nullptr);
    app.PlayerProfiles.clear();
    UserFolders().Refresh(kConfigFolder);
    for (CSystemFid* const file : UserFolders().ListFids(kConfigFolder, ClassIdOf<CGamePlayerProfile>)) {
        if (file == FindFile(kServerProfile, kEnding, false)) continue; // no player is offered this profile
        if (const FProfile profile = LoadProfile(app, *file)) app.PlayerProfiles.push_back(profile);
    }
    std::ranges::stable_sort(app.PlayerProfiles, std::greater(), [](const FProfile& each) { return each->FileDate; });
}

static SResult SavePrivately(const CFastString& name, const char* ending, CMwNod& object)
{
    CSystemFid* const file = FindFile(name, ending, true);
    if (!file) return { u"No file can have this name" };
    if (SResult writable = file->CanWrite(); !writable) return writable;
    const CFastStringInt path = file->GetFullFileName();
    const bool isNew = !file->Exists();
    MakePrivate(path); // nobody else may read the file; later saves keep these access rights
    SResult saved = CSystemArchiveNod::SaveNodToFid(*file, object, kSaveCompressed | kSaveWithoutEditorData);
    if (!saved && isNew) RemoveFile(path);
    return saved;
}

// Saves the script variables that belong to no title. If they have not changed here, the file stays as it is, because
// another program may have changed it.
static SResult SaveScriptTraits(CGamePlayerProfile& profile)
{
    if (!profile.ScriptPersistentTraits_NoTitle) profile.ScriptPersistentTraits_NoTitle = new CScriptTraitsPersistent;
    CScriptTraitsPersistent& traits = *profile.ScriptPersistentTraits_NoTitle;
    const CSystemFid* const file = FindFile(profile.ProfileName, kScriptEnding, false);
    if (file && file->Exists()) {
        if (GetContent(traits) == profile.ScriptTraitsInFile) return {};
        const auto saved = Read<CScriptTraitsPersistent>(file->OpenForReading(), file->Folder);
        const auto former = Read<CScriptTraitsPersistent>(
            std::make_unique<CClassicBufferMemory>(profile.ScriptTraitsInFile), file->Folder);
        if (saved && former) traits.MergeSavedChanges(*saved, *former);
    }
    SResult saved = SavePrivately(profile.ProfileName, kScriptEnding, traits);
    if (saved) profile.ScriptTraitsInFile = GetContent(traits);
    return saved;
}

// Takes over changes from the file, because the same player may use another program too, or the file may come from
// another computer.
static void TakeChangesOfOthers(CGamePlayerProfile& profile)
{
    const CSystemFid* const file = FindFile(profile.ProfileName, kEnding, false);
    const SFileStatus status = file ? GetFileStatus(file->GetFullFileName()) : SFileStatus();
    if (status.Kind != SFileStatus::File || status.LastWriteTime == profile.FileDate) return;
    if (const auto saved = Read<CGamePlayerProfile>(file->OpenForReading(), file->Folder))
        profile.MergeSavedChanges(*saved);
}

static SResult WriteProfile(CGamePlayerProfile& profile)
{
    if (profile.NoSave) return {};
    TakeChangesOfOthers(profile);
    if (SResult saved = SavePrivately(profile.ProfileName, kEnding, profile); !saved) return saved;
    profile.RememberSavedState();
    profile.FileDate = GetFileStatus(FindFile(profile.ProfileName, kEnding, false)->GetFullFileName()).LastWriteTime;
    return SaveScriptTraits(profile);
}

SResult SavePlayerProfile(CGamePlayerProfile& profile)
{
    SResult saved = WriteProfile(profile);
    profile.NeedsSave = !saved;
    return saved;
}

void SaveNewLetters(CGamePlayerProfile& profile)
{
    if (!profile.NoSave) {
        SavePlayerProfile(profile);
        return;
    }
    const CSystemFid* const file = FindFile(profile.ProfileName, kEnding, false);
    const FProfile saved = file ? Read<CGamePlayerProfile>(file->OpenForReading(), file->Folder) : nullptr;
    if (!saved) return;
    const CFastString& login = profile.EnsureAccountSettings().OnlineLogin;
    auto &letters = profile.AccountSettings->InboxMessages, &waiting = GetStashedMessages(*saved, login).New;
    waiting.insert(waiting.end(), letters.begin(), letters.end());
    if (SavePrivately(profile.ProfileName, kEnding, *saved)) letters.clear();
}

// Saves the current profile last, because the next start lists the newest one first.
SResult SaveChangedProfiles(const CGameCtnApp& app)
{
    const FProfile current = app.Game.Profile.Get();
    SResult result;
    const auto save = [&result](CGamePlayerProfile& profile) {
        if (SResult saved = SavePlayerProfile(profile); !saved) result = saved;
    };
    for (const FProfile& profile : app.PlayerProfiles)
        if (profile != current && (profile->NeedsSave || profile.Get() == GetSignedInOrCurrentProfile() ||
                                   profile.Get() == GetServerProfile()))
            save(*profile);
    if (current) save(*current);
    return result;
}

// Returns true if a readable profile with this name lies on the disk. If `PlayerProfiles` lacks this profile, another
// program has created it in the meantime, or it belongs to a newer program.
static bool IsOfAnotherProgram(const CFastString& profileName)
{
    CSystemFid* const file = FindFile(profileName, kEnding, false);
    return file && file->Exists() && LoadNodRefFromFid<CGamePlayerProfile>(*file);
}

// Renames an unreadable profile, which makes room for a new one with its name. The file is kept, because it may still
// be repaired.
static void SetUnreadableAside(const CFastString& profileName)
{
    CSystemFid* const file = FindFile(profileName, kEnding, false);
    if (!file || !file->CanWrite() || !file->Exists()) return;
    const CFastStringInt name = file->Folder->MakeNumberedFileName(profileName + ".Unreadable", "bak");
    RenameFile(file->GetFullFileName(), file->Folder->GetFullDirName() + name, true);
}

// The list of profiles.

// Tells the profile the current title, because results are kept for each title. Vehicles without a skin get one at
// random.
static void BindToCurrentTitle(const CGameCtnApp& app, CGamePlayerProfile& profile)
{
    const CMwId title = app.GetCurrentTitleId();
    if (!title.IsAssigned()) return;
    profile.BindTitle(title.GetText());
    RandomizeMissingVehicleSkins(app, profile);
}

CGamePlayerProfile* FindPlayerProfile(const CGameCtnApp& app, std::string_view name)
{
    const auto found = std::ranges::find_if(
        app.PlayerProfiles, [&](const FProfile& profile) { return EqualsNoCase(profile->ProfileName, name); });
    return found == app.PlayerProfiles.end() ? nullptr : found->Get();
}

// Returns the profile with this nickname, or else the profile whose file name is made from the letters of `nickName`.
// Only the nickname counts if `nickName` has no such letters, as "***", or if it is so long that a file name only has
// its beginning, which other nicknames may share.
CGamePlayerProfile* FindProfileOfNickName(const CGameCtnApp& app, const CFastStringInt& nickName)
{
    const auto found = std::ranges::find_if(app.PlayerProfiles, [&](const FProfile& profile) {
        return profile->EnsureAccountSettings().NickName == nickName;
    });
    if (found != app.PlayerProfiles.end()) return found->Get();
    const CFastString name = MakeLoginFromName(nickName);
    return name.empty() || name.size() >= GetLongestLogin(true) ? nullptr : FindPlayerProfile(app, name);
}

std::vector<SUnreadableProfile> ListUnreadableProfiles(const CGameCtnApp& app)
{
    std::vector<SUnreadableProfile> profiles;
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kConfigFolder);
    for (size_t i = 0; folder && i < folder->Leaves.size(); ++i) {
        CSystemFid& file = *folder->Leaves[i];
        const CFastString name = ToUtf8(PathStripExtensions(file.FileName, kEnding));
        if (StringIntEndsWithNoCase(file.FileName, kEnding) && !EqualsNoCase(name, kServerProfile) &&
            !FindPlayerProfile(app, name) && file.Exists())
            profiles.push_back({ name, LoadProfile(app, file).Why });
    }
    return profiles;
}

FProfile CreatePlayerProfile(CGameCtnApp& app, const CFastStringInt& nickName, const CFastStringInt& avatarName)
{
    const FProfile profile = new CGamePlayerProfile;
    profile->Init();
    profile->AccountSettings->SetNickName(nickName);
    profile->AccountSettings->AvatarName = avatarName;
    CFastString name = MakeLoginFromName(nickName);
    if (name.empty()) name = "player";
    profile->ProfileName = name;
    const auto isTaken = [&app](const CFastString& each) {
        return FindPlayerProfile(app, each) || IsOfAnotherProgram(each);
    };
    for (u32 number = 2; isTaken(profile->ProfileName); ++number) profile->ProfileName = name + std::to_string(number);
    SetUnreadableAside(profile->ProfileName);
    const auto next = std::ranges::find_if(app.PlayerProfiles, [&](const FProfile& each) {
        return CompareNoCase(Widen(each->ProfileName), Widen(profile->ProfileName)) >= 0;
    });
    app.PlayerProfiles.insert(next, profile);
    BindToCurrentTitle(app, *profile);
    return profile;
}

// Gives `server` the variables that modes have kept in the profile `player`, which this program no longer saves.
static void TakeVariables(CGamePlayerProfile& server, const CGamePlayerProfile& player)
{
    using FVariables = CGamePlayerProfileChunk_ScriptPersistentTraits;
    for (const auto& chunk : player.GetChunks())
        if (auto* const ofTitle = NodAs<FVariables>(chunk.Get())) {
            ofTitle->LoadIfNeeded();
            server.Get<FVariables>({}, ofTitle->GameName)->ScriptPersistentTraits = ofTitle->ScriptPersistentTraits;
        }
    server.ScriptPersistentTraits_NoTitle = player.ScriptPersistentTraits_NoTitle;
}

static CMwNodLink<CGamePlayerProfile> s_ServerProfile;

CGamePlayerProfile* GetServerProfile() { return s_ServerProfile.Get(); }

void OpenServerProfile(CGameCtnApp& app, CGamePlayerProfile* player)
{
    if (s_ServerProfile) return;
    CSystemFid* const file = FindFile(kServerProfile, kEnding, false);
    FProfile profile;
    if (file && file->Exists()) profile = LoadProfile(app, *file);
    if (!profile) {
        profile = new CGamePlayerProfile;
        profile->Init();
        profile->ProfileName = kServerProfile;
        profile->NoSave = IsOfAnotherProgram(kServerProfile); // the file of a newer program stays as it is
        if (!profile->NoSave) SetUnreadableAside(kServerProfile);
        if (player) TakeVariables(*profile, *player);
    }
    app.PlayerProfiles.push_back(profile);
    s_ServerProfile = profile.Get();
    if (!player) return;
    player->NoSave = true;
    // The server forgets the old letters, so that SaveNewLetters only finds new ones.
    player->EnsureAccountSettings().InboxMessages.clear();
    GetStashedMessages(*player, player->AccountSettings->OnlineLogin).New.clear();
}

void DeletePlayerProfile(CGameCtnApp& app, CGamePlayerProfile& profile)
{
    if (&profile == app.Game.Profile.Get()) return;
    const FProfile held = &profile;
    std::erase(app.PlayerProfiles, held);
    for (const char* const ending : { kEnding, kScriptEnding })
        if (CSystemFid* const file = FindFile(profile.ProfileName, ending, false)) DeleteFileAndRemoveFid(*file);
}

void RemoveUnsavedProfiles(CGameCtnApp& app)
{
    if (app.Game.Profile && app.Game.Profile->NoSave) SetCurrentProfile(app, nullptr);
    std::erase_if(app.PlayerProfiles, [](const FProfile& profile) { return profile->NoSave; });
}

// The skins and settings of a profile.

void RandomizeMissingVehicleSkins(const CGameCtnApp& app, CGamePlayerProfile& profile)
{
    auto* const vehicles = profile.VehiclesSettings.Get();
    if (!vehicles) return;
    for (const auto& chapter : app.GlobalCatalog->Chapters)
        for (const auto& article : chapter->GetArticles()) {
            if (!article->IsVehicle()) continue;
            auto& vehicle = vehicles->GetVehicle(article->Ident);
            const u32 count = u32(article->SkinPackDescs.size());
            if (!vehicle.Skin.Name.empty() || count == 0) continue;
            const CSystemPackDesc* const skin = article->GetSkinOrDefault(u32(GmRandInt(0, s32(count) - 1)));
            if (skin) vehicle.Skin = { skin->Name, skin->Checksum };
        }
}

static void ApplySettings(CGameCtnApp& app, CGamePlayerProfile& profile)
{
    EnsureProfileInputBindings(app, profile);
    if (auto* const playground = static_cast<CGamePlaygroundModule*>(app.CurrentPlayground.Nod())) {
        playground->OnInputSettingsChanged();
        playground->OnInterfaceSettingsChanged();
    }
    const CGamePlayerProfileChunk_GameSettings& settings = profile.GetGameSettings();
    constexpr float kUsualDistance = 8;
    const bool hasDistance = app.Config && app.Config->ActiveDisplay().StereoscopyAdvanced;
    app.Stereoscopy.Strength = settings.StereoscopyStrength01;
    app.Stereoscopy.ScreenDistance = hasDistance ? settings.StereoscopyAdvancedScreenDist : kUsualDistance;
    app.ApplyStereoscopySettings();
    SVehicleVis::s_IsHornUnlimited = settings.EnableUnlimitedHorns;
}

// The current profile.

// The master server tells the player's points, but not how many matches the player has won or lost. The profile keeps
// the results of the latest ones. The oldest of these results also count the matches before them.
static void CountLadderMatches(SPlayerLadderInfo& ladder,
                               std::span<const CGamePlayerProfileChunk_AccountSettings::SLadderResult> matches)
{
    ladder.LadderWins = ladder.LadderDraws = ladder.LadderLosses = 0;
    for (const auto& match : matches) {
        ladder.LadderWins += match.Wins;
        ladder.LadderDraws += match.Draws;
        ladder.LadderLosses += match.Losses;
    }
}

// Gives `player`, the local player, the login, name, skins and other data of the profile. If the login changes, the
// data that only the master server knows is requested again.
static void ShowAsLocalPlayer(const CGameCtnApp& app, CGamePlayerInfo& player, CGamePlayerProfile& profile)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    const bool isSignedIn = server && server->IsConnected && &profile == GetSignedInOrCurrentProfile();
    const CFastString login = isSignedIn ? server->GetLogin() : profile.EnsureAccountSettings().GetLogin();
    if (player.GetLogin() != login) {
        player.SetLogin(login);
        player.ForgetRanksAndAwards();
        if (server) server->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
    }
    if (server && !server->IsConnected) server->SetLogin(login);
    CountLadderMatches(player.Ladder, profile.EnsureAccountSettings().LadderResults);
    player.FillFromProfile(profile);
    player.Changed = true;
}

void SetCurrentProfile(CGameCtnApp& app, CGamePlayerProfile* profile)
{
    const FProfile former = app.Game.Profile.Get(), next = profile;
    if (former && former != next) {
        app.SaveCurrentProfile();
        app.Flow->ChosenCameraTypes.clear(); // the next player begins with the usual view
    }
    app.Game.Profile = profile;
    ApplyCurrentProfile(app);
}

void ApplyCurrentProfile(CGameCtnApp& app)
{
    const FProfile profile = app.Game.Profile.Get();
    if (!profile) return;
    profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->LoadIfNeeded();
    BindToCurrentTitle(app, *profile);
    ApplySettings(app, *profile);
    if (CRunningMap* const map = app.GetRunningMap()) map->BindVariables();
    if (CGamePlayerInfo* const player = app.Game.LocalPlayer.Get()) ShowAsLocalPlayer(app, *player, *profile);
    app.Scores->BindToPlayer();
    RefreshChallengeInfos(app);
}

void SetAndRememberProfile(CGameCtnApp& app, CGamePlayerProfile& profile)
{
    SetCurrentProfile(app, &profile);
    // A dedicated server shares the settings with the game of its owner, who goes on with the profile used there.
    if (app.Config && !app.Game.IsDedicatedServer) app.Config->Change(&CSystemConfig::ProfileName, profile.ProfileName);
}

CFastStringInt GetCommandLineNickName(const CGameCtnApp& app)
{
    const CFastStringInt profile = app.CommandLine.GetOptionText("/profile");
    return profile.empty() ? app.CommandLine.GetOptionText("/login") : profile;
}

// Makes a new profile the current one, without saving it. Uses an existing profile only if the command line asks for
// its name.
void CreateDefaultCurrentProfile(CGameCtnApp& app)
{
    const CFastStringInt wished = GetCommandLineNickName(app);
    CGamePlayerProfile* const known = wished.empty() ? nullptr : FindProfileOfNickName(app, wished);
    if (known) return SetAndRememberProfile(app, *known);
    const CFastStringInt user = GetHostLoginName(); // the name of the computer's user; may be empty
    const FProfile profile = CreatePlayerProfile(app, !wished.empty() ? wished : !user.empty() ? user : u"Player");
    profile->NoSave = true;
    // This nickname is sent to the online account only if the command line names it. Otherwise, the player has not
    // chosen it.
    profile->AccountSettings->Logins->UnsentChoices.NickName = !wished.empty();
    if (app.Game.IsDedicatedServer)
        profile->AccountSettings->MakeLocalLogin(false); // tools know the server by this login
    SetAndRememberProfile(app, *profile);
}

void RemoveAccountFromProfile(CGamePlayerProfile& profile)
{
    StashMessages(profile);
    CGamePlayerProfileChunk_AccountSettings& account = profile.EnsureAccountSettings();
    account.OnlineLogin.clear();
    account.SetPassword({});
    account.SetValidationCode({});
    account.SetLastSessionId({});
    account.LoginValidated = false;
    account.LastProfileChangeLocalTime = account.Logins->AccountChangeDate =
        account.Logins->SentChangeDate = {}; // these dates belong to the former account
    account.Logins->UnsentChoices = {};
    account.AskForAccountConversion = true;
}
