#include "game/menu_pages/launch_actions.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/pending_actions.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/translated.h"
#include "game/drovalink/browser.h"
#include "game/map/collection_names.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/system_overlay.h"
#include "game/titles/title.h"
#include "net/master/account_rules.h"
#include "system/engine.h"

#include <algorithm>

using EAction = SGamePendingAction::EKind;
static constexpr std::string_view kRemovesBuddy = "*remove*";

// Returns the title in which maps of the environment `collection` are played if they name none. Only two environments
// have such a title.
static CMwId GetDefaultTitle(CMwId collection)
{
    const std::string_view name = GetCollectionName(collection);
    return name == "Velkan" ? CMwId("SKVelkan") : name == "Kyrel" ? CMwId("BOKyrel") : CMwId();
}

namespace {

// The title, map or replay that an action is about. Keeps the entry of the map or replay alive, even if MapInfoCache or
// ReplayRecordInfos drops it while the action runs.
struct SSubject {
    explicit SSubject(const SGamePendingAction& action) : Title(action.Title)
    {
        const bool isMap = action.Kind == EAction::PlayMap || action.Kind == EAction::PlayDownloadedMap;
        const bool isReplay = action.Kind == EAction::PlayReplay || action.Kind == EAction::ViewReplay;
        if (!isMap && !isReplay) return;
        File = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetFidByPath(action.Wides[0]) : nullptr;
        if (!File) return;
        SGameCtnIdentifier map;
        CMwId title;
        if (isMap) {
            Map = MapInfoCache().GetOrCreateForFid(*File);
            if (Map) map = Map->MapIdent, title = Map->TitleId;
        } else if (File->GetContentClassId() == ClassIdOf<CGameCtnReplayRecord>) {
            Replay = &ReplayRecordInfos().GetOrCreateReplayInfo(*File, false);
            map = Replay->Summary.Map, title = Replay->Summary.TitleId;
        }
        if (!Title.IsAssigned()) Title = title.IsAssigned() ? title : GetDefaultTitle(map.Collection);
    }

    CMwId Title;
    CMwNodRef<CSystemFid> File;
    CMwNodRef<CGameCtnChallengeInfo> Map;
    CMwNodRef<CGameCtnReplayRecordInfo> Replay;
};

} // namespace

// Returns whether the action is refused if no title is known for it. All other actions are then carried out in the
// loaded title. One of them is PlayMap, which plays the player's own maps.
static bool NeedsTitle(EAction kind)
{
    return (kind >= EAction::PlayDownloadedMap && kind <= EAction::ViewReplay) || kind >= EAction::TryScore;
}

static CFastStringInt TranslateWith(std::u16string_view text, std::u16string_view argument)
{
    return FormatArgs(CClassicI18n::s_Instance.Translate(text), { argument });
}

// Carries out an action about friends or favourites. Asks the player before an invitation is sent, because any page may
// contain a link that invites somebody.
static CMwRoutine RunForBuddies(CMwNodRef<CGameCtnMenusDrovaSphere> menus, SGamePendingAction action)
{
    const CFastString& text = action.Texts[0];
    const bool isRemoved = EqualsNoCase(std::string_view(text).substr(0, kRemovesBuddy.size()), kRemovesBuddy);
    const bool isLetter = action.Kind == EAction::InviteBuddy || (action.Kind == EAction::AddBuddy && !isRemoved);
    if (action.Kind == EAction::InviteBuddy && !IsValidEmailAddress(text))
        co_await ShowMessage(menus->BasicDialogs, TranslateWith(u"This email address is not valid: %1", Widen(text)));
    else if (isLetter &&
             !co_await AskConsent(menus->BasicDialogs,
                                  { TranslateWith(u"Do you want to invite %1 to be your buddy?", Widen(text)) }))
        co_return;
    else if (SGameMenusPlatform* const platform = menus->Platform) {
        if (action.Kind == EAction::InviteBuddy)
            co_await platform->InviteAsBuddy(text);
        else if (action.Kind == EAction::AddFavourite)
            platform->AddFavourite(text);
        else if (isRemoved)
            co_await platform->RemoveBuddy(text.substr(kRemovesBuddy.size()));
        else
            co_await platform->AddBuddy(text);
    }
}

// Returns why the map or replay of an action cannot be shown. Empty if it can, and for all other actions.
static std::u16string_view FindObstacle(const SGamePendingAction& action, const SSubject& subject)
{
    switch (action.Kind) {
    case EAction::PlayMap:
    case EAction::PlayDownloadedMap:
        if (!subject.Map) return u"Could not load map!";
        return subject.Map->Kind == EMapKind::InProgress ? u"Map must be validated first." : u"";
    case EAction::PlayReplay:
    case EAction::ViewReplay:
        return subject.Replay ? u"" : u"Could not load replay!";
    default:
        return {};
    }
}

// Returns what the application has to do for the action, and hands over the action's map or replay. Returns None if
// nothing is left to do.
static EMenuResult GetResult(CGameCtnMenusDrovaSphere& menus, const SGamePendingAction& action, const SSubject& subject)
{
    using enum EMenuResult;
    CGameCtnApp& app = *menus.App;
    switch (action.Kind) {
    case EAction::PlayMap:
    case EAction::PlayDownloadedMap:
        SetCustomOfficialRecordServers(app, action);
        UpdateChallengeInfoLocalScores(app, *subject.Map); // a map from elsewhere may have been driven before
        menus.SelectedChallengeInfo = subject.Map;
        menus.CurrentPage = EMenuPage::Main; // from this page, PlayMap plays the map, and does not edit it
        return PlayMap;
    case EAction::PlayReplay:
        app.PendingReplayInfo = subject.Replay;
        return RaceReplay;
    case EAction::ViewReplay:
        menus.ChosenReplays = { subject.Replay };
        return OpenReplay;
    case EAction::TryScore:
        return TryScore;
    case EAction::TryCampaignMap:
        return TryCampaignMap;
    default:
        return None;
    }
}

