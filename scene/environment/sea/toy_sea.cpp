/*
 * Draws a sea as a grid that is laid anew over the visible water for each view. While the sea is
 * in a scene, the tree calls ComputeFrame, which sets the time of the swells, hands their values
 * to the shader, finds the corners of the water and computes the rows, with the help of worker
 * threads if there are any. Places and foam come first and normals second, because a normal needs
 * its neighbour rows. The swells are sampled only between the two calls that start and end the
 * sampling.
 */
#include "scene/environment/sea/toy_sea.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "hms/item.h"
#include "motion/frame.h"
#include "motion/wind/manager_meteo.h"
#include "plug/geometry/tree_frustum.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/gpu_params.h"
#include "scene/environment/sea/sea_quad.h"
#include "scene/environment/sea/sea_workers.h"
#include "scene/scene.h"
#include "system/config/config.h"
#include "system/config/config_display.h"

#include <chrono>

// clang-format off
MW_CLASS_TABLE(CSceneToySea) = {
    .ClassId = 0x0A101000,
    .Factory = MwNew<CSceneToySea>,
    .Members = {
        NODE(Houles, CSceneToySeaHouleTable, SET(SetHoules)),
        FIELD(CoefMovTexture, SET(SetCoefMovTexture)),
        FIELD(MinTextureView, SET(SetMinTextureView)),
        FIELD(MaxTextureView, SET(SetMaxTextureView)),
        FIELD(CoefMinView, SET(SetCoefMinView)),
        FIELD(Valtest1),
        FIELD(Valtest2),
        NODE(HouleTable3, CSceneToySeaHouleTable),
        NODE(HouleTable4, CSceneToySeaHouleTable),
        NODE(HouleTable5, CSceneToySeaHouleTable),
        NODE(HouleTable6, CSceneToySeaHouleTable),
        NODE(HouleTable7, CSceneToySeaHouleTable),
        FIELD(UpdateGeomTimeMs, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOneHoule(archive))},
        {0x001, kReadOnly, RUNS(it.ReadHoules(archive))},
        {0x002, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // The table is kept if the file names none. It also goes into HouleTable3, where
            // OnArchiveRead looks first.
            CMwNodRef<CSceneToySeaHouleTable> houles;
            archive.DoNodRef(&houles);
            if (houles) it.Houles = houles;
            it.ArchiveTree(archive);
            it.HouleTable3.Set(it.Houles.Get());
        }},
        {0x003, kSaved, STORES(0.f, it.CoefMovTexture)},
        {0x004, kSaved, [](Self& it, CClassicArchive& archive) {
            for (auto* table : { &it.HouleTable3, &it.HouleTable4, &it.HouleTable5, &it.HouleTable6, &it.HouleTable7 })
                table->Archive(archive);
            it.ArchiveTree(archive);
        }},
    },
};
// clang-format on

static u32 s_PointCount = 0; // the number of points on each side of the grid; 0: the number from the file
// Includes the drawing thread, so 1 means that no workers are made.
static u32 s_ThreadCount = 1;

// The point count takes effect when a sea is read from a file, the thread count when workers are
// made for a sea that enters a scene. Seas that are already there stay as they are.
void CSceneToySea::ApplyConfigToNewSeas(const CSystemConfig& config)
{
    constexpr u32 kPointCounts[] = { 40, 60, 100, 150 };
    // An unknown quality counts as the lowest, with 40 points on each side.
    s_PointCount = kPointCounts[config.Qor3SeaQuality < std::size(kPointCounts) ? config.Qor3SeaQuality : 0];
    s_ThreadCount = config.ActiveDisplay().GetThreadCount();
}

CSceneToySea::CSceneToySea() = default;
CSceneToySea::~CSceneToySea() = default;

void CSceneToySea::OnCreate()
{
    CSceneToy::OnCreate();
    m_Tree = new CPlugTreeFrustum;
    m_Tree->ResetGrid(1, 1, 50, 50);
    m_Tree->Visual->SetUseVertexColor(true);
    if (CPlugShader* shader = m_Tree->GetShader()) shader->SetSort({ .Position = CPlugShader::Beginning, .Index = 0 });
    SetTree(m_Tree.Get());
}

void CSceneToySea::ArchiveTree(CClassicArchive& archive)
{
    archive.DoNodRef(&m_Tree);
    if (!archive.IsWriting && m_Tree && m_Tree->Visual) m_Tree->Visual->SetUseVertexColor(true);
}

