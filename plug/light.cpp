/*
 * Keeps a light resource and its GxLight linked in both directions, saves it, and changes its kind
 * or colour. The Make functions, reading and the destructor all go through SetLight, which alone
 * sets the pointer back from the light. After reading, the colour can come from the projector
 * image.
 */
#include "plug/light.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "gx/light_frustum.h"
#include "gx/light_spot.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/geometry/visuals/vertex_format.h"

// clang-format off
MW_CLASS_TABLE(CPlugLight) = {
    .ClassId = 0x0901D000,
    .Factory = MwNew<CPlugLight>,
    .Members = {
        NODE(Light, GxLight, SET(SetLight)),
        NODE(FuncLight, CFuncLight),
        NODE(BitmapProjector, CPlugBitmap),
        NODE(BitmapFlare, CPlugBitmap),
        BITS(NightOnly, ResourceFlags),
        BITS(ReflectByGround, ResourceFlags),
        BITS(DuplicateGxLight, ResourceFlags),
        BITS(SceneLightOnlyWhenTreeVisible, ResourceFlags),
        BITS(SceneLightAlwaysActive, ResourceFlags),
        ACTION(MakePoint),
        ACTION(MakeBall),
        ACTION(MakeFrustum),
        ACTION(MakeSpot),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveNods(archive); }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ArchiveNods(archive);
            DoBits(archive, &light.ResourceFlags);
            // Whatever this older form of the chunk contains, the flag ends up off.
            light.ResourceFlags.ReflectByGround = false;
        }},
        {0x002, kSaved, [](Self& light, CClassicArchive& archive) {
            light.ArchiveNods(archive);
            DoBits(archive, &light.ResourceFlags);
        }},
    },
};
// clang-format on

void CPlugLight::ArchiveNods(CClassicArchive& archive)
{
    // Reading fills a local reference, so that SetLight can still unlink the old light before it
    // links the new one.
    CMwNodRef<GxLight> light = Light;
    DoFields(archive, light, FuncLight, BitmapFlare, BitmapProjector);
    if (!archive.IsWriting) SetLight(light.Get());
}

void CPlugLight::SetLight(GxLight* light)
{
    // The light may already belong to another resource, whose link must stay. This comes before
    // the assignment, which can release the old light.
    if (Light && Light->PlugLight == this) Light->PlugLight = nullptr;
    Light = light;
    if (Light) Light->PlugLight = this;
}

void CPlugLight::MakePoint() { ChangeLightKind(new GxLightPoint); }
void CPlugLight::MakeBall() { ChangeLightKind(new GxLightBall); }
void CPlugLight::MakeFrustum() { ChangeLightKind(new GxLightFrustum); }

void CPlugLight::MakeSpot()
{
    GxLight* const spot = new GxLightSpot;
    spot->Flags.DoLighting = false;
    ChangeLightKind(spot);
}

void CPlugLight::ChangeLightKind(GxLight* light)
{
    // The defaults come first, or they could overwrite the values copied below. SetLight comes
    // last, because the old light must exist until then.
    light->ResetToDefaults();
    if (Light) {
        light->Color = Light->Color;
        light->Intensity = Light->Intensity;
        light->Flags = Light->Flags;
    }
    SetLight(light);
}

void CPlugLight::UpdateColorFromProjector()
{
    if (!Light || Light->GetLightKind() == GxLight::Frustum || !BitmapProjector) return;
    const CPlugFileImg* image = BitmapProjector->Image.Get();
    CPlugFileImg average;
    // An image of a single pixel passes although it has one level, because its full number of
    // levels is 1 as well.
    if (!image || (image->Layout().MipCount == 1 && image->Layout().FullMipCount() > 1)) return;
    if (!DecodeLevelToBgra(*image, image->Layout().MipCount - 1, average)) return;
    const GmVec4 color = UnpackColor(average.GetPixel(0, 0));
    Light->Color = { color.x, color.y, color.z };
}
