#pragma once

#include "game/clips/block.h"

// Shows a control of the interface. Only old files hold such a control.
class CGameCtnMediaBlockUi : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockUi, CGameCtnMediaBlock)

    CGameCtnMediaBlockUi() { EndTime = 3; }
    void ShiftBy(float) override {}
    bool CropToRange(float, float) override { return false; }
    void SetUserInterface(CControlBase* control);

protected:
    void OnAttach() override { ShowAnew(); }
    void OnDetach() override { TakeAway(); }
    void OnInstall() override { ShowAnew(); }
    void OnUninstall() override;
    void OnSwitchOn() override { SetVisible(true); }
    void OnSwitchOff() override { SetVisible(false); }

private:
    void ReadWithInterface(CClassicArchive& archive);
    void ShowAnew();
    void TakeAway();
    void SetVisible(bool isVisible);

    CMwNodRef<CControlBase> UserInterface; // no longer saved; only old files hold one
};