// Reads a sea with a single swell, whose values stand directly in the chunk. They are read even
// without a texture, because the tree follows them in the file.
void CSceneToySea::ReadOneHoule(CClassicArchive& archive)
{
    CMwNodRef<CPlugBitmap> texture;
    float sizeX = 0, sizeZ = 0, amplitude = 0, speed = 0;
    DoFields(archive, texture, sizeX, sizeZ, amplitude, speed, OldReals<1 + 3 * 6>());
    if (texture) {
        Houles = new CSceneToySeaHouleTable;
        Houles->AppendHoule(new CSceneToySeaHoule(texture.Get(), sizeX, sizeZ, amplitude, speed));
    }
    archive.DoNodRef(&m_Tree);
}

void CSceneToySea::ReadHoules(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CSceneToySeaHoule>> houles;
    archive.DoUnversionedNodList(&houles);
    Houles = new CSceneToySeaHouleTable;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : houles)
        if (houle) Houles->AppendHoule(houle.Get());
    archive.DoNodRef(&m_Tree);
}

void CSceneToySea::OnArchiveRead()
{
    CSceneToy::OnArchiveRead();
    CSceneToySeaHouleTable* const ofFile = HouleTable3.GetOrLoad();
    // HouleTable3 comes before the table that the older chunks left in Houles. SetHoules replaces
    // null with an empty table, so the next line can use Houles without a check.
    SetHoules(ofFile ? ofFile : Houles.Get());
    Houles->SetWindAngle(0);
    if (m_Tree && s_PointCount) m_Tree->ResetGrid(1, 1, s_PointCount, s_PointCount);
}

void CSceneToySea::OnAddedToScene()
{
    if (CPlugSolid* solid = GetSolid(); solid && solid->Model) solid->DropModel();
    // The function holds a plain pointer to this sea, so OnRemovedFromScene must clear it before
    // the sea can go away while the tree lives on.
    if (m_Tree && !m_Tree->CustomUpdateForView)
        m_Tree->CustomUpdateForView = [this](CPlugTreeFrustum& tree, SPlugTreeView& view) { ComputeFrame(tree, view); };
    CSceneToy::OnAddedToScene();
    if (m_Tree) {
        m_Tree->BBox = { {}, { 1000, 1000, 1000 } };
        // The grid moves to wherever the camera looks, so a fixed box says nothing about whether
        // the water is in view.
        m_Tree->Flags.TestBBoxVisibility = false;
    }
    // Foam from an earlier stay in a scene must not fade out in this one. ComputeFrame fills the
    // lists with zeros again.
    for (std::vector<float>& foam : m_Foam) foam.clear();

    // All seas share one set of workers, which ends when the last sea lets go of it. A new thread
    // count therefore has no effect while a sea still holds the old set. Since the workers do one
    // job at a time, two seas must not be computed at once.
    static std::weak_ptr<CSeaWorkers> s_Workers;
    m_Workers = s_Workers.lock();
    if (!m_Workers && s_ThreadCount > 1) s_Workers = m_Workers = std::make_shared<CSeaWorkers>(s_ThreadCount);
}

void CSceneToySea::OnRemovedFromScene()
{
    m_Workers = nullptr;
    if (m_Tree) m_Tree->CustomUpdateForView = nullptr;
    CSceneToy::OnRemovedFromScene();
}

// Searches from the end, so the last sea in the list wins. A null zone matches any sea.
CSceneToySea* CSceneToySea::FindIn(const CScene& scene, const CHmsZone* zone)
{
    for (size_t i = scene.Mobils.size(); i-- > 0;)
        if (auto* const sea = NodAs<CSceneToySea>(scene.Mobils[i].Get()); sea && (!zone || sea->GetZone() == zone))
            return sea;
    return nullptr;
}

void CSceneToySea::SetHoules(CSceneToySeaHouleTable* houles)
{
    Houles = houles ? houles : new CSceneToySeaHouleTable;
    // The table's values replace those of the sea, including any that were set by hand before.
    CoefMovTexture = Houles->CoefMovTexture;
    MinTextureView = Houles->MinTextureView;
    MaxTextureView = Houles->MaxTextureView;
    CoefMinView = Houles->CoefMinView;
    // Also called without a shader, as the images of the new swells must be prepared in any case.
    BindShader(m_Tree ? m_Tree->GetShader() : nullptr);
}

