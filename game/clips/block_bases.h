#pragma once

#include "game/clips/block.h"

// Base classes of blocks. Clip players and editors tell some kinds of blocks apart by their base class.

class CGameCtnMediaBlockCamera : public CGameCtnMediaBlock {
    MW_CLASS(CGameCtnMediaBlockCamera, CGameCtnMediaBlock)
};

// Changes what the camera shows.
class CGameCtnMediaBlockCameraEffect : public CGameCtnMediaBlock {
    MW_CLASS(CGameCtnMediaBlockCameraEffect, CGameCtnMediaBlock)
};

class CGameCtnMediaBlockTransition : public CGameCtnMediaBlock {
    MW_CLASS(CGameCtnMediaBlockTransition, CGameCtnMediaBlock)
};

// Controls one of the effects that are applied to the picture of the scene, and can fade it in and out.
class CGameCtnMediaBlockFx : public CGameCtnMediaBlock {
    MW_CLASS(CGameCtnMediaBlockFx, CGameCtnMediaBlock)

    void Apply(const SMediaBlockTime& time) override;
    CSceneFx* GetSceneFx() const; // null where the scene has none

    float FadeDuration = 0.5f; // in seconds

protected:
    virtual u32 GetFxClassId() const = 0;
    virtual bool IsFadedByKeys() const { return false; }

    void OnInstall() override;
    void OnUninstall() override;
    void OnSwitchOn() override { SetFxActive(true); }
    // Switches the effect off, and resets its intensity, because the weather may keep the effect on.
    void OnSwitchOff() override;

private:
    void SetFxActive(bool isActive);

    CMwNodRef<CScene3d> Scene3d;
    CMwNodRef<CSceneFx> SceneFx;
    CMwNodRef<CSceneFxNod> m_FxNod;
};

class CGameCtnMediaBlockFxBlur : public CGameCtnMediaBlockFx {
    MW_CLASS(CGameCtnMediaBlockFxBlur, CGameCtnMediaBlockFx)
};
