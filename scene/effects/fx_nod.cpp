/*
 * Links effects into a chain, decides which of them are active, and renders the picture through
 * them. Rendering goes down the chain by recursion: an effect asks its node for the input,
 * RenderInputTo finds the next active node, and the end of the chain supplies the scene. Wishes
 * pass through Update and SwitchAsWanted to ApplyIsActive, which has the resources made and tells
 * the effect.
 */
#include "scene/effects/fx_nod.h"

#include "core/chunk_rows.h"
#include "plug/file/bitmap.h"
#include "scene/environment/sky.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneFxNod) = {
    .ClassId = 0x0A03A000,
    .Factory = MwNew<CSceneFxNod>,
    .Members = {
        FIELD(IsActive, SET(WriteIsActive)),
        NODE(Fx, CSceneFx, SET(SetFx)),
        NODE(NodInput, CSceneFxNod, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Fx)},
        {0x001, kReadOnly, RUNS(it.ReadOldInputs(archive))},
        {0x002, kSaved, VERSIONED(0, (DoFields(archive, it.Fx), it.ArchiveInput(archive)))},
    },
};
// clang-format on

CSceneFxNod::~CSceneFxNod()
{
    Detach();
    // The input may live on through other references, so it must not stay active for a chain that
    // is gone.
    if (NodInput) NodInput->DetachChain();
}

void CSceneFxNod::ReadOldInputs(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CSceneFxNod>> inputs;
    archive.DoUnversionedNodList(&inputs);
    DoFields(archive, u32()); // skips the index of the input in use: old nodes could have several
    SetStoredInput(inputs.empty() ? nullptr : inputs[0].Get(), archive);
}

void CSceneFxNod::ArchiveInput(CClassicArchive& archive)
{
    CMwNodRef<CSceneFxNod> input = NodInput;
    archive.DoNodRef(&input);
    if (!archive.IsWriting) SetStoredInput(input.Get(), archive);
}

void CSceneFxNod::SetStoredInput(CSceneFxNod* input, const CClassicArchive& archive)
{
    if (!SetInput(input)) archive.ThrowCorrupted("A chain of effects leads back to itself");
}

bool CSceneFxNod::SetInput(CSceneFxNod* input)
{
    // The check comes before any change, so a refused input leaves the node as it was.
    for (const CSceneFxNod* node = input; node; node = node->NodInput.Get())
        if (node == this) return false;
    if (NodInput) NodInput->DetachChain();
    NodInput = input;
    if (!input) return true;
    input->DetachChain();
    // A former input keeps its m_Output, so this link alone does not prove that a node is in the
    // chain. CanActivate therefore compares both directions.
    input->m_Output = this;
    return true;
}

void CSceneFxNod::SetFx(CSceneFx* fx)
{
    if (!fx || fx == Fx.Get()) return;
    const bool wasActive = IsActive;
    // The old effect is switched off while it is still in place, so that it is the one to be told.
    ApplyIsActive(false);
    Fx = fx;
    if (m_Viewport) Fx->Viewport = m_Viewport.Get();
    if (wasActive) SwitchAsWanted(true);
}

bool CSceneFxNod::HasSceneVisVolumes() const
{
    const CHmsZone* const zone = m_Scene ? m_Scene->GetDefaultZone() : nullptr;
    return zone && zone->VisVolumes;
}

bool CSceneFxNod::IsWanted() const
{
    return m_Scene && m_Scene->GetFxEnabled() &&
           (std::ranges::count(m_WantedIn, m_Scene.Nod(), &CMwNodLinkBase::Nod) ||
            m_Scene->GetSky().GetFxNod() == this);
}

bool CSceneFxNod::SetIsActive(bool isWanted)
{
    // The chain can serve several scenes, and m_WantedIn keeps the wish of each. Only the current
    // scene's entry is replaced; entries of scenes that are gone are dropped.
    std::erase_if(m_WantedIn, [this](const auto& scene) { return !scene || IsPartOfScene(scene.Nod()); });
    if (isWanted && m_Scene) m_WantedIn.push_back(m_Scene);
    return Update();
}

bool CSceneFxNod::Update()
{
    const bool isWanted = IsWanted();
    if (!m_StandIn || (!m_StandIn->SwitchAsWanted(isWanted) && isWanted)) return SwitchAsWanted(isWanted);
    if (!isWanted && Fx) Fx->OnActiveChanged(false);
    return true;
}

bool CSceneFxNod::SwitchAsWanted(bool isWanted)
{
    const bool isAllowed = HasSceneVisVolumes() || (Fx && Fx->IsAllowedWithoutVisVolume());
    const bool isActive = isAllowed && (isWanted || (Fx && Fx->IsAlwaysActive()));
    // True does not mean that the node is active: a wanted effect that is not allowed is switched
    // off, and that succeeds too.
    return isActive == IsActive || ApplyIsActive(isActive);
}

bool CSceneFxNod::ApplyIsActive(bool isActive)
{
    if (isActive) {
        if (!CanActivate()) return false;
        if (Fx) Fx->CreateResources();
    }
    if (std::exchange(IsActive, isActive) != isActive && Fx) Fx->OnActiveChanged(isActive);
    return true;
}

bool CSceneFxNod::CanActivate()
{
    if (!m_Viewport) SetViewport(GetVisionViewport(0));
    if (!IsAttached()) return false;
    if (!HasSceneVisVolumes() && !(Fx && Fx->IsAllowedWithoutVisVolume())) return false;
    if (Fx && !Fx->CanBeActive()) return false;
    // Follows the outputs as long as each still has the node below as its input. If the walk ends
    // at an output that now has another input, this branch was replaced: if A took C in place of
    // B, B is refused while C is active.
    const CSceneFxNod *node = this, *output = m_Output.Get();
    while (output && output->NodInput.Get() == node) node = std::exchange(output, output->m_Output.Get());
    return !output || !output->NodInput || !output->NodInput->IsAnyActive();
}

