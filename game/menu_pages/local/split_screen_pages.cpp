/*
 * Leads from the choice of a mode through the screens, devices and players to the choice of maps.
 * ShowForm is the centre: it settles the mode and the number of screens, fills the seats,
 * refreshes the devices and then has SplitScreen_Layout draw the result, in this order, because
 * each step reads what the earlier ones set. The buttons change `m_ScreenLayout` and draw again.
 * Nothing reaches the game until SetUpGame copies the mode, layout, limits, seats and devices into
 * the flow.
 */
#include "game/menu_pages/local/split_screen_pages.h"

#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/translated.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/local/screen_devices.h"
#include "game/menu_pages/map_choosers.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/session/tools/mode_settings.h"
#include "input/device.h"

#include <algorithm>

// clang-format off
#define CHOICE(name, is, choose) VALUE(bool, name, GET(is), SET(choose))

// BindMenuControls and DrawDevice refer to these names as strings, so a new name has to be changed
// there too. The names of the screens count from 1 and the template arguments from 0: `OnScreen1`
// is ChooseDevice<0>, and DrawDevice adds 1 to match.
MW_PART_TABLE(CSplitScreenPages, MenusPart<CSplitScreenPages>) = { 0x144, {
    MENUS_ACTION(MenuSplitScreenMode_OnParty, ChooseMode<EMode::Party>),
    MENUS_ACTION(MenuSplitScreenMode_OnTeam, ChooseMode<EMode::Team>),
    MENUS_ACTION(MenuSplitScreenMode_OnCompetition, ChooseMode<EMode::Competition>),
    ACTION(MenuSplitScreenMode_OnOk),
    ACTION(MenuSplitScreenMode_OnBack),
    MENUS_ACTION(MenuSplitScreenControls_Start, ShowFormOf<EForm::Controls>),
    ACTION(MenuSplitScreenControlsAndPlayers_OnBack),
    ACTION(MenuSplitScreenControlsAndPlayers_OnOk),
    MENUS_ACTION(MenuSplitScreenControls_OnScreen1, ChooseDevice<0>),
    MENUS_ACTION(MenuSplitScreenControls_OnScreen2, ChooseDevice<1>),
    MENUS_ACTION(MenuSplitScreenControls_OnScreen3, ChooseDevice<2>),
    MENUS_ACTION(MenuSplitScreenControls_OnScreen4, ChooseDevice<3>),
    CHOICE(SplitScreen_2Players, IsCount<2>, ChooseCount<2>),
    CHOICE(SplitScreen_3Players, IsCount<3>, ChooseCount<3>),
    CHOICE(SplitScreen_4Players, IsCount<4>, ChooseCount<4>),
    CHOICE(SplitScreen_ScoreLeft, IsScoreAt<EScorePosition::Left>, ChooseScoreAt<EScorePosition::Left>),
    CHOICE(SplitScreen_ScoreMiddle, IsScoreAt<EScorePosition::Middle>, ChooseScoreAt<EScorePosition::Middle>),
    CHOICE(SplitScreen_ScoreRight, IsScoreAt<EScorePosition::Right>, ChooseScoreAt<EScorePosition::Right>),
    CHOICE(SplitScreen_SplitVertical, IsStacked<false>, ChooseStacked<false>),
    CHOICE(SplitScreen_SplitHorizontal, IsStacked<true>, ChooseStacked<true>),
    FIELD(MenuSplitScreenMode_TeamTime),
    FIELD(MenuSplitScreenMode_PartyTime),
    FIELD(MenuSplitScreenMode_CompetitionPoints),
    AtNumber(0x4EC, MENUS_ACTION(MenuSplitScreenPlayers, ShowFormOf<EForm::Players>)),
    AtNumber(0x4ED, MENUS_ACTION(MenuSplitScreenCompetition, ShowFormOf<EForm::Competition>)),
} };
// clang-format on

// The page on which the player chooses the mode.

bool CSplitScreenPages::ShowModes()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameSplitScreenMode");
    if (!frame) return false;
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuSplitScreenMode_OnBack" }, { "ButtonOk", "MenuSplitScreenMode_OnOk" } });
    MenuSplitScreenMode_Update();
    Menus.ShowPageFrame(frame);
    return true;
}

template <CSplitScreenPages::EMode Mode> void CSplitScreenPages::ChooseMode()
{
    m_Mode = Mode;
    MenuSplitScreenMode_Update();
}

