/*
 * Carries the wishes of the weather into one 3D scene: far distance, clear colour, clouds, rain
 * and a screen effect. The objects for clouds and rain are made at the first request and kept when
 * they leave the scene, so being there is a separate question from existing. Of the effect, only
 * the class is remembered, and its node is looked up in the scene each time.
 */
#include "scene/environment/sky.h"

#include "plug/file/bitmap.h"
#include "scene/effects/fx_nod.h"
#include "scene/environment/mobil_clouds.h"
#include "scene/environment/mobil_snow.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

CSceneSky::CSceneSky(CScene3d& scene) : m_Scene(scene) {}
CSceneSky::~CSceneSky() = default;

bool CSceneSky::HasViewport() const
{
    return std::ranges::any_of(m_Scene.Cameras,
                               [](const auto& camera) { return bool(camera->GetHmsCamera().Viewport); });
}

void CSceneSky::SetCameraFarZ(float farZ) { m_Scene.SetCameraFarZ(farZ); }

void CSceneSky::SetClearColor(const GmColor& color)
{
    if (m_Scene.CameraClearColor != color) m_Scene.SetCameraClearColor(color);
}

void CSceneSky::SetClouds(const SMotionClouds* clouds)
{
    if (!clouds) {
        if (m_Clouds) m_Scene.RemoveManagerObject(*m_Clouds);
        return;
    }
    if (!m_Clouds) m_Clouds = new CSceneMobilClouds;
    m_Clouds->SetClouds(*clouds);
    m_Scene.AddManagerObject(*m_Clouds);
}

// m_Clouds outlives its removal from the scene, so a test for null is not enough.
CSceneMobilClouds* CSceneSky::GetClouds() const { return m_Clouds && m_Clouds->IsInScene ? m_Clouds.Get() : nullptr; }

void CSceneSky::SetRain(CPlugBitmap* drop)
{
    if (!drop) {
        if (m_Rain) m_Scene.RemoveManagerObject(*m_Rain);
        return;
    }
    if (!m_Rain) m_Rain = new CSceneMobilSnow;
    constexpr u32 kDrops = 400;
    // Rain that returns with the same drop is not set up again. m_Drop holds a reference, so no
    // other bitmap can appear at the same address and pass for the old one.
    if (drop != m_Drop.Get()) m_Rain->Init(ESceneSnowKind::Rain, drop, kDrops);
    m_Drop = drop;
    m_Scene.AddManagerObject(*m_Rain);
}

void CSceneSky::SetRainSlant(const GmVec3& slant)
{
    // A slant that comes before the first rain is dropped.
    if (m_Rain) m_Rain->SetRainSlant(slant);
}

void CSceneSky::SelectFxOfSameClass(CMwNod* effect)
{
    // Has to be looked up before m_FxClassId changes. Both nodes are then updated, so that the
    // former one also learns that it is no longer wanted.
    CSceneFxNod* const former = GetFxNod();
    m_FxClassId = effect ? effect->GetClassId() : 0;
    for (CSceneFxNod* nod : { former, GetFxNod() })
        if (nod) nod->Update();
}

CSceneFxNod* CSceneSky::GetFxNod() const
{
    CSceneFxNod* nod = nullptr;
    if (m_FxClassId) m_Scene.GetSceneFx(m_FxClassId, &nod);
    return nod;
}
