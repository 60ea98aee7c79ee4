/*
 * Registers the base classes of blocks and lets an effect block drive one effect of the scene's
 * picture. Installing looks up the effect and its switching node through the context, Apply sets
 * the intensity in each frame, and uninstalling lets go of all three references. Where there is no
 * context, scene or effect, the references stay null and the block does nothing.
 */
#include "game/clips/block_bases.h"

#include "core/gm/gm_real.h"
#include "game/clips/block_context.h"
#include "scene/effects/fx_nod.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCamera) = {
    .ClassId = 0x0307C000,
    // CGameCtnMediaBlock has the same two members. This table gives them further ids, by which files may name them.
    .Members = {
        VALUE(bool, IsInstalled, .Access = kRead, GET(GetIsInstalled)),
        VALUE(bool, IsActive, .Access = kRead, GET(GetIsActive)),
    },
};
MW_CLASS_TABLE(CGameCtnMediaBlockCameraEffect) = {
    .ClassId = 0x030A3000,
};
MW_CLASS_TABLE(CGameCtnMediaBlockTransition) = {
    .ClassId = 0x030AA000,
};
MW_CLASS_TABLE(CGameCtnMediaBlockFx) = {
    .ClassId = 0x0307E000,
    .Members = {
        FIELD(FadeDuration),
        NODE(Scene3d, CScene3d, .Access = kRead),
        NODE(SceneFx, CSceneFx, .Access = kRead),
    },
};
MW_CLASS_TABLE(CGameCtnMediaBlockFxBlur) = {
    .ClassId = 0x0307F000,
};
// clang-format on

CSceneFx* CGameCtnMediaBlockFx::GetSceneFx() const { return SceneFx.Get(); }

void CGameCtnMediaBlockFx::OnInstall()
{
    Scene3d = GetContext() ? GetContext()->GetScene3d() : nullptr;
    CSceneFxNod* nod = nullptr;
    SceneFx = Scene3d ? Scene3d->GetSceneFx(GetFxClassId(), &nod) : nullptr;
    m_FxNod = nod;
}

void CGameCtnMediaBlockFx::OnUninstall()
{
    Scene3d = nullptr;
    SceneFx = nullptr;
    m_FxNod = nullptr;
}

void CGameCtnMediaBlockFx::SetFxActive(bool isActive)
{
    if (m_FxNod) m_FxNod->SetIsActive(isActive);
}

void CGameCtnMediaBlockFx::OnSwitchOff()
{
    SetFxActive(false);
    if (SceneFx) SceneFx->SetIntensity(1);
}

void CGameCtnMediaBlockFx::Apply(const SMediaBlockTime& time)
{
    if (!SceneFx || !m_FxNod) return;
    // The node may have been switched off by something else since OnSwitchOn, so it is switched on
    // again here, before the intensity is set.
    if (!m_FxNod->GetIsActive() && m_FxNod->SetIsActive(true)) SceneFx->SetIntensity(1);
    if (IsFadedByKeys()) return;
    const float start = GetStart(), end = GetEnd();
    float factor = 1;
    // With start 2, end 6 and a FadeDuration of 0.5, the factor is 0.5 at 2.25 and 0.2 at 5.9. A
    // block that keeps playing stays at 1 throughout.
    if (!KeepPlaying && time.Time < start + FadeDuration)
        factor = (time.Time - start) / FadeDuration;
    else if (!KeepPlaying && time.Time > end - FadeDuration)
        factor = (end - time.Time) / FadeDuration;
    SceneFx->SetIntensity(ClampReal(factor, 0, 1));
}
