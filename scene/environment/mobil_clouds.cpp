/*
 * Covers a scene with a grid of copied solids, moves them with the wind and places lightning in
 * them. Most setters only mark the layer as out of date; the next Update notes how far the cameras
 * see, builds the copies if needed, clears the old flashes and then moves the clouds. A cloud has
 * the same index in m_Starts, in m_Flashes and among the children of the tree. PlaceLightning has
 * to follow Update in a frame, since Update would wipe its flashes.
 */
#include "scene/environment/mobil_clouds.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "hms/item.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/effects/weather.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CSceneMobilClouds) = {
    .ClassId = 0x0A02C000,
    .Factory = MwNew<CSceneMobilClouds>,
    .Members = {
        FIELD(AutoSizeFarZ, SET(SetAutoSizeFarZ)),
        FIELD(ScaleFarZ_Visibility, .Min = 0, .Max = 1),
        VALUE(u32, InstCountX, GET(GetInstCountX), SET(SetInstCountX)),
        VALUE(u32, InstCountZ, GET(GetInstCountZ), SET(SetInstCountZ)),
        FIELD(WindVortexSpeed),
        FIELD(WindVortexUseHyperbolicSpeed),
        FIELD(WindSpeed),
        FIELD(WindDir, .Min = 0, .Max = 6.28f),
        FIELD(FadeAlpha),
        FIELD(ForceSize),
        FIELD(GridSizeXZ),
        NODE(Solids, CPlugSolid, .Access = kReadWrite | kAdd | kRemove),
        ACTION(ReBuildInstances),
    },
    .Chunks = {{0x000, kSaved, RUNS(archive.DoNodList(&it.Solids))}},
};
// clang-format on

CSceneMobilClouds::CSceneMobilClouds() { Item->IsSolidSaved = false; }

void CSceneMobilClouds::SetClouds(const SMotionClouds& clouds)
{
    // Without this test, a repeated call with the same clouds would throw away all copies and
    // build them anew. Func and lightning are compared by address, so changes inside them go
    // unnoticed here.
    const bool isSame = m_Func.Get() == &clouds.Func && m_Lightning.Get() == clouds.Lightning &&
                        m_WeatherHasSun == clouds.WeatherHasSun && std::ranges::equal(Solids, clouds.Solids);
    if (isSame) return;
    m_Func = &clouds.Func;
    m_Lightning = clouds.Lightning;
    m_WeatherHasSun = clouds.WeatherHasSun;
    Solids.assign(clouds.Solids.begin(), clouds.Solids.end());
    if (clouds.Func.Solids) GridSizeXZ = clouds.Func.Solids->GridSizeXZ;
    ReBuildInstances();
}

void CSceneMobilClouds::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    Item->SetRecvShadowGroups(0);
    Item->SetVIdFlags(Item->VIdFlags | kVIdReflected | kVIdBackground);
    m_IsBuilt = false; // so that Update builds the clouds anew, which also gives `m_Bitmap` to the new zone
    Update(0);
}

void CSceneMobilClouds::SetInstanceCounts(u32 x, u32 z)
{
    m_CountX = x;
    m_CountZ = z;
    m_IsBuilt = false;
    if (IsInScene) BuildInstances();
}

void CSceneMobilClouds::SetAutoSizeFarZ(bool isOn)
{
    AutoSizeFarZ = isOn;
    // With 0 as the last known distance, FollowFarZ takes the next one for a change and chooses
    // the counts again.
    m_CameraFarZ = 0;
}

// Lets the next update build the clouds anew. With AutoSizeFarZ, their number then follows the view.
void CSceneMobilClouds::ReBuildInstances()
{
    m_CameraFarZ = 0;
    m_IsBuilt = false;
}

GmVec2 CSceneMobilClouds::GetCellSize() const
{
    GmVec2 size = GridSizeXZ;
    if (!ForceSize) {
        GmBoxAligned box;
        for (const CMwNodRef<CPlugSolid>& solid : Solids)
            if (solid && solid->GetTree() && solid->GetTree()->Flags.IsVisible) box.AddBox(solid->GetTree()->BBox);
        size = { 2 * box.HalfDiag.x, 2 * box.HalfDiag.z };
    }
    constexpr float kUsualSize = 16000;
    // The test is negated so that a NaN fails it too. The result is thus above 0, and callers may
    // divide by it.
    for (float* side : { &size.x, &size.y })
        if (!(*side > 0 && IsRealValid(*side))) *side = kUsualSize;
    return size;
}

