#pragma once

#include "game/clips/keyed_block.h"

class CHmsStereo;

struct SMediaStereoKey {
    void SetInterpolated(const SMediaStereoKey& a, const SMediaStereoKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Separation, ScreenDist); }
    bool operator==(const SMediaStereoKey&) const = default;

    float Time = 0;
    float Separation = 1; // how far apart the views of the two eyes are, from 0 for a flat picture to 1
    float ScreenDist = 8;
};

// Sets how deep the scene looks in stereo pictures, which show each eye its own view.
class CGameCtnMediaBlock3dStereo : public CGameCtnMediaBlockKeyed<SMediaStereoKey> {
    MW_CLASS(CGameCtnMediaBlock3dStereo, CGameCtnMediaBlock)

    CGameCtnMediaBlock3dStereo() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnSwitchOff() override;

private:
    CHmsStereo* FindStereo() const;
};
