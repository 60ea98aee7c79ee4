/*
 * Keeps the contents of a zone, namely corpora, lights and sounds, in lists that the drawing
 * passes read. An item enters a zone through a new corpus, which is sorted by category and then
 * into one list for each pass that needs it. Lights likewise get a corpus light, listed by kind.
 * Members of the listed objects record their places, so an object must leave a list through the
 * same place member with which it entered. If there is a vertex packer, static scenery and static
 * lights are passed on to it as well.
 */
#include "hms/zone.h"

#include "core/archive_fields.h"
#include "core/skip_nod_list.h"
#include "hms/geom_batch_set.h"
#include "hms/item.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/render_uses.h"
#include "hms/sound_source.h"

// MRTileH counts as switched off up to this height, and no water planes are collected then.
static constexpr float kSmallestTileH = 0.001f;

// Tells which categories belong in the vertex packer.
static bool IsScenery(EHmsCategory category) { return category == kStatic || category == kStaticCaster; }

// clang-format off
#define PACKER_POWER(name, axis) VALUE(u32, name, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Store(static_cast<Self&>(nod).GetPackerCellCountExponents().axis); \
    }, ParamKind<u32>}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        static_cast<Self&>(nod).SetPackerCellCountExponent(&GmNat3::axis, *static_cast<const u32*>(value)); \
    }, ParamKind<u32>})
// A zone without a packer reports 0 for each of these statistics.
#define PACKER_USAGE(name) VALUE(decltype(SHmsVPackerUsageStats::name), VPacker##name, .Access = kRead, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        const CHmsZoneVPacker* packer = static_cast<Self&>(nod).GetVertexPacker(); \
        out.Store(packer ? packer->GetUsageStats().name : 0); \
    }, ParamKind<decltype(SHmsVPackerUsageStats::name)>})

