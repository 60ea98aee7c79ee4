#pragma once

#include "game/application/task.h"
#include "game/drovalink/script_handler.h"

class CGamePlayground;
enum class EAvatarVariant : u32;
class CGamePlaygroundUIConfig;

// For the pages over a running game: they know who plays here, choose his team, and share variables with the mode.
class CGameScriptHandlerPlaygroundInterface : public CGameDrovalinkScriptHandler {
    MW_CLASS(CGameScriptHandlerPlaygroundInterface, CGameDrovalinkScriptHandler)

    explicit CGameScriptHandlerPlaygroundInterface(CGamePlayground& playground) : m_Playground(&playground) {}
    ~CGameScriptHandlerPlaygroundInterface() override;

    // Lists of players: game/playground/interface_players.cpp
    SDrovalinkPlayerLayout GetPlayerListLayout(const CFastString& style, const CFastString& substyle, EAlignHorizontal,
                                               EAlignVertical) override;
    std::vector<SDrovalinkPlayer> QueryPlayers(const SDrovalinkPlayerFilter& filter) override;
    u32 GetNow() const override; // as the mode counts, which guests do after their host

private:
    void BeforeScriptRun() override;
    void AfterScriptRun() override;
    bool HasClick() const; // which it takes
    CGamePlayerInfo* GetLocalPlayerInfo() const;
    CGamePlaygroundUIConfig* GetUI() const;
    bool IsTeamMode() const;
    bool IsSpectating() const;
    u32 GetSoundVariant() const; // both of the message that the mode shows now
    EAvatarVariant GetAvatarVariant() const;
    void JoinTeam(u32 team) const;
    void JoinTeam1() { JoinTeam(1); }
    void JoinTeam2() { JoinTeam(2); }
    void ShowCurChallengeCard();

    const CMwNodLink<CGamePlayground> m_Playground;
    CGameTask m_MapCard;
    u32 m_FormerTeam = 0;        // before the script runs
    bool m_WasSpectator = false; // likewise: forced by the mode, or after a click
};
