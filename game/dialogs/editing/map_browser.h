#pragma once

#include "core/id.h"
#include "game/dialogs/editing/map_search.h"
#include "game/menus/menus_part.h"

// The page on which the player picks a map, or several, from the folders of maps.
class CMapBrowser : public CGameMenusPart {
    MW_PART(CMapBrowser, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { MenuChooseChallenge_Clean(); }
    void OnScoresChanged() override;

    // The folders that maps are chosen from. While the title stays the same, each folder opens where the player was
    // last.
    enum ESource : u32 { kDefaultMaps, kMyMaps, kDownloadedMaps };
    void SetSource(ESource source);

    void MenuChooseChallenge_Show(); // offers the maps that `Menus.MapBrowserParams` describes
    using CMaps = std::vector<CMwNodRef<CGameCtnChallengeInfo>>;
    const CMaps& GetSelection() const { return m_Selection; } // in the order of the player's choice
    void ClearSelection();
    // If the player chooses maps for a server, makes the selected maps those of the next server. Called whenever the
    // player selects or unselects maps, because a tool may start a server at any time.
    void SetServerMapsFromSelection();
    CMaps ExtraMaps; // maps to list after those of the folders, if `Menus.MapBrowserParams` has `UseExtraList`

    // The page that is shown before a map starts, with the card of the selected map if there is one.
    void LoadingChallenge_Show();
    void LoadingChallenge_Hide();

private:
    using CItems = CFastBuffer<CMwNodRef<CGameFid>>;
    void MenuChooseChallenge_OnSelect();
    void MenuChooseChallenge_OnBack();
    void MenuChooseChallenge_OnRefresh();
    void MenuChooseChallenge_OnOk();
    void MenuChooseChallenge_OnPathUp();
    void MenuChooseChallenge_OnOpenInExplorer();
    void MenuChooseChallenge_OnChallengeRemoved();
    void MenuChooseChallenge_OnChallengeRemovedConfirmed();
    void MenuChooseChallenge_OnDownloadReplay();
    void MenuChooseChallenge_SelectOrUnselectAll() { SelectAll(!AreAllSelected()); }

    void MenuChooseChallenge_FillLists();
    void ShowFound();
    bool MenuChooseChallenge_Filter(const CGameFid& mapInfo) const;
    void MenuChooseChallenge_Clean();
    void MenuChooseChallenge_EnterFolder();
    void InitGrid(const char* name, const CMwNodCall<>& onSelect);
    void FillGrid(const char* name, const CItems& items);
    void OnCardCreated(CControlBase* card);
    void EnterFolder(const CGameFid& folder);
    void GoTo(const CFastStringInt& path);
    void SetFilter(const CFastStringInt& text);

    // Selects `map`. If several maps can be selected, a map that is selected already is unselected instead. Returns
    // false if the maps are for a server, and players could not fetch `map`.
    bool TryToSelectOrUnselect(CGameCtnChallengeInfo& map);
    void SelectAll(bool isSelected);
    bool AreAllSelected() const;
    void Unselect(bool (*isUnselected)(const CGameCtnChallengeInfo& map));
    void MarkSelectedCards();
    void ShowSelectedMapCard(CControlBase* screen);
    void ShowLeagueRecords(u32 index);
    void OnChangeLeague(u32 leaguesAhead);
    void MenuChooseChallenge_OnChangeLeague();

    CGameMenuFrame* GetFrame() const { return Menus.FindPage("FramePlayChallenge2"); }
    CGameControlGridCard* FindGrid(const char* name) const;
    CGameCtnChallengeInfo* GetFocusedInfo(const char* grid) const;
    void ShowMessage(std::u16string_view text) const;

    u32 MenuChooseChallenge_ChallengesCount = 0;
    CFastStringInt MenuChooseChallenge_FilterString;
    bool MenuChooseChallenge_Flatten = false;
    CFastStringInt HierarchyPath; // the listed folder, or in the flat list, the folder of the map that was picked last
    ESource m_Source = kMyMaps;
    using CPaths = std::array<CFastStringInt, 3>;
    inline static const CPaths s_FirstPaths = { u"", u"My Maps\\", u"Downloaded\\" };
    CPaths m_SourcePaths = s_FirstPaths;
    CMwId m_TitleOfPaths; // the title to which m_SourcePaths belong: another title has other folders
    SMenuChooseChallengeParams m_Params;
    CMaps m_Selection;
    CMwNodLink<CControlBase> m_SelectedMapCardScreen;
    CMapSearch m_Search;                                      // searches the maps of the list, but not the extra maps
    u32 m_FirstMap = 0, m_FirstExtraMap = 0, m_ItemCount = 0; // the list holds folders, then maps, then extra maps
    CMwNodLink<CGameCtnChallengeInfo> m_MapToDelete;          // the map to be deleted once the player agrees
};