void CSplitScreenPages::MenuSplitScreenMode_Update()
{
    static constexpr struct {
        EMode Mode;
        const char *Settings, *Description;
        const char16_t* Title;
    } kModes[] = {
        { EMode::Coop, "FrameSettingsCooperative", "LabelCooperativeModeDescription", u"" },
        { EMode::Party, "FrameSettingsParty", "LabelPartyModeDescription", u"Party Mode" },
        { EMode::Team, "FrameSettingsTeam", "LabelTeamModeDescription", u"Team mode" },
        { EMode::Competition, "FrameSettingsCompetition", "LabelCompetitionModeDescription", u"Competition Mode" },
    };
    CGameMenuFrame* const frame = Menus.FindPage("FrameSplitScreenMode");
    SetControlVisible(FindControlByName(frame, "FrameGameModeSettings"), m_Mode != EMode::None);
    // Goes through all modes and not just the chosen one, so that the controls of the mode chosen
    // before are hidden again.
    for (const auto& [mode, settings, description, title] : kModes) {
        for (const char* const control : { settings, description })
            SetControlVisible(FindControlByName(frame, control), mode == m_Mode);
        if (mode == m_Mode) SetControlText(FindControlByName(frame, "LabelSettingsTitle"), title);
    }
    // Without this return, the test below would make the button read-only while no mode is chosen.
    if (m_Mode == EMode::None) return; // "ButtonOk" leads to the screens
    SetControlReadOnly(FindControlByName(frame, "ButtonOk"), m_Mode != EMode::Party && m_Mode != EMode::Competition);
}

void CSplitScreenPages::MenuSplitScreenMode_OnOk()
{
    // Has to come before ShowForm, which draws with this count. One screen still has two seats,
    // because SetScreenCount never makes fewer.
    if (m_Mode == EMode::Party) SetScreenCount(1);
    ShowForm(m_Mode == EMode::Party ? EForm::Players : EForm::Controls);
}

void CSplitScreenPages::MenuSplitScreenMode_OnBack()
{
    Clean();
    Menus.ShowPage(EMenuPage::LocalGames);
}

// The page, which asks for the screens, for the players, or for both (EForm).

void CSplitScreenPages::ShowForm(EForm form)
{
    // If the menus have no such page, nothing changes, not even `m_Form`.
    CGameMenuFrame* const frame = GetFrame();
    if (!frame) return;
    m_Form = form;
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuSplitScreenControlsAndPlayers_OnBack" },
                       { "ButtonContinue", "MenuSplitScreenControlsAndPlayers_OnOk" } });
    const bool isCompetition = form == EForm::Competition;
    // Opening this form switches to the competition mode, whatever mode was chosen before. The
    // score has a fixed place here, so its buttons are hidden below.
    if (isCompetition) {
        m_Mode = EMode::Competition;
        m_ScreenLayout.Score = EScorePosition::Right;
    }
    if (form != EForm::Players) {
        // Party mode leaves a count of 1, for which this form has no button.
        if (m_ScreenLayout.Count < 2) SetScreenCount(2);
        const SControlAvailability score{ .IsHidden = isCompetition };
        BindMenuControls(Menus, frame,
                         { { "ButtonNumber2", "SplitScreen_2Players" },
                           { "ButtonNumber3", "SplitScreen_3Players" },
                           { "ButtonNumber4", "SplitScreen_4Players" },
                           { "ButtonLeft", "SplitScreen_ScoreLeft", score },
                           { "ButtonMiddle", "SplitScreen_ScoreMiddle", score },
                           { "ButtonRight", "SplitScreen_ScoreRight", score },
                           { "ButtonVertical", "SplitScreen_SplitVertical" },
                           { "ButtonHorizontal", "SplitScreen_SplitHorizontal" },
                           { "EntryCompetitionPointsLimit",
                             "MenuSplitScreenMode_CompetitionPoints",
                             { .IsHidden = !isCompetition } } });
        SetControlVisible(FindControlByName(frame, "LabelScorePosition"), !isCompetition);
    }
    // DrawSeat puts one row into a grid, null for a free seat, so the card depends on whether
    // somebody sits there.
    const auto nameSeatCard = [](CMwNod* player) -> CFastString {
        return player ? "ProfileVerySmall" : "ProfileVerySmallAsk";
    };
    for (CGameControlGridCard* const grid : FindSeatGrids())
        SetUpPageGrid(grid, nameSeatCard, { *this, &CSplitScreenPages::OnSeatPicked });
    // Comes after the count is settled, because FillSeats fills the seats that exist and adds
    // none. The form for the screens shows no players and leaves the seats alone.
    if (form != EForm::Controls) FillSeats();
    // Comes before the drawing, which reads the devices of the screens and counts the keyboards.
    Menus.Part<CSplitScreenInputDevices>().Refresh();
    SplitScreen_Layout();
    // The cast works because EForm takes its values from EMenuPage. This also replaces
    // `DeviceKeys`, for which DialogSetInputDevice tests.
    Menus.CurrentPage = EMenuPage(form);
    Menus.ShowPageFrame(frame);
}