// Notes how far the cameras see. With AutoSizeFarZ, also chooses so many clouds that they reach beyond that distance.
void CSceneMobilClouds::FollowFarZ()
{
    const auto* const scene = NodAs<CScene3d>(Scene);
    const float farZ = scene ? scene->CameraFarZ : 0;
    if (!(farZ > 0.01f) || farZ == m_CameraFarZ) return;
    m_CameraFarZ = farZ;
    if (!AutoSizeFarZ) return;
    const auto countFor = [farZ](float cell) {
        constexpr float kTooMany = 0x10000;
        // For farZ 50000 and cells of 16000, 6.25 + 0.5 rounds to 7, and 1 more gives 8 clouds: a
        // row of 128000 for a view 100000 across. The limit keeps the conversion to u32 in range;
        // if the product of both counts exceeds kMaxClouds, BuildInstances shows no clouds.
        return u32(ClampReal(std::nearbyint(2 * farZ / cell + 0.5f) + 1, 0, kTooMany));
    };
    const GmVec2 cell = GetCellSize();
    m_CountX = countFor(cell.x);
    m_CountZ = countFor(cell.y);
    m_IsBuilt = false;
}

void CSceneMobilClouds::Update(u32 timeMs)
{
    if (!IsInScene) return;
    FollowFarZ();
    if (!m_IsBuilt || !GetTree()) BuildInstances();
    std::ranges::fill(m_Flashes, std::nullopt);
    if (m_CameraFarZ > 0.01f) UpdateInstances(timeMs);
}

void CSceneMobilClouds::BuildInstances()
{
    if (!GetTree()) SetTree(new CPlugTree);
    CPlugTree& root = *GetTree();
    root.DeleteChilds();
    root.Flags.IsVisible = root.Flags.IsPickable = root.Flags.IsCollidable = root.Flags.IsShadowCaster = false;
    // Set before the early return below, so that a layer without models or with too many clouds
    // stays empty and hidden instead of being tried again in each Update.
    m_IsBuilt = true;
    m_CanShowLightning = false;
    m_Starts.clear();
    m_Flashes.clear();
    m_NearestCloudDistance = std::numeric_limits<float>::max();
    constexpr u64 kMaxClouds = 0x10000;
    // In 32 bits, 65536 by 65537 would wrap round to 65536 and pass the test below.
    const u64 count = u64(m_CountX) * m_CountZ;
    std::vector<CPlugTree*> models;
    for (const CMwNodRef<CPlugSolid>& solid : Solids)
        if (solid && solid->GetTree()) models.push_back(solid->GetTree());
    if (models.empty() || count == 0 || count > kMaxClouds) return;

    CSystemFidParameters parameters = CSystemFidParameters::GetCurrent();
    if (!m_WeatherHasSun) parameters.SetParam(SPlugGpuParamSkipSampler(CMwId("Occlusion"), true));
    // This object lives until the function returns, so the clouds are copied and SetUpPart loads a
    // forced material while it exists.
    const CSystemFidParameters::CPush push(parameters);
    const GmVec2 cell = GetCellSize();
    for (u32 z = 0; z < m_CountZ; ++z)
        for (u32 x = 0; x < m_CountX; ++x) {
            const u32 index = u32(m_Starts.size());
            const GmVec3 start{ (float(x) - float(m_CountX) / 2) * cell.x, 0,
                                (float(z) - float(m_CountZ) / 2) * cell.y };
            m_Starts.push_back(start);
            // If a cloud at the origin counted, the distance would be 0, and the hyperbolic factor
            // in GetPlace would stop the whole vortex.
            if (const float distanceToCenter = Length(start); distanceToCenter > 0)
                m_NearestCloudDistance = std::min(m_NearestCloudDistance, distanceToCenter);

            const CMwNodRef<CPlugTree> cloud = models[index % models.size()]->DeepCopy();
            cloud->Flags.IsPickable = cloud->Flags.IsCollidable = false;
            cloud->Name.SetName(Format("Inst%02u", index));
            GmIso4 place;
            place.SetRotYQuarterTurns((z & 1) + 2 * (x & 1));
            place.Transl = start;
            cloud->SetLocation(place);
            root.AddChild(cloud.Get());
            for (const CMwNodRef<CPlugTree>& part : cloud->GetChilds()) SetUpPart(*part);
        }
    m_Flashes.resize(m_Starts.size());
    m_LayerSize = { float(m_CountX) * cell.x, float(m_CountZ) * cell.y };
    root.Flags.IsVisible = true;
    Item->SetSolidNotPickable();
    if (CHmsZone* zone = GetZone()) zone->LightingState.CloudsNode.SetNod(m_Bitmap.Get());

    const SPlugDeviceLevel& device = SPlugDeviceLevel::GetCurrent();
    // Each build overwrites this value, so one set through the member table lasts only until the
    // next build.
    ScaleFarZ_Visibility = device.Major < 3 || device.Quality == 0 ? 0.5f : device.Quality == 1 ? 0.7f : 1;
}

