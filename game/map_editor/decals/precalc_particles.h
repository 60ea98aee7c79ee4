#pragma once

#include "core/nod_link.h"

class CGameCtnEditorCommon;
struct SDecalLayer;

// The switches of the particle simulation in the map editor, and the decals that the particles leave.
class CGameCtnEditChallengePrecalcParticles : public CMwNod {
    MW_CLASS(CGameCtnEditChallengePrecalcParticles, CMwNod)

    CGameCtnEditChallengePrecalcParticles();
    ~CGameCtnEditChallengePrecalcParticles() override;

    void Enter(CGameScene& scene);
    void Leave();

    bool ShowHelpers = false, StepByStep = false;
    bool IsSimulated = false;

private:
    void ResetSimulation() { IsSimulated = false; }
    void Simulate() { IsSimulated = true; }
    void GenerateDecalsFromCurState();
    void GenerateDecalsFromScratch() {}

    std::unique_ptr<SDecalLayer> m_Decals;
};

// Start and stop the particle simulation in the map editor. Meanwhile the user flies a free camera.
void StartPrecalcParticles(CGameCtnEditorCommon& editor);
void StopPrecalcParticles(CGameCtnEditorCommon& editor);
