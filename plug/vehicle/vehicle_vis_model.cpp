/*
 * Makes a car's visual instance from a template: finds a body in the skin's folders, converts and
 * measures it, and gives it the skin's materials, lights and sounds. CreateInstance drives this
 * through BuildQuality, which tries the folders from last to first and falls back on a cached
 * default body. A converted body at first names its materials by slot; ResolveMaterials turns the
 * slots into indices, so it may run only once on a solid, and the cached bodies are copied before
 * that. Messages gather in one log text, and a missing body shows as a null Solid.
 */
#include "plug/vehicle/vehicle_vis_model.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/log.h"
#include "core/text/format.h"
#include "gx/light_frustum.h"
#include "platform/text.h"
#include "plug/anim/skel.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/light.h"
#include "plug/shading/material.h"
#include "plug/sound/located_sound.h"
#include "plug/vehicle/vehicle_body.h"
#include "system/redirects.h"
#include "system/xml_values.h"

// clang-format off
#define NODE_AT(name, array, index) ROW(name, EMwParam::Class, .Offset = offsetof(Self, array[index]), \
    TYPE_COLUMNS(std::remove_extent_t<decltype(Self::array)>))
#define DEFAULT_SOLID(quality) NODE_AT(DefaultVisGeomSolid_##quality, DefaultVisGeomSolids, kVehicle##quality)
#define SOUND(name) NODE_AT(Sound##name, Sounds, k##name)

// Chunk 0x000 stores Sounds in the order of ESound, so a new sound can go only behind the last one
// and needs a new version. A file before version 2 holds the 11 sounds ahead of kSparkles. One of
// version 0 leaves the damper length at -2 and the wheel offset at 0.
MW_CLASS_TABLE(CPlugVehicleVisModel) = {
    .ClassId = 0x090E7000,
    .Factory = MwNew<CPlugVehicleVisModel>,
    .Members = {
        NODE(VisModelShared, CPlugVehicleVisModelShared),
        DEFAULT_SOLID(Low),
        DEFAULT_SOLID(Medium),
        DEFAULT_SOLID(High),
        SOUND(Horn),
        SOUND(WheelSurface),
        SOUND(Engine),
        SOUND(Turbo),
        SOUND(WheelSurfaceFront),
        SOUND(Brakes),
        SOUND(BodySurface),
        SOUND(GearChange),
        SOUND(BrakeLights),
        SOUND(Roar),
        SOUND(Vibrations),
        SOUND(Sparkles),
        NODE(SoundEventGlassSmash, CPlugLocatedSound),
        NODE(SoundEventBodyImpact, CPlugLocatedSound),
        FIELD(DefaultDamperMinLen),
        FIELD(DefaultWheelOffsetY),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(2, {
            DoFields(archive, it.VisModelShared);
            for (auto& solid : it.DefaultVisGeomSolids) DoFields(archive, solid);
            for (auto& sound : std::span(it.Sounds, version >= 2 ? kSoundCount : kSparkles)) DoFields(archive, sound);
            if (version >= 1) DoFields(archive, it.DefaultDamperMinLen, it.DefaultWheelOffsetY);
        })},
        {0x001, kSaved, VERSIONED(1, {
            DoFields(archive, it.SoundEventGlassSmash);
            if (version >= 1) DoFields(archive, it.SoundEventBodyImpact);
        })},
    },
};
// clang-format on

