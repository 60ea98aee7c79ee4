#pragma once

#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/scene/drova_sphere_scene.h"

class CGameDudavuvud3uVozuv;
class CWeatherManagers;

// The scene behind the platform's menus: the player's stations, a row with the boxes of titles, and the page that is
// shown, as a board. The scene takes over the frames of the menus, and its destructor gives them back.
class CPlatformScene {
public:
    // Returns null if the scene cannot be shown.
    static std::unique_ptr<CPlatformScene> Create(CGameCtnMenusDrovaSphere& menus);
    explicit CPlatformScene(CGameCtnMenusDrovaSphere& menus);
    CPlatformScene(const CPlatformScene&) = delete;
    ~CPlatformScene();

    // IsInFrontOfScene is true for "FrameDrovaSphereMain" and all other frames that lie in front of the scene.
    static bool IsInFrontOfScene(const CGameMenuFrame& frame);
    static bool IsStartPageFrame(const CGameMenuFrame& frame);

    CMenuSceneGroup* GetBoxCases() const { return m_BoxCases; }
    CMenuSceneGroup* GetStations() const { return m_Stations; }
    bool IsMenuPageInView() const;
    void FillBoxCases();
    void FillStations();
    void ShowStationsOrBoxCases(); // shows the stations, unless the titles are in view

    CGameMenuSceneDrovaSphere MenuScene;

private:
    struct SPage {
        CMwNodRef<CGameMenuFrame> Card = {};
        CMenuSceneGroup* Group = nullptr;
        bool IsHidden = false; // the menu has hidden the page; RemovePageGroup takes it out of the scene
    };
    void OnFrameShown(CGameMenuFrame& frame);
    void OnFrameHidden(CGameMenuFrame& frame);
    void ShowPage(CGameMenuFrame* card); // null: shows no page
    void RemovePageGroup(SPage& page);
    CMenuSceneGroup* BuildPageGroup(CGameMenuFrame* card);
    void AddBoards(CMenuSceneGroup& group, CGameMenuFrame& card);
    void GiveBack(CGameMenuFrame& frame) const;

    std::unique_ptr<CWeatherManagers> m_Weather; // null if the scene has no weather
    CGameCtnMenusDrovaSphere& m_Menus;
    const CMwNodRef<CGameMenu> m_Menu;
    // tells which controls of some pages stand on boards of their own in the scene
    CMwNodRef<CGameDudavuvud3uVozuv> m_PageLayouts;
    std::shared_ptr<CMenuBoxModels> m_DefaultStyle, m_PageStyle;
    CMenuSceneGroup *m_BoxCases, *m_Stations, *m_Empty;
    SPage m_Page, m_FormerPage;
};
