#pragma once

#include "function/puff_lull.h"
#include "motion/owner.h"

struct SPlugTreeView;

// The puffs and lulls of a scene's wind. By day, sailors see them coming: the water is darker under puffs, and lighter
// under lulls. The weather knows the time of day, so nothing is seen in a scene without weather.
class CMotionManagerMeteoPuffLull : public CMwNod {
    MW_CLASS(CMotionManagerMeteoPuffLull, CMwNod)

    CMotionManagerMeteoPuffLull();
    ~CMotionManagerMeteoPuffLull() override;
    void SetScene(SMotionScene* scene); // sets the scene that shows the puffs and lulls; null: none does
    void UpdateWind(u32 timeMs, float windAngle);
    void UpdateDisplay(u32 timeMs, float windAngle);
    float GetWindFactor(GmVec2 point) const { return FuncPuffLull ? FuncPuffLull->GetWindFactor(point) : 1; }

    CMwNodRef<CFuncPuffLull> FuncPuffLull; // files do not hold it: a game sets it
    bool IsVisible = true;

private:
    void DrawForView(SPlugTreeView& view);

    CMotionLink<SMotionScene> m_Scene;
    CMwNodRef<CMotionManagerWeathers> m_Weathers;       // the scene's manager, which knows the time of day
    const CMwNodRef<CPlugVisualQuads> m_Puffs, m_Lulls; // a tile of the water, as it is seen now
    const CMwNodRef<CPlugTreeViewDep> m_Tiles;          // shows the tile four times, side by side
    CMwNodRef<CSceneMobil> m_Mobil;                     // brings `m_Tiles` into the scene
};
