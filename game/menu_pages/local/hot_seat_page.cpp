/*
 * Runs the page on which players who take turns are seated and the limit of the game is chosen.
 * MenuHotSeatCreate_Start loads the settings and seats from the current profile and shows the
 * page, while MenuHotSeatCreate shows it from what is already in memory. A click on a seat leaves
 * the page with a menu result; the chosen player comes back through GivePickedSeat.
 * MenuHotSeatCreate_OnOk closes the gaps between the seats, writes the settings to the profile and
 * opens the map browser.
 */
#include "game/menu_pages/local/hot_seat_page.h"

#include "game/application/ctn_app.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/cards/kinds/profile.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/menu_pages/map_choosers.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "system/fids.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CHotSeatPage, MenusPart<CHotSeatPage>) = { 0x13C, {
    ACTION(MenuHotSeatCreate),
    ACTION(MenuHotSeatCreate_Start),
    ACTION(MenuHotSeatCreate_LoadSettings),
    ACTION(MenuHotSeatCreate_OnBack),
    ACTION(MenuHotSeatCreate_OnOk),
    FIELD(HotSeatTime),
    FIELD(HotSeatTries),
    VALUE(EMode, HotSeatGameMode, .Values = {"Time limit", "Rounds"}, GET(GetMode), SET(SwitchToOtherMode)),
} };
// clang-format on

static constexpr const char* kPage = "FrameHotSeatCreate";

CGameControlGridCard* CHotSeatPage::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindPage(kPage), "GridPlayerProfiles");
}

void CHotSeatPage::Clean()
{
    EmptyPageGrid(FindGrid());
    m_AreSettingsLoaded = false; // the settings are loaded anew, because another player may open the page next
}

// The page.

void CHotSeatPage::MenuHotSeatCreate_Start()
{
    // Seats and settings must be loaded before the page is shown, because MenuHotSeatCreate draws
    // from the members alone.
    MenuHotSeatCreate_LoadSettings();
    Menus.Part<CMapBrowser>().ClearSelection();
    LoadPlayers();
    MenuHotSeatCreate();
}

// A free seat is a null entry of the grid. It gets a card as well, so that it can be clicked and
// filled.
static CFastString NamePlayerCard(CMwNod* player) { return player ? "Profile" : "ProfileAsk"; }

void CHotSeatPage::MenuHotSeatCreate()
{
    CGameMenuFrame* const frame = Menus.FindPage(kPage);
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuHotSeatCreate_OnBack" },
                       { "CardOk", "MenuHotSeatCreate_OnOk" },
                       { "EnumGameMode", "HotSeatGameMode" },
                       { "EntryTimeLimit", "HotSeatTime" },
                       { "EntryRounds", "HotSeatTries" } });
    SetUpPageGrid(FindGrid(), NamePlayerCard, { *this, &CHotSeatPage::OnSeatPicked });
    // Set before ShowPlayers fills the grid, so that cards created by the filling get their remove
    // callback.
    if (FindGrid()) FindGrid()->GetCardManager()->CardCreatedCallback = { *this, &CHotSeatPage::OnCardCreated };
    ShowMode();
    ShowPlayers();
    Menus.CurrentPage = EMenuPage::HotSeat;
    Menus.ShowPageFrame(frame);
}

void CHotSeatPage::MenuHotSeatCreate_OnBack()
{
    if (Menus.App) Menus.App->SaveCurrentProfile();
    Clean();
    Menus.ShowPage(EMenuPage::LocalGames);
}

// Saves the settings, and lets the player choose the maps. Refuses to do so for fewer than two players.
void CHotSeatPage::MenuHotSeatCreate_OnOk()
{
    // Players whose profile was removed must not count towards the two that are needed.
    DropRemovedPlayers(m_Seats, Menus.App.Get());
    if (std::ranges::count_if(m_Seats, [](const auto& seat) { return bool(seat); }) < 2) {
        Menus.BasicDialogs->DoMessage(Translated(u"You need to select at least two players!"), u"OK");
        return;
    }
    // The browser and the profile get the players without gaps but in their order: eve, free, ann,
    // free, bob becomes eve, ann, bob.
    std::ranges::stable_partition(m_Seats, [](const auto& seat) { return bool(seat); });
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) {
        auto& stored = profile->HotSeat;
        // The seats are as many as the stored names, because LoadPlayers sizes them so. Free seats
        // are stored as empty names, which overwrite the older ones. Seats that were never loaded
        // are an empty list and do not get past the check for two players.
        for (u32 i = 0; i < stored.Players.size(); ++i) stored.Players[i] = m_Seats[i] ? m_Seats[i]->ProfileName : "";
        stored.Time = HotSeatTime;
        stored.Rounds = HotSeatTries;
        stored.Mode = u8(m_Mode);
        Menus.App->SaveCurrentProfile();
    }
    Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(CMapBrowserOpener::EPurpose::HotSeat);
}

