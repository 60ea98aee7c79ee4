#pragma once

#include "control/base.h"

// The events that can happen to a control. The control's style may have an effect for each event. From kEffectSpecial
// on, the numbers stand for the further effects of a style.
enum EControlEffectEvent : u32 {
    kEffectFocus, // as long as the control has the focus
    kEffectFocusGained,
    kEffectFocusLost,
    kEffectFocusGainedByAnother,
    kEffectFocusLostByAnother,
    kEffectShowing,
    kEffectHiding,
    kEffectSleeping, // while nothing happens
    kEffectAction,
    kEffectManaged, // runs only when other code calls CControlEffectState::RunManagedEffect
    kEffectSpecial,
};

// The state that an effect keeps for one control, because several controls can share the effect.
struct SParamEffect {
    virtual ~SParamEffect() = default;
};

// Changes how a control looks. An effect can move and colour copies of the trees that the control has drawn. Controls
// of one style share their effects.
class CControlEffect : public CMwNod {
    MW_CLASS(CControlEffect, CMwNod)

    virtual bool AcceptsControl(const CControlBase& control) const = 0;
    virtual std::unique_ptr<SParamEffect> NewParam(CControlBase& control) = 0;
    virtual void OnStart(CControlBase&, SParamEffect&) {}
    virtual void OnStop(CControlBase&, SParamEffect&) {}
    virtual void OnTreesRebuilt(CControlBase&, SParamEffect&) {}
    // returns true when the effect has ended
    virtual bool Evaluate(CControlBase& control, SParamEffect& param, float seconds) = 0;
    virtual void Apply(CControlBase&, SParamEffect&) {}
    // Changes the location, in the scene, of a control inside the container. `path` holds indices, from the inside out:
    // the index of the control in its own container, then the index of that container in the next one, and so on.
    virtual void ApplyToChildLocation(CControlContainer&, std::span<const u32> /*path*/, SParamEffect&, GmIso4&) {}
    // If true, a container lays out its children in each frame while this effect runs.
    virtual bool MovesChildren() const { return false; }
    virtual u32 GetStartDelay(u32 event) const; // in ms
    // Returns the new colour of a vertex. `x` is the vertex's coordinate in the control's own space. For all corners of
    // a letter, `x` is the coordinate of the letter's middle.
    virtual GmVec4 ModulateColor(const SParamEffect&, const GmVec4& color, float /*x*/) const { return color; }

    bool IsContinousEffect = false;

protected:
    static bool IsVisualControl(const CControlBase& control); // whether effects can change the trees of the control
    void ModulateTreeColors(CControlBase& control, const SParamEffect& param) const;
};
