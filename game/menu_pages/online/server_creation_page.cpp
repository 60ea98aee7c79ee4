/*
 * Runs the page on which a player sets up a server for the current session. Opening it begins an
 * edit of the session's settings, copies profile values into the server info except where a tool
 * has set them, and binds the controls to the server info itself. Passwords take a detour through
 * strings of the menus and reach the server when the player starts. Starting checks the ladder
 * limits, hands the values to the session, stores some in the profile and goes on to the choice of
 * maps. Once maps are selected, OpenPageOrCreateServer reports the result CreateServer instead of
 * opening the page.
 */
#include "game/menu_pages/online/server_creation_page.h"

#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/menu_pages/map_choosers.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/mode_settings.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CServerCreationPage, MenusPart<CServerCreationPage>) = { 0x490, {
    VALUE(CGameCtnNetServerInfo*, MenuMultiPlayerNetworkCreate_ServerInfo, .Access = kRead, GET(GetServerInfo)),
    ACTION(MenuMultiPlayerNetworkCreate),
    ACTION(MenuMultiPlayerNetworkCreate_OnBack),
    ACTION(MenuMultiPlayerNetworkCreate_OnAdvanced),
    ACTION(MenuMultiPlayerNetworkCreate_OnStart),
} };
// clang-format on

static bool IsLadderAllowed() { return CSessionMenus::IsInternetPlayChosen() && IsOfferedOnline("LadderMatchCreate"); }

// Null without a profile. The page then keeps its short form, loads no stored values and still
// lets a save succeed.
static CGamePlayerProfileChunk_GameSettings* GetOwnGameSettings()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? &profile->GetGameSettings() : nullptr;
}

// Null without a session or while the session has no server info. The test comes first because
// GetCtnServerInfo gives a reference, which cannot stand for "none".
CGameCtnNetServerInfo* CServerCreationPage::GetServerInfo() const
{
    const CGameCtnNetwork* const session = Menus.Network.Get();
    return session && session->ServerInfo ? &session->GetCtnServerInfo() : nullptr;
}

// An empty map selection means that the maps are still to be chosen. With maps selected, just the
// result is set here and the selection stays in place; CSessionMenus::TakeResult clears it when it
// hands the result on.
void CServerCreationPage::OpenPageOrCreateServer()
{
    if (Menus.Part<CMapBrowser>().GetSelection().empty())
        MenuMultiPlayerNetworkCreate();
    else
        Menus.MenuResult = EMenuResult::CreateServer;
}

void CServerCreationPage::MenuMultiPlayerNetworkCreate()
{
    CGameMenuFrame* const frame = GetFrame();
    const bool isOnline = CSessionMenus::IsInternetPlayChosen();
    Menus.SetupCardHeader(frame, Translated(isOnline ? u"Multiplayer" : u"Local Network"),
                          Translated(u"Create a server"), isOnline ? "Multiplayer" : "Lan");
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuMultiPlayerNetworkCreate_OnBack" },
                       { "CardOk", "MenuMultiPlayerNetworkCreate_OnStart" },
                       { "CardAdvanced", "MenuMultiPlayerNetworkCreate_OnAdvanced" },
                       // neither this card nor the next one has an action
                       { "CardScriptParams", "", { .IsHidden = true } },
                       { "CardLoadSettings", "", { .IsHidden = true } } });
    // Opens the edit that MenuMultiPlayerNetworkCreate_SaveToProfile accepts later. It comes
    // before the profile is loaded, so that those writes fall inside the edit.
    if (GetServerInfo()) BeginEditingServerSettings(*Menus.Network);
    MenuMultiPlayerNetworkCreate_LoadFromProfile();
    // A selection left from earlier would make OpenPageOrCreateServer create a server with the old
    // maps instead of opening this page.
    Menus.Part<CMapBrowser>().ClearSelection();
    Menus.MenuResult = EMenuResult::None;
    // Sets the password strings before MenuMultiPlayerNetworkCreate_UpdateFrame binds the entries
    // to them.
    FillPasswordEntries();
    MenuMultiPlayerNetworkCreate_UpdateFrame();
    Menus.ShowPageFrame(frame);
}

// The passwords begin empty, unless a tool has set them, or the player comes back from the choice of maps for the same
// server.
void CServerCreationPage::FillPasswordEntries()
{
    const CGameCtnNetServerInfo* const server = GetServerInfo();
    if (!server) return;
    // Reading the flag also clears it, so one visit to the maps keeps typed passwords for one
    // opening of the page.
    const bool goesOn = std::exchange(m_HasGoneToMaps, false);
    const auto show = [&](CFastStringInt& typed, CFastStringInt& initial, const CFastString& password) {
        // Has to be worked out before `initial` is overwritten. If the player typed "abc" over an
        // empty password and the server now has "xyz", the entry keeps "abc" and `initial` becomes
        // "xyz". The two still differ, so the next save sends "abc".
        const bool isTyped = goesOn && typed != initial;
        initial = FromUtf8(password);
        if (!isTyped) typed = initial;
    };
    show(Menus.PasswordString, m_InitialPasswords[0], server->GetPlayerPassword());
    show(Menus.PasswordString2, m_InitialPasswords[1], server->GetSpectatorPassword());
    show(Menus.PasswordString3, m_InitialPasswords[2], server->GetRefereePassword());
}