namespace {

constexpr std::u16string_view kBodyNames[kVehicleQualityCount] = { u"MainBody", u"MainBodyHigh", u"MainBodyVeryHigh" };
// Indexed by quality, as kBodyNames is. A count equal to the limit still passes: the lowest
// quality accepts 4250 vertices and refuses 4251.
constexpr u32 kMaxVerticesOfQuality[kVehicleQualityCount] = { 4250, 20000, 100000 };
constexpr GmVec3 kLowestCorner = { -1.5f, -0.2f, -3 }, kHighestCorner = { 1.5f, 2.5f, 3 };
// A box holds its centre and half its size. Corners that are computed from these have small rounding errors.
constexpr float kCornerTolerance = 0.00001f;

// Serves for boxes and, with the same point as `min` and `max`, for single points. With a room of
// 0.5, x may reach 2 but not 2.1.
bool IsWithinCorners(const GmVec3& min, const GmVec3& max, float room = kCornerTolerance)
{
    for (u32 axis = 0; axis < 3; ++axis) // a coordinate that is NaN counts as outside
        if (!(min[axis] >= kLowestCorner[axis] - room && max[axis] <= kHighestCorner[axis] + room)) return false;
    return true;
}

// Returns false if the damaged shape reaches more than `kRoomForDents` outside the box that the body may fill. There is
// a limit because other players see the damaged car, too.
bool IsDamageWithinCorners(const CPlugSolid2Model& body)
{
    constexpr float kRoomForDents = 0.5f;
    // Only the rows of a body with damage zones are read as SPlugVehicleDamageVertex, so this test
    // has to stay ahead of the cast.
    if (!body.DamageZoneCount) return true;
    return std::ranges::all_of(body.ShadedGeoms, [](const CPlugSolid2Model::SShadedGeom& geom) {
        const SPlugVertexData data = geom.Visual->VertexStreams[0]->FindVertexData(EPlugVertexUsage::Position);
        const std::span rows(reinterpret_cast<const SPlugVehicleDamageVertex*>(data.Data), data.Count);
        return std::ranges::all_of(rows, [](const SPlugVehicleDamageVertex& row) {
            const GmVec3 damaged = row.Pos + row.DamageOffset;
            return IsWithinCorners(damaged, damaged, kRoomForDents);
        });
    });
}

// Returns false if an exhaust, a locator or a joint lies more than `kRoom` outside the box that the body may fill.
bool ArePlacesWithinCorners(const SPlugVehicleVisQuality& record)
{
    constexpr float kRoom = 0.5f;
    const auto isWithin = [](const GmIso4& place) { return IsWithinCorners(place.Transl, place.Transl, kRoom); };
    const CPlugSolid2Model& body = *record.Solid;
    return std::ranges::all_of(record.ExhaustLocations, isWithin) &&
           std::ranges::all_of(body.Locators, isWithin, &CPlugSolid2Model::SLocator::Location) &&
           (!body.Skel || std::ranges::all_of(body.Skel->RefGlobalJoints, isWithin));
}

CFastString CornersText(const GmVec3& min, const GmVec3& max)
{
    // The limits print as (-1.5,-0.2,-3.0)-(1.5,2.5,3.0). With one decimal, a corner at 1.52 is
    // outside and still prints as 1.5.
    return Format("(%3.1f,%3.1f,%3.1f)-(%3.1f,%3.1f,%3.1f)", min.x, min.y, min.z, max.x, max.y, max.z);
}

CMwNodRef<CPlugSolid> LoadBody(CSystemFids& folder, std::u16string_view name)
{
    CSystemFid* const file = folder.FindFidByNameAndClass(name, ClassIdOf<CPlugSolid>);
    return file ? LoadNodRefFromFid<CPlugSolid>(*file) : nullptr;
}

void LogMessages(std::u16string_view bodyName, const CFastString& messages, CFastStringInt& log)
{
    if (!messages.empty()) log += FormatArgs("%1 : %2\r\n", { bodyName, Widen(messages) });
}

float ReadAngle(const TiXmlElement& element)
{
    float angle = 0;
    return ParseReal(XmlReadElementText(&element), &angle) && IsRealValid(angle) ? angle : 0;
}

// Changes only the values that the part names; the others keep what `motion` held before. An angle
// that cannot be read becomes 0, while an axis or direction that cannot be read is ignored.
void ReadHinge(const TiXmlElement& part, SPlugVehiclePartMotion& motion)
{
    for (const TiXmlElement* child = part.FirstChildElement(); child; child = child->NextSiblingElement()) {
        const std::string_view name = child->Value();
        float xyz[3];
        if ((name == "axis" || name == "dir") && XmlGetTextFloats(*child, xyz) &&
            std::ranges::all_of(xyz, IsRealValid)) {
            // The axis is brought to length 1, so (0, 2, 0) becomes (0, 1, 0), and one that cannot
            // be normalized is ignored. A direction keeps its length.
            GmVec3 way{ xyz[0], xyz[1], xyz[2] };
            if (name == "dir")
                motion.Dir = way;
            else if (way.Normalize())
                motion.Axis = way;
        }
        if (name == "minangle") motion.MinAngle = ReadAngle(*child);
        if (name == "maxangle") motion.MaxAngle = ReadAngle(*child);
    }
}

CMwNodRef<CPlugSolid2Model> CopyOf(const CMwNodRef<CPlugSolid2Model>& solid)
{
    if (!solid) return {};
    const CMwNodRef<CPlugSolid2Model> copy = new CPlugSolid2Model;
    copy->CopyFrom(*solid);
    return copy;
}

// Gives each geometry of a solid the material for its slot. Loads the material anew, so that it has the textures of the
// applied skin. Sets `solid` to null if a material is missing.
void ResolveMaterials(const SPlugVehicleLook& look, CMwNodRef<CPlugSolid2Model>& solid, CFastStringInt& log)
{
    if (!solid) return;
    // Both skips depend on the solid: Skip_SkelIndex is set without a skeleton, Skip_CarDamage
    // without damage zones unless the solid is a vehicle part. They are pushed ahead of the loop
    // because the materials are loaded there.
    CSystemFidParameters skips;
    skips.SetParam(CSystemFidParameters::SParam_Id(CMwId("Skip_SkelIndex"), !solid->Skel));
    skips.SetParam(CSystemFidParameters::SParam_Id(CMwId("Skip_CarDamage"),
                                                   !solid->DamageZoneCount && !solid->Flags.IsVehiclePart));
    const CSystemFidParameters::CPush push(skips);

    const CMwNodRef<CPlugMaterial> slots[kVehicleSlotCount] = { look.MaterialSkin, look.MaterialGlass,
                                                                look.MaterialDetails, look.MaterialPilot,
                                                                look.MaterialWheels };
    // Until here MaterialIndex is a slot, and afterwards an index into Materials. Geometries with
    // the slots 1, 0, 1 and an empty list get 0, 1, 0: glass is added first, then skin, then glass
    // is found again, as long as both loads give the same node. A second run would take these
    // indices for slots.
    for (CPlugSolid2Model::SShadedGeom& geom : solid->ShadedGeoms) {
        CMwNodRef<CPlugMaterial> material = slots[geom.MaterialIndex];
        if (!material) {
            log += u"missing ressource material.";
            solid = nullptr;
            return;
        }
        if (const auto reloaded = material->Fid ? LoadNodRefFromFid<CPlugMaterial>(*material->Fid) : nullptr)
            material = reloaded;
        geom.MaterialIndex = s32(std::ranges::find(solid->Materials, material) - solid->Materials.begin());
        if (geom.MaterialIndex == std::ssize(solid->Materials)) solid->Materials.push_back(material);
    }
}

// Gives the body a copy of one of its projectors, and returns the copy to be changed. Returns null if the body has no
// such light.
CPlugLight* TakeOwnProjector(CPlugSolid2Model& body, s32 index)
{
    // A negative index stands for no such light; any other must be below the number of the body's
    // lights.
    const CMwNodRef<CPlugLight> shared = index < 0 ? nullptr : body.Lights[u32(index)].Light;
    GxLight* const light = shared ? shared->GetLight() : nullptr;
    if (!light || light->GetLightKind() != GxLight::Frustum) return nullptr;
    const CMwNodRef<CPlugLight> copy = CloneNodViaArchive(*shared);
    // a GxLight with a file of its own is not copied with the CPlugLight that refers to it, so it is copied here
    if (copy->GetLight() == light) {
        copy->SetLight(CloneNodViaArchive(*light).Get());
        shared->SetLight(light);
    }
    // Only this body's entry changes, so other bodies that refer to the shared light do not see
    // the new view or projector values.
    return (body.Lights[u32(index)].Light = copy).Get();
}

void ReloadLights(SPlugVehicleVisQuality& record)
{
    if (!record.Solid) return;
    // The skin's lights have to be loaded first, because the copies below are made from these
    // entries.
    for (CPlugSolid2Model::SLight& entry : record.Solid->Lights)
        if (entry.Light->Fid) entry.Light = LoadNodRefFromFid<CPlugLight>(*entry.Light->Fid);
    // The cast holds because TakeOwnProjector returns only lights of the kind Frustum.
    if (CPlugLight* shadow = TakeOwnProjector(*record.Solid, record.FakeShadowLightIndex))
        static_cast<GxLightFrustum*>(shadow->GetLight())->View = record.FakeShadowFrustum;
    if (CPlugLight* projector = TakeOwnProjector(*record.Solid, record.ProjectorLightIndex))
        projector->ProjectorExtra = record.MiddleToLeftFrontLight;
}

// Returns the sound that the applied skin has in place of `located`, or `located` if the skin has none. If the skin's
// file holds no sound, there is silence.
CMwNodRef<CPlugLocatedSound> WithSoundOfSkin(const CMwNodRef<CPlugLocatedSound>& located)
{
    if (!located || !located->Sound || !located->Sound->Fid) return located;
    const CMwNodRef<CMwNod> loaded = LoadNodFromFidWithRedirects(*located->Sound->Fid);
    if (loaded.Get() == located->Sound.Get()) return located;
    const CMwNodRef<CPlugLocatedSound> own = new CPlugLocatedSound;
    own->Sound = dynamic_cast<CPlugSound*>(loaded.Get());
    own->Loc = located->Loc;
    return own;
}

} // namespace

