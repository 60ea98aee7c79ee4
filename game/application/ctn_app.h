#pragma once

#include "game/application/app.h"
#include "game/application/pending_action.h"
#include "game/application/server_request.h"
#include "game/application/task.h"
#include "game/local_game.h"
#include "system/config/command_line.h"
#include "system/crypto/blowfish_key.h"

#include <list>
#include <optional>

template <class T> class FidNodRef;
class CGameCountries;
class CGameCtnArticle;
class CGameEditorModule;
class CGameFlow;
class CGameOnlineScores;
class CGamePageHost;
class CGamePlaygroundModule;
class CGameRemoteControl;
class CGameSkinnedMobils;
class CRunningMap;
struct CGameOfficialRecorder;
class SGameCtnChallengeUndoStack;
struct SInputBindingSet;

enum class EGameCollection : s32;
enum class EMedal : u32;
enum class EHmsLightMapQuality : u32;

// The application of games with maps. Editors and playgrounds take turns as its modules. The core of the loaded title
// can bring modules of its own: game/application/title_core.h
class CGameCtnApp : public CGameApp {
    MW_CLASS(CGameCtnApp, CGameApp)

    CGameCtnApp();
    ~CGameCtnApp() override;

    void SetConfig(CSystemConfig* config) override; // also makes the folders of the user

    // The life of the application, from its start to its end: game/flow/life.cpp
    void Start() override;
    void TerminateGame() override; // can be called within the main loop, which ends then
    void Shutdown() override;
    bool IsQuitting() const { return m_IsQuitting; }
    virtual CMwRoutine UpdateGame(); // the main loop: game/flow/main_loop.cpp. Without `Menus`, it does nothing
    virtual CMwRoutine QuitGameInternal_DoOutro();
    virtual CMwRoutine ResetSessionForProfile(); // leaves the network and saves what the player has reached
    void SignOut(); // signs out of the online account in the background, after sending what the player has done

    void LoadInterfaceResources(); // defined in game/application/interface_resources.cpp
    void OnArchiveRead() override;
    CMwRoutine InitAfterProfiles() override;
    void UpdatePacksAvailabilityAndUse(bool releaseUnused) override;

    // Showing and closing the menus: game/application/menus.cpp
    void ShowMenus();
    void CloseMenus();
    void CloseMenusDialogs();
    void OnMenuShown(CGameMenu& menu, bool isFirst) override; // pauses the editor or playground below the menu
    void OnMenuHidden(CGameMenu& menu, bool isLast) override;
    bool IsBasicDialogsMenu(const CGameMenu& menu) const override;
    bool IsMenuInputFirst() const override;
    bool IsCurrencyAvailable() const override;

    bool ProcessLink(const SUrlLinkInfo& link) override;

    // Links and files from outside ask for these actions. The actions wait until the menus carry them out:
    // game/application/pending_actions.cpp
    void OnLinkJoinServer(const SGameServerRequest& request) override;
    void OnLinkAddBuddy(const CFastString& login) override;
    void OnLinkInviteBuddy(const CFastString& address) override;
    void OnLinkAddFavourite(const CFastString& server) override;
    void OnLinkScore(const CFastString& text, CMwId titleId) override;
    void OnLinkOpponent(const CFastString& text, CMwId titleId) override;
    void OnPendingWideLink() override; // opens the file with which the program was started

    // Dialogs that can open over any screen: game/dialogs/player/
    void OnGraphicSettings() override;
    void OpenMessenger(const CFastString& login) override; // begins a message to the player `login`, if given
    bool IsMessengerAvailable() const override;
    void OnLinkMailTo(const CFastString& login) override;

    // The current map. `SetChallenge` starts it. It ends, together with its scene, when another map or null is set:
    // game/application/maps/running_map.h
    void SetChallenge(CGameCtnChallenge* map, bool isForEditor = false);
    CGameCtnChallenge* GetChallenge() const;
    virtual void CreateChallengeScene(); // replaces the scene if there is one
    virtual void DestroyChallengeScene();
    virtual void OnChallengeEntered(); // prepares scene and undo for the editor or playground that begins next
    virtual void UnloadChallenge();