void CSceneMobilClouds::SetUpPart(CPlugTree& part)
{
    CPlugMaterial* const forced = m_Func ? m_Func->MaterialModelToForce.GetOrLoad() : nullptr;
    if (forced && part.Material) {
        part.Material->SetBaseMaterial(forced);
        part.Shader = nullptr; // without a shader of its own, the part uses that of the material
    }
    part.Flags.UseLocation = true;
    if (part.Visual) part.Visual->SetIsGeometryStatic(true);
    if (auto* const visual = NodAs<CPlugVisualSprite>(part.Visual.Get())) {
        CPlugSpriteParam& sprites = visual->GetSpriteParam();
        CPlugSpriteParam::SFlags flags = sprites.GetFlags();
        flags.SortBackToFront = true;
        sprites.SetFlags(flags);
    }
    const CPlugShader* const shader = part.GetShader();
    if (!shader) return;
    static const CMwId kLightningPosition("LightningPosW"), kLightningColor("LightningRgb_IRad2");
    if (m_Lightning && !m_CanShowLightning)
        m_CanShowLightning = !shader->CollectPassGpuParams(kLightningPosition).empty() &&
                             !shader->CollectPassGpuParams(kLightningColor).empty();
    if (const CPlugBitmapApply* sampler = shader->FindSampler("Clouds")) m_Bitmap = sampler->Bitmap;
}

static const CFuncCloudsParam& GetParam(const CMwNodRef<CFuncClouds>& func)
{
    static const CMwNodRef<CFuncCloudsParam> s_Usual = new CFuncCloudsParam;
    return func && func->CloudsParam ? *func->CloudsParam : *s_Usual;
}

// Works out the place from the start and the absolute time, not from the last place, so errors
// don't add up and the time may jump or go back.
GmIso4 CSceneMobilClouds::GetPlace(const GmVec3& start, u32 timeMs) const
{
    const auto orNone = [](double x) { return std::isfinite(x) ? x : 0; }; // values from files can be infinite
    const double seconds = timeMs * 0.001, speedScale = GetParam(m_Func).SpeedScale;
    GmIso4 place;
    place.Transl = start;
    if (WindVortexSpeed > 0) {
        const double distanceToCenter = Length(start);
        // Only a cloud at the origin is this near, since the others start at least
        // m_NearestCloudDistance away. It stays put, which also avoids a division by 0 below.
        if (distanceToCenter <= 0.5 * m_NearestCloudDistance) return place;
        const double factor = WindVortexUseHyperbolicSpeed ? m_NearestCloudDistance / distanceToCenter : 1;
        // Dividing by the distance turns a speed along the circle into an angle per second. With
        // WindVortexSpeed 16, SpeedScale 1 and the nearest cloud at 16000, that cloud turns by
        // 0.001 a second; at 32000 the factor is 0.5 and the angle 0.00025. The remainder is taken
        // in double, because a large angle would lose its fine steps as a float.
        const double angle =
            std::remainder(orNone(factor * WindVortexSpeed * speedScale / distanceToCenter * seconds), 2 * double(kPi));
        const float c = float(std::cos(angle)), s = float(std::sin(angle));
        place.Transl = { start.x * c + start.z * s, start.y, start.z * c - start.x * s };
        place.SetFromDirUp(place.Transl, { 0, 1, 0 });
        return place;
    }
    // A cloud that leaves the layer on one side comes back on the other.
    const double drift = WindSpeed * speedScale * seconds;
    const auto move = [&](float from, double by, double size) {
        const double to = from + orNone(by);
        // Brings the result into the range from -size / 2 to size / 2: with a size of 64000, 40000
        // gives floor(1.125) = 1 and so -24000.
        return float(to - size * std::floor(to / size + 0.5));
    };
    place.Transl.x = move(start.x, -std::sin(WindDir) * drift, m_LayerSize.x);
    place.Transl.z = move(start.z, -std::cos(WindDir) * drift, m_LayerSize.y);
    return place;
}

