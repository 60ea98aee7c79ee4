#pragma once

#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/scene/drova_sphere_scene.h"

class CGameDudavuvud3uVozuv;
class CWeatherManagers;

// The scene behind the platform's menus: the player's stations, a row with the boxes of all titles, and the page that
// is shown, as a board. It takes the frames of the menus in, and gives them back when it ends.
class CPlatformScene {
public:
    // Null when the platform has none to show.
    static std::unique_ptr<CPlatformScene> Create(CGameCtnMenusDrovaSphere& menus);
    explicit CPlatformScene(CGameCtnMenusDrovaSphere& menus);
    CPlatformScene(const CPlatformScene&) = delete;
    ~CPlatformScene();

    // "FrameDrovaSphereMain" and those that lie before the scene.
    static bool IsPlatformFrame(const CGameMenuFrame& frame);
    static bool IsMainFrame(const CGameMenuFrame& frame);

    CMenuSceneGroup* GetBoxCases() const { return m_BoxCases; }
    CMenuSceneGroup* GetStations() const { return m_Stations; }
    bool IsPageCurrent() const;
    void FillBoxCases();
    void FillStations();
    void ShowStations(); // or the titles, if those were seen last

    CGameMenuSceneDrovaSphere View;

private:
    struct SPage {
        CMwNodRef<CGameMenuFrame> Card = {};
        CMenuSceneGroup* Group = nullptr;
        bool IsHidden = false; // by the menu: it goes with the next change
    };
    void AttachFrame(CGameMenuFrame& frame);
    void DetachFrame(CGameMenuFrame& frame);
    void ShowPage(CGameMenuFrame* card); // null: none
    void DropPage(SPage& page);
    CMenuSceneGroup* BuildPageGroup(CGameMenuFrame* card);
    void AddBoards(CMenuSceneGroup& group, CGameMenuFrame& card);
    void GiveBack(CGameMenuFrame& frame) const;

    std::unique_ptr<CWeatherManagers> m_Weather; // where the scene has one
    CGameCtnMenusDrovaSphere& m_Menus;
    const CMwNodRef<CGameMenu> m_Menu;
    CMwNodRef<CGameDudavuvud3uVozuv> m_World; // where pages have boards of their own
    std::shared_ptr<CMenuSceneStyle> m_DefaultStyle, m_PageStyle;
    CMenuSceneGroup *m_BoxCases, *m_Stations, *m_Empty;
    SPage m_Page, m_FormerPage;
};