u32 CSceneToySea::SetHoulesTime(u32 time, bool startsSampling)
{
    if (startsSampling) {
        // The wind is read only when sampling starts, so the swells keep one direction while rows
        // are computed. Without a weather manager the angle is 0.
        const auto* const meteo = static_cast<const CMotionManagerMeteo*>(
            Scene ? Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>) : nullptr);
        Houles->SetWindAngle(meteo ? -meteo->GetMeanDirection() : 0); // the swell runs with the wind
    }
    Houles->SetTime(time, startsSampling);
    return time;
}
u32 CSceneToySea::UpdateHoulesTime(bool startsSampling)
{
    return SetHoulesTime(MwGetTime(EMwClock::Game), startsSampling);
}
u32 CSceneToySea::UpdateHoulesTimeAlt(bool startsSampling)
{
    return SetHoulesTime(MwGetTime(EMwClock::Physics), startsSampling);
}

// Finds out whether the shader uses the foam as colours or as texture coordinates, and gives it the textures of the
// swells.
void CSceneToySea::BindShader(CPlugShader* shader)
{
    m_Shader = shader;
    if (shader) {
        m_NeedsFoamColors = shader->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0);
        m_NeedsFoamTexCoords = shader->GetTexCoordCount() != 0;
    }
    // Without a shader, the needs found for the previous one still hold.
    Houles->PrepareImages(m_NeedsFoamColors || m_NeedsFoamTexCoords);
    for (u32 i = 0; shader && i < Houles->Houles.size(); ++i) {
        // Swell 0 goes to the sampler HouleFoam0, swell 1 to HouleFoam1 and so on. A shader may
        // lack some of them.
        CPlugBitmapApply* const sampler = shader->FindSampler("HouleFoam" + std::to_string(i));
        if (!sampler) continue;
        const CSceneToySeaHoule& houle = *Houles->Houles[i];
        sampler->Bitmap = houle.Image && houle.Image->FoamBitmap ? houle.Image->FoamBitmap : houle.TextureCPU;
        shader->MarkChanged();
    }
}

namespace {

// Adds the rows of a transform that turns places on the sea into texture coordinates. Subtracts whole repetitions of
// the texture, so that the coordinates stay small near the camera.
void PushTransform(std::vector<GmVec4>& rows, const CSceneToySeaHoule::STransform& transform, const GmVec3& eye)
{
    for (GmVec4 row : { transform.U, transform.V }) {
        // If the row gives 12.3 at the eye, 12 is taken off and the eye gets 0.3. The texture
        // repeats, so the picture stays the same, while small numbers keep more digits after the
        // point.
        row.w -= std::floor(row.x * eye.x + row.y * eye.y + row.z * eye.z + row.w);
        rows.push_back(row);
    }
}

// Serves shaders that have no BumpScaleUV parameter: the scale goes into the bitmap of their
// normals instead. If the bitmap already has this scale, nothing is marked or changed.
void ScaleNormals(const CPlugShader& shader, GmVec2 scale)
{
    CPlugBitmapApply* sampler = shader.FindSampler("Normals");
    if (!sampler) sampler = shader.FindSampler("NormalPC2");
    if (!sampler || !sampler->Bitmap || sampler->Bitmap->DefaultTexCoordScale == scale) return;
    constexpr u32 kHasBitmapTransform = 0x1000;
    sampler->Bitmap->SetTexCoordScale(scale);
    sampler->AddressFlags |= kHasBitmapTransform;
}

} // namespace

// Needs m_Shader, which the caller checks. The lists follow the order of the swells in the table;
// the two WorldTo lists hold two rows for each swell, the others one.
void CSceneToySea::WriteShaderValues(const GmVec3& eye) const
{
    const CPlugShader& shader = *m_Shader;
    const CSceneToySeaHouleTable& table = *Houles;
    SetGpuParam(shader, "BumpScale", { table.SeaBumpScale, 0, 0, 1 });
    if (!SetGpuParam(shader, "BumpScaleUV", { table.SeaBumpScaleUV.x, table.SeaBumpScaleUV.y, 0, 1 }))
        ScaleNormals(shader, table.SeaBumpScaleUV);
    SetGpuParam(shader, "FoamExponant", { table.FoamExponant, 0, 0, 1 });
    SetGpuParam(shader, "FoamScaleWorldXZ", { table.FoamScaleWorldXZ, 0, 0, 1 });

    std::vector<GmVec4> worldToFoams, worldToHoules, worldNormals, worldDuDvs, foams, heights;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : table.Houles) {
        PushTransform(worldToFoams, houle->GetGpuTransform(), eye);
        PushTransform(worldToHoules, houle->GetCpuTransform(), eye);
        const GmMat2 turn = houle->GetTurnTimesAmplitude();
        const GmVec2 scale = houle->GetTexelsPerMetre() * 0.5f;
        worldNormals.push_back(
            { scale.x * turn.RotL1C1, scale.y * turn.RotL2C1, scale.y * turn.RotL2C2, scale.x * turn.RotL1C2 });
        worldDuDvs.push_back(GmVec4{ turn.RotL1C1, turn.RotL2C1, turn.RotL2C2, turn.RotL1C2 } *
                             (houle->DistorFactorXZ / 10));
        foams.push_back({ houle->FoamScale, houle->FoamMin, 0, 1 });
        heights.push_back({ houle->Amplitude, 0, 0, 1 });
    }
    SetGpuParam(shader, "WorldToFoams", worldToFoams);
    SetGpuParam(shader, "WorldToHoules", worldToHoules);
    SetGpuParam(shader, "HouleDuDvWorldNormals", worldNormals);
    SetGpuParam(shader, "HouleDuDvWorldDuDvs", worldDuDvs);
    SetGpuParam(shader, "HouleFoamSTs", foams);
    SetGpuParam(shader, "HouleHeights", heights);
}