void CSceneMobilClouds::UpdateInstances(u32 timeMs)
{
    const float visibility = std::sqrt(2.f) * ScaleFarZ_Visibility * m_CameraFarZ;
    const CFuncCloudsParam& param = GetParam(m_Func);
    const GmVec2 center = param.HeightCenter == EFuncCloudsCenter::WorldXZ ? param.HeightCenterXZ : GmVec2();
    CPlugTree& root = *GetTree();
    for (size_t i = 0; i < std::min(m_Starts.size(), root.GetChilds().size()); ++i) {
        CPlugTree& cloud = *root.GetChilds()[i];
        const GmIso4 place = GetPlace(m_Starts[i], timeMs);
        cloud.SetLocation(place);
        for (const CMwNodRef<CPlugTree>& part : cloud.GetChilds()) {
            if (!part->Visual) continue;
            // Leaves out the part's own Location, so the height written there below has no effect
            // on the next frame's result.
            const GmVec3 middle = GmVec3(part->Visual->GetBBox().Center).MultIso4(place);
            const float distanceToCenter = std::hypot(middle.x - center.x, middle.z - center.y);
            part->Flags.IsVisible = distanceToCenter <= visibility;
            if (part->Flags.IsVisible) part->Location.Transl = { 0, GetHeight(distanceToCenter), 0 };
        }
    }
    root.UpdateBBox();
}

// Follows a line through points of distance and height, from BottomNearZ at 0 to BottomFarZ at the
// far distance. With 1000 and 200, a far distance of 50000 and one point of 800 at 10000, a part
// at 5000 gets 900 and one at 30000 gets 500. The points must be sorted by distance, as the search
// stops at the first one beyond.
float CSceneMobilClouds::GetHeight(float distanceToCenter) const
{
    using SPoint = CFuncCloudsParam::SPoint;
    const CFuncCloudsParam& param = GetParam(m_Func);
    SPoint from{ 0, param.BottomNearZ }, to{ m_CameraFarZ, param.BottomFarZ };
    for (const SPoint& point : param.HeightsByDist) {
        if (point.Dist > distanceToCenter) {
            to = point;
            break;
        }
        from = point;
    }
    const float span = to.Dist - from.Dist, height = to.Height - from.Height;
    // Past a last point that lies at or beyond the far distance, the span is 0 or negative, and
    // BottomFarZ applies as it is.
    return from.Height + (span < 1e-9f ? height : height * (distanceToCenter - from.Dist) / span);
}

const CSceneMobilClouds::SFlash* CSceneMobilClouds::PlaceLightning(u32* seed, const GmColor& color, float radius)
{
    if (!m_CanShowLightning || m_Flashes.empty() || m_Flashes.size() != GetTree()->GetChilds().size()) return nullptr;
    constexpr u32 kMaxTries = 49;
    // The limit ends the search when all clouds are taken. Each try advances the seed, so the
    // result depends on which clouds already have a flash.
    for (u32 i = 0; i < kMaxTries; ++i) {
        const u32 cloud = u32(GmRandIntSeeded(seed, 0, s32(m_Flashes.size()) - 1));
        std::optional<SFlash>& flash = m_Flashes[cloud];
        if (flash) continue;
        const float x = GmRandRealSeeded(seed, 0.3f, 0.7f), z = GmRandRealSeeded(seed, 0.3f, 0.7f);
        const GmBoxAligned& box = GetTree()->GetChilds()[cloud]->BBox;
        const GmVec3 size = box.HalfDiag * 2;
        // Lies between 30% and 70% of the box in x and z, and a tenth of its height above the
        // bottom. The pointer holds until the next Update or build.
        return &flash.emplace(SFlash{ box.Min() + GmVec3{ size.x * x, size.y * 0.1f, size.z * z }, color, radius });
    }
    return nullptr;
}
