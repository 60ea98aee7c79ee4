#pragma once

#include "game/menu_pages/local/screen_places.h"
#include "game/menu_pages/local/seats.h"
#include "game/menus/menus_part.h"

class CGameControlGridCard;

// The pages for several players in front of one screen: how the screen is divided, and who sits where. Three forms of
// one page lead to the choice of maps: the screens with their devices, the players, or both for a competition.
class CSplitScreenPages : public CGameMenusPart {
    MW_PART(CSplitScreenPages, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    static constexpr u32 kMaxScreens = 4;
    u32 GetScreenCount() const { return m_ScreenLayout.Count; }
    void SetScreenCount(u32 count);
    const FSeats& FillSeats(); // gives free seats to players who have none
    // Gives `player` the seat that was picked. Returns false if `player` already has a seat.
    bool GivePickedSeat(CGamePlayerProfile& player);
    // Shows the page on which the player chooses the mode. Returns false if the menus have no such page.
    bool ShowModes();
    void ShowLastForm() { ShowForm(m_Form); }
    void SetUpGame();          // passes screens, players and devices on to the game
    void SplitScreen_Layout(); // draws the miniature of the screens; defined in split_screen_preview.cpp

private:
    enum class EMode : u32 { None, Coop, Party, Team, Alone, Competition };
    enum class EForm : u32 {
        Controls = u32(EMenuPage::SplitScreenControls),
        Players = u32(EMenuPage::SplitScreenPlayers),
        Competition = u32(EMenuPage::SplitScreenCompetition),
    };

    template <EMode Mode> void ChooseMode();
    void MenuSplitScreenMode_Update();
    void MenuSplitScreenMode_OnOk();
    void MenuSplitScreenMode_OnBack();

    template <EForm Form> void ShowFormOf() { ShowForm(Form); }
    void ShowForm(EForm form);
    void MenuSplitScreenControlsAndPlayers_OnBack();
    void MenuSplitScreenControlsAndPlayers_OnOk();
    template <u32 Screen> void ChooseDevice();
    void ChooseMaps();

    // For buttons that each stand for one value. A press chooses that value, even if it was chosen already.
    template <u32 Count> bool IsCount() const { return m_ScreenLayout.Count == Count; }
    template <u32 Count> void ChooseCount(bool);
    template <EScorePosition Position> bool IsScoreAt() const { return m_ScreenLayout.Score == Position; }
    template <EScorePosition Position> void ChooseScoreAt(bool);
    template <bool AreStacked> bool IsStacked() const { return m_ScreenLayout.AreStacked == AreStacked; }
    template <bool AreStacked> void ChooseStacked(bool);

    CGameMenuFrame* GetFrame() const { return Menus.FindPage("FrameSplitScreen"); }
    // Returns the grids that show the players on the seats, in the order of the seats. There may be more grids than
    // seats.
    std::vector<CGameControlGridCard*> FindSeatGrids() const;
    void OnSeatPicked();
    void DrawDevice(CControlContainer& screens, u32 screen, GmVec2 place, GmVec2 size);
    void DrawSeat(u32 seat, GmVec2 place, GmVec2 size);
    struct SLook;
    CControlBase* AddPreviewControl(CControlContainer& screens, const SLook& look);

    EMode m_Mode = EMode::None;
    EForm m_Form = EForm::Controls;
    SPlayScreens m_ScreenLayout{ 2, true };
    u32 MenuSplitScreenMode_TeamTime = 240000, MenuSplitScreenMode_PartyTime = 240000; // ms
    u32 MenuSplitScreenMode_CompetitionPoints = 30;
    FSeats m_Seats = FSeats(2);
    CMwNodLink<CGamePlayerProfile> m_SeatsFilledFor; // the current player when the seats were filled
    u32 m_PickedSeat = 0;
    // The controls of the small picture that shows how the screen is divided.
    std::vector<CMwNodRef<CControlBase>> m_Preview;
};
