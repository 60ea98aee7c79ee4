/*
 * Collects the decals of a scene's layers and of the scenery, and hands them over for drawing.
 * Changes only mark a group as dirty; Draw then rebuilds the dirty groups, with Build gathering
 * the lists and the functions of the decal grid making arrays and sprites from them. Draw can wait
 * for frames while scenery decals are generated, and the manager may be detached meanwhile, so the
 * code after a wait checks Decal3dMobil again.
 */
#include "scene/decals/decals_manager.h"

#include "hms/item.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/decals/decal_projection.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"
#include "system/config/config.h"
#include "system/machine/system_info.h"

#include <algorithm>
#include <unordered_set>

// Converts a decal placed in a layer to the form in which it is drawn. A decal for which the
// conversion returns nothing is left out.
static void AddPlacedDecal(const SBitmapDecal& decal, SGeneratedDecals& decals)
{
    if (decal.IsFlat()) {
        if (const std::optional<SAtlasDecal> flat = MakeAtlasDecal(decal))
            decals.Decals2d.push_back(
                { flat->Model, GetDecalLocalBox(decal), flat->Opacity, flat->AtlasIndex, flat->FlipU, decal.Location });
    } else if (const std::optional<S3dDecal> sprite = Make3dDecal(decal)) {
        SDecalDrawItem& item = decals.Decals3d.emplace_back(PackDecalDrawItem(*sprite, decal.Location));
        // A negative x means that no light map position is known, so the item keeps what
        // PackDecalDrawItem has set.
        if (decal.LightMapUv.x >= 0) item.LightMapUv = PackDecalUv(decal.LightMapUv);
    }
}

// clang-format off
MW_CLASS_TABLE(CSceneDecalsManager) = {
    .ClassId = 0x0A064000,
    .Factory = MwNew<CSceneDecalsManager>,
    .Members = {
        NODE(Decal3dMobil, CSceneMobil, .Access = kRead),
        ROW(Draw, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::DrawSync>(&Self::DrawSync)),
        ACTION(EdShowHide),
        FIELD(ShowOverflows, SET(SetShowOverflows)),
        FIELD(EdShowHelpers, SET(SetEdShowHelpers)),
        FIELD_AS(Bucket3dGridCellSize, m_Draw3d.Grid.CellSize),
        FIELD_AS(Bucket3dGridCellCountX, m_Draw3d.Grid.CellCountX),
        FIELD_AS(Bucket3dGridCellCountY, m_Draw3d.Grid.CellCountY),
        FIELD_AS(Bucket3eGridCellCountZ, m_Draw3d.Grid.CellCountZ),
        FIELD_AS(Bucket2dGridCellSize, m_Draw2d.Grid.CellSize),
        FIELD_AS(Bucket2dGridCellCountX, m_Draw2d.Grid.CellCountX),
        FIELD_AS(Bucket2dGridCellCountY, m_Draw2d.Grid.CellCountY),
        FIELD_AS(Bucket2dGridCellCountZ, m_Draw2d.Grid.CellCountZ),
        FIELD_AS(Bucket2dGridOrigin, m_Draw2d.Grid.Origin),
        FIELD_AS(DrawnCount3d, m_Draw3d.DrawnCount, .Access = kRead),
        FIELD_AS(DrawnCount2d, m_Draw2d.DrawnCount, .Access = kRead),
        FIELD(DiscardCount3d, .Access = kRead),
        FIELD_AS(EnableDecals3d, m_Draw3d.IsEnabled, SET(SetEnableDecals3d)),
        FIELD_AS(EnableDecals2d, m_Draw2d.IsEnabled, SET(SetEnableDecals2d)),
    },
};
// clang-format on

CSceneDecalsManager::CSceneDecalsManager() = default;
// Layers may outlive the manager, so their pointers to it have to be cleared here. The call names
// the class because virtual dispatch does not reach further derived classes from a destructor.
CSceneDecalsManager::~CSceneDecalsManager() { CSceneDecalsManager::Detach(); }

