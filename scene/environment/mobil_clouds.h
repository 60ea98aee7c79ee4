#pragma once

#include "function/clouds.h"
#include "plug/geometry/solid.h"
#include "scene/objects/toy.h"

#include <optional>

// A layer of clouds over a scene: copies of a few solids on a grid, which the wind moves. Lightning strikes within
// them.
class CSceneMobilClouds : public CSceneToy {
    MW_CLASS(CSceneMobilClouds, CSceneToy)

    CSceneMobilClouds();
    void SetClouds(const SMotionClouds& clouds) override;
    void OnAddedToScene() override;
    const CFastBuffer<CMwNodRef<CPlugSolid>>& GetSolids() const { return Solids; }

    // Must be called once in each frame, with the `ElapsedTime` of the zone's lighting state. Removes the flashes of
    // the last frame.
    void Update(u32 timeMs);

    // What the shaders of a cloud show of the flash in it.
    struct SFlash {
        GmVec3 Position;
        GmColor Color;
        float Radius;
    };
    // Places a flash in a random cloud that has none yet. Returns null if the shaders show no lightning, or if no such
    // cloud is found.
    const SFlash* PlaceLightning(u32* seed, const GmColor& color, float radius);
    std::span<const std::optional<SFlash>> GetFlashes() const { return m_Flashes; } // one for each cloud

private:
    u32 GetInstCountX() const { return m_CountX; }
    u32 GetInstCountZ() const { return m_CountZ; }
    void SetInstCountX(u32 count) { SetInstanceCounts(count, m_CountZ); }
    void SetInstCountZ(u32 count) { SetInstanceCounts(m_CountX, count); }
    void SetInstanceCounts(u32 x, u32 z);
    void SetAutoSizeFarZ(bool isOn);
    void ReBuildInstances();

    void FollowFarZ();
    GmVec2 GetCellSize() const;
    void BuildInstances();
    void SetUpPart(CPlugTree& part);
    GmIso4 GetPlace(const GmVec3& start, u32 timeMs) const;
    void UpdateInstances(u32 timeMs);
    float GetHeight(float distanceToCenter) const;

    CFastBuffer<CMwNodRef<CPlugSolid>> Solids; // the models, which the clouds use in turn
    float WindSpeed = 1, WindDir = 0;
    float WindVortexSpeed = 0; // above 0, the clouds turn round the origin instead of drifting
    bool WindVortexUseHyperbolicSpeed = true;
    bool FadeAlpha = false;
    bool ForceSize = true; // true: a cell has the size `GridSizeXZ`; false: a cell is as large as the solids
    bool AutoSizeFarZ = true;
    GmVec2 GridSizeXZ{ 16000, 16000 };
    float ScaleFarZ_Visibility = 1;

    CMwNodRef<CFuncClouds> m_Func;
    CMwNodRef<CPlugFxLightning> m_Lightning;
    bool m_WeatherHasSun = false;
    u32 m_CountX = 4, m_CountZ = 4;

    // Members that BuildInstances sets, except for `m_CameraFarZ`, which FollowFarZ sets. PlaceLightning fills
    // `m_Flashes`.
    bool m_IsBuilt = false, m_CanShowLightning = false;
    CMwNodRef<CPlugBitmap> m_Bitmap; // the bitmap of the clouds' sampler "Clouds"; BuildInstances hands it to the zone
    float m_CameraFarZ = 0;
    GmVec2 m_LayerSize{ 16000, 16000 };
    std::vector<GmVec3> m_Starts;     // where the clouds are at time 0
    float m_NearestCloudDistance = 0; // from the origin, at time 0; a cloud at the origin itself does not count
    std::vector<std::optional<SFlash>> m_Flashes;
};
