#include "game/application/pending_actions.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/links.h"
#include "game/application/translated.h"
#include "game/game_state.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/online/official_record.h"
#include "game/players/player_info.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

using enum SGamePendingAction::EKind;

static u32 GetState(const CGameCtnApp& app)
{
    const CGamePlayerInfo* const player = app.Game.LocalPlayer.Get();
    return player ? player->State : kStateNone;
}

bool IsBeyondMenus(const CGameCtnApp& app)
{
    const u32 state = GetState(app);
    return state == kNetMenus ? app.NetworkGameServices && app.NetworkGameServices->IsGameRunning()
                              : state > kStateMenus;
}

bool HasPendingWork(const CGameCtnApp& app)
{
    return app.ServerRequest.Kind != SGameServerRequest::None ||
           (app.DrovaCodeIdle && !app.PendingDrovaCodeActions.empty());
}

void DropPendingActions(CGameCtnApp& app) { app.PendingDrovaCodeActions.clear(); }

// Closes the messages, because there may be nobody at this machine to answer them. Wait messages stay: they end by
// themselves, unless somebody cancels them.
static void EndMessages(CGameDialogs& dialogs)
{
    const CGameMenuFrame* const wait = dialogs.FindDialogFrame("FrameWaitMessage");
    if (!wait || !wait->GetIsVisible()) dialogs.HideDialogs();
}

CFastString RequestNetworkGameForTool(CGameCtnApp& app, SGameServerRequest request)
{
    const u32 state = GetState(app);
    if (state == kStateMenus || state == kNetMenus) EndMessages(*app.BasicDialogs);
    if (IsBeyondMenus(app)) return "A game is running. It must end first.";
    if (app.Menus) app.Menus->QuitMenus();
    request.IsOfTool = true;
    app.ServerRequest = std::move(request);
    return {};
}

// Does nothing before a profile is loaded, because nobody is in the menus then.
static void Queue(CGameCtnApp& app, SGamePendingAction action)
{
    if (!app.Menus || (!app.Menus->ResumeMenus() && !app.Game.Profile)) return;
    auto& actions = app.PendingDrovaCodeActions;
    // Players open the same thing again and again if nothing happens at once. Only the last server counts.
    std::erase_if(actions, [&](const SGamePendingAction& each) {
        const bool isSame = each.Texts == action.Texts && each.Wides == action.Wides;
        return each.Kind == action.Kind && (isSame || action.Kind == Join);
    });
    actions.push_back(std::move(action));
}

void OpenFile(CGameCtnApp& app, CSystemFid& file)
{
    const u32 classId = file.GetContentClassId();
    const CFastStringInt name = file.GetFullFileName(true);
    if (IsClassIdKindOf(classId, ClassIdOf<CGameCtnReplayRecord>))
        Queue(app, { .Kind = ViewReplay, .Wides = { name } });
    else if (IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>))
        Queue(app, { .Kind = PlayDownloadedMap, .Wides = { name } });
    else if (classId == 0xFFFFFFFF) // a damaged file, or one of an unknown kind; all others are ignored
        app.BasicDialogs->DoMessage(Translated(u"Invalid file format"), u"OK");
}

void CGameCtnApp::OnLinkJoinServer(const SGameServerRequest& request)
{
    Queue(*this, { .Kind = Join, .Server = request });
}
void CGameCtnApp::OnLinkAddBuddy(const CFastString& login)
{
    // To the menus, the login "*remove*bob" means to remove the buddy "bob". Links must not start such actions.
    if (!login.starts_with('*')) Queue(*this, { .Kind = AddBuddy, .Texts = { login } });
}
void CGameCtnApp::OnLinkInviteBuddy(const CFastString& address)
{
    Queue(*this, { .Kind = InviteBuddy, .Texts = { address } });
}
void CGameCtnApp::OnLinkAddFavourite(const CFastString& server)
{
    Queue(*this, { .Kind = AddFavourite, .Texts = { server } });
}

// Queues a race against a score that another player claims. `text` holds that player's nickname, the id of the map, the
// time, and the score in hexadecimal digits, such as "ann:map: 12 :1F".
void CGameCtnApp::OnLinkScore(const CFastString& text, CMwId titleId)
{
    const std::vector<CFastString> parts = Split(text, ":", true);
    if (parts.size() != 4 || parts[0].empty() || parts[1].empty()) return;
    u32 number = 0, hexadecimal = 0;
    if (!ParseNatural(Trim(parts[2]), &number) || !ParseNatural(Trim(parts[3]), &hexadecimal, 16)) return;
    Queue(*this, { .Kind = TryScore,
                   .Title = titleId,
                   .Texts = { text },
                   .Wides = { Widen(parts[0]), Widen(parts[1]) },
                   .Numbers = { 0, s32(number), s32(hexadecimal) } });
}

void CGameCtnApp::OnLinkOpponent(const CFastString& text, CMwId titleId)
{
    const std::vector<CFastString> parts = Split(text, ":", true);
    if (parts.size() != 3 || std::ranges::count(parts, CFastString()) != 0) return;
    Queue(*this, { .Kind = TryCampaignMap,
                   .Title = titleId,
                   .Texts = { text, parts[0], parts[2] },
                   .Wides = { Widen(parts[1]) } });
}

// Opens the file that the program was started with. A file from elsewhere is first copied into the cache, because the
// game only reads its own folders.
void CGameCtnApp::OnPendingWideLink()
{
    const CFastStringInt path = std::exchange(LinkHandler->PendingWideLink, {});
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    if (!FileExists(path)) return;
    CMwNodRef<CSystemFid> file = system.GetFidByPath(path);
    if (!file && CacheFolder) {
        file = CacheFolder->GetOrCreateFidByPath(PathGetFileName(path));
        if (!file) return;
        file->UnlinkNod();
        DeleteFileAndForget(*file); // an earlier copy with the same name
        if (!CopyFileEnsuringFolder(path, file->GetFullFileName(), true)) return;
    }
    if (file) OpenFile(*this, *file);
}

bool SetCustomOfficialRecordServers(CGameCtnApp& app, const SGamePendingAction& map)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    app.OfficialRunTerms->CustomEnabled = server && !map.Wides[1].empty();
    if (!app.OfficialRunTerms->CustomEnabled) return false;
    constexpr const char* kRequests[] = { "UploadCustomOfficialRecord", "GetCustomOfficialChallengeRankings",
                                          "StartCustomOfficialRecord", "StopCustomOfficialRecord" };
    for (size_t i = 0; i < std::size(kRequests); ++i) server->SetCustomServer(kRequests[i], map.Texts[i]);
    app.OfficialRunTerms->CustomServerName = map.Wides[1];
    app.OfficialRunTerms->CustomAdSuffix = map.Texts[4];
    return true;
}