// Runs on opening and again after a click on the advanced button. Controls that are not shown are
// bound too, with a hidden state, so the same pass can show them again later.
void CServerCreationPage::MenuMultiPlayerNetworkCreate_UpdateFrame()
{
// Makes a member path that starts at the menus and goes through the ServerInfo value in the part
// table above. The password rows name strings of the menus directly.
#define SERVER_MEMBER(name) "MenuMultiPlayerNetworkCreate_ServerInfo." name
    enum EShown { Always, Advanced, WithLadder };
    static constexpr struct {
        const char *Label, *Control, *Member;
        EShown Shown;
    } kSettings[] = {
        { "LabelServerName", "EntryServerName", SERVER_MEMBER("ServerName"), Always },
        { "LabelMaxPlayers", "EntryMaxPlayers", SERVER_MEMBER("NextMaxPlayerCount"), Always },
        { "LabelComment", "EntryComment", SERVER_MEMBER("Comment"), Always },
        { "LabelMaxSpectators", "EntryMaxSpectators", SERVER_MEMBER("NextMaxSpectatorCount"), Advanced },
        { "LabelLadderLimitMax", "EntryLadderLimitMax", SERVER_MEMBER("LadderServerLimitMax"), WithLadder },
        { "LabelLadderLimitMin", "EntryLadderLimitMin", SERVER_MEMBER("LadderServerLimitMin"), WithLadder },
        { "LabelLadderMode", "EnumLadderMode", SERVER_MEMBER("NextLadderMode"), WithLadder },
        { "LabelPassword", "EntryPassword", "PasswordString", Advanced },
        { "LabelPasswordForSpectator", "EntryPasswordForSpectator", "PasswordString2", Advanced },
        { "LabelAllowDownload", "ButtonAllowDownload", SERVER_MEMBER("AllowDownload"), Advanced },
    };
#undef SERVER_MEMBER
    CGameMenuFrame* const frame = GetFrame();
    const auto* const settings = GetOwnGameSettings();
    const bool isAdvanced = settings && settings->AdvancedCreate;
    for (const auto& [label, control, member, shown] : kSettings) {
        // With AdvancedCreate on but no ladder allowed, EntryMaxSpectators is shown and
        // EnumLadderMode is hidden. With AdvancedCreate off, just the rows marked Always remain.
        const bool isShown = shown == Always || (isAdvanced && (shown == Advanced || IsLadderAllowed()));
        SetControlVisible(FindControlByName(frame, label), isShown);
        BindMenuControls(Menus, frame, { { control, member, { .IsHidden = !isShown } } });
    }
    for (const auto& [label, entry, member] :
         { std::tuple("LabelCallVotePercent", "EntryCallVotePercent", "CallVotePercent"),
           std::tuple("LabelCallVoteTimeOut", "EntryCallVoteTimeOut", "CallVoteTimeOut") }) {
        SetControlVisible(FindControlByName(frame, label), isAdvanced);
        // The vote settings are members of the session and not of the server info, so these
        // entries are bound to the network object.
        BindControlMemberAndState(FindControlByName(frame, entry), Menus.Network.Nod(), member,
                                  { .IsHidden = !isAdvanced });
    }
    SetControlVisible(FindControlByName(frame, "QuadBgAdvancedParameters"), isAdvanced);
}

