#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/menus/ctn_menus.h"

// What the menus need from the application of the platform.
class SGameMenusPlatform {
public:
    // Returns null if there is no such title, or if the program was started for another one.
    virtual CMwNodRef<CGameDrovaTitle> FindTitle(CMwId id) = 0;
    virtual CMwNodRef<CGameDrovaTitle> GetLoadedTitle() = 0;
    virtual CMwRoutineOf<bool> LoadTitle(CMwNodRef<CGameDrovaTitle> title) = 0;
    // Returns the map that the loaded title shows behind the menus, or null if there is none.
    virtual CMwNodRef<CGameCtnChallenge> GetBackgroundMap() = 0;
    // The replay that is played on GetBackgroundMap(). Null: the map's intro is played.
    virtual CMwNodRef<CGameCtnReplayRecord> GetBackgroundReplay() { return {}; }
    // Returns the picture behind the menus of titles that bring none of their own, or null if there is none.
    virtual CSystemFid* GetUsualTitleBackground() { return nullptr; }

    // A networked game that waits to be joined or started, and the title that it needs.
    struct SWaitingGame {
        bool IsThere = false;
        CMwId Title = {}; // unassigned: the loaded title
        // If true, the server may still tell its title when the player joins it. The game is then not refused if
        // `Title` is unassigned and no title is loaded.
        bool MayServerTellTitleOnJoin = false;
    };
    virtual SWaitingGame GetWaitingGame() = 0;
    virtual void RefuseWaitingGame() = 0;

    virtual CMwRoutine AddBuddy(CFastString login) = 0;
    virtual CMwRoutine RemoveBuddy(CFastString login) = 0;
    virtual CMwRoutine InviteAsBuddy(CFastString address) = 0;
    virtual void AddFavourite(const CFastString& server) = 0;

    // What the start page can show: its scene, the known titles, and the player's stations. Without a scene, the page
    // shows neither titles nor stations.
    virtual CGameCoverFlowDesc* GetCoverFlowDesc() const { return nullptr; }
    virtual CFastBuffer<CMwNodRef<CGameDrovaTitle>>* GetKnownTitles() { return nullptr; }
    virtual CFastBuffer<CMwNodRef<CGameStation>>* GetStations() { return nullptr; }
    virtual void RefreshStations() {} // called when the stations of the profile may have changed
    virtual CMwRoutineOf<bool> InstallTitleInStation(CMwNodRef<CGameDrovaTitle>, CMwNodRef<CGameStation>) { return {}; }
    virtual CMwRoutineOf<bool> RemoveTitleFromStation(CMwNodRef<CGameStation>) { return {}; }
    virtual bool OffersOnlyOneTitle() const { return false; }
    virtual bool IsTitleTested() const { return false; }
    // Returns true for a program on public display, where nobody may quit the program or edit titles. No application
    // returns true at present.
    virtual bool IsLocked() const { return false; }

protected:
    ~SGameMenusPlatform() = default;
};

// The menus of the platform, in which the player can also change to another title.
class CGameCtnMenusDrovaSphere : public CGameCtnMenus {
    MW_CLASS(CGameCtnMenusDrovaSphere, CGameCtnMenus)

    CGameCtnMenusDrovaSphere();
    ~CGameCtnMenusDrovaSphere() override;

    // The course of the menus: game/menu_pages/do_menus.cpp
    CMwRoutineOf<EMenuResult> DoMenus() override;
    bool ResumeMenus() override;
    // defined in game/menu_pages/net_pages.cpp
    void ShowDrovalinkPage(u32 context, const SPageAddress& address) override;
    void SetupCardHeader(CGameMenuFrame* frame, const CFastStringInt& title, const CFastStringInt& subtitle,
                         const CFastString& iconName) override; // defined in game/menu_pages/platform/start_page.cpp

    SGameMenusPlatform* Platform = nullptr;
    CMwNodRef<CGameDrovaTitle> TitleToLaunch; // the title that the menus have chosen; null: the loaded title stays

private:
    CGameCtnCampaign* GetCurrentCampaign() const; // defined in game/menu_pages/solo/campaign_page.cpp
    const CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>& ListCampaignMaps() const;

    mutable CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>> m_ListedCampaignMaps; // made anew whenever the list is read
};
