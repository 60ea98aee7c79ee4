#include "plug/geometry/tree_light.h"

#include "core/archive.h"
#include "gx/light_frustum.h"

// clang-format off
MW_CLASS_TABLE(CPlugTreeLight) = {
    .ClassId = 0x09062000,
    .Factory = MwNew<CPlugTreeLight>,
    .Members = {
        NODE(PlugLight, CPlugLight, SET(SetLight)),
        NODE(Light, GxLight),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& tree, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&tree.PlugLight);
        }},
    },
};
// clang-format on

CPlugTreeLight::CPlugTreeLight(const CPlugTreeLight& source) : CPlugTree(source) { SetLight(source.PlugLight.Get()); }

void CPlugTreeLight::OnCreate()
{
    const CMwNodRef<CPlugLight> resource = new CPlugLight;
    resource->OnCreate();
    SetLight(resource.Get());
}

void CPlugTreeLight::SetLight(CPlugLight* resource)
{
    PlugLight = resource;
    GxLight* const shared = resource ? resource->GetLight() : nullptr;
    Light = shared;
    // With DuplicateGxLight or a FuncLight, the tree gets a copy of the light, so that other trees with the same light
    // do not change with it.
    if (!shared || !(resource->ResourceFlags.DuplicateGxLight || resource->FuncLight)) return;
    Light.SetNod(shared->GetClassInfo().Factory());
    Light->CopyFromByArchive(*shared);
    if (Light->GetLightKind() == GxLight::Frustum)
        static_cast<GxLightFrustum&>(*Light).ProjectorExtra = resource->ProjectorExtra;
}