CMwNodRef<CPlugVehicleVisModel> CPlugVehicleVisModel::CreateInstance(std::span<CSystemFids* const> skinFolders,
                                                                     EVehicleQuality quality)
{
    const CMwNodRef<CPlugVehicleVisModel> instance = new CPlugVehicleVisModel;
    instance->VisModelShared = VisModelShared;
    // InstanceQuality gets the defaults before the build, since CopyDefaultBody leaves its target
    // untouched when there is no default body.
    instance->DefaultDamperMinLen = instance->InstanceQuality.DamperMinLen = DefaultDamperMinLen;
    instance->DefaultWheelOffsetY = instance->InstanceQuality.WheelOffsetY = DefaultWheelOffsetY;
    // The template builds and the instance only receives, so the default bodies cached in the
    // template serve later instances as well.
    BuildQuality(skinFolders, quality, instance->InstanceQuality, instance->BuildLog);
    for (const CFastString& line : Split(ToUtf8(instance->BuildLog), "\r\n", true)) Log("[Skin] " + line);
    instance->SoundEventGlassSmash = SoundEventGlassSmash;
    instance->SoundEventBodyImpact = SoundEventBodyImpact;
    std::ranges::transform(Sounds, instance->Sounds, WithSoundOfSkin);
    return instance;
}