    // Derived applications can override these functions. In CGameDrovaSphere, some of them ask the core of the loaded
    // title.
    virtual CMwNodRef<CGameCtnChallengeParameters> NewChallengeParameters() const;
    virtual CMwNodRef<CGameCtnChallengeScript> CreateChallengeScript() const;
    virtual bool FilterChallengeInfo(const CGameCtnChallengeInfo&) { return false; } // true: menus do not list the map
    virtual CMwId GetCurrentTitleId() const; // the title that new maps belong to
    // Returns why a map cannot be raced from its start to its end, or an empty text if it can.
    virtual CFastStringInt CheckChallengePlayable(const CGameCtnChallenge& map) const;
    virtual bool IsModeScriptAvailable() const; // whether the local game has a mode script; false in editors
    virtual u32 GetMapSceneValue() const { return 8; }
    virtual u32 GetMapSceneValue2() const { return 0; }
    // The name of the input bindings that players use in the game. The bindings are stored in the profile, and can
    // build on other bindings: game/application/profiles/input_bindings.h
    virtual const char* GetPlayBindingSet() const { return "PlaygroundCommon"; }
    struct SLoadedTitle {
        s32 Result = 0, Index = -1;
    };
    virtual CMwRoutineOf<SLoadedTitle> OnCmdLineReplay(CMwNodRef<CGameCtnChallenge>) { return {}; }

    // CreateEditorModule and CreatePlaygroundModule create the modules that take turns in the game:
    // game/application/switcher.h. They return null if the title's kind of game has no such module of its own.
    virtual CMwNodRef<CGameEditorModule> CreateEditorModule(u32 /*kind*/) { return {}; }
    virtual CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() { return {}; }
    virtual void ResetModules();

    // Dialogs of the menus: game/dialogs/, game/application/maps/dialogs.cpp. If the player has to be asked, but there
    // are no menus, the dialogs answer as if the player had cancelled or stayed offline.
    struct SAccountChoice {
        bool CreatesNew = false, StaysOffline = true; // if both are false, the player uses an existing account
    };
    virtual CMwRoutineOf<SAccountChoice> DialogRegisterAccountChoice(bool isOfflineAllowed);
    virtual CMwRoutineOf<CMwNodRef<CGameCtnChapter>> DialogChooseCollection();
    virtual CMwRoutineOf<CFastStringInt> OnAction_ChooseAvatar(); // returns the avatar's name; empty: cancelled
    struct SProfileQuestion {
        // The nickname for a new profile. If it is not empty, the player is not asked to choose a profile, but adds a
        // new one. With `CreatesInDialog`, the dialog for the new profile proposes this name.
        CFastStringInt NickName = {};
        bool CanCancel = true, CanTakeOtherAccount = false, CanDelete = false, CanAdd = false, CreatesInDialog = false;
    };
    struct SProfileAnswer {
        enum EKind : u32 { Cancel, Select, TakeOtherAccount, Delete, Add, Create, GoOn } Kind = Cancel;
        CMwNodRef<CGamePlayerProfile> Profile = {};    // the profile to select, reconnect or delete
        CFastStringInt NickName = {}, AvatarName = {}; // the new profile gets this nickname and avatar
    };
    virtual CMwRoutineOf<SProfileAnswer> DialogChooseProfile(SProfileQuestion question);
    virtual CMwRoutineOf<SProfileAnswer> DialogCreateProfile(CFastStringInt nickName);
    struct SLogin {
        enum EAnswer : u32 { Cancel, Connect, ForgotPassword } Answer = Cancel;
        CFastString Login = {}, Password = {}, ValidationCode = {};
        ~SLogin() { WipeText(Password), WipeText(ValidationCode); } // wipes the secrets, however the sign-in ends
    };
    // If `known` has the answer Connect, returns `known` at once. But if the login or password in `known` has a form
    // that no account can have, the dialog is shown nevertheless.
    virtual CMwRoutineOf<SLogin> DialogConnect(SLogin known, bool isLoginFixed, bool canCancel);
    struct SNewPasswordRequest {
        CFastString Login = {}, EMail = {};
    };
    virtual CMwRoutineOf<std::optional<SNewPasswordRequest>> DialogMailAccount(SNewPasswordRequest known,
                                                                               bool isLoginFixed);
    struct SPasswordChange {
        CFastString Former = {}, New = {}, Confirmation = {};
        ~SPasswordChange() { WipeText(Former), WipeText(New), WipeText(Confirmation); }
    };
    virtual CMwRoutineOf<std::optional<SPasswordChange>> DialogChangePassword();
    struct SRaceSummary {
        EMedal FormerMedal, Medal;
        u32 FormerRecord, Record;           // ms or points
        u32 FormerSkillPoints, SkillPoints; // in all campaigns, before and after the run; 0xFFFFFFFF: unknown
        bool IsNetworkGame, ShowsSkillPoints, ShowsCustomServerRankings;
    };
    virtual CMwRoutine DialogEndRaceSummary(SRaceSummary run);
    CMwRoutine ChooseAvatarForPlayerInfo(CMwNodRef<CGamePlayerProfile> profile);
    enum class ELargerCache : u32 { No, Yes, NeverAskAgain };
    virtual CMwRoutineOf<ELargerCache> DialogAskIncreaseCacheSize(u64 limit, u64 freeBytes, u64 proposed);
    using FModeSettings = std::vector<CMwNodRef<CScriptSetting>>;
    virtual CMwRoutineOf<bool> DialogScriptSettings(FModeSettings settings); // changes `settings`; false: cancelled

