#pragma once

#include "game/clips/block.h"

// Switches the lights of the local player's vehicle on.
class CGameCtnMediaBlockVehicleLight : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockVehicleLight, CGameCtnMediaBlock)

    void Apply(const SMediaBlockTime&) override { SetLights(true); }

protected:
    void OnSwitchOff() override { SetLights(false); }

private:
    void SetLights(bool areOn) const;
};

// Lets all vehicles leave trails of light.
class CGameCtnMediaBlockTrails : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockTrails, CGameCtnMediaBlock)

    void Apply(const SMediaBlockTime&) override { SetTrails(true); }

protected:
    void OnSwitchOff() override { SetTrails(false); }

private:
    void SetTrails(bool areOn) const;
};