void CPlugVehicleVisModel::BuildQuality(std::span<CSystemFids* const> skinFolders, EVehicleQuality quality,
                                        SPlugVehicleVisQuality& target, CFastStringInt& log)
{
    const auto build = s_WantsExactQuality ? &Self::BuildExactBody : &Self::BuildBestBodyWithinLimits;
    // The search does the work: each call of `build` tries to fill `target`, and the first folder
    // that succeeds, counted from the back, ends it. Null folders are passed over.
    const auto folder = std::find_if(skinFolders.rbegin(), skinFolders.rend(),
                                     [&](CSystemFids* it) { return it && (this->*build)(*it, quality, target, log); });
    // Only the folder that gave the body may describe its hinges; the default body keeps its own.
    // The description is read after the build because BuildBestBodyWithinLimits replaces `target`
    // as a whole.
    if (folder == skinFolders.rend())
        CopyDefaultBody(quality, target, log);
    else if (const CSystemFid* desc = (*folder)->FindFidByNameAndClass(u"Desc", ClassIdOf<CPlugFileText>))
        ReadDescFile(desc->OpenForReading().get(), target, log);
    if (!target.Solid) return;

    // A missing material sets Solid to null here, which ReloadLights accepts. For a part, it drops
    // only that part.
    ResolveMaterials(VisModelShared->Look, target.Solid, log);
    ReloadLights(target);
    for (auto& part : target.PartSolids) ResolveMaterials(VisModelShared->Look, part, log);
}

