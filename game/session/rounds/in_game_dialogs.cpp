/*
 * Holds two conversations with a player during a network game, written as routines that pause
 * while a dialog is open. Both take counted references to the network and keep the dialogs in
 * local ones, so that these still exist when the player answers. An answer that does not come in
 * time counts like a refusal.
 */
#include "game/session/rounds/in_game_dialogs.h"

#include "game/application/ctn_app.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/session/network.h"

#include <ranges>

static constexpr u32 kPatience = 60000; // how long most dialogs wait for the player, in ms

static CFastStringInt JoinChat(const CGameNetwork& network)
{
    CFastStringInt chat;
    // The newest line comes first in the list, so it is read backwards. For example, "worse",
    // "bad" becomes "bad", "worse", with a line break after each.
    for (const CFastStringInt& line : std::views::reverse(network.Chat.Lines)) chat += line + u'\n';
    return chat;
}

CMwRoutine AskReasonAndSendAbuse(CMwNodRef<CGameNetwork> network, CFastString login)
{
    const CMwNodRef<CGameCtnApp> app = network->App.Get();
    const CMwNodRef<CGameDialogs> dialogs = app->BasicDialogs;
    const auto question = dialogs->DoAskString({ .Message = Translated(u"Report abuse\nReason:") });
    // The text that was typed is read from `dialogs->String` only after this wait.
    if (co_await WaitForAnswer(dialogs, question, kPatience) != EDialogAnswer::Yes) co_return;
    const CGameCtnChallenge* const map = app->GetChallenge();
    const CMwNodRef<CGameMasterServerRequest> report =
        new CGameMasterServerRequest("AbuseAdd", { { "l", login },
                                                   { "t", dialogs->String },
                                                   { "c", JoinChat(*network) },
                                                   { "u", map ? map->Identifier.Id.GetText() : "" } });
    const SGameMasterResult end = co_await AskBehindMessage(dialogs, report);
    if (!end) co_await ShowMessage(dialogs, end.Text);
}

CMwRoutineOf<CMapListDialog::SChoice> IngameDialog_JumpToMap(CMwNodRef<CGameNetwork> network, FServerMaps maps)
{
    const CMwNodRef<CGameCtnApp> app = network->App.Get();
    // The list may have to come from the server, so this can take a while.
    std::optional<std::vector<SServerMap>> list = co_await std::move(maps);
    if (list && app->Menus)
        co_return co_await CMapListDialog::DialogMapList(app->Menus, std::move(*list), network->IsServer, kPatience);
    const CMwNodRef<CGameDialogs> dialogs = app->BasicDialogs;
    const auto message = dialogs->DoMessage(Translated(u"Could not retrieve the map list."), u"OK");
    co_await WaitForAnswer(dialogs, message, kPatience);
    co_return {};
}
