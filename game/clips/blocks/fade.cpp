/*
 * Lays a single coloured quad over the 2D scene of a clip, with an opacity that follows the
 * block's keys. OnAttach builds the quad and its shader and puts it into the scene hidden,
 * switching on and off changes its visibility, and Apply writes colour and opacity to the shader.
 * Without a 2D scene, Mobil and m_Shader stay empty, which is why the other methods test them
 * first.
 */
#include "game/clips/blocks/fade.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockTransitionFade) = {
    .ClassId = 0x030AB000,
    .Factory = MwNew<CGameCtnMediaBlockTransitionFade>,
    .Members = {
        NODE(Mobil, CSceneMobil, .Access = kRead),
        FIELD(Color),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveKeys(archive), DoFields(archive, it.Color, it.m_StoredAlpha))},
    },
};
// clang-format on

void SMediaFadeKey::SetInterpolated(const SMediaFadeKey& a, const SMediaFadeKey& b, float t)
{
    // Only the opacity is blended, Time stays as it was. From 1 to 0 at t = 0.25 this gives 0.75.
    Opacity = a.Opacity * (1 - t) + b.Opacity * t;
}

void SMediaFadeKey::Archive(CClassicArchive& archive) { DoFields(archive, Time, Opacity); }

CGameCtnMediaBlockTransitionFade::~CGameCtnMediaBlockTransitionFade()
{
    if (Mobil) Mobil->RemoveFromScene();
}

// A new block starts fully covered at time 0 and is clear at time 1.
void CGameCtnMediaBlockTransitionFade::OnCreate() { Keys.Keys = { { 0, 1 }, { 1, 0 } }; }

void CGameCtnMediaBlockTransitionFade::OnAttach()
{
    if (!GetContext()->Scene2d) return;
    m_Shader = new CPlugShaderApply;
    m_Shader->SetVertexColorMode(CPlugShaderGeneric::Custom, { 1, 1, 1 });
    m_Shader->SetBlend(kBlendAlpha);
    const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
    quad->SetQuadCount(1);
    quad->SetQuad(0, {}, { 2, 2 }, { 1, 1, 1, 1 });
    quad->ComputeBBox();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(quad.Get(), nullptr, new CPlugMaterial(m_Shader.Get()));

    Mobil = new CSceneMobil;
    Mobil->SetTree(tree.Get());
    // The fade lies just behind new texts and images, which are at 0.5. Layers do not sort what is equally deep.
    GetContext()->Scene2d->AddObject(*Mobil, { { {}, { 0, 0, 0.501f } } });
    Mobil->SetIsVisible(false);
    // Replaces the white set above with the block's own colour, provided that it has keys.
    Apply({});
}

void CGameCtnMediaBlockTransitionFade::OnDetach()
{
    if (Mobil) Mobil->RemoveFromScene();
    Mobil = nullptr;
    m_Shader = nullptr;
}

void CGameCtnMediaBlockTransitionFade::OnSwitchOn()
{
    if (Mobil) Mobil->SetIsVisible(true);
}

void CGameCtnMediaBlockTransitionFade::OnSwitchOff()
{
    if (Mobil) Mobil->SetIsVisible(false);
    // Goes back to the opacity of the start, so that the next showing does not begin with the last
    // one: 1 instead of 0 for a new block.
    Apply({});
}

void CGameCtnMediaBlockTransitionFade::Apply(const SMediaBlockTime& time)
{
    // A block without keys has no opacity to look up, so the shader keeps what it had.
    if (m_Shader && GetKeyCount() > 0)
        m_Shader->SetVertexColorMode(CPlugShaderGeneric::Custom, Color, GetKeyAt(time.Time).Opacity);
}