bool CPlugVehicleVisModel::BuildExactBody(CSystemFids& folder, EVehicleQuality quality, SPlugVehicleVisQuality& target,
                                          CFastStringInt& log) const
{
    const CMwNodRef<CPlugSolid> solid = LoadBody(folder, kBodyNames[quality]);
    CFastString messages, beyondLimits;
    // Old geometry is accepted here, and a body beyond the limits too: the check below only adds
    // its reason to the log.
    if (!solid || !Convert(*solid, quality, false, target, messages)) {
        LogMessages(kBodyNames[quality], messages, log);
        return false;
    }
    log += FormatArgs("$<$0f0%1 :$>\r\n", { kBodyNames[quality] });
    if (!messages.empty()) log += Widen(messages + "\r\n");
    if (!CheckQualityLimits(target, quality, beyondLimits)) log += Widen("$<$f00" + beyondLimits + "$>\r\n");
    return true;
}

// Builds the finest body in `folder` that is within the limits of `quality`, even if it is made for another quality.
// For kVehicleLow, only the body "MainBody" is tried.
bool CPlugVehicleVisModel::BuildBestBodyWithinLimits(CSystemFids& folder, EVehicleQuality quality,
                                                     SPlugVehicleVisQuality& target, CFastStringInt& log) const
{
    // Take quality 1, a MainBodyVeryHigh of 30000 vertices and a MainBodyHigh of 15000: the first
    // is logged with "Too many vertices in quality 2 (30000 > 20000)", and the second is used.
    for (s32 i = quality == kVehicleLow ? kVehicleLow : kVehicleHigh; i >= 0; --i) {
        const CMwNodRef<CPlugSolid> solid = LoadBody(folder, kBodyNames[i]);
        SPlugVehicleVisQuality record;
        CFastString messages;
        // CheckQualityLimits follows the solid in the record without a test, so it may run only
        // after Convert has succeeded.
        const bool isUsable =
            solid && Convert(*solid, quality, true, record, messages) && CheckQualityLimits(record, quality, messages);
        LogMessages(kBodyNames[i], messages, log);
        if (!isUsable) continue;
        target = std::move(record);
        return true;
    }
    return false;
}

void CPlugVehicleVisModel::CopyDefaultBody(EVehicleQuality quality, SPlugVehicleVisQuality& target, CFastStringInt& log)
{
    SPlugVehicleVisQuality& cached = m_DefaultBodies[quality];
    // While the cache has no solid, each call tries to build it again and logs the messages again.
    if (!cached.Solid) {
        // the default body is built only once, for cars with any skin
        const CSystemFidParameters::CPush withoutSkin;
        CFastString messages;
        if (const CPlugSolid* solid = DefaultVisGeomSolids[quality].GetOrLoad())
            Convert(*solid, quality, false, cached, messages);
        log += Widen(messages);
        if (!cached.Solid) return;
    }
    // The assignment shares the solids with the cache, so they are then replaced with copies:
    // ResolveMaterials changes MaterialIndex and Materials in place, and the next car would
    // otherwise start from indices instead of slots.
    target = cached;
    target.Solid = CopyOf(cached.Solid);
    std::ranges::transform(cached.PartSolids, target.PartSolids, CopyOf);
}

