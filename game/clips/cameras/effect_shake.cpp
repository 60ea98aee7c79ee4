/*
 * Drives a shake effect from keys. The effect is created on install, added to the camera master
 * and installed on switching on, and taken out again on switching off. In between, Apply blends
 * the keys, scales the intensity by the fade and updates the effect with the clip's time.
 */
#include "game/clips/cameras/effect_shake.h"

#include "core/chunk_rows.h"
#include "game/cameras/camera_master.h"
#include "game/clips/block_context.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraEffectShake) = {
    .ClassId = 0x030A4000,
    .Factory = MwNew<CGameCtnMediaBlockCameraEffectShake>,
    .Members = {
        NODE(Effect, CGameControlCameraEffectShake, .Access = kRead),
        VALUE(s32, KeyCache, .Access = kRead, GET(GetLastFoundKeyIndex)),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaShakeKey::SetInterpolated(const SMediaShakeKey& a, const SMediaShakeKey& b, float t)
{
    BlendMembers<&SMediaShakeKey::Intensity, &SMediaShakeKey::Speed>(*this, a, b, t);
}

void CGameCtnMediaBlockCameraEffectShake::OnInstall() { Effect = new CGameControlCameraEffectShake; }

void CGameCtnMediaBlockCameraEffectShake::OnSwitchOn()
{
    if (!Effect || !GetContext() || !GetContext()->CameraMaster) return;
    GetContext()->CameraMaster->AddGlobalEffect(*Effect);
    Effect->Install();
}

void CGameCtnMediaBlockCameraEffectShake::OnSwitchOff()
{
    if (!Effect) return;
    Effect->Uninstall();
    if (GetContext() && GetContext()->CameraMaster) GetContext()->CameraMaster->RemoveGlobalEffect(*Effect);
}

float CGameCtnMediaBlockCameraEffectShake::GetFadeFactor(float time) const
{
    const auto ease = [](float passed, float length) {
        // Both comparisons come before the division, so a block without duration does not divide
        // by zero.
        return passed <= 0 ? 0 : passed >= length ? 1 : EaseFactor(passed / length);
    };
    const float start = GetStart(), end = GetEnd(), duration = end - start;
    return ease(time - start, std::min(0.1f * duration, 0.1f)) * ease(end - time, std::min(0.2f * duration, 0.2f));
}

void CGameCtnMediaBlockCameraEffectShake::Apply(const SMediaBlockTime& time)
{
    if (!Effect) return;
    if (!Effect->GetIsInstalled()) Effect->Install(); // CGameCtnMediaClipPlayer::Stop may have uninstalled the effect
    const SMediaShakeKey key = GetKeyAt(time.Time);
    const bool isValid = IsRealValid(key.Intensity) && IsRealValid(key.Speed); // files may hold infinite numbers
    Effect->Intensity = isValid ? GetFadeFactor(time.Time) * key.Intensity : 0;
    Effect->Speed = isValid ? key.Speed : 0;
    Effect->Update(u32(ClampReal(time.Time * 1000, 0, 4e9f)), time.ScaledDelta);
}
