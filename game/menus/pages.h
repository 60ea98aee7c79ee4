#pragma once

#include "platform/types.h"

enum ELocalGame : u32;

// The pages that `CGameCtnMenus::CurrentPage` names. Most of them can be shown again after a game. The numbers decide
// what scripts learn about where the player is: game/drovalink/script_handler_sphere.cpp
enum class EMenuPage : u32 {
    Main = 1,
    HotSeat = 4,
    SplitScreenControls = 5,
    SplitScreenPlayers = 6,
    SplitScreenCompetition = 7,
    DeviceKeys = 8,
    Replays = 9,
    Servers = 10, // all pages on which players find and create servers
    Editors = 11,
    Profile = 12,
    PlayerPage = 13,
    SkinEditor = 14,
    ProfileSkins = 15,
    GhostMaps = 16,
    Campaign = 17,
    Maps = 18,
    MapSlots = 19,
    Inputs = 20,
    Campaigns = 23,
    LocalGames = 27,
    CoopCampaigns = 29,
    Home = 30,    // the main page of a title
    Start = 31,   // the first page of the platform
    WebHome = 32, // the page that a title names in MenuMainDrovalinkUrl
    GroupCampaigns = 33,
    GroupCampaign = 34,
};
constexpr bool IsMainPage(EMenuPage page) { return page == EMenuPage::Main || page == EMenuPage::Home; }

// What other code needs to know about a page.
struct SMenuPage {
    const char* Show = nullptr;        // the action that shows the page; null: there is none
    ELocalGame Game = {};              // the kind of game that starts when the player chooses a map on the page
    bool PlaysCurrentCampaign = false; // a map that is chosen on the page is played in the current campaign
    bool HasOwnScene = false;          // the page has a scene of its own, in place of the start page's

    // The actions that leave the page when the player is led elsewhere, for example by a link. If there are none and
    // `Next` is MainPage, CleanAllPages is called instead.
    const char* ActionsToLeave[2] = {};
    enum ENext : u8 { MainPage, NoOther } Next = MainPage; // what comes after `ActionsToLeave`
};
SMenuPage GetMenuPage(EMenuPage page);

// What the menus tell the application to do: game/flow/menu_results.cpp. Scripts see the numbers, too. Use each number
// only once.
enum class EMenuResult : u32 {
    None = 0, // the menus go on
    PlayMap = 1,
    MakeMap = 2,
    WatchReplays = 3,
    OpenReplay = 4,
    EditAnimations = 5,
    RaceReplay = 6,
    TryScore = 7, // race against the score that another player claims in a link
    TryCampaignMap = 8,
    Quit = 9,
    SeatInHotSeat = 10,
    SeatAtScreen = 11,
    ChooseAvatar = 12,
    ChooseHorn = 13,
    EditProfile = 14,
    ChooseSkins = 15,
    EditSkins = 16,
    PlayOn = 17,
    AddBuddy = 26, // no page offers AddBuddy, InviteByMail or RemoveBuddy at present
    InviteByMail = 27,
    JoinPlayer = 28, // join the server where the player in SelectedName is
    RemoveBuddy = 29,
    PlayOnInternet = 32,
    PlayInLan = 33,
    SearchLan = 34, // this result and the next four are handled in game/session/rounds/menus.cpp
    CreateServer = 35,
    JoinServer = 36,
    LeaveServers = 37,
    SearchInternet = 38,
    PlayAsAsked = 39, // join or start a server, as was requested, for example by a link
    AddGroup = 40,
    RemoveGroup = 41,
    ManageGroup = 42,
    ChooseZone = 43,
    SaveProfile = 44,
    ChangePassword = 45,
    FetchReplay = 46, // download the replay of the player in SelectedName
    RollingDemo = 54,
    BindKey = 56,
    RefreshServers = 57, // handled in game/session/rounds/menus.cpp
    LeaveTitle = 60,     // this result and the next two are handled in game/flow/titles/platform_flow.cpp
    EditPacks = 61,
    UseTitle = 62,
    Solo = 63,
    LocalGames = 64,
    Online = 65,
    Editors = 66,
    Profile = 67,
    AddCampaignGroup = 69,
    ManageCampaignGroup = 70,
};
