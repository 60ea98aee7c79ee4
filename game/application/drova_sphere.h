#pragma once

#include "game/application/ctn_app.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/titles/packs.h"
#include "game/titles/station.h"
#include "system/fid_nod_ref.h"

class CGameDrovaTitleCore;

// The application of the platform. It knows many titles. Each is a complete game with its own menus, maps and modes,
// and one of them is loaded at a time. The code for titles is in game/flow/titles/:
//
//   start_up.cpp      starts and ends the application; finds the titles once there is a profile
//   known_titles.h    which titles there are, and whether they can be played
//   load.h            loads and unloads a title, with everything that changes with it
//   install.h         gets a title's files, beginning with the pack that the player has chosen for the title
//   stations.h        the player's places for titles
//   menu_look.h       makes the menus look and sound like the title
//   compute_shadows.h computes the light of maps, for those who publish them
//   platform_flow.h   what the player chooses in the menus
class CGameDrovaSphere : public CGameCtnApp, public SGameMenusPlatform {
    MW_CLASS(CGameDrovaSphere, CGameCtnApp)

    CGameDrovaSphere();
    ~CGameDrovaSphere() override;

    void Start() override;
    void Shutdown() override;
    CMwRoutine InitAfterProfiles() override;
    CMwRoutine ResetSessionForProfile() override;

    using FTitle = CMwNodRef<CGameDrovaTitle>;
    CFastBuffer<FTitle> DrovaTitles; // all known titles, in the order in which the start page shows them
    FTitle LoadedDrovaTitle;
    CMwNodRef<CSystemFid> NewPackOfTitle; // a new pack of the loaded title, for its next start
    // The title that the player tries out from the pack editor. It is loaded without asking the master server about it.
    FTitle TestedTitle;
    CMwNodRef<CGameDrovaTitleCore> LoadedCore;
    CMwId StartupDrovaTitle; // if assigned, the program offers only this title
    CFastBuffer<CMwNodRef<CGameStation>> Stations;

    CMwNodRef<CGameCtnCampaign> TitleCampaign, CampaignOverride; // for the override, see SetStartupCampaign
    CFastStringInt DefaultMapType; // the type of new maps, unless the player has chosen another one
    CGamePacks Packs;
    CGameTitleData TitleData;
    // The title's mods for maps. The mods of a server replace them.
    std::shared_ptr<const SGameCtnMapOverrides> TitleMapOverrides;
    CMwNodLink<CControlStyle> HeaderStyle; // the style that shows the title's picture above the pages
    CMwNodRef<CFuncEnum> FormerHeaderIcons;

    // Members that the application's file holds.
    CMwNodRef<CSystemFids> DrovaTitlesFolder;
    CMwNodRef<CGameCoverFlowDesc> CoverFlowDesc;
    FidNodRef<CPlugFileImg> TitleMainDefaultBgFid;
    CMwNodRef<CControlStyleSheet> TitleMainDefaultStyleSheet;

    // These functions ask the core of the loaded title, or the base class if there is no core. There are two
    // exceptions: a type that the player or the title has chosen for new maps replaces that of the core, and without a
    // core, GetTitleScriptFolder returns "None\".
    CMwNodRef<CGameEditorModule> CreateEditorModule(u32 kind) override;
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override;
    CMwNodRef<CGameCtnChallengeParameters> NewChallengeParameters() const override;
    CFastStringInt CheckChallengePlayable(const CGameCtnChallenge& map) const override;
    CFastStringInt GetTitleScriptFolder() const override;
    const char* GetPlayBindingSet() const override;
    u32 GetMapSceneValue() const override;
    u32 GetMapSceneValue2() const override;
    bool OffersMapsOfAllKinds() const override;
    // Events of a map's scene: the base class acts, and the title's core is told. DestroyChallengeScene tells the core
    // before the base class acts, CreateChallengeScene and OnChallengeEntered afterwards.
    void CreateChallengeScene() override;
    void DestroyChallengeScene() override;
    void OnChallengeEntered() override;

    CMwRoutineOf<SLoadedTitle> OnCmdLineReplay(CMwNodRef<CGameCtnChallenge> map) override;
    // Mounts a pack, which may contain a title. If this title is loaded, it keeps its old pack, and gets the new one
    // when it is loaded again. Returns false, and changes nothing, if the file is no pack.
    bool MountPack(CSystemFid& file);
    bool FilterInputEvent(const SInputValue& event, CGameMenu& menu) override;

    // What the menus can ask of the platform: menus_platform.cpp and stations.cpp in game/flow/titles/
    FTitle FindTitle(CMwId id) override;
    FTitle GetLoadedTitle() override { return LoadedDrovaTitle; }
    CMwRoutineOf<bool> LoadTitle(FTitle title) override;
    CMwNodRef<CGameCtnChallenge> GetBackgroundMap() override;
    CMwNodRef<CGameCtnReplayRecord> GetBackgroundReplay() override;
    CSystemFid* GetUsualTitleBackground() override { return TitleMainDefaultBgFid.Fid.Get(); }
    SWaitingGame GetWaitingGame() override;
    void RefuseWaitingGame() override;
    CMwRoutine AddBuddy(CFastString login) override;
    CMwRoutine RemoveBuddy(CFastString login) override;
    CMwRoutine InviteAsBuddy(CFastString address) override;
    void AddFavourite(const CFastString& server) override;
    CGameCoverFlowDesc* GetCoverFlowDesc() const override;
    CFastBuffer<FTitle>* GetKnownTitles() override { return &DrovaTitles; }
    CFastBuffer<CMwNodRef<CGameStation>>* GetStations() override { return &Stations; }
    void RefreshStations() override;
    CMwRoutineOf<bool> InstallTitleInStation(FTitle title, CMwNodRef<CGameStation> station) override;
    CMwRoutineOf<bool> RemoveTitleFromStation(CMwNodRef<CGameStation> station) override;
    bool OffersOnlyOneTitle() const override { return StartupDrovaTitle.IsAssigned(); }
    bool IsTitleTested() const override { return bool(TestedTitle); }

    void ScanDiskForDrovaTitles(); // reads the titles in DrovaTitlesFolder anew; titles from packs stay

private:
    CFastStringInt GetNewMapType() const;
    CFastString GetStartupTitle() const { return StartupDrovaTitle.GetText(); }
    void SetStartupTitle(const CFastString& id) { StartupDrovaTitle.SetText(id); }
    void ArchiveCoverFlow(CClassicArchive& archive);

    CGameTask m_AddFavouriteTask;
};
