#pragma once

#include "control/style/effect_simi.h"
#include "game/clips/block.h"

// A block that shows an element on the screen. An effect of the interface moves, turns and colours this element. The
// block's keys are those of the effect.
class CGameCtnMediaBlockOnScreen : public CGameCtnMediaBlock {
public:
    CGameCtnMediaBlockOnScreen() { SetEffect(nullptr); }
    void Apply(const SMediaBlockTime& time) override;

    float GetStart() const override { return GetKeyTime(0); }
    void SetStart(float time) override { SetKeyTime(0, time); }
    float GetEnd() const override { return GetKeyCount() > 0 ? Effect->Keys.GetLastTime() : 1; }
    void SetEnd(float time) override { SetKeyTime(GetKeyCount() - 1, time); }
    void MoveTo(float time) override { Effect->Keys.ShiftTimes(0, time - GetStart()); }
    void ExtendTo(float time) override { Effect->Keys.AppendKeyAt(time); }
    bool CropToRange(float min, float max) override;

    u32 GetKeyCount() const override { return Effect->Keys.GetKeyCount(); }
    float GetKeyTime(u32 index) const override { return index < GetKeyCount() ? Effect->Keys.GetKeyTime(index) : 0; }
    void SetKeyTime(u32 index, float time) override;
    s32 InsertKeyAt(float time) override;
    void CopyKeyValue(u32 from, u32 to) override;
    void RemoveKey(u32 index) override;

    CControlEffectSimi& GetEffect() const { return *Effect; }
    void SetEffect(CControlEffectSimi* effect); // null: a new effect

protected:
    void ArchiveEffect(CClassicArchive& archive);
    // Creates the control that shows the element. Overrides must give it a style of its own, because Rebuild puts the
    // effect of this block into the style.
    virtual CMwNodRef<CControlBase> CreateControl() = 0;
    void Rebuild();

    void OnAttach() override { Rebuild(); }
    void OnDetach() override { TakeAway(); }
    void OnSwitchOn() override;
    void OnSwitchOff() override;

    CMwNodRef<CControlEffectSimi> Effect; // never null
    CMwNodRef<CControlBase> Mobil;        // in the 2D scene of the clip player

private:
    void TakeAway();
};