// Gives the vertices the parts that the shader needs, and changes the format only where it
// differs. Must run before ComputeFrame takes spans of the vertices, since a change of format may
// move them.
void CSceneToySea::PrepareVisual(CPlugVisualGrid& visual)
{
    visual.SetOptimizeInVision(false);
    if (visual.GetFlags().UseVertexColor != m_NeedsFoamColors) visual.SetUseVertexColor(m_NeedsFoamColors);
    const u32 layerCount = m_NeedsFoamTexCoords ? 2 : 1;
    if (visual.GetTexCoordLayerCount() > layerCount) visual.RemoveTexCoordLayers();
    while (visual.GetTexCoordLayerCount() < layerCount) visual.AddTransformedTexCoordLayer(1, 1, 0, 0);
}

// What the rows of one frame share. Rows run from the far edge to the near one.
struct CSceneToySea::SGrid {
    std::span<SPlugVisual3DVertex> Vertices;
    std::span<float> Foam;
    // Stays empty unless the shader wants the foam as texture coordinates.
    SPlugVertexValues<GmVec2> FoamUvs;
    u32 RowCount, ColumnCount;
    std::array<GmVec3, 4> Corners;

    SPlugVisual3DVertex& At(u32 row, u32 column) const { return Vertices[size_t(row) * ColumnCount + column]; }
    void ComputeNormals(u32 row) const;
};

// Takes the differences between the neighbours on both sides, so the places of the rows above and
// below must be final. That is why normals are a second step. The first and last columns are left
// out like the edge rows.
void CSceneToySea::SGrid::ComputeNormals(u32 row) const
{
    if (row == 0 || row + 1 >= RowCount) return; // rows at the edges lack a neighbour, and keep their normals
    for (u32 column = 1; column + 1 < ColumnCount; ++column) {
        const GmVec3 down = At(row + 1, column).Pos - At(row - 1, column).Pos;
        GmVec3 normal = Cross(At(row, column + 1).Pos - At(row, column - 1).Pos, down);
        normal.Normalize();
        At(row, column).Normal = normal;
    }
}