void CServerCreationPage::MenuMultiPlayerNetworkCreate_LoadFromProfile()
{
    auto* const settings = GetOwnGameSettings();
    CGameCtnNetServerInfo* const server = GetServerInfo();
    if (!settings || !server) return;
    // An empty name is filled in within the profile itself, so the nickname stays there as the
    // server name. The profile exists here, because the settings came from it.
    if (settings->ServerName.empty()) settings->ServerName = CurrentGame().Profile->EnsureAccountSettings().NickName;
    // Tells, by the name of a setting's method, that no tool has set it. Otherwise the value in
    // the session has to win over the profile.
    const auto isFree = [&](const char* method) { return !IsSetByTools(*Menus.Network, method); };
    // A stored player count of 0 is raised to 1, while 0 spectators is allowed. Both counts go in
    // one call, so a count that a tool has set is passed back unchanged.
    server->SetMaxCounts(isFree("SetMaxPlayers") ? std::max(settings->MaxPlayerCount, 1u) : server->NextMaxPlayerCount,
                         isFree("SetMaxSpectators") ? settings->MaxSpectatorCount : server->NextMaxSpectatorCount);
    // An empty name is replaced even if a tool has set it, so that the server does not go without
    // one.
    if (isFree("SetServerName") || server->ServerName.empty()) server->SetServerName(settings->ServerName);
    if (isFree("SetServerComment")) server->Comment = settings->ServerComment;
    if (isFree("AllowMapDownload")) server->AllowDownload = settings->AllowDownload;
    using enum CGameCtnNetServerInfo::ELadderMode;
    // Any stored mode other than 0 becomes Forced, provided that ladder play is allowed now;
    // otherwise the server gets NoLadder.
    if (isFree("SetLadderMode"))
        server->NextLadderMode = IsLadderAllowed() && settings->LadderMode != 0 ? Forced : NoLadder;
    server->ApplyPendingChanges();
}

bool CServerCreationPage::MenuMultiPlayerNetworkCreate_SaveToProfile()
{
    CGameCtnNetServerInfo* const server = GetServerInfo();
    if (!server) return false;
    // Checked before anything is published or stored, so a refusal keeps the player on the page
    // with the profile untouched. A minimum of 50 with a maximum of 40 is refused; 50 with 50
    // passes.
    if (server->LadderServerLimitMin > server->LadderServerLimitMax) {
        Menus.BasicDialogs->DoMessage(
            Translated(u"Please, make sure that 'ladder limit max' is greater than 'ladder limit min'."), u"OK");
        return false;
    }
    server->PublishedLadderLimitMax = server->LadderServerLimitMax;
    server->PublishedLadderLimitMin = server->LadderServerLimitMin;
    server->ApplyNextMaxCounts();
    // Passwords that the player has not changed stay, because a tool may have set others since they were shown.
    if (Menus.PasswordString != m_InitialPasswords[0]) server->SetPlayerPassword(ToUtf8(Menus.PasswordString));
    if (Menus.PasswordString2 != m_InitialPasswords[1]) server->SetSpectatorPassword(ToUtf8(Menus.PasswordString2));
    if (Menus.PasswordString3 != m_InitialPasswords[2]) server->SetRefereePassword(ToUtf8(Menus.PasswordString3));
    // Comes after the limits, counts and passwords, so that the accepted edit includes them.
    AcceptEditedServerSettings(*Menus.Network);
    Menus.Network->Kept->AreMaxCountsConfirmed = true;
    auto* const settings = GetOwnGameSettings();
    // Without a profile there is nothing to store, but the session has its settings, so the player
    // may go on to the maps.
    if (!settings) return true;
    settings->AllowDownload = server->AllowDownload;
    settings->ServerName = server->ServerName;
    server->GetMaxCounts(&settings->MaxPlayerCount, &settings->MaxSpectatorCount);
    settings->ServerComment = server->Comment;
    // Loading may have put NoLadder into the server because ladder play is not allowed, as in a
    // local network. Storing that would wipe out the mode that the player chose for Internet
    // servers.
    if (IsLadderAllowed()) settings->LadderMode = u32(server->NextLadderMode);
    if (Menus.App) Menus.App->SaveCurrentProfile();
    return true;
}

void CServerCreationPage::MenuMultiPlayerNetworkCreate_OnBack()
{
    // Going back gives up the new server, so the next call of OpenPageOrCreateServer has to open
    // the page again.
    Menus.Part<CMapBrowser>().ClearSelection();
    Menus.Part<CSessionMenus>().ShowServers();
}

void CServerCreationPage::MenuMultiPlayerNetworkCreate_OnAdvanced()
{
    // The switch lives in the profile, so it outlasts the page. It is written out with the other
    // settings when MenuMultiPlayerNetworkCreate_SaveToProfile saves the profile.
    if (auto* const settings = GetOwnGameSettings()) settings->AdvancedCreate = !settings->AdvancedCreate;
    MenuMultiPlayerNetworkCreate_UpdateFrame();
}

// Lets the player choose from the maps that suit the title's mode for servers.
void CServerCreationPage::MenuMultiPlayerNetworkCreate_OnStart()
{
    if (!MenuMultiPlayerNetworkCreate_SaveToProfile()) return;
    // Set after a successful save, so that FillPasswordEntries can tell a return from the maps
    // from a fresh start.
    m_HasGoneToMaps = true;
    SMenuChooseChallengeParams params;
    if (Menus.App && Menus.App->Flow)
        params.MapTypeNames = LoadModeScriptInfo(*Menus.App, Menus.App->Flow->NetworkModeScriptName).Info.MapTypes;
    Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(CMapBrowserOpener::EPurpose::Server, std::move(params));
}
