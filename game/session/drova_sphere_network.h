#pragma once

#include "game/session/ctn_network.h"

class CModeRules;
class SGameTitleModule;

// Networked games of the platform. What is played in a round is up to the title, or to the script of its mode.
class CGameDrovaSphereNetwork : public CGameCtnNetwork {
    MW_CLASS(CGameDrovaSphereNetwork, CGameCtnNetwork)

    CGameDrovaSphereNetwork(CGameMasterServer* masterServer, CGameCtnApp* app);
    ~CGameDrovaSphereNetwork() override;

    void Initialize() override;
    CMwRoutineOf<SSetUp> MainLoop_SetUp() override;
    CMwRoutineOf<ENext> MainLoop_PlayRound() override;
    CMwRoutine MainLoop_Clean() override;
    CMwRoutine StartRoundPlayground() override;
    CMwRoutineOf<ENext> EndRoundPlayground() override;

    void OnParticipantAdded(CGameNetPlayerInfo& player) override;
    void OnParticipantRemoved(CGameNetPlayerInfo& player) override;
    bool OnGameFormReceived(CGameNetForm& form) override;

    SGameTitleModule* TitleModule = nullptr; // null if the title has none

private:
    class CRelay;
    std::unique_ptr<CModeRules> m_Rules; // the rules of the hosted game; null if there is a TitleModule
    bool m_HasShownTipsThisGame = false;
};