    virtual CMwRoutineOf<std::optional<CFastStringInt>> DialogAskPassword();
    enum class EMapEditor { None, Simple, Advanced };
    virtual CMwRoutineOf<EMapEditor> DialogChooseMapEditor();
    struct SArticleQuestion {
        // The dialog offers those articles of the chapter whose collectors are of the class `ClassId`.
        CMwNodRef<CGameCtnChapter> Chapter;
        u32 ClassId;
        CFastStringInt Title;
        CMwNodRef<CGameCtnArticle> Preselected; // the page with this article is shown first
    };
    struct SArticleChoice {
        bool IsCancelled = true;
        CMwNodRef<CGameCtnArticle> Article = {};
    };
    virtual CMwRoutineOf<SArticleChoice> DialogChooseArticle(SArticleQuestion question);
    // Lets the player choose a skin, and makes it the article's current one. Returns false if the player cancels.
    virtual CMwRoutineOf<bool> DialogChooseSkin(CMwNodRef<CGameCtnArticle> article);
    virtual CMwRoutineOf<std::optional<EHmsLightMapQuality>> DialogChooseShadowQuality();
    virtual CMwRoutine DialogDisplayChallengeCard(); // shows the card of the current map

    // GetServerScriptSettings and FindAvatarOfPlayer ask the online game. If there is none, they return nothing.
    using SServerScriptSettings = SGameServerScriptSettings;
    virtual CMwRoutineOf<SServerScriptSettings> GetServerScriptSettings();
    virtual const CGameAvatar* FindAvatarOfPlayer(const CFastString& login) const;

    // Returns the name of the folder for the title's kind of game, inside script folders such as "Scripts\Modes\".
    virtual CFastStringInt GetTitleScriptFolder() const { return {}; }
    virtual bool SaveCurrentProfile(); // saves all changed profiles; false: a save failed, or no profile is current
    // Returns true if solo players may choose all maps, even unfinished ones.
    virtual bool OffersMapsOfAllKinds() const { return true; }
    virtual CMwNodRef<CGamePlayerInfo> CreateSplitScreenPlayer(CGamePlayerProfile&, const CFastString& /*login*/)
    {
        return {};
    }

    std::list<SInputBindingSet> InputBindingSets; // see game/application/profiles/input_bindings.h
    bool HasScannedContent = false;
    CSystemCommandLine CommandLine;
    CMwNodRef<CSystemFids> CacheFolder; // holds downloads and computed light maps

    const std::unique_ptr<CGamePageHost> PageHost; // game/application/page_host.h

    CMwNodRef<CGameCtnMenus> Menus;
    CMwNodRef<CGameCtnEditor> Editor;
    CMwNodRef<CGameSwitcher> Switcher;
    CMwNodRef<CGamePlayground> CurrentPlayground;
    CMwNodRef<CGameCtnMediaClipViewer> ClipViewer;
    CMwNodRef<CGameCtnReplayRecord> CurrentReplay; // the replay that is open
    CMwNodRef<CMwNod> EditorModel;

    CMwNodRef<CGameCtnCatalog> GlobalCatalog;
    CFastBuffer<FidNodRef<CGameCtnCollection>> CollectionFids;
    CFastBuffer<FidNodRef<CMwNod>> AdditionalSkinsFids;
    bool UseListedCollectionsOnly = false;           // true: the data folder is never searched for collections
    CMediaList MusicFids, ImageFids, SoundFids;      // what the user can choose from, also files of the game
    const std::unique_ptr<CGameCountries> Countries; // declared in game/application/content/countries.h
    CMwId VehicleCollection;
    CMwNodRef<CGameCtnObjectInfo> DefaultCollectorVehicle;
    const std::unique_ptr<CGameSkinnedMobils> MobilFactory; // see game/mobils/skinned_mobils.h
    CMwNodRef<CGameAdvertising> Advertising;

