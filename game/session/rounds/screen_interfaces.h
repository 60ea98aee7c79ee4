#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "game/menus/pages.h"
#include "game/session/handshake.h"

#include <optional>

class CGameNetServerInfo;

// The pages of the menus on which players find servers, and make their own.
class SGameNetMenus {
public:
    virtual void ShowInternetPage(bool startsAtInitialZones) = 0;
    virtual void ShowLanPage() = 0;
    virtual void SetSearching(bool isSearching) = 0; // called when a search in the local network begins or ends
    virtual void OnServersChanged() = 0;             // called when servers change, or players of the present game
    virtual EMenuResult TakeResult() = 0; // returns the player's latest choice once; None if there is no new one

    virtual CMwNodRef<CGameNetServerInfo> GetSelectedServer() = 0; // null if none is selected
    virtual CMwRoutineOf<EMenuResult> ShowServerInfoCard() = 0;
    // Asks how the player wants to join. Playing is not offered if `wanted` is to watch. Returns no value if the player
    // cancels.
    virtual CMwRoutineOf<std::optional<EGameRole>> AskHowToJoin(CMwNodRef<CGameNetServerInfo> server, EGameRole wanted,
                                                                bool isOnInternet) = 0;
    virtual void ShowLoadingPage(bool isShown) = 0;

protected:
    ~SGameNetMenus() = default;
};

// What the session needs from the playground while a round runs.
class SGameNetPlayground {
public:
    virtual void ShowLine(const CFastStringInt& text) = 0; // shows a message, such as that a player has come
    // `line`: the vote as it stands, or its outcome if `isOver`; empty if there is no vote
    virtual void ShowVote(const CFastStringInt& line, bool isOver) = 0;
    // With 255 as `id`, the game chooses whom to follow. A `camera` that is no ESpectatorCameraType keeps the present
    // one.
    virtual void FollowPlayer(u8 id, u16 camera) = 0;
    virtual u8 GetFollowedPlayer() const = 0;
    virtual CMwNodRef<CGameCtnReplayRecord> GetReplay(bool ofPreviousRace) = 0; // null if there is no such replay
    // Returns true once after the player has asked for the menu.
    virtual bool TakeMenuRequest() { return false; }

protected:
    ~SGameNetPlayground() = default;
};
