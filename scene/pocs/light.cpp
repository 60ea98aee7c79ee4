/*
 * Puts a CHmsLight into a scene and lets callers exchange the GxLight inside it. The Create
 * functions share Replace, which makes the new light, hands it over and then colours it. Sectors
 * pass the light on to their zones, which do the lighting bookkeeping.
 */
#include "scene/pocs/light.h"

#include "core/chunk_rows.h"
#include "gx/light_ball.h"
#include "hms/zone.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CSceneLight) = {
    .ClassId = 0x0A00B000,
    .Factory = MwNew<CSceneLight>,
    .Members = {VALUE(GxLight*, Light, .Access = kRead, GET(GetGxLight))},
    .Chunks = {{0x000, kSaved, STORES(it.GetHmsLight())}},
};
// clang-format on

CSceneLight::CSceneLight() : CScenePoc(new CHmsLight) { GetHmsPoc().Activate(); }

GxLight::EKind CSceneLight::GetLightKind() const
{
    // A light without a GxLight counts as ambient.
    return GetGxLight() ? GetGxLight()->GetLightKind() : GxLight::Ambient;
}

template <class T> static T& Replace(CSceneLight& light, const GmColor& color)
{
    T* const created = new T;
    light.SetGxLight(created);
    created->Color = color;
    return *created;
}

void CSceneLight::CreateAmbient(const GmColor& color) { Replace<GxLightAmbient>(*this, color); }
void CSceneLight::CreateDirectional(const GmColor& color) { Replace<GxLightDirectional>(*this, color); }

void CSceneLight::CreateBall(const GmColor& color)
{
    Replace<GxLightBall>(*this, color);
    // Works only after Replace, because SetRadius looks at the current GxLight and ignores it
    // unless it is a ball.
    SetRadius(5);
}

void CSceneLight::SetRadius(float radius)
{
    if (auto* const ball = NodAs<GxLightBall>(GetGxLight())) ball->SetRadius(radius);
}

// A light can be in several sectors. GetSector returns one of them.
void CSceneLight::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    sector.GetZone()->AddCorpusLight(GetHmsLight(), location);
}

void CSceneLight::RemoveFromSector(CSceneSector& sector) { sector.GetZone()->RemoveCorpusLight(GetHmsLight()); }
