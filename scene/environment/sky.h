#pragma once

#include "motion/owner.h"

// What the weather changes in a 3D scene, and the clouds and the rain that it brings there.
class CSceneSky final : public SMotionSky {
public:
    explicit CSceneSky(CScene3d& scene);
    ~CSceneSky();

    bool HasViewport() const override;
    void SetCameraFarZ(float farZ) override;
    void SetClearColor(const GmColor& color) override;
    void SetClouds(const SMotionClouds* clouds) override;
    void SetRain(CPlugBitmap* drop) override;
    void SetRainSlant(const GmVec3& slant) override;
    void SelectFxOfSameClass(CMwNod* effect) override;
    void RefreshFx() override {} // does nothing, because effects read the state of the zone when they draw

    CSceneMobilClouds* GetClouds() const; // null while there are no clouds
    CSceneFxNod* GetFxNod() const;        // the node of the effect that the weather wants, or null

private:
    CScene3d& m_Scene;
    CMwNodRef<CSceneMobilClouds> m_Clouds;
    CMwNodRef<CSceneMobilSnow> m_Rain;
    CMwNodRef<CPlugBitmap> m_Drop;
    u32 m_FxClassId = 0;
};
