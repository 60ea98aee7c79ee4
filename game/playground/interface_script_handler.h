#pragma once

#include "game/application/task.h"
#include "game/drovalink/script_handler.h"

class CGamePlayground;
enum class EAvatarVariant : u32;
class CGamePlaygroundUIConfig;

// Serves the pages over a running game: their scripts know the local player, choose the player's team, and share
// variables with the mode.
class CGameScriptHandlerPlaygroundInterface : public CGameDrovalinkScriptHandler {
    MW_CLASS(CGameScriptHandlerPlaygroundInterface, CGameDrovalinkScriptHandler)

    explicit CGameScriptHandlerPlaygroundInterface(CGamePlayground& playground) : m_Playground(&playground) {}
    ~CGameScriptHandlerPlaygroundInterface() override;

    // GetPlayerListLayout and QueryPlayers make the lists of players on pages. They are defined in
    // game/playground/interface_players.cpp.
    SDrovalinkPlayerLayout GetPlayerListLayout(const CFastString& style, const CFastString& substyle, EAlignHorizontal,
                                               EAlignVertical) override;
    std::vector<SDrovalinkPlayer> QueryPlayers(const SDrovalinkPlayerFilter& filter) override;
    u32 GetNow() const override; // the time of the mode, which guests take from their host

private:
    void BeforeScriptRun() override;
    void AfterScriptRun() override;
    bool TakeUserAction() const; // whether the player has just done something on the page; each action counts once
    CGamePlayerInfo* GetLocalPlayerInfo() const;
    CGamePlaygroundUIConfig* GetUI() const;
    bool IsTeamMode() const;
    bool IsSpectating() const;
    // GetBigMessageSoundVariant and GetBigMessageAvatarVariant belong to the large message that the mode shows: they
    // return the variant of its sound, and the expression of its avatar.
    u32 GetBigMessageSoundVariant() const;
    EAvatarVariant GetBigMessageAvatarVariant() const;
    void JoinTeam(u32 team) const;
    void JoinTeam1() { JoinTeam(1); }
    void JoinTeam2() { JoinTeam(2); }
    void ShowCurChallengeCard();

    const CMwNodLink<CGamePlayground> m_Playground;
    CGameTask m_MapCardDialog;
    u32 m_TeamBeforeScript = 0;
    bool m_ForcedToWatchBeforeScript = false;
};
