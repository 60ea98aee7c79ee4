#include "scene/effects/fx_mgr.h"

#include "scene/scene3d.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneFxMgr) = {
    .ClassId = 0x0A086000,
};

CSceneFxMgr::CSceneFxMgr(CScene3d& scene) : m_Scene(&scene) {}

CSceneFxMgr::~CSceneFxMgr()
{
    for (const CMwNodLink<CHmsCamera>& camera : m_Cameras)
        if (camera && camera->PostEffects == this) camera->PostEffects = nullptr;
    SetRootNod(nullptr);
}

void CSceneFxMgr::SetRootNod(CSceneFxNod* root)
{
    if (root == m_Root.Get()) return;
    if (IsChainInScene()) m_Root->DetachChain();
    m_Root = root;
    if (!root) return;
    for (const CMwNodLink<CHmsCamera>& camera : m_Cameras)
        if (camera) root->AttachToCamera(*camera);
    UpdateAlternates();
}

CSceneFx* CSceneFxMgr::FindFx(u32 classId, CSceneFxNod** nod) const
{
    CSceneFxNod* const found = m_Root ? m_Root->FindNodOfClass(classId) : nullptr;
    if (nod) *nod = found;
    return found ? found->GetFx() : nullptr;
}

void CSceneFxMgr::Refresh()
{
    if (!IsChainInScene() || !m_Root->IsAttached()) return;
    m_Root->Refresh();
    UpdateAlternates();
}

void CSceneFxMgr::AddCamera(CHmsCamera& camera)
{
    std::erase_if(m_Cameras, [](const auto& known) { return !known; });
    const bool isKnown = std::ranges::count(m_Cameras, &camera, &CMwNodLinkBase::Nod);
    if (!isKnown) m_Cameras.emplace_back(&camera);
    if (!camera.PostEffects) camera.PostEffects = this;
    if (m_Root && !(isKnown && IsChainInScene() && m_Root->IsAttachedTo(camera.Viewport.Get())))
        m_Root->AttachToCamera(camera);
}

void CSceneFxMgr::RemoveCamera(CHmsCamera& camera)
{
    if (camera.PostEffects == this) camera.PostEffects = nullptr;
    std::erase_if(m_Cameras, [&](const auto& known) { return known.Nod() == &camera; });
}

void CSceneFxMgr::RenderEffects(CHmsTextureTarget& target)
{
    if (!m_Root) return;
    if (target.AreEffectsDrawn && target.Camera &&
        !m_Root->IsAttached()) // the scene that the chain belonged to has ended
        m_Root->AttachToCamera(*target.Camera);
    UpdateAlternates();
    if (m_Root->GetIsActive())
        m_Root->Render(target);
    else
        m_Root->PassInputOn(target);
}

// The chain may hold two effects for the depth of field, and two for motion blur. While a picture is made of several
// samples, the second effect is used, because it lies deeper in the chain, and works on each sample. Otherwise, the
// first effect is used. Other code only sets and switches the first effect. While the second one is used,
// CopySettingsFrom gives it settings of the first one, and it is switched in place of the first one.
void CSceneFxMgr::UpdateAlternates()
{
    const CSceneFxNod* const superSample = m_Root->FindNodOfClass(ClassIdOf<CSceneFxSuperSample>);
    const bool isSampling = superSample && superSample->GetIsActive();
    for (u32 classId : { ClassIdOf<CSceneFxDepthOfField>, ClassIdOf<CSceneFxMotionBlur> }) {
        CSceneFxNod* const first = m_Root->FindNodOfClass(classId);
        CSceneFxNod* const second = first && first->GetInput() ? first->GetInput()->FindNodOfClass(classId) : nullptr;
        if (!first) continue;
        if (second && superSample) {
            if (isSampling) second->GetFx()->CopySettingsFrom(*first->GetFx());
            CSceneFxNod &from = isSampling ? *first : *second, &to = isSampling ? *second : *first;
            if (from.GetIsActive() && to.ApplyIsActive(true)) from.ApplyIsActive(false);
        }
        first->SetStandIn(isSampling && !first->GetIsActive() ? second : nullptr);
    }
}
