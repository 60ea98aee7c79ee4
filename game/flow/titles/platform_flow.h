#pragma once

#include "game/application/drova_sphere.h"
#include "game/application/flow.h"

// The course of the game where titles come and go. The core of a title has some steps of its own.
class CPlatformFlow : public CGameFlow {
public:
    explicit CPlatformFlow(CGameDrovaSphere& app) : CGameFlow(app), m_App(app) {}

    CMwRoutineOf<EMenuNext> UpdateGame_ExecMenuResult(EMenuResult result) override;
    CMwRoutine GetOnlineProfileFromInternet() override;
    CMwRoutineOf<bool> AfterStartUp() override;
    CMwRoutineOf<bool> LocalLoopPrepare() override;
    CMwRoutineOf<SPlayed> LocalLoopAfterPlay() override;

private:
    CMwRoutineOf<bool> GetTitleReady();

    CGameDrovaSphere& m_App;
};
