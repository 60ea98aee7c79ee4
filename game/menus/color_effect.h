#pragma once

#include "control/style/effect.h"
#include "core/buffer.h"

class CFuncFullColorGradient;

// Colours the letters of a text by beams. The beams can sweep across the text, and their colours can run through
// gradients.
class CGameMenuColorEffect : public CControlEffect {
    MW_CLASS(CGameMenuColorEffect, CControlEffect)

    CGameMenuColorEffect();
    ~CGameMenuColorEffect() override;
    void OnCreate() override;

    void AddBeam(CFuncFullColorGradient& gradient);

    bool AcceptsControl(const CControlBase& control) const override;
    std::unique_ptr<SParamEffect> NewParam(CControlBase& control) override;
    void OnStart(CControlBase& control, SParamEffect& param) override;
    void OnTreesRebuilt(CControlBase& control, SParamEffect& param) override;
    bool Evaluate(CControlBase& control, SParamEffect& param, float seconds) override;
    void Apply(CControlBase& control, SParamEffect& param) override { ModulateTreeColors(control, param); }
    GmVec4 ModulateColor(const SParamEffect& param, const GmVec4& color, float x) const override;

    // Each list has one element for each beam, but `InterWidths` one more, because gaps stand around the beams. Periods
    // are in seconds, widths in the units in which controls are placed.
    CFastArray<CMwNodRef<CFuncFullColorGradient>> ColorsBeam;
    CFastArray<float> ColorPeriods, BeamWidths, InterWidths;
    float Period = 0.1f; // how long the beams move, in seconds
    bool IsBeamColorEvolving = true, IsColorEvolveHalf = true, IsColorEvolveInverse = false;
    bool IsBeamMoving = false, IsMoveHalf = false, IsMoveInverse = false; // IsMoveHalf: the beams do not come back
    bool ForceFirstColorWord = true; // the gradients of beams begin with the colour of the letter
    bool ForceNoMove = true;         // all letters get the colour of the first beam

private:
    void ArchiveBeams(CClassicArchive& archive);
    GmVec4 GetBeamColor(u32 beam, const SParamEffect& param, const GmVec4& letter) const;
    void IgnoreBeam(CFuncFullColorGradient*) {} // tools cannot add a beam
    void IgnoreBeamRemoval(u32) {}

    // A copy of the gradient of the beam whose colour GetBeamColor computes. With ForceFirstColorWord, the copy begins
    // with the colour of the letter.
    const CMwNodRef<CFuncFullColorGradient> m_GradientForLetter;
};
