/*
 * Places lights in zones and answers where and how far they shine. A CHmsLight holds the light's
 * data, and for each zone that contains it a CHmsCorpusLight holds a location there. Changes to
 * the light go through its corpus lights to their zones, which keep lists by kind and may have a
 * vertex packer to inform. The queries of a corpus light go the other way, and read kind and radii
 * through the light.
 */
#include "hms/light.h"

#include "core/archive_fields.h"
#include "core/gm/gm_cone.h"
#include "gx/light_frustum.h"
#include "gx/light_spot.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"

// clang-format off
MW_CLASS_TABLE(CHmsCorpusLight) = {
    .ClassId = 0x0600F000,
    .Factory = MwNew<CHmsCorpusLight>,
    .Members = {NODE(Light, CHmsLight, .Access = kRead)},
    .Chunks = {{0x000, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }}},
};

MW_CLASS_TABLE(CHmsLight) = {
    .ClassId = 0x0600C000,
    .Factory = MwNew<CHmsLight>,
    .Members = {
        FIELD(UpdateType, SET(WriteUpdateType)),
        NODE(MainGxLight, GxLight, .Access = kRead),
        NODE(BitmapFlare, CPlugBitmap),
        NODE(BitmapSprite, CPlugBitmap),
        NODE(BitmapProjector, CPlugBitmap),
        NODE(CorpusLights, CHmsCorpusLight, .Access = kRead),
        NODE(ItemContainer, CHmsItem, .Access = kRead),
        FIELD(ForceShadowGroup),
        FIELD(ForceShadowGroupIndex, .Min = 0, .Max = 15, SET(SetForceShadowGroupIndex)),
        FIELD(NeverSkipShadow),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveLight(archive, 0); }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveLight(archive, 1); }},
        {0x002, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveLight(archive, 2); }},
        {0x003, kSaved, [](Self& light, CClassicArchive& archive) { light.ArchiveLight(archive, 3); }},
    },
};
// clang-format on

void CHmsCorpusLight::AttachLight(CHmsLight& light)
{
    // Zone must be set before this call, because the companion copies it.
    Light = &light;
    if (!light.HasMirrorCompanion) return;
    Companion = new CHmsCorpusLight;
    Companion->Zone = Zone;
    Companion->Light = Light;
}

void CHmsCorpusLight::Detach()
{
    Zone = nullptr;
    Light = nullptr;
    // The companion has its own pointers to the zone and the light, so they must be cleared as
    // well.
    if (Companion) Companion->Detach();
}

void CHmsCorpusLight::SetLocation(const GmIso4& location)
{
    Location = location;
    // The companion follows only through this method. Writing Location directly would leave it at
    // the old mirrored place.
    if (Companion && Light) Companion->Location.SetMult(GmIso4().Reflect(Light->MirrorPlane), Location);
}

// The array must keep the order of ERadius. A value past its end asks for the largest radius in
// use: with lighting on at 10, specular off at 20 and shadows on at 15, the result is 15. If all
// three are off, it is 0.
float CHmsCorpusLight::GetRadius(const GxLightBall& ball, ERadius which)
{
    const float radii[] = { ball.Radius, ball.RadiusSpecular, ball.RadiusIndex, ball.RadiusShadow, ball.RadiusFlare };
    if (which < std::size(radii)) return radii[which];
    return std::max({ 0.f, ball.Flags.DoLighting ? ball.Radius : 0, ball.Flags.DoSpecular ? ball.RadiusSpecular : 0,
                      ball.Flags.IsShadowGen ? ball.RadiusShadow : 0 });
}

std::optional<GmBoxAligned> CHmsCorpusLight::GetInfluenceBox(ERadius which) const
{
    const GxLight* light = Light ? Light->GetMainGxLight() : nullptr;
    // A missing light is treated as ambient, which has no box.
    switch (light ? light->GetLightKind() : GxLight::Ambient) {
    case GxLight::Ball:
        return GmBoxAligned{ Location.Transl,
                             GmVec3{ 1, 1, 1 } * GetRadius(static_cast<const GxLightBall&>(*light), which) };
    case GxLight::Spot: {
        const auto& spot = static_cast<const GxLightSpot&>(*light);
        // AngleOuter is the full angle in degrees, and dividing by 360 instead of 180 halves it:
        // 90 gives the cosine of 45 degrees, about 0.707.
        const GmCone cone{ Location.Transl, Location.GetAxisZ(), std::cos(spot.AngleOuter * kPi / 360) };
        return cone.GetBoundingBox(GetRadius(spot, which));
    }
    case GxLight::Frustum:
        // The extent comes from the frustum itself, so `which` has no effect here.
        return static_cast<const GxLightFrustum&>(*light).View.GetBoundingBox().Transform(Location);
    default:
        return {};
    }
}

