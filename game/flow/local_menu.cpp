/*
 * Watches a local game for requests to open its menu and turns the player's choice into the next
 * state of the local loop. The game is paused just as long as a CPausedGame exists.
 */
#include "game/flow/local_menu.h"

#include "game/application/ctn_app.h"
#include "game/playground/playground_basic.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/in_game_menu.h"

namespace {

// Resumes in the destructor, so the game also goes on if the coroutine is destroyed while the menu
// is open.
class CPausedGame {
public:
    explicit CPausedGame(CMwNodRef<CGamePlaygroundBasic> game) : m_Game(std::move(game)) { m_Game->Pause(); }
    CPausedGame(const CPausedGame&) = delete;
    ~CPausedGame() { m_Game->Resume(); }

private:
    const CMwNodRef<CGamePlaygroundBasic> m_Game;
};

} // namespace

bool IsPlaygroundRunning(const CGameCtnApp& app)
{
    const auto* const game = dynamic_cast<CGamePlaygroundBasic*>(app.CurrentPlayground.Nod());
    return game && !game->IsQuitRequested;
}

CMwRoutineOf<CGameFlow::SPlayed> ShowLocalMenuOnRequest(CGameCtnApp& app)
{
    for (;; co_await NextFrame()) {
        const CMwNodRef<CGamePlaygroundBasic> game = dynamic_cast<CGamePlaygroundBasic*>(app.CurrentPlayground.Nod());
        // Clears the request as it reads it, so one request opens one menu.
        if (!game || !std::exchange(game->IsMenuRequested, false)) continue;
        // Other choices than those below end this pass, which resumes the game before the next
        // frame.
        const CPausedGame paused(game);
        const EInGameAction action = co_await RunInGameMenu(GetSession(app));
        if (action == EInGameAction::Leave) co_return { .HasGivenUp = true };
        if (action == EInGameAction::Retire) co_return { .HasGivenUp = true, .HasRetired = true };
        if (action == EInGameAction::RestartMap) co_return { .Next = kStateLocalPlaying, .ResetCount = 1 };
        // If there is no other map, the game ends.
        if (action == EInGameAction::NextMap)
            co_return { .Next = app.Flow->Playlist.size() > 1 ? kStateLocalInit : kStateLocalEnd, .HasGivenUp = true };
    }
}
