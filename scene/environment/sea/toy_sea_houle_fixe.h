#pragma once

#include "scene/environment/sea/toy_sea_houle.h"

// A swell that stays in one place, such as in a harbour. Its texture covers one rectangle of the sea, once.
class CSceneToySeaHouleFixe : public CSceneToySeaHoule {
    MW_CLASS(CSceneToySeaHouleFixe, CSceneToySeaHoule)

    void SetRect(const GmVec2& min, const GmVec2& max);

    float CoefFoam = 5, ExposantFoam = 2;

private:
    bool FindTexels(GmVec2 point, STexels* texels) const override;
    float GetFoam(float sample) const override;

    GmVec2 m_Min, m_Max, m_Size;
};
