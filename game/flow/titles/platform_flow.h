#pragma once

#include "game/application/drova_sphere.h"
#include "game/application/flow.h"

// The course of the game in the application that loads titles. The core of the loaded title replaces some of its steps.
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