static CMwRoutine Launch(CMwNodRef<CGameCtnMenusDrovaSphere> menus, SGamePendingAction action)
{
    if (action.Kind == EAction::Join) {
        if (!menus->App) co_return;
        // The menus find this request in the next frame. They then end with PlayAsAsked, or refuse the request if its
        // title is missing.
        menus->App->ServerRequest = action.Server;
        menus->App->RunningAction = action;
        co_return;
    }
    const SSubject subject(action);
    if (const std::u16string_view obstacle = FindObstacle(action, subject); !obstacle.empty()) {
        co_await ShowMessage(menus->BasicDialogs, Translated(obstacle));
        co_return;
    }
    if (NeedsTitle(action.Kind) || (menus->Platform && subject.Map && subject.Title.IsAssigned())) {
        if (!subject.Title.IsAssigned()) {
            co_await ShowMessage(menus->BasicDialogs, u"Could not determine the title to use.");
            co_return;
        }
        const CMwNodRef<CGameDrovaTitle> title =
            menus->Platform ? menus->Platform->FindTitle(subject.Title) : CMwNodRef<CGameDrovaTitle>();
        if (!title) {
            co_await ShowMessage(menus->BasicDialogs,
                                 TranslateWith(u"Could not find the title %1.", Widen(subject.Title.GetText())));
            co_return;
        }
        if (menus->Background && action.Kind != EAction::PlayMap) menus->Background->SetEnabled(false);
        if (!co_await menus->Platform->LoadTitle(title)) co_return; // LoadTitle itself tells the player about errors
        menus->TitleToLaunch = nullptr; // the menus go on with this title, and not with the one chosen before
    }
    if (action.Kind >= EAction::AddBuddy && action.Kind <= EAction::AddFavourite) co_await RunForBuddies(menus, action);
    if (!menus->App) co_return;
    const EMenuResult result = GetResult(*menus, action, subject);
    // Without a result, `MenuResult` stays as it is, because the player may have chosen something in the menus while
    // the action ran.
    if (result == EMenuResult::None) co_return;
    menus->MenuResult = result;
    menus->App->RunningAction = action;
}

CMwRoutine LaunchFirstPendingAction(CMwNodRef<CGameCtnMenusDrovaSphere> menus)
{
    auto& actions = menus->App->PendingDrovaCodeActions;
    SGamePendingAction action = std::move(actions.front());
    actions.erase(actions.begin()); // at once, because the list may change while the action runs
    menus->QuitMenus();             // closes the dialogs that would stand over a race
    menus->HideSystemDialog();
    co_await Launch(menus, std::move(action));
    const bool goesOn = menus->MenuResult == EMenuResult::None;
    if (goesOn && menus->Background) menus->Background->SetEnabled(true);
    if (!menus->App) co_return;
    const CMwNodRef<CGameDrovalinkBrowser> browser = menus->App->SystemOverlay->GetDrovalinkBrowser();
    if (!goesOn && browser) browser->CloseTemporarily();
}

// Deletes the file if it lies in the cache, and no other action waits for it. Files outside the cache belong to the
// player.
static void DeleteIfTemporary(const CGameCtnApp& app, const CMwNodRef<CSystemFid>& file)
{
    const bool isTemporary = app.CacheFolder && file->Folder && app.CacheFolder->IsAncestorOrSelfOf(*file->Folder);
    const bool isAwaited = std::ranges::any_of(
        app.PendingDrovaCodeActions, [&](const SGamePendingAction& action) { return SSubject(action).File == file; });
    if (isTemporary && !isAwaited) DeleteFileAndRemoveFid(*file);
}

void CleanUpAfterAction(CGameCtnMenusDrovaSphere& menus)
{
    if (!menus.App || !menus.App->RunningAction) return;
    // If a server needs another title than the loaded one, the player passes through the menus on the way to the
    // server. The action is not over then.
    const bool goesOn = menus.App->RunningAction->Kind == EAction::Join && menus.Platform;
    if (goesOn && menus.Platform->GetWaitingGame().IsThere) return;
    const SGamePendingAction action = *std::exchange(menus.App->RunningAction, {});
    const SSubject subject(action);
    if (const auto browser = menus.App->SystemOverlay->GetDrovalinkBrowser())
        browser->ReopenIfWanted(action.ReopensDrovalinkBrowser != 0);
    SetCustomOfficialRecordServers(*menus.App, {});
    menus.SelectedChallengeInfo = {};
    menus.App->PendingReplayInfo = nullptr;
    menus.ChosenReplays.clear();
    if (!subject.File) return;
    // The file of an action may have been downloaded for this time only. This does not hold for PlayMap, which starts a
    // map that the player keeps.
    if (action.Kind != EAction::PlayMap) DeleteIfTemporary(*menus.App, subject.File);
    if (subject.File->Exists()) return;
    if (subject.Map) MapInfoCache().RemoveFromCache(*subject.Map);
    if (subject.Replay) ReplayRecordInfos().Remove(*subject.Replay);
}
