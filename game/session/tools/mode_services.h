#pragma once

#include "game/application/task.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/tools/ladder_match.h"

// What the session does for the script of a game mode: ladder matches, balanced teams, and an editor for the script.
class CGameModeServices final : public SGameModeServices {
public:
    explicit CGameModeServices(CGameCtnNetwork& session) : Ladder(session), m_Session(session) {}

    void OpenLadderMatch() override { StartLadderRequest(Ladder.Open()); }
    void AddLadderPlayer(CGamePlaygroundScore& score) override { Ladder.Add(score); }
    void CloseLadderMatch() override { StartLadderRequest(Ladder.SendResults()); }
    void CancelLadderMatch() override;
    void BalanceTeams() override;
    // lets the player edit the script of the mode during the game, or that of the map if no mode script runs here
    void EditModeScript() override;

    CGameLadderMatch Ladder;

private:
    void StartLadderRequest(CMwRoutine request);

    CGameCtnNetwork& m_Session;
    CGameTask m_LadderRequest, m_Editor;
};
