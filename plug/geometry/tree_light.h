#pragma once

#include "plug/geometry/tree.h"
#include "plug/light.h"

// A node of a model that holds a light. It shines even if its own IsVisible flag is off.
class CPlugTreeLight : public CPlugTree {
    MW_CLASS(CPlugTreeLight, CPlugTree)

    CPlugTreeLight() = default;
    CPlugTreeLight(const CPlugTreeLight& source);
    CMwNodRef<CPlugTree> Copy(bool withGenerated) const override { return CopyAs(*this, withGenerated).Get(); }
    void OnCreate() override;
    void OnArchiveRead() override { SetLight(PlugLight.Get()); }

    void SetLight(CPlugLight* resource);

    CMwNodRef<CPlugLight> PlugLight;
    CMwNodRef<GxLight> Light; // the light that shines: that of the resource, or a copy of it
};