bool CSceneFxNod::IsAnyActive() const
{
    for (const CSceneFxNod* node = this; node; node = node->NodInput.Get())
        if (node->IsActive) return true;
    return false;
}

CSceneFxNod* CSceneFxNod::FindNodOfClass(u32 classId)
{
    for (CSceneFxNod* node = this; node; node = node->NodInput.Get())
        if (node->Fx && node->Fx->IsKindOf(classId)) return node;
    return nullptr;
}

void CSceneFxNod::SetViewport(CHmsViewport* viewport)
{
    m_Viewport = viewport;
    if (Fx && viewport) Fx->Viewport = viewport;
}

// Attaches the chain, and renders it once without drawing anything, so that the effects create what they need.
void CSceneFxNod::AttachToCamera(CHmsCamera& camera)
{
    AttachChain(camera);
    if (!m_Viewport || !camera.PostEffects) return;
    const std::unique_ptr<CHmsTextureTarget> target = m_Viewport->CreateTextureTarget(camera);
    if (!target) return;
    target->Camera = &camera;
    // CSceneFxMgr::RenderEffects attaches the chain only if this is true, so false also keeps the
    // two from calling each other endlessly.
    target->AreEffectsDrawn = false;
    camera.PostEffects->RenderEffects(*target);
}

void CSceneFxNod::AttachChain(CHmsCamera& camera)
{
    CHmsViewport* const viewport = camera.Viewport.Get();
    const CSceneSector* const sector = camera.Zone ? CSceneSector::OfZone(*camera.Zone) : nullptr;
    // The cast is safe, because only the cameras of 3D scenes get effects.
    auto* const scene = sector ? static_cast<CScene3d*>(sector->Scene) : nullptr;
    if (!viewport || !scene) return;
    // This has to be asked before the loop, which sets the scene.
    const bool isNew = !IsAttached() || !IsPartOfScene(scene);
    for (CSceneFxNod* node = this; node; node = node->NodInput.Get()) {
        node->SetViewport(viewport);
        node->m_Scene = scene;
    }
    if (isNew) Refresh();
}

void CSceneFxNod::Refresh()
{
    if (!m_Scene) return;
    for (CSceneFxNod* node = this; node; node = node->NodInput.Get()) {
        // Nodes linked in after the chain was attached have no scene yet.
        if (!node->m_Scene) node->m_Scene = m_Scene.Get();
        if (node->Fx && node->Fx->WantPreLoad && node->HasSceneVisVolumes() && node->CanActivate())
            node->Fx->CreateResources();
        if (!node->m_StandIn) node->Update();
    }
    // Nodes that have a stand-in are updated last, because they switch the stand-in. An update of the stand-in itself
    // would switch it back.
    for (CSceneFxNod* node = this; node; node = node->NodInput.Get())
        if (node->m_StandIn) node->Update();
}

void CSceneFxNod::Detach()
{
    // This comes first, so that the effect is told while viewport and scene are still known.
    // m_WantedIn stays, so the wish counts again when the chain returns to that scene.
    ApplyIsActive(false);
    m_StandIn = nullptr;
    m_Viewport = nullptr;
    m_Scene = nullptr;
}

void CSceneFxNod::DetachChain()
{
    for (CSceneFxNod* node = this; node; node = node->NodInput.Get()) node->Detach();
}

void CSceneFxNod::Render(CHmsTextureTarget& target)
{
    if (Fx)
        Fx->Render(*this, target);
    else
        PassInputOn(target);
}

void CSceneFxNod::RenderInputTo(CHmsTextureTarget& target, CPlugBitmap* out, const SHmsDrawParams* params)
{
    CSceneFxNod* node = NodInput.Get();
    while (node && !node->IsActive) node = node->NodInput.Get();
    if (node) {
        // The effect below draws into `out`. Then the destination is set back, because the calling
        // effect still has to draw into its own.
        CPlugBitmap* const destination = std::exchange(target.CurrentEffectDestination, out);
        node->Render(target);
        target.CurrentEffectDestination = destination;
        return;
    }
    if (!target.AreEffectsDrawn) {
        if (out && m_Viewport) m_Viewport->CreateBitmap(*out);
        return;
    }
    // `params` counts only here, where no active effect lies below.
    SHmsDrawParams copy = params ? *params : GetDrawParams();
    if (out && m_Viewport) {
        // The scene is drawn flipped if the origin of `out` differs from the device's.
        const bool isFlipped = out->Flags.IsOriginTop != m_Viewport->Device.IsOriginTop;
        copy.Flags = isFlipped ? copy.Flags | copy.kFlipped : copy.Flags & ~copy.kFlipped;
    }
    target.CopyScene(out, copy);
}

void CSceneFxNod::RenderInput(CHmsTextureTarget& target, const SHmsDrawParams* params)
{
    RenderInputTo(target, GetInputBitmap(target), params);
}

CPlugBitmap* CSceneFxNod::GetInputBitmap(const CHmsTextureTarget& target) const
{
    // The index is 0 if the scene is in the first bitmap, and 1 otherwise.
    return m_Viewport ? m_Viewport->SceneBitmaps[!target.IsSceneInFirstBitmap].Get() : nullptr;
}

SHmsDrawParams CSceneFxNod::GetDrawParams() const
{
    SHmsDrawParams params;
    if (!m_Viewport) return params;
    const auto& [r, g, b] = m_Viewport->CameraClearDesc.ClearColor;
    params.ClearColor = { r, g, b, m_Viewport->CameraClearDesc.ClearAlpha };
    return params;
}