// The way back depends on the form and the mode. From the players it leads to the screens, but in
// party mode, which skips the screens, to the choice of the mode. From the screens it leads to the
// main page in coop mode and otherwise to the form for competitions, and from there to the local
// games.
void CSplitScreenPages::MenuSplitScreenControlsAndPlayers_OnBack()
{
    if (m_Form == EForm::Players && m_Mode != EMode::Party) return ShowForm(EForm::Controls);
    if (m_Form == EForm::Competition) return MenuSplitScreenMode_OnBack();
    Clean();
    if (m_Form == EForm::Controls && m_Mode == EMode::Coop)
        Menus.ShowPage(EMenuPage::Main);
    else if (m_Mode != EMode::Party || !ShowModes()) // the form for competitions would end the party mode
        ShowForm(EForm::Competition);
}

void CSplitScreenPages::MenuSplitScreenControlsAndPlayers_OnOk()
{
    if (m_Form == EForm::Controls) return ShowForm(EForm::Players);
    // Comes before the test, so that a seat whose profile has been removed counts as free.
    DropRemovedPlayers(m_Seats, Menus.App.Get());
    if (!std::ranges::all_of(m_Seats, [](const auto& seat) { return bool(seat); })) {
        Menus.BasicDialogs->DoMessage(Translated(u"Every Player must select a Profile before continuing!"), u"OK");
        return;
    }
    auto& devices = Menus.Part<CSplitScreenInputDevices>();
    devices.Refresh(); // a pad may have been unplugged since the page was shown
    // Goes by seats and not by screens: in party mode, two players share one screen, but each
    // needs a device.
    for (u32 seat = 0; seat < m_Seats.size(); ++seat) {
        if (devices.GetDevice(seat).Device) continue;
        Menus.BasicDialogs->DoMessage(Translated(u"Every player needs a keyboard or a pad!"), u"OK");
        return;
    }
    Clean();
    if (m_Mode == EMode::Coop)
        Menus.ShowPage(EMenuPage::CoopCampaigns);
    else
        ChooseMaps();
}

void CSplitScreenPages::SetUpGame()
{
    // May change the seats once more: removed players lose theirs, and a new current player has
    // all of them filled anew.
    FillSeats();
    CGameFlow::SSplitScreen& game = Menus.App->Flow->SplitScreen;
    game.Mode = u32(m_Mode);
    game.ScreenLayout = m_ScreenLayout;
    game.Limits = { { "TeamTime", MenuSplitScreenMode_TeamTime },
                    { "PartyTime", MenuSplitScreenMode_PartyTime },
                    { "CompetitionPoints", MenuSplitScreenMode_CompetitionPoints } };
    // The three lists are filled together below, so that the same index means the same seat in
    // each of them.
    game.ProfilesBySeat.clear();
    game.Devices.clear();
    game.SpareDevices.clear();
    auto& devices = Menus.Part<CSplitScreenInputDevices>();
    devices.Refresh(); // ShowForm refreshes the devices, too, but a coop campaign can be opened without ShowForm
    for (u32 i = 0; i < m_Seats.size(); ++i) {
        game.ProfilesBySeat.push_back({ m_Seats[i].Get() });
        const CSplitScreenInputDevices::SDevice& device = devices.GetDevice(i);
        // A pad that sleeps now stays its player's own. Until it is awake, the player drives with a keyboard, or with
        // any pad that is free.
        const CMwId pad = devices.GetKeptPad(i);
        // If the kept pad of a seat is unplugged and Refresh gave it a keyboard, the keyboard goes
        // here and the pad into `SpareDevices`. If Refresh gave it another pad, the kept pad is
        // still the one passed on.
        game.Devices.push_back({ device.IsKeyboard() ? device.Device->InstanceId : pad, device.Part });
        game.SpareDevices.push_back(pad);
    }
}