MW_CLASS_TABLE(CHmsZone) = {
    .ClassId = 0x06004000,
    .Factory = MwNew<CHmsZone>,
    .Members = {
        FIELD(IsVisible),
        NODE(CorpusCats, CHmsCorpus, .Access = kRead, .ElementName = "Corpus"),
        FIELD_AS(FogByVertex, FogDesc.IsByVertex),
        FIELD_AS(FogRGB, FogDesc.Color),
        FIELD_AS(FogFormula, FogDesc.Formula, SET(SetFogFormula)),
        FIELD_AS(FogSpace, FogDesc.Space, SET(SetFogSpace)),
        FIELD_AS(FogLinearStart, FogDesc.Start),
        FIELD_AS(FogLinearEnd, FogDesc.End),
        FIELD_AS(FogExpDensity, FogDesc.Density),
        NODE(Fog, GxFog),
        NODE(PrecalcRenders, CHmsPrecalcRender, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Precalc Render"),
        NODE(Sounds, CHmsSoundSource, .Access = kRead, .ElementName = "Sound"),
        NODE(CorpusLights, CHmsCorpusLight, .Access = kRead, .ElementName = "CorpusLight"),
        NODE(DynamicLightArrays, CHmsLightArray, .ElementName = "DynaLightArray"),
        NODE(DynamicDecalArrays, CHmsDecalArray, .ElementName = "DynaDecalArray"),
        NODE(StaticDecalArrays, CHmsDecalArray, .ElementName = "StaticDecalArray"),
        FIELD(LocalLightScale),
        FIELD(MRIsForced),
        FIELD(MRMaskWater),
        FIELD(MRTileH),
        FIELD(MRPoint),
        FIELD(MRNormal, SET(SetMRNormal)),
        VID_BITS(IVIdMask, ItemFilter.Mask),
        VID_BITS(IVIdRef, ItemFilter.Ref),
        VID_BITS(SVIdMask, StaticFilter.Mask),
        VID_BITS(SVIdRef, StaticFilter.Ref),
        PACKER_POWER(VPackerPowerX, x),
        PACKER_POWER(VPackerPowerY, y),
        PACKER_POWER(VPackerPowerZ, z),
        PACKER_USAGE(PercentCellUsed),
        PACKER_USAGE(AverageObjectPerCell),
        PACKER_USAGE(AveragePackPerCell),
        PACKER_USAGE(AverageKVertPerPack),
        PACKER_USAGE(PercentObjectOutside),
        PACKER_USAGE(ObjectInside),
        PACKER_USAGE(ObjectOutside),
        PACKER_USAGE(NbUnpackableVSpace),
        ACTION(VPackerForceBBoxUpdate),
        ACTION(VPackerLogUsageStats),
        NODE(BitmapWaterFog, CPlugBitmap),
        NODE(BitmapCubeReflectHardSpecA, CPlugBitmap),
        NODE(BitmapCubeReflectHdrAlpha2, CPlugBitmap),
        NODE(UserData, CSceneSector, .Access = kRead),
        NODE(GeomInstancingCorpus, CHmsCorpus),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) { DoFields(archive, u32()); }},
        {0x001, kReadOnly},
        {0x002, kSaved, [](Self& zone, CClassicArchive& archive) {
            // The list is not kept, but it comes before the fog in the chunk and has to be passed
            // over to reach it.
            DoUnusedNodList(archive);
            zone.FogDesc.Archive(archive);
        }},
        {0x003, kSaved, [](Self& zone, CClassicArchive& archive) {
            DoFields(archive, zone.MRIsForced);
            // The plane is in the archive only if the flag is set, so the flag has to be read
            // first.
            if (zone.MRIsForced) DoFields(archive, zone.MRPoint, zone.MRNormal);
        }},
        {0x004, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }},
        {0x005, kSaved, [](Self& zone, CClassicArchive& archive) { archive.DoNodList(&zone.PrecalcRenders); }},
        {0x006, kReadOnly, [](Self& zone, CClassicArchive& archive) {
            DoFields(archive, zone.BitmapCubeReflectHardSpecA);
        }},
        {0x007, kSavedExceptR},
        {0x008, kSaved, [](Self& zone, CClassicArchive& archive) {
            // Holds both bitmaps and is the chunk that gets saved, while 0x006 has only the first
            // one and is just read.
            DoFields(archive, zone.BitmapCubeReflectHardSpecA, zone.BitmapCubeReflectHdrAlpha2);
        }},
    },
};
// clang-format on

CHmsZone::CHmsZone() { Fog->Enabled = false; }

// Items, lights and sounds can outlive the zone, so each is removed properly to clear its links to
// it. The loops end because each removal takes the last element out of its list. Lights are taken
// from m_AllCorpusLights, since CorpusLights lacks those without a description and replaced
// ambient lights.
CHmsZone::~CHmsZone()
{
    if (m_GeomBatches) RemoveItem(*m_GeomBatches->Item);
    m_MgrVisDyna.reset();
    SetParticleNode(nullptr);
    DeleteVertexPacker();
    while (!Sounds.empty()) RemoveSound(*Sounds.back());
    while (!m_AllCorpusLights.empty()) RemoveCorpusLight(*m_AllCorpusLights.back()->Light);
    while (!m_PocsExceptLights.empty()) m_PocsExceptLights.back()->SetZone(nullptr);
    while (!AttachedCorpora.empty()) CHmsZone::RemoveCorpus(*AttachedCorpora.back());
    for (u32 category = 0; category < kCategoryCount; ++category)
        while (!CorpusCats[category].empty()) CHmsZone::RemoveCorpus(*CorpusCats[category].back());
}

void CHmsZone::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                   std::vector<SFidDependency>&)
{
    // The value is also noted in `used`, so the caller learns that the result depends on it.
    const CMwId name("IsNight");
    IsNight = source.GetIdParamValue(name);
    used.SetParam(CSystemFidParameters::SParam_Id(name, IsNight));
}

