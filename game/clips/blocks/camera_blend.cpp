/*
 * Drives the scene's camera blend effect from keys. OnInstall finds the effect and its nod, keeps
 * both and turns capture on. Apply then sets the weight of the captured picture, and OnUninstall
 * turns capture off before it lets go of both. With the default keys the weight falls from 1 to 0.
 */
#include "game/clips/blocks/camera_blend.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "scene/effects/camera_blend.h"
#include "scene/effects/fx_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxCameraBlend) = {
    .ClassId = 0x0316D000,
    .Factory = MwNew<CGameCtnMediaBlockFxCameraBlend>,
    .Members = {
        VALUE(float, Intensity, GET(GetOfFirstKey<&SMediaCameraBlendKey::Intensity>), SET(SetOfKeys<&SMediaCameraBlendKey::Intensity>)),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaCameraBlendKey::SetInterpolated(const SMediaCameraBlendKey& a, const SMediaCameraBlendKey& b, float t)
{
    BlendMembers<&SMediaCameraBlendKey::Intensity>(*this, a, b, EaseFactor(t));
}

void CGameCtnMediaBlockFxCameraBlend::OnInstall()
{
    CSceneFxNod* nod = nullptr;
    m_Fx = GetContext() ? GetContext()->FindFx<CSceneFxCameraBlend>(&nod) : nullptr;
    if (!m_Fx) return;
    m_FxNod = nod;
    SetCapture(true);
}

// Uses m_Fx and m_FxNod without a check, so callers test m_Fx first; the two are set and cleared
// together.
void CGameCtnMediaBlockFxCameraBlend::SetCapture(bool isOn) const
{
    m_FxNod->SetIsActive(isOn);
    m_Fx->SetCaptureEnable(isOn);
}

void CGameCtnMediaBlockFxCameraBlend::OnUninstall()
{
    if (!m_Fx) return;
    SetCapture(false);
    m_Fx = nullptr;
    m_FxNod = nullptr;
}

void CGameCtnMediaBlockFxCameraBlend::Apply(const SMediaBlockTime& time)
{
    if (!m_Fx) return;
    // Switching only the nod on again would not be enough, because capture has its own switch in
    // m_Fx.
    if (!m_FxNod->GetIsActive()) SetCapture(true); // another block may have switched the effect off
    m_Fx->CaptureWeight = GetKeyAt(time.Time).Intensity;
    m_Fx->ShowsCapture = true;
}
