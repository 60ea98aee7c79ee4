#pragma once

#include "control/base.h"

// What happens to a control, and the effect that its style plays then. From kEffectSpecial on: further ones.
enum EControlEffectEvent : u32 {
    kEffectFocus, // as long as it has the focus
    kEffectFocusGained,
    kEffectFocusLost,
    kEffectFocusGainedByAnother,
    kEffectFocusLostByAnother,
    kEffectShowing,
    kEffectHiding,
    kEffectSleeping, // while nothing happens
    kEffectAction,
    kEffectManaged, // at the times that its owner gives
    kEffectSpecial,
};

// What an effect keeps for each control.
struct SParamEffect {
    virtual ~SParamEffect() = default;
};

// Moves and colours copies of the trees that a control has drawn. Controls of one style share their effects.
class CControlEffect : public CMwNod {
    MW_CLASS(CControlEffect, CMwNod)

    virtual bool AcceptsControl(const CControlBase& control) const = 0;
    virtual std::unique_ptr<SParamEffect> NewParam(CControlBase& control) = 0;
    virtual void OnStart(CControlBase&, SParamEffect&) {}
    virtual void OnStop(CControlBase&, SParamEffect&) {}
    virtual void OnTreesRebuilt(CControlBase&, SParamEffect&) {}
    virtual bool Evaluate(CControlBase& control, SParamEffect& param, float seconds) = 0; // true at its end
    virtual void Apply(CControlBase&, SParamEffect&) {}
    // Of a control in the container; the path leads there from the inside: its index, that of its container, and so on.
    virtual void ApplyToChildLocation(CControlContainer&, std::span<const u32> /*path*/, SParamEffect&, GmIso4&) {}
    virtual bool MovesChildren() const { return false; } // then its containers are laid out each frame
    virtual u32 GetStartDelay(u32 event) const; // in ms
    // Of a letter, or of a corner of something else, which stands there in the control.
    virtual GmVec4 ModulateColor(const SParamEffect&, const GmVec4& color, float /*x*/) const { return color; }

    bool IsContinousEffect = false;

protected:
    static bool IsVisualControl(const CControlBase& control); // one that draws something itself
    void ModulateTreeColors(CControlBase& control, const SParamEffect& param) const;
};