// Does nothing if the item has no solid, is in this zone already, or has two corpora. The corpus
// is filled in before it is listed, because AddCorpus() reads its item and location. With
// `isOnlyInAttachedCorpora` it gets no category, which keeps it out of the pass lists, the water
// planes and the packer.
void CHmsZone::AddItem(CHmsItem& item, const GmIso4& location, bool isOnlyInAttachedCorpora)
{
    if (!item.GetSolid() || item.FindCorpus(this) || item.GetCorpora().size() == 2) return;
    CHmsCorpus& corpus = *NewCorpus();
    corpus.Item = &item;
    corpus.Zone = this;
    corpus.Location = location;
    item.AddCorpus(corpus);
    if (isOnlyInAttachedCorpora)
        SetListed(AttachedCorpora, corpus, &CHmsCorpus::m_Place, true);
    else
        AddCorpus(corpus);
}

void CHmsZone::RemoveItem(CHmsItem& item)
{
    if (CHmsCorpus* corpus = item.FindCorpus(this)) RemoveCorpus(*corpus);
}

// The category is stored because RemoveCorpus() needs it to find the list again, even if the item
// would give another one by then.
void CHmsZone::AddCorpus(CHmsCorpus& corpus)
{
    corpus.m_Category = corpus.Item->GetCategory();
    SetListed(CorpusCats[*corpus.m_Category], corpus, &CHmsCorpus::m_Place, true);
    if (MRTileH > kSmallestTileH) RegisterWaterPlane(corpus);
    UpdateRenderPassLists(corpus);
    if (m_VertexPacker && IsScenery(*corpus.m_Category)) m_VertexPacker->AddCorpus(corpus);
}

void CHmsZone::RemoveCorpus(CHmsCorpus& corpus)
{
    // The list and the item may hold the last references, and the corpus is still used after both
    // let go of it.
    const CMwNodRef<CHmsCorpus> held = &corpus;
    // A corpus without a category can only be in AttachedCorpora. The category and the item are
    // cleared at the end, since the steps before that still need them.
    SetListed(corpus.m_Category ? CorpusCats[*corpus.m_Category] : AttachedCorpora, corpus, &CHmsCorpus::m_Place,
              false);
    if (m_VertexPacker) m_VertexPacker->RemoveCorpus(corpus);
    SetRenderPassLists(corpus, nullptr);
    corpus.Item->RemoveCorpus(corpus);
    corpus.m_Category.reset();
    corpus.Item = nullptr;
    corpus.Zone = nullptr;
}

// Attached corpora have no category and stay as they are.
void CHmsZone::ChangeCorpusCategory(CHmsCorpus& corpus, EHmsCategory category)
{
    if (!corpus.m_Category || corpus.m_Category == category) return;
    const CMwNodRef<CHmsCorpus> held = &corpus;
    // Both lists use m_Place, so the corpus must leave the old list before it enters the new one.
    SetListed(CorpusCats[*corpus.m_Category], corpus, &CHmsCorpus::m_Place, false);
    SetListed(CorpusCats[category], corpus, &CHmsCorpus::m_Place, true);
    corpus.m_Category = category;
    UpdateRenderPassLists(corpus);
    if (m_VertexPacker) IsScenery(category) ? m_VertexPacker->AddCorpus(corpus) : m_VertexPacker->RemoveCorpus(corpus);
}

void CHmsZone::UpdateRenderPassLists(CHmsCorpus& corpus)
{
    if (corpus.m_Category) SetRenderPassLists(corpus, corpus.Item);
}