void CSceneDecalsManager::Attach(CScene& scene)
{
    CSceneManager::Attach(scene);
    m_Zone = scene.GetDefaultZone();
    // Without a config, both switches keep the values they have.
    if (const CSystemConfig* const config = CSystemConfig::s_Instance) {
        m_Draw2d.IsEnabled = config->ActiveDisplay().TextureDecals_2D;
        m_Draw3d.IsEnabled = config->ActiveDisplay().TextureDecals_3D;
    }
    Decal3dMobil = new CSceneMobil;
    Decal3dMobil->IsSavedWithScene = false;
    Decal3dMobil->SetSolid(nullptr);
    // The trees stay hidden until BuildDecalSprites has put sprites into them.
    for (SGroup& group : m_Groups) {
        group.Tree = new CPlugTree;
        group.Tree->Flags.IsVisible = false;
        Decal3dMobil->GetTree()->AddChild(group.Tree.Get());
    }
    scene.AddObject(*Decal3dMobil);
}

void CSceneDecalsManager::Detach()
{
    for (const auto& [priority, layer] : std::exchange(m_Layers, {})) layer->m_Manager = nullptr;
    // Takes the manager's arrays out of the zone's lists. This must happen before m_Zone is
    // cleared, because ReplaceArrays reaches the lists through it.
    for (u32 group = 0; group < m_Groups.size(); ++group) ReplaceArrays(SDecalLayer::EGroup(group), {});
    // The member becomes null at once, which tells a waiting Draw to stop, while the local
    // reference keeps the mobil alive until it has been removed.
    const CMwNodRef<CSceneMobil> mobil = std::exchange(Decal3dMobil, nullptr);
    if (mobil && GetScene()) GetScene()->RemoveObject(*mobil);
    m_HelperDrawer = nullptr;
    m_Zone = nullptr;
    CSceneManager::Detach();
}

// The light was computed with this mobil in place. The static group is only marked here and
// changes at the next Draw.
void CSceneDecalsManager::OnMobilRemoved(CSceneMobil& mobil)
{
    if (mobil.Item->Flags.IsVisionStatic) SetLightmapInvalid();
}

// The manager keeps just a raw pointer, so the layer has to be out of m_Layers before it is
// destroyed.
std::unique_ptr<SDecalLayer> CSceneDecalsManager::CreateLayer(s32 priority)
{
    auto layer = std::make_unique<SDecalLayer>(priority);
    AddLayer(*layer);
    return layer;
}

void CSceneDecalsManager::AddLayer(SDecalLayer& layer)
{
    // Keeps a layer from being listed twice. Adding a layer again to the same manager moves it
    // behind the others of its priority.
    if (layer.m_Manager) layer.m_Manager->RemoveLayer(layer);
    layer.m_Manager = this;
    // The iterator stays valid while other layers come and go, and lets RemoveLayer erase exactly
    // this entry even if several share a priority.
    layer.m_Place = m_Layers.emplace(layer.Priority, &layer);
    Invalidate(layer.m_Group);
}

void CSceneDecalsManager::RemoveLayer(SDecalLayer& layer)
{
    if (layer.m_Manager != this) return;
    Invalidate(layer.m_Group);
    m_Layers.erase(layer.m_Place);
    layer.m_Manager = nullptr;
}

void CSceneDecalsManager::InvalidateAll()
{
    for (SGroup& group : m_Groups) group.IsDirty = true;
}

bool CSceneDecalsManager::GetIsVisible() const { return Decal3dMobil && Decal3dMobil->Item->Groups.IsVisible; }

void CSceneDecalsManager::SetVisible(bool isVisible)
{
    if (Decal3dMobil) Decal3dMobil->Item->SetIsVisible(isVisible);
}

void CSceneDecalsManager::SetEnabled(SDrawParams& params, bool isEnabled)
{
    params.IsEnabled = isEnabled;
    // Build leaves out the lists of a disabled kind, so the switch takes effect only when the
    // groups are rebuilt.
    InvalidateAll();
    DrawSync();
}

void CSceneDecalsManager::SetLightmapValidity(ELightmapValidity validity)
{
    // Only the static group contains generated decals, so only it depends on the validity. Setting
    // the same value again does not cause a rebuild.
    if (std::exchange(m_LightmapValidity, validity) != validity) Invalidate(SDecalLayer::Static);
}

// Resumes the routine until it ends, without waiting for frames in between. If scenery decals have
// to be generated, the caller is blocked for the whole generation.
void CSceneDecalsManager::DrawSync()
{
    CMwRoutine draw = Draw();
    while (draw.Resume()) {
    }
}

