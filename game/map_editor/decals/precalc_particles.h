#pragma once

#include "core/nod_link.h"

class CGameCtnEditorCommon;
struct SDecalLayer;

// Lets particles fall in the map editor, to keep as decals what they leave. It has the switches of the simulation, and
// the decals.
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

// In the map editor, watched by a camera of its own.
void StartPrecalcParticles(CGameCtnEditorCommon& editor);
void StopPrecalcParticles(CGameCtnEditorCommon& editor);
