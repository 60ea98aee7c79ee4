/*
 * Applies a light function, at the current value, to the light that the track drives; without a
 * function or a light, a run changes nothing.
 */
#include "motion/tracks/light.h"

#include "core/chunk_rows.h"
#include "function/light.h"
#include "gx/light.h"

MW_CLASS_TABLE(CMotionLight) = {
    .ClassId = 0x08038000,
    .Factory = MwNew<CMotionLight>,
    .Members = { NODE(FuncLight, CFuncLight) },
    .Chunks = { { 0x000, kSaved, STORES(it.FuncLight) } },
};

void CMotionLight::SetLight(GxLight* light) { SetDrivenNod(light); }

void CMotionLight::SetOwner(SMotionSceneObject* owner)
{
    // An owner without a light must not clear the one that SetLight() was given.
    if (owner && owner->GetLight()) SetLight(owner->GetLight());
    CMotionTrack::SetOwner(owner);
}

std::optional<float> CMotionLight::GetPeriod() const { return FuncLight ? FuncLight->Period : std::optional<float>(); }

void CMotionLight::Run()
{
    if (FuncLight && GetDrivenNod())
        FuncLight->Apply(GetNormedValue(), static_cast<GxLight&>(*GetDrivenNod()), m_State);
}
