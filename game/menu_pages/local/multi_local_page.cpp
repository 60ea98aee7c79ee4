#include "core/fixed_slots.h"
#include "core/text/format.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

// The first page for games at one machine. It shows who would play, and sets how many.
class CMultiLocalPage : public CGameMenusPart {
    MW_PART(CMultiLocalPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { EmptyPageGrid(FindGrid()); }

private:
    // One button for each number of players, from two on. Only the button of the present number is set.
    using FCounts = SFixedSlots<bool, CSplitScreenPages::kMaxScreens - 1>;

    void MenuMultiLocal();
    void MenuMultiLocal_OnBack();
    void MenuMultiLocal_OnOk();
    void MenuMultiLocal_OnConfigureInputs();
    void OnCountPressed(const FCounts&);
    void ShowPlayers();
    CGameControlGridCard* FindGrid() const;

    FCounts MenuMultiLocal_SetUsedPlayersCount;
};

// clang-format off
MW_PART_TABLE(CMultiLocalPage, MenusPart<CMultiLocalPage>) = { 0x0B6, {
    ACTION(MenuMultiLocal),
    ACTION(MenuMultiLocal_OnBack),
    ACTION(MenuMultiLocal_OnOk),
    ACTION(MenuMultiLocal_OnConfigureInputs),
    FIELD(MenuMultiLocal_SetUsedPlayersCount, SET(OnCountPressed)),
} };
// clang-format on

CGameControlGridCard* CMultiLocalPage::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindPage("FrameMultiLocal"), "GridPlayers");
}

static CFastString NameLocalPlayerCard(CMwNod* player) { return player ? "MultiLocalPlayer" : "Empty"; }

void CMultiLocalPage::MenuMultiLocal()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameMultiLocal");
    BindMenuControls(Menus, frame,
                     { { "ButtonCancel", "MenuMultiLocal_OnBack" },
                       { "ButtonOk", "MenuMultiLocal_OnOk" },
                       { "ButtonConfigureInputs", "MenuMultiLocal_OnConfigureInputs" } });
    for (u32 count = 2;; ++count) {
        const CFastString button = Format("ButtonPlayersCount%u", count);
        if (!FindControlByName(frame, button)) break;
        BindMenuControls(Menus, frame,
                         { { button.c_str(), Format("MenuMultiLocal_SetUsedPlayersCount[%u]", count - 2).c_str() } });
    }
    SetUpPageGrid(FindGrid(), NameLocalPlayerCard);
    ShowPlayers();
    Menus.CurrentPage = EMenuPage::LocalGames;
    Menus.ShowPageFrame(frame);
}

void CMultiLocalPage::ShowPlayers()
{
    const FSeats& players = Menus.Part<CSplitScreenPages>().FillSeats();
    FillPageGrid(FindGrid(), players);
    for (u32 i = 0; i < MenuMultiLocal_SetUsedPlayersCount.size(); ++i)
        MenuMultiLocal_SetUsedPlayersCount[i] = players.size() == i + 2;
}

// Sets the number of players after a click on one of the buttons. `counts` holds the states of all buttons, and the
// click has switched one of them. So the clicked button is the only one that does not agree with the present number.
void CMultiLocalPage::OnCountPressed(const FCounts& counts)
{
    auto& screens = Menus.Part<CSplitScreenPages>();
    const size_t count = screens.FillSeats().size();
    for (u32 i = 0; i < counts.size(); ++i)
        if (counts[i] != (count == i + 2)) {
            screens.SetScreenCount(i + 2);
            break;
        }
    ShowPlayers();
}

void CMultiLocalPage::MenuMultiLocal_OnBack()
{
    Clean();
    Menus.ShowPage(EMenuPage::Main);
}

void CMultiLocalPage::MenuMultiLocal_OnOk()
{
    Clean();
    if (!Menus.Part<CSplitScreenPages>().ShowModes()) Menus.ShowPage(EMenuPage::SplitScreenControls);
}

void CMultiLocalPage::MenuMultiLocal_OnConfigureInputs()
{
    Clean();
    Menus.ShowPage(EMenuPage::Inputs);
    Menus.RunAction("MenuConfigureInputs_OnSplitScreenInputs");
}