CMwRoutine CSceneDecalsManager::Draw()
{
    // Keeps the manager alive across the waits below, even if its other owners let go of it.
    const CMwNodRef<CSceneDecalsManager> held = this;
    // The groups add to these counters one after another, so they have to start from zero in each
    // pass.
    m_Draw2d.DrawnCount = m_Draw3d.DrawnCount = DiscardCount3d = 0;
    // Logs the use of memory only if decals of the static group have changed, because the dynamic group changes often.
    if (m_Groups[SDecalLayer::Static].IsDirty) LogCurrentMemoryStatus("Before DrawDecals");
    for (u32 group = 0; group < m_Groups.size(); ++group) co_await RebuildGroupIfDirty(SDecalLayer::EGroup(group));
    // The manager may have been detached during a wait. The group trees used below are set up
    // together with this mobil.
    if (!Decal3dMobil) co_return;
    CPlugTree& root = *Decal3dMobil->GetTree();
    root.UpdateBBox();
    root.Flags.IsVisible = std::ranges::any_of(m_Groups, [](const SGroup& each) { return each.Tree->Flags.IsVisible; });
    DrawHelpers();
}

// Adds the box twice, in full colour to Lines1 and almost transparent to Lines0. The colour is
// passed by value, so the caller's constant is not changed.
static void AddHelperBox(const SSceneHelperDrawSet& set, const GmBoxAligned& box, const GmIso4& location, GmVec4 color)
{
    constexpr float kThroughWalls = 0.05f;
    set.Lines1->AddAlignedBox(box, location, color);
    color.w = kThroughWalls;
    set.Lines0->AddAlignedBox(box, location, color);
}

void CSceneDecalsManager::DrawHelpers()
{
    const bool isWanted = EdShowHelpers || ShowOverflows;
    // Creates the drawer only once helpers are wanted. If it exists, the method goes on even with
    // both switches off and flushes without adding boxes.
    if (!m_HelperDrawer && (!isWanted || !GetScene())) return;
    if (!m_HelperDrawer) m_HelperDrawer = std::make_unique<CSceneHelperDrawer>(*GetScene());
    const SSceneHelperDrawSet& set = m_HelperDrawer->TakeDrawSet();
    constexpr GmVec4 kGreen = { 0, 1, 0, 1 }, kRed = { 1, 0, 0, 1 };
    if (EdShowHelpers) {
        // Flat decals are taken from the built arrays, so these boxes show what the last Build
        // made. The sprites below are read from the layers instead.
        for (const SGroup& group : m_Groups)
            for (const auto& array : group.Arrays)
                for (const CHmsDecalArray::SDecal& decal : array->Decals)
                    AddHelperBox(set, { {}, decal.HalfDiag }, { decal.Rotation, decal.Center }, kGreen);
        for (const auto& [priority, layer] : m_Layers)
            for (const SBitmapDecal& decal : layer->m_BitmapDecals)
                if (!decal.IsFlat()) AddHelperBox(set, GetDecalLocalBox(decal), decal.Location, kGreen);
    }
    if (ShowOverflows)
        for (const SGroup& group : m_Groups)
            for (const GmNat3& cell : group.CellsWithSprites)
                AddHelperBox(set, m_Draw3d.Grid.GetCellBox(cell), {}, kRed);
    m_HelperDrawer->Flush();
}

CMwRoutine CSceneDecalsManager::RebuildGroupIfDirty(SDecalLayer::EGroup group)
{
    if (!m_Groups[group].IsDirty) {
        for (const auto& [priority, layer] : m_Layers)
            if (layer->m_Group == group)
                for (const SBitmapDecal& decal : layer->m_BitmapDecals)
                    ++(decal.IsFlat() ? m_Draw2d : m_Draw3d).DrawnCount;
        co_return;
    }
    // Lives in the frame of the routine, so the reference that the generation holds stays valid
    // across its waits.
    SGeneratedDecals generated;
    if (group == SDecalLayer::Static && m_LightmapValidity == Valid && SceneryDecalGenerator && m_Zone)
        co_await CreateBitmapsDecalsLayer(m_Zone.Get(), SceneryDecalGenerator, MapBlockSize, generated);
    if (m_LightmapValidity != Valid) generated = {}; // the light map may have become invalid during the generation
    if (Decal3dMobil) Build(group, generated);       // Decal3dMobil is null if the manager has left its scene by now
}