std::optional<GmVec3> CHmsCorpusLight::GetDirection() const
{
    const GxLight* light = Light ? Light->GetMainGxLight() : nullptr;
    if (!light || (light->GetLightKind() != GxLight::Directional && light->GetLightKind() != GxLight::Spot)) return {};
    return Location.GetAxisZ();
}

// Each chunk holds the values of the one before, and one more bitmap. BitmapProjector is only stored for lights of the
// kind Frustum.
void CHmsLight::ArchiveLight(CClassicArchive& archive, u32 chunk)
{
    // Read into a local reference, so that SetMainGxLight still sees the former light and can take
    // it off the zones' lists.
    CMwNodRef<GxLight> light = MainGxLight;
    DoFields(archive, UpdateType, light);
    UpdateType = EUpdateType(UpdateType & 3);
    SetMainGxLight(light.Get());
    // Whether this bitmap is stored depends on the kind of the light, so the light has to be read
    // first.
    if (chunk >= 1 && light && light->GetLightKind() == GxLight::Frustum) DoFields(archive, BitmapProjector);
    if (chunk >= 2) DoFields(archive, BitmapFlare);
    if (chunk >= 3) DoFields(archive, BitmapSprite);
}

CHmsLight::~CHmsLight()
{
    while (!CorpusLights.empty()) CorpusLights.back()->Zone->RemoveCorpusLight(*this);
}

void CHmsLight::PlaceInZone(CHmsZone* zone, const GmIso4& location)
{
    Location = location; // copied first, because `location` may belong to the corpus light that is removed next
    if (Zone) Zone->RemoveCorpusLight(*this);
    if (!zone) return;
    // The light may already have a corpus light in the new zone, and must not get a second one.
    zone->RemoveCorpusLight(*this);
    Zone = zone;
    zone->AddCorpusLight(*this, Location);
}

const GmIso4& CHmsLight::GetTargetLocation() const
{
    return CorpusLights.empty() ? Location : CorpusLights[0]->Location;
}

void CHmsLight::SetTargetLocation(const GmIso4& location)
{
    Location = location;
    // If the light has no corpus light in its own zone, just the stored location changes.
    CHmsCorpusLight* const own = FindCorpusLight(Zone);
    if (!own) return;
    // Worked out before the loop, which overwrites the old location. The light's own corpus light
    // then gets the exact location, and the others move by the same step.
    const GmIso4 step = GmIso4(Location).MultLeftInverse(own->Location);
    for (const CMwNodRef<CHmsCorpusLight>& each : CorpusLights)
        each->SetLocation(each.Get() == own ? Location : GmIso4(each->Location).MultRight(step));
}

void CHmsLight::SetMainGxLight(GxLight* light)
{
    if (light == MainGxLight.Get()) return;
    // Taken off the lists while the former light still tells the kind, and listed again once the
    // new one is in place.
    for (const CMwNodRef<CHmsCorpusLight>& each : CorpusLights) each->Zone->UnlistByKind(*each);
    MainGxLight = light;
    for (const CMwNodRef<CHmsCorpusLight>& each : CorpusLights) each->Zone->ListByKind(*each);
}

void CHmsLight::SetUpdateType(EUpdateType type)
{
    // The packer holds only lights that are not Dynamic, so a change of type adds or removes the
    // light in each zone that has a packer.
    if (std::exchange(UpdateType, type) == type) return;
    for (const CMwNodRef<CHmsCorpusLight>& each : CorpusLights)
        if (CHmsZoneVPacker* packer = each->Zone->GetVertexPacker())
            type == Dynamic ? packer->RemoveLight(*each) : packer->AddLight(*each);
}

void CHmsLight::SetForceShadowGroup(bool isForced, u32 index)
{
    ForceShadowGroup = isForced;
    // Keeps the index within 0 to 15 by wrapping: 16 becomes 0.
    ForceShadowGroupIndex = index & 15;
}

CHmsCorpusLight* CHmsLight::FindCorpusLight(const CHmsZone* zone) const
{
    for (const CMwNodRef<CHmsCorpusLight>& each : CorpusLights)
        if (each->Zone == zone) return each.Get();
    return nullptr;
}