// What limits the game: time or rounds.

void CHotSeatPage::MenuHotSeatCreate_LoadSettings()
{
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    // The first call sets the flag, so later calls keep what the player changed on the page until
    // Clean resets it.
    if (std::exchange(m_AreSettingsLoaded, true) || !profile) return;
    // Any stored mode other than 0 counts as rounds. A stored 7 is read as Rounds and written back
    // as 1.
    m_Mode = profile->HotSeat.Mode == 0 ? EMode::TimeLimit : EMode::Rounds;
    HotSeatTime = profile->HotSeat.Time;
    HotSeatTries = profile->HotSeat.Rounds;
}

// Changes to the other mode. The written value does not matter, because there are only two modes.
void CHotSeatPage::SwitchToOtherMode(const EMode&)
{
    m_Mode = m_Mode == EMode::TimeLimit ? EMode::Rounds : EMode::TimeLimit;
    ShowMode();
}

void CHotSeatPage::ShowMode()
{
    CGameMenuFrame* const frame = Menus.FindPage(kPage);
    SetControlVisible(FindControlByName(frame, "FrameTimeLimit"), m_Mode == EMode::TimeLimit);
    SetControlVisible(FindControlByName(frame, "FrameRounds"), m_Mode == EMode::Rounds);
}

// The players.

void CHotSeatPage::LoadPlayers()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    // Sizes the list by the array in the profile, so that both can be walked with one index.
    m_Seats.assign(std::tuple_size_v<decltype(CGamePlayerProfile::SHotSeat::Players)>, {});
    if (!profile || !Menus.App) return;
    for (u32 i = 0; i < m_Seats.size(); ++i) {
        const CFastString& name = profile->HotSeat.Players[i];
        // A stored name without a profile leaves its seat free, and so does a name that appears a
        // second time, because TakeSeat refuses a player who is already seated.
        CGamePlayerProfile* const player = name.empty() ? nullptr : FindPlayerProfile(*Menus.App, name);
        if (player) TakeSeat(m_Seats, i, *player);
    }
    // The current player gets the first seat if nobody has it. If he was stored at another seat,
    // TakeSeat leaves him there.
    if (!m_Seats[0]) TakeSeat(m_Seats, 0, *profile);
}

void CHotSeatPage::ShowPlayers()
{
    DropRemovedPlayers(m_Seats, Menus.App.Get());
    FillPageGrid(FindGrid(), m_Seats);
}

void CHotSeatPage::OnSeatPicked()
{
    // The index is kept after the page is left, because GivePickedSeat needs it when the player
    // has been chosen.
    m_PickedSeat = FindGrid()->GetFocusedItemIndex();
    if (m_PickedSeat < m_Seats.size()) Menus.MenuResult = EMenuResult::SeatInHotSeat;
}

bool CHotSeatPage::GivePickedSeat(CGamePlayerProfile& player) { return TakeSeat(m_Seats, m_PickedSeat, player); }

void CHotSeatPage::OnCardCreated(CControlBase* card)
{
    if (auto* const profile = NodAs<CGameControlCardProfile>(card))
        profile->RemoveCallback = { *this, &CHotSeatPage::OnPlayerRemoved };
}

void CHotSeatPage::OnPlayerRemoved()
{
    // The callback carries no card, so the seat is taken from the focus of the grid. The other
    // players keep their places.
    const u32 seat = FindGrid()->GetFocusedItemIndex();
    if (seat < m_Seats.size()) m_Seats[seat] = {};
    ShowPlayers();
}
