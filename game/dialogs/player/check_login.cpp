/*
 * Asks the master server about a login while the player sees a message that can be cancelled, then
 * turns the answer into true or false. An empty login is refused before anything is sent. The
 * routine ends without a closing message only if the player cancels, or if all is fine and
 * `tellsSuccess` is false.
 */
#include "game/dialogs/player/check_login.h"

#include "core/text/format.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/current_game.h"

static CFastStringInt DescribeFailure(const SGameMasterResult& end)
{
    return FormatArgs(Translated(u"An error occurred:\n%1"),
                      { end.Error == kNetNotConnected ? Translated(u"Unknown Error") : end.Text });
}

CMwRoutineOf<bool> DoCheckLogin(CMwNodRef<CGameCtnMenus> menus, CFastString login, ELoginWanted wanted,
                                bool tellsSuccess)
{
    if (login.empty()) {
        co_await ShowMessage(menus->BasicDialogs, Translated(u"Please enter a login."));
        co_return false;
    }
    CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const auto request = server ? server->CheckLogin(login) : nullptr;
    const CFastStringInt message = FormatArgs(Translated(u"Checking the login %1\nPlease wait ..."), { Widen(login) });
    const SGameMasterResult end = co_await AskUntilCancelled(menus->BasicDialogs, message, request.Get());
    // This has to come before the general check for errors, or players would get an error message
    // for their own cancelling.
    if (end.Error == kNetCancelled) co_return false;
    if (!end) {
        co_await ShowMessage(menus->BasicDialogs, DescribeFailure(end));
        co_return false;
    }
    // The answer is read only after a success. Without a server `request` is null, so that case
    // must have ended above as a failure.
    const auto& [exists, isValid] = request->Answer;
    // For `Free`, only the existence counts. For `Known`, a login that exists but is not valid
    // gives false.
    const bool isFine = wanted == ELoginWanted::Free ? !exists : exists && isValid;
    if (isFine && !tellsSuccess) co_return true;
    if (wanted == ELoginWanted::Free)
        co_await ShowMessage(menus->BasicDialogs, isFine ? u"This login is available."
                                                         : u"This login is already in use.\nPlease choose another "
                                                           u"login.");
    else
        co_await ShowMessage(menus->BasicDialogs,
                             isFine ? u"The login $0f0exists$z" : u"The login $f00does not exist$z");
    co_return isFine;
}
