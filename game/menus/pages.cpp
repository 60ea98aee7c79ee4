/*
 * Maps each EMenuPage to a fixed SMenuPage record that says which action shows the page, what kind
 * of game its maps start and how the player is led away from it. The function keeps no state, so
 * callers may ask at any time and in any order. A row names only what differs from the defaults in
 * the struct, so a missing Show means that no action can bring the page back, and a missing Next
 * means MainPage.
 */
#include "game/menus/pages.h"

#include "game/local_game.h"

// The program does not compile if a page has no row here.
// clang-format off
SMenuPage GetMenuPage(EMenuPage page)
{
    using enum EMenuPage;
    using enum SMenuPage::ENext;
    switch (page) {
    case Main:                   return { .Show = "MenuMain", .Game = kLocalMap }; // Game is for maps opened by links
    case HotSeat:                return { .Show = "MenuHotSeatCreate", .Game = kLocalHotSeat };
    case SplitScreenControls:    return { .Show = "MenuSplitScreenControls_Start" };
    case SplitScreenPlayers:     return { .Show = "MenuSplitScreenPlayers", .Game = kLocalSplitScreen };
    case SplitScreenCompetition: return { .Show = "MenuSplitScreenCompetition", .Game = kLocalSplitScreen };
    case DeviceKeys:             return { .Show = "DialogSetInputDevice" };
    case Replays:                return { .Show = "MenuReplayEditor" };
    // Many pages share this value, so there is no single action to show. NoOther matters here:
    // with an empty ActionsToLeave, MainPage would lead to CleanAllPages.
    case Servers:                return { .Next = NoOther };
    case Editors:                return { .Show = "MenuEditors", .Game = kLocalEditor };
    // Only the first of the two places in ActionsToLeave is filled; the other stays null.
    case Profile:                return { .Show = "MenuProfile_Launch",
                                          .ActionsToLeave = { "MenuProfile_OnCheckModifications" }, .Next = NoOther };
    case PlayerPage:             return { .Show = "ShowInGamePlayerPage" };
    // Same leaving action as ProfileSkins, but here the main page comes next.
    case SkinEditor:             return { .HasOwnScene = true, .ActionsToLeave = { "MenuSkinChooser_OnBack" } };
    case ProfileSkins:           return { .HasOwnScene = true, .ActionsToLeave = { "MenuSkinChooser_OnBack" }, .Next = NoOther };
    case GhostMaps:              return { .Show = "MenuGhostEditor", .Game = kLocalGhost };
    case Campaign:               return { .Show = "MenuCampaign_Show", .Game = kLocalCampaignMap, .PlaysCurrentCampaign = true };
    case Maps:                   return { .Show = "MenuPlayChallenge", .Game = kLocalMap };
    case MapSlots:               return { .Show = "MenuChallengeSlots" };
    case Inputs:                 return { .Show = "MenuConfigureInputs",
                                          .ActionsToLeave = { "MenuConfigureInputs_OnBack", "MenuProfile_OnCheckModifications" },
                                          .Next = NoOther };
    // `Game` is for a map that the player chooses on this page from somebody's achievements.
    case Campaigns:              return { .Show = "MenuCampaigns_Show", .Game = kLocalMap };
    case LocalGames:             return { .Show = "MenuMultiLocal" };
    case CoopCampaigns:          return { .Show = "MenuCoopCampaign", .Game = kLocalSplitScreen, .PlaysCurrentCampaign = true };
    case Home:                   return { .Show = "MenuHome", .Game = kLocalMap };
    case Start:                  return { .Show = "MenuDrovaSphere_Show", .Next = NoOther };
    case WebHome:                return { .Show = "HomePage_Open" };
    case GroupCampaigns:         return { .Show = "MenuGroupCampaigns_Show" };
    // PlaysCurrentCampaign does not depend on Game: this page starts a kLocalMap game, Campaign a
    // kLocalCampaignMap one, and both set the flag.
    case GroupCampaign:          return { .Show = "MenuCampaign_ShowGroup", .Game = kLocalMap, .PlaysCurrentCampaign = true };
    }
    // Reached only by a number that is no enumerator, such as 2 cast to EMenuPage. The caller then
    // gets the defaults, with a null Show.
    return {};
}
// clang-format on
