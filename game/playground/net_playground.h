#pragma once

#include "game/playground/playground.h"
#include "game/session/rounds/screen_interfaces.h"

class CGameCtnNetwork;

// Lets a networked game show messages on the running playground, and ask for its state.
class CNetPlayground final : public SGameNetPlayground {
public:
    explicit CNetPlayground(CGamePlayground& playground);
    CNetPlayground(const CNetPlayground&) = delete;
    ~CNetPlayground();

    void ShowLine(const CFastStringInt& text) override;
    void ShowVote(const CFastStringInt& line, bool isOver) override;
    void FollowPlayer(u8 id, u16 camera) override;
    u8 GetFollowedPlayer() const override;
    CMwNodRef<CGameCtnReplayRecord> GetReplay(bool ofPreviousRace) override;
    bool TakeMenuRequest() override { return m_Playground.TakeQuitRequest(); }

private:
    CGamePlayground& m_Playground;
    CMwNodLink<CGameCtnNetwork> m_Session; // null without a networked game
};