void CSceneDecalsManager::Build(SDecalLayer::EGroup group, const SGeneratedDecals& generated)
{
    SDecalLists<SPlugDecal2d> lists2d;
    SDecalLists<SDecalDrawItem> lists3d;
    // Owns the converted decals to which the spans in both lists point, so it has to live until
    // the two builders have returned.
    std::vector<SGeneratedDecals> placed;
    placed.reserve(m_Layers.size());
    for (const auto& [priority, layer] : m_Layers) {
        if (layer->m_Group != group) continue;
        SGeneratedDecals& ofLayer = placed.emplace_back();
        if (layer->m_DrawsPlaced)
            for (const SBitmapDecal& decal : layer->m_BitmapDecals) AddPlacedDecal(decal, ofLayer);
        // The spans are taken after the loop has filled ofLayer, since a span made earlier would
        // miss later growth. Layers come by rising priority, and generated decals follow after
        // them.
        lists2d.insert(lists2d.end(), { layer->Decals2d, ofLayer.Decals2d });
        lists3d.insert(lists3d.end(), { layer->Decals3d, ofLayer.Decals3d });
    }
    lists2d.push_back(generated.Decals2d);
    lists3d.push_back(generated.Decals3d);
    // Counts before the lists of disabled kinds are cleared, so the counters include those decals
    // too.
    for (const auto& list : lists2d) m_Draw2d.DrawnCount += u32(list.size());
    for (const auto& list : lists3d) m_Draw3d.DrawnCount += u32(list.size());
    DiscardCount3d += generated.DiscardCount3d;

    // The empty lists still go to the builders, which then remove what was drawn before.
    if (!m_Draw2d.IsEnabled) lists2d.clear();
    if (!m_Draw3d.IsEnabled) lists3d.clear();
    ReplaceArrays(group, BuildDecalArrays(lists2d, m_Draw2d.Grid));
    m_Groups[group].CellsWithSprites = BuildDecalSprites(*m_Groups[group].Tree, lists3d, m_Draw3d.Grid);
    if (m_Draw3d.IsEnabled && group == SDecalLayer::Static) LogCurrentMemoryStatus("In DrawDecals");
    // Build does not wait, so changes to layers made while the scenery was being generated are
    // already included and the mark can go.
    m_Groups[group].IsDirty = false;
}

// Swaps the group's arrays in the zone's list and leaves entries from elsewhere alone. If the zone
// is gone, only the group's own references change.
void CSceneDecalsManager::ReplaceArrays(SDecalLayer::EGroup group, std::vector<CMwNodRef<CHmsDecalArray>> arrays)
{
    std::vector<CMwNodRef<CHmsDecalArray>>& present = m_Groups[group].Arrays;
    if (CHmsZone* zone = m_Zone.Get()) {
        auto& listed = group == SDecalLayer::Static ? zone->StaticDecalArrays : zone->DynamicDecalArrays;
        // There may be an array for each cell and model, so the arrays go into a set, which is fast to search.
        std::unordered_set<const CHmsDecalArray*> ours;
        for (const auto& array : present) ours.insert(array.Get());
        std::erase_if(listed, [&ours](const auto& each) { return ours.contains(each.Get()); });
        for (const auto& array : arrays) listed.emplace_back(array.Get());
    }
    // Comes last, because the old arrays must stay alive while their addresses are compared.
    present = std::move(arrays);
}

CMwRoutine CSceneDecalsManager::OnLightmapChange()
{
    const CMwNodRef<CSceneDecalsManager> held = this;
    // Together with SetLightmapValid below, this forces a change of state. If the light was valid
    // before, setting it to valid alone would not mark the static group.
    SetLightmapInvalid();
    // ProjectBitmapDecal casts its rays with triangle trees. They are freed before the loop, so
    // that it does not use earlier ones, and again after it.
    CPlugVisual3D::FreeTriangleTrees();
    for (const auto& [priority, layer] : m_Layers) {
        if (!layer->IsVisible || !m_Zone || layer->m_BitmapDecals.empty()) continue;
        layer->Invalidate();
        // If the ray hits nothing, the decal keeps its old coordinates. If it hits a surface
        // without baked light, the decal gets (1, 1).
        for (SBitmapDecal& decal : layer->m_BitmapDecals)
            if (const auto surface = ProjectBitmapDecal(*m_Zone.Get(), decal))
                decal.LightMapUv = surface->LightMapUv.value_or(GmVec2{ 1, 1 });
    }
    CPlugVisual3D::FreeTriangleTrees();
    SetLightmapValid();
    co_await Draw();
}