// Adds the corpus to the lists of passes that `item` asks for, and removes it from the others. Without `item`, removes
// the corpus from all these lists.
void CHmsZone::SetRenderPassLists(CHmsCorpus& corpus, const CHmsItem* item)
{
    using enum CPlugBitmapRender::EKind;
    // Collects the needs of the shaders in the whole tree of the item. The lists reflect this
    // moment: later changes to shaders, flags, portals or the child zone take effect when this
    // runs again.
    SHmsSampledRenderKinds uses;
    if (item && item->GetTree())
        for (const CPlugTree* tree : item->GetTree()->GetHierarchy()) uses.AddFromOwnShader(*tree);
    // A use can only be found by the loop above, so the item and its tree are not null here.
    const auto mapping = uses.Has(SurfaceMapped) ? BuildSurfaceMapping(*item->GetTree()) : std::nullopt;
    // Also runs for a corpus that was listed until now, to clear its old mapping. It must come
    // before SetListed() below changes that place.
    if (mapping || corpus.m_PlaceInSurfaceMapped != kNoPlace) corpus.GetVisCst().SurfaceMapping = mapping;

    const bool moves = item && !item->Flags.IsVisionStatic;
    // A child zone is enough to be listed. The viewport reads PortalCorpora for child zones as
    // well as for portals.
    const bool leadsOn = item && (!item->Portals.empty() || item->ChildZone);
    const u16 ids = item ? item->VIdFlags : 0;
    SetListed(SurfaceMappedCorpora, corpus, &CHmsCorpus::m_PlaceInSurfaceMapped, mapping.has_value());
    SetListed(LightFromMapCorpora, corpus, &CHmsCorpus::m_PlaceInLightFromMap, moves && uses.Has(LightFromMap));
    SetListed(LightOccCorpora, corpus, &CHmsCorpus::m_PlaceInLightOcc, moves && uses.Has(LightOcc));
    SetListed(HemisphereCorpora, corpus, &CHmsCorpus::m_PlaceInHemisphere, moves && uses.Has(Hemisphere));
    SetListed(VehicleCorpora, corpus, &CHmsCorpus::m_PlaceInVehicles, moves && ids & kVIdVehicle);
    SetListed(PortalCorpora, corpus, &CHmsCorpus::m_PlaceInPortals, leadsOn);
    // Unlike the vehicles, reflected items are listed even if they are static for vision.
    SetListed(ReflectedCorpora, corpus, &CHmsCorpus::m_PlaceInReflected, ids & kVIdReflected);
}

// Collects the planes of corpora already in the zone when the height goes from off to on. Going
// from 0 to 0.5 does this, while going from 0.5 to 0.8 only stores the height, because AddCorpus()
// has registered the planes since.
void CHmsZone::SetMRTileH(float height)
{
    const bool wasOff = !(std::exchange(MRTileH, height) > kSmallestTileH);
    if (!wasOff || !(height >= kSmallestTileH)) return;
    for (u32 category = 0; category < kCategoryCount; ++category)
        for (const CMwNodRef<CHmsCorpus>& corpus : CorpusCats[category]) RegisterWaterPlane(*corpus);
}

void CHmsZone::RegisterWaterPlane(const CHmsCorpus& corpus)
{
    const std::optional<GmPlane> plane = corpus.GetWaterPlane();
    const auto isAlike = [&](const GmPlane& known) {
        return Dot(known.Normal, plane->Normal) >= 0.99f && std::fabs(known.D - plane->D) <= 0.1f;
    };
    // The test of `plane` must stay first, because `isAlike` reads it without checking.
    if (plane && std::ranges::none_of(WaterPlanes, isAlike)) WaterPlanes.push_back(*plane);
}

// A vector that cannot be normalized, such as zero, is replaced by straight up.
void CHmsZone::SetMRNormal(GmVec3 normal) { MRNormal = normal.Normalize() ? normal : GmVec3{ 0, 1, 0 }; }

// A light that is listed already keeps its location. One that is known here but not listed reuses
// its corpus light, gets the new location and is listed again.
void CHmsZone::AddCorpusLight(CHmsLight& light, const GmIso4& location)
{
    CHmsCorpusLight* corpusLight = light.FindCorpusLight(this);
    if (corpusLight && corpusLight->m_Place != kNoPlace) return;
    // A light with a CHmsCorpusLight is in the zone already, but not in CorpusLights, for example because an ambient
    // light that was added later has taken its place there.
    if (!corpusLight) {
        corpusLight = new CHmsCorpusLight;
        light.CorpusLights.push_back(corpusLight);
        corpusLight->Zone = this;
        corpusLight->AttachLight(light);
        if (corpusLight->Companion) ++CompanionLightCount;
        SetListed(m_AllCorpusLights, *corpusLight, &CHmsCorpusLight::m_PlaceInAll, true);
    }
    // A light can be in several zones. Its Zone stays the first one until it is removed from
    // there.
    if (!light.Zone) light.Zone = this;
    corpusLight->SetLocation(location);
    ListByKind(*corpusLight);
}