// Lets the player choose from the maps that suit the mode.
void CSplitScreenPages::ChooseMaps()
{
    // Has to run first, because the script whose map types are loaded below is named by the object
    // that this fills.
    SetUpGame();
    const CGameFlow::SSplitScreen& game = Menus.App->Flow->SplitScreen;
    Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(
        CMapBrowserOpener::EPurpose::SplitScreen,
        { .MapTypeNames = LoadModeScriptInfo(*Menus.App, game.GetScriptName()).Info.MapTypes });
}

// The parts of the screen.

template <u32 Count> void CSplitScreenPages::ChooseCount(bool)
{
    // The devices need no new Refresh, because it gives an index to all four screens, even to
    // those not in use.
    SetScreenCount(Count);
    SplitScreen_Layout();
}

template <EScorePosition Position> void CSplitScreenPages::ChooseScoreAt(bool)
{
    m_ScreenLayout.Score = Position;
    SplitScreen_Layout();
}

template <bool AreStacked> void CSplitScreenPages::ChooseStacked(bool)
{
    // If this puts two screens one above the other while the score is in the middle,
    // SplitScreen_Layout moves the score to the left. Choosing the other division later does not
    // move it back.
    m_ScreenLayout.AreStacked = AreStacked;
    SplitScreen_Layout();
}

template <u32 Screen> void CSplitScreenPages::ChooseDevice()
{
    Menus.Part<CSplitScreenInputDevices>().DialogChooseInputDevice(Screen);
}

// The players: one for each screen. In party mode, two players share the only screen.

void CSplitScreenPages::SetScreenCount(u32 count)
{
    m_ScreenLayout.Count = count;
    // Going from 4 to 2 drops the players on the last two seats. Going up adds free seats, which
    // stay free until FillSeats runs or a player picks one.
    m_Seats.resize(std::max(count, 2u));
}

// Fills the free seats with the players of this machine, the current player first. If the current player has changed
// since the last call, all seats are filled anew.
const FSeats& CSplitScreenPages::FillSeats()
{
    const CMwNodRef<CGamePlayerProfile> player = CurrentGame().Profile.Get();
    if (m_SeatsFilledFor.Get() != player.Get()) m_Seats.assign(m_Seats.size(), {});
    m_SeatsFilledFor = player.Get();
    // Frees the seats of removed players first, so that the loop below can give them to others.
    DropRemovedPlayers(m_Seats, Menus.App.Get());
    if (!Menus.App) return m_Seats;
    std::vector<CMwNodRef<CGamePlayerProfile>> players(Menus.App->PlayerProfiles.begin(),
                                                       Menus.App->PlayerProfiles.end());
    // Moves the current player to the front and leaves the others in the order of the profiles.
    std::ranges::stable_partition(players, [&](const auto& each) { return each == player; });
    for (const auto& each : players) {
        // The free seat is searched anew for each player, because the one before may have taken
        // it. With B on the first of three seats and the players A, B, C, A gets the second seat,
        // B is refused as already seated, and C gets the third.
        const auto free = std::ranges::find_if(m_Seats, [](const auto& seat) { return !seat; });
        if (free != m_Seats.end()) TakeSeat(m_Seats, u32(free - m_Seats.begin()), *each);
    }
    return m_Seats;
}

std::vector<CGameControlGridCard*> CSplitScreenPages::FindSeatGrids() const
{
    std::vector<CGameControlGridCard*> grids;
    auto* const frame = FindNamed<CControlContainer>(GetFrame(), "FrameGridProfiles");
    // The place of a grid among the grids found here is the number of its seat. Children of other
    // types are skipped and do not count.
    for (u32 i = 0; frame && i < frame->GetChilds().size(); ++i)
        if (auto* const grid = NodAs<CGameControlGridCard>(frame->GetChilds()[i].Get())) grids.push_back(grid);
    return grids;
}

void CSplitScreenPages::OnSeatPicked()
{
    const auto grids = FindSeatGrids();
    const auto picked = std::ranges::find_if(grids, [](const auto* grid) { return grid->HasFocus(); });
    // The callback names no grid, so the focus tells which one was picked. With four grids and two
    // seats, picking the third grid gives 2, and nothing happens. Otherwise the number stays in
    // `m_PickedSeat` for GivePickedSeat.
    m_PickedSeat = u32(picked - grids.begin());
    if (m_PickedSeat < m_Seats.size()) Menus.MenuResult = EMenuResult::SeatAtScreen;
}

bool CSplitScreenPages::GivePickedSeat(CGamePlayerProfile& player) { return TakeSeat(m_Seats, m_PickedSeat, player); }