    // BaseOfficialCampaigns has null in the place of a campaign whose file is gone.
    CFastBuffer<CMwNodRef<CGameCtnCampaign>> BaseOfficialCampaigns, BaseDynamicCampaigns, OfficialCampaigns,
        DynamicCampaigns;
    // The campaign whose page the player opened, or whose map a link has started.
    CMwNodRef<CGameCtnCampaign> CurrentCampaign;
    CMwNodRef<CMwNod> OfficialRecorder; // only tools use this member
    // For official runs, whose results count online: when the next one can start, and the money for medals. For custom
    // runs: the name of the server that takes the place of the master server.
    const std::unique_ptr<CGameOfficialRecorder> OfficialRunTerms;
    CMwNodRef<CGameOfficialRecord> CurrentOfficialRecord;
    CFastBuffer<CMwNodRef<CGamePlayerProfile>> PlayerProfiles;

    const std::unique_ptr<CGameRemoteControl> RemoteControl; // see game/application/remote_control.h
    SGameServerRequest ServerRequest;
    std::vector<SGamePendingAction> PendingDrovaCodeActions;
    // False while a downloaded document is adding to PendingDrovaCodeActions. Meanwhile, the menus do not start these
    // actions.
    bool DrovaCodeIdle = true;
    // The pending action that the menus have started, such as to play a map. Empty again when the player is back in the
    // menus.
    std::optional<SGamePendingAction> RunningAction;
    CMwNodRef<CGameCtnReplayRecordInfo> PendingReplayInfo; // the replay that the player wants to race against
    // Set while the network runs, even if the player plays alone. `IsGameRunning` tells whether there is a networked
    // game.
    SNetworkGameServices* NetworkGameServices = nullptr;

    CRunningMap* GetRunningMap() const { return m_Map.get(); } // null if there is no current map

    // Background work that code in game/flow/ and game/application/ starts.
    CGameTask UpdateBuddiesTask, BuddySwitchTask, RemoveSkinTask;
    const std::unique_ptr<CGameOnlineScores> Scores; // game/application/online_scores.h

    std::shared_ptr<CGameFlow> Flow; // see game/application/flow.h; CGameDrovaSphere uses a derived class
    const std::unique_ptr<SGameCtnChallengeUndoStack> UndoStack; // see game/application/maps/undo_stack.h
    SMapChoice LocalGame;                                        // what is played or edited without a server
    CFastStringInt SoloModeScriptName; // the title's mode for one player; a campaign can name another one
    bool IsEditorSimple = false;       // true: the simple map editor is used
    bool CanModifyWithoutInvalidate = false;
    bool MenuBackground_MustLoopIntro = false;
    struct SStereoscopy {
        bool IsEnabled = false;
        float Strength = 0.15f, ScreenDistance = 8, ColorFactor = 1;
        s32 Mode = 0, Option = 0;
    } Stereoscopy;
    bool ApplyStereoscopySettings(bool isForcedOff = false); // false: the effect or the viewport is missing

private:
    EGameCollection GetVehicleCollection() const;
    void SetVehicleCollection(EGameCollection collection);
    void AddCollection(CMwNod* collection);
    void AddAdditionalSkin(CMwNod* skin);
    const CFastBuffer<CMwNodRef<CGameFid>>& GetChallengeInfos() const;
    void AddChallengeInfo(CMwNod* info);
    void RemoveChallengeInfo(u32 index);
    const CFastBuffer<CMwNodRef<CGameFid>>& GetReplayRecordInfos() const;
    void RemoveReplayRecordInfo(u32 index);
    u32 GetMessagesCount() const; // the number of messages in the inbox
    CFastStringInt GetMoney() const;
    bool GetStereoscopyEnable() const { return Stereoscopy.IsEnabled; }
    void SetStereoscopyEnable(bool isEnabled)
    {
        if (std::exchange(Stereoscopy.IsEnabled, isEnabled) != isEnabled) ApplyStereoscopySettings();
    }
    CGamePlayerProfile* GetCurrentProfile() const;
    void Keep(CMwNod*) {} // the setter of Challenge and CurrentProfile has no effect: tools cannot replace them

    void ArchiveCampaigns(CClassicArchive& archive);
    void ReadSkinRulesOfDefaultVehicle();
    void UpdateShownContent();
    CMwRoutine CloseMenusAndReset();
    CMwRoutine QuitTask();
    void SaveAndDisconnectQuickly();

    std::unique_ptr<CRunningMap> m_Map;
    CGameTask m_MainLoop, m_Quit, m_Disconnection;
    bool m_IsQuitting = false, m_IsQuitComplete = false;
    std::optional<u32> m_LastContentCleanUpTime; // in ms: when the menus last released unused content
};
