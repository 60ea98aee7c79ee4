/*
 * Decides whether a request to the master server may go ahead, by asking the server first and
 * then, where needed, the player. The server's answer is left in its `CostCheckAnswer`, from which
 * `CheckRequestAllowed` reads permission, cost and message. Free requests pass without a dialog,
 * unless an official run is to be confirmed.
 */
#include "game/dialogs/player/check_request.h"

#include "core/commands/clock.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/confirmations.h"
#include "game/menus/menu_answers.h"
#include "game/online/official_record.h"

#include <algorithm>

static CFastStringInt GetTitle(std::string_view request, bool hasCost)
{
    constexpr std::pair<std::string_view, const char16_t*> kTitles[] = {
        { "SubscribeToGroup", u"Subscribe to a group" },
        { "CreateGroup", u"Create a group" },
        { "InviteToGroup", u"Invite a player to join a group" },
        { "CheckSendMessagesAllowed", u"Send messages" },
        { "AddChallengeToGroupCampaign", u"Add a map to the group campaign" },
    };
    if (request == "StartOfficialRecord" || request == "StartCustomOfficialRecord")
        return Translated(hasCost ? u"Retry an official time" : u"Set an official time");
    const auto found = std::ranges::find(kTitles, request, &std::pair<std::string_view, const char16_t*>::first);
    // A request that is not in the list gets an empty title.
    return found == std::end(kTitles) ? CFastStringInt() : Translated(found->second);
}

// Asks the player whether the next run is to be official, which means that it counts online. A player who would rather
// train is not asked again for some time. The master server sets how long.
static CMwRoutineOf<bool> ConfirmOfficialRun(CGameCtnApp& app)
{
    const u32 answer =
        co_await WaitForAnswer(app.Menus, app.Menus->Part<CConfirmations>().ShowDialogConfirmOfficialRecord());
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const SGameNamedValue* const pause =
        server ? server->FindOnlineSetting("OfficialRecordsKeepTrainingTime") : nullptr;
    // Any answer but `kProceed` starts the pause, provided that the server has set one. Taking the
    // later time means that a pause which already lasts longer is not cut short.
    if (answer != CConfirmations::kProceed && pause)
        app.OfficialRunTerms->EarliestStart = std::max(app.OfficialRunTerms->EarliestStart, GetTimeAfter(pause->Value));
    co_return answer == CConfirmations::kProceed;
}

CMwRoutineOf<bool> CheckRequestAllowed(CGameCtnApp& app, CMwNodRef<CGameMasterServerRequest> request,
                                       bool confirmsOfficialRun)
{
    SGameMasterResult end;
    {
        // The dialog belongs to this block and is gone at its end, before an error or a question
        // is shown. That is why `end` is declared outside.
        const CShownDialog waiting(*app.BasicDialogs, app.BasicDialogs->DoMessage(Translated(u"Please wait..."), {}));
        end = co_await AskMasterServer(request, true);
    }
    if (!end) co_await ShowMessage(app.BasicDialogs, end.Text);
    // The server is looked up only after the wait, during which it may have gone.
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!end || !server) co_return false;
    // This is a copy, so the values stay the same while the player makes up their mind.
    const CGameMasterServer::SCostCheckAnswer check = server->CostCheckAnswer;
    // All three conditions count. A request that is allowed and costs 0 is still shown to the
    // player if it comes with a message.
    const bool isFree = check.IsAllowed && check.Cost == 0 && check.Message.empty();
    if (!app.Menus || app.Game.IsDedicatedServer)
        co_return isFree; // no player is there to agree to a cost or a message
    if (isFree) co_return !confirmsOfficialRun || co_await ConfirmOfficialRun(app);
    // The request must have at least one part, since the name of the first one chooses the title
    // if the server sends none.
    const CFastString& name = request->SubRequests[0].Name;
    const u32 answer = co_await WaitForAnswer(
        app.Menus, app.Menus->Part<CConfirmations>().ShowDialogConfirmRequest(
                       { .IsAllowed = check.IsAllowed,
                         .Cost = check.Cost,
                         .Money = check.Balance,
                         .Title = check.Title.empty() ? GetTitle(name, check.Cost != 0) : check.Title,
                         .Message = check.Message }));
    // A request that is not allowed is shown too, for its message, but agreeing to it still gives
    // false.
    co_return answer == CConfirmations::kProceed&& check.IsAllowed;
}