bool CPlugVehicleVisModel::Convert(const CPlugSolid& solid, EVehicleQuality quality, bool refusesOldGeometry,
                                   SPlugVehicleVisQuality& target, CFastString& messages) const
{
    const SPlugVehicleBodyOptions options = { quality, true, refusesOldGeometry, DefaultDamperMinLen,
                                              DefaultWheelOffsetY };
    return BuildQualityFromSolid(VisModelShared.Get(), solid, options, target, messages);
}

// Reports only the first limit that is broken, in the order bounding box, damage, places,
// vertices. `record` must have a solid.
bool CPlugVehicleVisModel::CheckQualityLimits(const SPlugVehicleVisQuality& record, EVehicleQuality quality,
                                              CFastString& messages)
{
    const CPlugSolid2Model& body = *record.Solid;
    u32 vertexCount = 0;
    for (const CPlugSolid2Model::SShadedGeom& geom : body.ShadedGeoms) vertexCount += geom.Visual->GetVertexCount();
    const auto isWithin = [](const auto& geom) {
        const GmBoxAligned box = geom.Visual->GetBBox();
        return IsWithinCorners(box.Min(), box.Max());
    };
    if (!std::ranges::all_of(body.ShadedGeoms, isWithin))
        messages += "bbox " + CornersText(body.GetBox().Min(), body.GetBox().Max()) + " box not included in max bbox " +
                    CornersText(kLowestCorner, kHighestCorner);
    else if (!IsDamageWithinCorners(body))
        messages += "damaged geometry too far outside max bbox " + CornersText(kLowestCorner, kHighestCorner);
    else if (!ArePlacesWithinCorners(record))
        messages += "exhausts, lights or joints too far outside max bbox " + CornersText(kLowestCorner, kHighestCorner);
    else if (vertexCount > kMaxVerticesOfQuality[quality])
        messages += Format("Too many vertices in quality %u (%u > %u)", quality + 1, vertexCount,
                           kMaxVerticesOfQuality[quality]);
    else
        return true;
    return false;
}

// Returns nothing for a name that is not one of the body names, and an empty text for a body
// without faults. Case does not matter: "mainbodyhigh" is checked as quality 1, with at most 20000
// vertices. The body is tested with a newly made shared model, not that of a certain car.
std::optional<CFastString> FindFaultsIfVehicleBody(std::u16string_view name, const CPlugSolid& solid)
{
    const auto known =
        std::ranges::find_if(kBodyNames, [&](std::u16string_view body) { return EqualsNoCase(name, body); });
    if (known == std::end(kBodyNames)) return {};
    const auto quality = EVehicleQuality(known - kBodyNames);
    const CMwNodRef<CPlugVehicleVisModelShared> shared = new CPlugVehicleVisModelShared;
    CFastString faults;
    SPlugVehicleVisQuality body;
    if (BuildQualityFromSolid(shared.Get(), solid, { .Quality = quality, .RefusesOldGeometry = true }, body, faults))
        CPlugVehicleVisModel::CheckQualityLimits(body, quality, faults);
    return faults;
}

void CPlugVehicleVisModel::ReadDescFile(CClassicBuffer* file, SPlugVehicleVisQuality& record, CFastStringInt& log)
{
    CXmlTree desc;
    if (!file || !desc.LoadFromBuffer(*file)) {
        log += file ? u"Failed to parse desc file\r\n" : u"Failed to open desc file\r\n";
        return;
    }
    const TiXmlElement* part = desc.RootElement() ? desc.RootElement()->FirstChildElement("part") : nullptr;
    for (; part; part = part->NextSiblingElement("part")) {
        const char* const name = part->Attribute("name");
        // A part without a name is looked up as an empty text, since a string_view must not be
        // made from null. The order of kVehiclePartNames has to match that of PartMotions, because
        // the position found serves as the index.
        const auto known = std::ranges::find(kVehiclePartNames, std::string_view(name ? name : ""));
        if (known != std::end(kVehiclePartNames)) ReadHinge(*part, record.PartMotions[known - kVehiclePartNames]);
    }
}