// The reference keeps the corpus light alive until the end, as its entry in the light is dropped
// on the way.
void CHmsZone::RemoveCorpusLight(CHmsLight& light)
{
    const CMwNodRef<CHmsCorpusLight> corpusLight = light.FindCorpusLight(this);
    if (!corpusLight) return;
    if (corpusLight->Companion) --CompanionLightCount;
    UnlistByKind(*corpusLight);
    SetListed(m_AllCorpusLights, *corpusLight, &CHmsCorpusLight::m_PlaceInAll, false);
    corpusLight->Detach();

    // Swaps the entry with the last one to remove it cheaply, so the order of the zones of a light
    // is not kept.
    std::swap(*std::ranges::find(light.CorpusLights, corpusLight), light.CorpusLights.back());
    light.CorpusLights.pop_back();
    // A light in zones A and B with Zone set to A moves on to B when it leaves A.
    if (light.Zone == this) light.Zone = light.CorpusLights.empty() ? nullptr : light.CorpusLights[0]->Zone;
}

// Adds the light to the list of its kind. A light without a description has no kind yet, and is not listed.
void CHmsZone::ListByKind(CHmsCorpusLight& corpusLight)
{
    const GxLight* description = corpusLight.Light->GetMainGxLight();
    if (!description) return;
    corpusLight.m_Kind = description->GetLightKind();
    std::vector<CHmsCorpusLight*>& list = CorpusLights[corpusLight.m_Kind];
    // There is at most one ambient light in the list. The earlier one stays in m_AllCorpusLights,
    // and AddCorpusLight() can bring it back.
    if (corpusLight.m_Kind == GxLight::Ambient && !list.empty()) UnlistByKind(*list[0]);
    SetListed(list, corpusLight, &CHmsCorpusLight::m_Place, true);
    if (m_VertexPacker && corpusLight.Light->UpdateType == CHmsLight::Static) m_VertexPacker->AddLight(corpusLight);
}

// Uses the kind stored when the light was listed, since its description may have changed in the
// meantime.
void CHmsZone::UnlistByKind(CHmsCorpusLight& corpusLight)
{
    SetListed(CorpusLights[corpusLight.m_Kind], corpusLight, &CHmsCorpusLight::m_Place, false);
    if (m_VertexPacker) m_VertexPacker->RemoveLight(corpusLight);
}

void CHmsZone::AddSound(CHmsSoundSource& source)
{
    source.PlaceInZone(this, source.Location);
    SetListed(Sounds, source, &CHmsSoundSource::m_PlaceInSounds, true);
}

void CHmsZone::RemoveSound(CHmsSoundSource& source)
{
    // Ignores a source that belongs to another zone, which would have its place in the list of
    // that zone.
    if (source.Zone != this) return;
    SetListed(Sounds, source, &CHmsSoundSource::m_PlaceInSounds, false);
    source.SetZone(nullptr);
}

// If the light map of the packer gives a compute time, the lighting stands still at that time and
// `now` and `dt` are not used. Otherwise the time runs on normally. The geometry of the batches is
// reset in both cases.
void CHmsZone::UpdateTime(u32 now, float dt)
{
    if (m_GeomBatches) m_GeomBatches->ResetGeometry();
    const CHmsVPackerLightMap* const lightMap = m_VertexPacker ? m_VertexPacker->GetLightMap() : nullptr;
    if (!lightMap || !lightMap->GetComputeTime(&LightingState.ElapsedTime)) return LightingState.UpdateTime(now, dt);
    LightingState.Time = LightingState.ElapsedTime;
    LightingState.DeltaTime = 0;
}
