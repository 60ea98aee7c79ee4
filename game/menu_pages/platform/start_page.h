#pragma once

#include "game/application/task.h"
#include "game/menu_pages/platform/platform_scene.h"
#include "game/menus/menu_input.h"
#include "game/menus/menus_part.h"

// The start page: the player chooses a title from the stations, or puts one there. A title that is loaded may have its
// own home page.
class CStartPage : public CGameMenusPart, private SGameMenuInputWatcher {
    MW_PART(CStartPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuDrovaSphere_Show();
    void MenuHome();
    void OnTitleRemoved(const CGameDrovaTitle* title); // forgets `title` if it was chosen; null: any title
    // Shows the present titles and stations in the scene. Must be called after they have changed.
    void RefillScene();

    // CreateScene creates the scene, unless the current page has one of its own. DestroyScene destroys it.
    void CreateScene();
    void DestroyScene();
    void Update(); // called in each frame
    CPlatformScene* GetScene() const { return m_Scene.get(); }

private:
    enum class ERequest { None, Quit, EditTitles, Unload, UseStation, OfferToLoadTitle };
    struct SRequest {
        ERequest Kind = ERequest::None;
        CMwNodRef<CMwNod> Target = {}; // the station for Unload and UseStation, the title for OfferToLoadTitle
    };

    CGameCtnMenusDrovaSphere& GetMenus() const { return static_cast<CGameCtnMenusDrovaSphere&>(Menus); }
    SGameMenusPlatform* GetPlatform() const { return GetMenus().Platform; }
    bool IsLocked() const { return GetPlatform() && GetPlatform()->IsLocked(); }
    bool IsOnStations() const;
    void ShowFrame();
    void ShowStationsOrTitles();
    void RefreshButtons();
    void ShowNews(bool isShown) const;
    // Goes back: from a page to the one before it, from the titles to the stations, and from there out of the program
    // if `canQuit`. Returns false if the player is on another page that cannot be left in this way.
    bool GoBack(bool canQuit);
    bool OnInputBefore(const SInputValue& event) override;
    bool OnInputAfter(const SInputValue& event) override;

    void MenuDrovaSphere_AskQuit();
    void QuitNow() { Menus.MenuResult = EMenuResult::Quit; }
    void MenuDrovaSphere_OnButtonBack() { GoBack(true); }
    void MenuDrovaSphere_OnOpenInExplorer();
    void MenuDrovaSphere_OnTitlesEditor() { m_Request = { ERequest::EditTitles }; }
    void HomePage_Open();
    void HomePage_OnBack() { MenuDrovaSphere_AskQuit(); }
    bool GetIsEditing() const { return m_Scene && m_Scene->MenuScene.IsEditing; }
    void SetIsEditing(const bool& isEditing);

    CMwRoutine Run();
    SRequest TakeRequest();
    CMwRoutine Handle(SRequest request);
    CMwRoutine QuitIfConfirmed();
    CMwRoutine UnloadIfConfirmed(CMwNodRef<CGameStation> station);
    CMwRoutine LaunchOrChooseTitle(CMwNodRef<CGameStation> station);
    CMwRoutine OfferToLoadTitle(CMwNodRef<CGameDrovaTitle> title);
    CMwRoutine Launch(CMwNodRef<CGameStation> station, CMwNodRef<CGameDrovaTitle> title);
    void SaveProfile() const;

    bool MenuDrovaSphere_IsEditMenuVisible = false;
    bool m_WasEditMenuVisible = false;
    std::unique_ptr<CPlatformScene> m_Scene;
    CGameTask m_Routine; // showing the page starts the routine, unless it is still running
    SRequest m_Request;
    CMwNodRef<CGameStation> m_StationForNextTitle; // the station that gets the next title that the player chooses
    CMwNodLink<CGameMenuFrame> m_Frame;
    bool m_IsFirstShow = true;
    std::optional<u32> m_LastUpdate; // the time of the last Update, in ms
};

// Returns `address`, with `titleId` as a parameter of it. If one of the two is empty, returns `address` as it is.
CFastStringInt GetNewsAddress(std::string_view address, std::string_view titleId);
