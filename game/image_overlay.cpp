#include "game/image_overlay.h"

#include "hms/view/viewport.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

void SImageOverlay::Show(CMwNod* image, CHmsViewport* viewport)
{
    constexpr float kDepth = 0.99f;
    constexpr u32 kPriority = 10;
    if (!image || m_Image || !viewport || !s_CreateImageMobil) return;
    m_Image = image;
    m_Viewport = viewport;
    m_Scene = new CScene2d;
    m_Scene->SetOverlayRect({ -1, -1 }, { 1, 1 });
    m_Mobil = s_CreateImageMobil(*image, *m_Scene, kDepth);
    const CPlugTree* const tree = m_Mobil ? m_Mobil->GetTree() : nullptr;
    if (tree && tree->Visual) tree->Visual->SetIsGeometryStatic(false);
    if (m_Scene->GetZone()) viewport->AddOverlayZone(*m_Scene->GetZone(), kPriority);
}

void SImageOverlay::Hide()
{
    if (!m_Scene) return;
    if (m_Mobil) m_Mobil->RemoveFromScene();
    m_Mobil = {};
    if (m_Viewport && m_Scene->GetZone()) m_Viewport->RemoveOverlayZone(*m_Scene->GetZone());
    m_Viewport = {};
    m_Scene = {};
    m_Image = {};
}
