#pragma once

#include "core/nod_link.h"

class CGameCtnEditorCommon;
struct SDecalLayer;

// The switches of a particle simulation in the map editor. The engine lacks the simulation itself, so no decals come
// from it.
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

// Open and close the editor of the particle simulation. Meanwhile the user flies a free camera.
void StartPrecalcParticles(CGameCtnEditorCommon& editor);
void StopPrecalcParticles(CGameCtnEditorCommon& editor);
