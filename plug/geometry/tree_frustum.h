#pragma once

#include "core/gm/gm_plane.h"
#include "plug/geometry/tree.h"

#include <functional>

// Endless ground or water: a grid that is spread over the part of a plane that the camera sees.
class CPlugTreeFrustum : public CPlugTree {
    MW_CLASS(CPlugTreeFrustum, CPlugTree)

    CPlugTreeFrustum();
    // The copy gets visuals of its own, because their points change with the view in which a tree is shown.
    CMwNodRef<CPlugTree> Copy(bool withGenerated) const override;

    // Makes a new grid of `visualsX` x `visualsZ` visuals, which all have the same number of points. Each side has 1 to
    // 64 visuals with 2 to 256 points each, and at most 1024 points in all. A grid of several visuals only follows the
    // view if CustomUpdateForView is set and moves it.
    void ResetGrid(u32 visualsX, u32 visualsZ, u32 totalPointsX, u32 totalPointsZ);
    void UpdateForView(SPlugTreeView& view) override; // clears `view.IsShown` if no ground is in view
    void OnArchiveRead() override;
    float GetFarZ() const { return FarZ; }

    // Functions that the owner of the tree may set. CustomUpdateForView replaces the whole update. BeforeFillHook and
    // AfterFillHook are called before and after the points are written.
    std::function<void(CPlugTreeFrustum&, SPlugTreeView&)> CustomUpdateForView;
    std::function<void(CPlugTreeFrustum&)> BeforeFillHook, AfterFillHook;

private:
    void ResetToDefault() { ResetGrid(1, 1, 50, 50); }
    void SetNbVisualX(u32 count) { ResetGrid(count, NbVisualZ, NbPointX, NbPointZ); }
    void SetNbVisualZ(u32 count) { ResetGrid(NbVisualX, count, NbPointX, NbPointZ); }
    void SetNbPointX(u32 count) { ResetGrid(NbVisualX, NbVisualZ, count, NbPointZ); }
    void SetNbPointZ(u32 count) { ResetGrid(NbVisualX, NbVisualZ, NbPointX, count); }
    void FillGrid(const std::array<GmVec3, 4>& corners);

    GmPlane m_GroundPlane{ { 0, 1, 0 }, 0 };
    float FarZ = 1000; // how far the ground reaches if the horizon is in view
    u32 NbVisualX = 1, NbVisualZ = 1;
    u32 NbPointX = 50, NbPointZ = 50;
    bool Update = true;
};