void CSceneToySea::ComputeRow(const SGrid& grid, u32 row) const
{
    const auto& [nearLeft, farLeft, farRight, nearRight] = grid.Corners;
    const float nearEdge = Length(nearRight - nearLeft);
    // Spreads the rows so that they crowd near the camera. With a near edge of 10 m and a far edge
    // of 100 m the ratio is 2.8, and the middle row has a share of 1.4 / 1.9, about 0.74 of the
    // way to the near edge. The first row keeps 0 and the last 1. A near edge without length gives
    // even steps.
    const float ratio = nearEdge > 0 ? 0.2f * Length(farRight - farLeft) / nearEdge + 0.8f : 1;
    const float a = float(row) / float(grid.RowCount - 1), share = ratio * a / ((ratio - 1) * a + 1);

    const float distance = Length(farLeft - nearLeft) * (1 - share);
    // Foam is full up to MinTextureView, then weakens in a straight line, but never below
    // CoefMinView. With limits of 100 and 300, a distance of 150 gives 0.75. The division is
    // reached only if the distance lies between the limits, so they differ there.
    float foamInView = 1;
    if (distance > MaxTextureView)
        foamInView = CoefMinView;
    else if (distance > MinTextureView)
        foamInView = std::max(1 - (distance - MinTextureView) / (MaxTextureView - MinTextureView), CoefMinView);

    const GmVec3 left = farLeft + (nearLeft - farLeft) * share, right = farRight + (nearRight - farRight) * share;
    for (u32 column = 0; column < grid.ColumnCount; ++column) {
        SPlugVisual3DVertex& vertex = grid.At(row, column);
        vertex.Pos = left + (right - left) * (float(column) / float(grid.ColumnCount - 1));
        const GmVec2 point{ vertex.Pos.x, vertex.Pos.z };
        if (!m_NeedsFoamColors && !m_NeedsFoamTexCoords) {
            // The corners lie at the lowest water, so the height of each point is replaced by that
            // of the waves.
            vertex.Pos.y = Houles->GetHeight(point);
            vertex.Color.w = 1;
            continue;
        }
        const SSeaPoint water = Houles->GetHeightAndFoam(point);
        vertex.Pos.y = water.Height;
        const float foam = ClampReal(water.Foam, 0, 1) * foamInView;
        float& shown = grid.Foam[size_t(row) * grid.ColumnCount + column];
        // Closes a part of the gap in each frame, with Valtest1 for fading foam and Valtest2 for
        // growing foam. If 0.8 is shown, the water has 0.4 and Valtest1 is 0.1, the new value is
        // 0.76. The value belongs to a place in the grid, not in the world.
        shown += (foam - shown) * (foam < shown ? Valtest1 : Valtest2);
        vertex.Color = { shown, shown, shown, shown };
        // Uses the foam of this moment, not the smoothed one: full foam is not shifted, and water
        // without foam is shifted by all of CoefMovTexture.
        const float shift = (1 - foam) * CoefMovTexture;
        // The texture of the foam is turned by half a turn, so its coordinates have the opposite signs.
        if (grid.FoamUvs)
            grid.FoamUvs[size_t(row) * grid.ColumnCount + column] = { -point.x - shift, -point.y - shift };
    }
}

void CSceneToySea::ComputeFrame(CPlugTreeFrustum& tree, const SPlugTreeView& view)
{
    const auto start = std::chrono::steady_clock::now();
    // The tree may have been given another shader since the last frame, with other needs and
    // samplers.
    if (CPlugShader* shader = tree.GetShader(); shader && shader != m_Shader.Get()) BindShader(shader);
    // Must come before the shader values and the rows, which depend on the time and the wind. The
    // call with false near the end closes the sampling, also when no grid was computed.
    const u32 now = UpdateHoulesTime(true);
    if (m_Shader) WriteShaderValues(view.Camera.Transl);

    if (auto* const visual = NodAs<CPlugVisualGrid>(tree.Visual.Get()); visual && tree.GetChilds().size() <= 1) {
        PrepareVisual(*visual);
        std::vector<float>& foam = m_Foam[m_Views.GetNumber(view.Camera.Transl, now)];
        // New places begin at 0, so foam builds up from nothing in a new view.
        foam.resize(visual->GetVertexArray().size());
        SGrid grid{ visual->GetVertexArray(),
                    foam,
                    {},
                    visual->GetPointCountZ(),
                    visual->GetPointCountX(),
                    FindSeaInView(view, std::min(tree.GetFarZ(), view.Frustum.ZFar), Houles->GetMaxAmplitude()) };
        if (m_NeedsFoamTexCoords) grid.FoamUvs = visual->FindVertexData<GmVec2>(TexCoordUsage(1));
        const auto forRows = [](SSeaRows rows, auto compute) {
            for (u32 row = rows.First; row < rows.End; ++row) compute(row);
        };
        // Each row writes only its own vertices and foam, so threads can share the grid without
        // locks. The normals read the places of other rows but no longer change them.
        const auto place = [&](SSeaRows rows) { forRows(rows, [&](u32 row) { ComputeRow(grid, row); }); };
        const auto light = [&](SSeaRows rows) { forRows(rows, [&](u32 row) { grid.ComputeNormals(row); }); };
        // ComputeRow divides by the row and column counts less one, so both must be at least 2.
        // The size check keeps At within the vertices.
        const bool isWhole = grid.RowCount >= 2 && grid.ColumnCount >= 2 &&
                             grid.Vertices.size() == size_t(grid.RowCount) * grid.ColumnCount;
        if (isWhole && m_Workers)
            m_Workers->Run(grid.RowCount, place, light);
        else if (isWhole) {
            place({ 0, grid.RowCount });
            light({ 0, grid.RowCount });
        }
        visual->MarkChanged();
    }
    UpdateHoulesTime(false);
    // The vertices already are places in the world, so the sea itself must not move or turn them.
    SetLocation(GmIso4());
    UpdateGeomTimeMs = std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
}
