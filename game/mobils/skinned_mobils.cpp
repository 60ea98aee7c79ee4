/*
 * Turns a skin description into a vehicle or character, and keeps a record of each mobil it has
 * dressed. Creation finds the model, builds the mobil, chooses its skins, requests missing ones
 * and dresses the mobil in those that are here. The record holds the wished skins beside the
 * chosen ones, so that the choice can be repeated when files arrive. It ends through
 * UnregisterSkinnedMobil or through the watch on the mobil, and both ways then report the skins
 * that no other record waits for.
 */
#include "game/mobils/skinned_mobils.h"

#include "core/class_registry.h"
#include "core/ref_buffer.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/mobils/skins.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/vis_models.h"
#include "hms/view/viewport.h"
#include "plug/geometry/solid.h"
#include "plug/physics/surface.h"
#include "plug/vehicle/vehicle_phy_model.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/toy_character.h"
#include "scene/objects/solid_mobil.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle_car.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

void PrepareMobilSkinDesc(SGameMobilSkinDesc& desc)
{
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    // Without a configuration, the description keeps the values it came with.
    if (!config) return;
    const bool isOther = desc.Usage == kMobilOfOther || desc.Usage == kMobilOfGhost;
    // The row is SkCarQuality and the column is isOther. A setting of 2 gives level 1 to ghosts
    // and other players, and level 2 to the rest. Settings past the end of the table give 0.
    constexpr u32 kLevels[][2] = { { 0, 0 }, { 1, 0 }, { 2, 1 }, { 2, 2 } };
    if (desc.Usage == kMobilInEditor || desc.Usage == kMobilOnVideo)
        desc.DetailLevel = 2;
    else if (!desc.IgnoresDetailSetting)
        desc.DetailLevel = config->SkCarQuality < std::size(kLevels) ? kLevels[config->SkCarQuality][isOther] : 0;
    constexpr u32 kLow = 0, kHigh = 2;
    // Low applies to everyone and high to no one. With a setting in between, only ghosts and other
    // players get the low-quality sounds.
    desc.UsesLowQualitySounds = config->AudioGlobalQuality == kLow || (config->AudioGlobalQuality != kHigh && isOther);
}

// Fills in what a vehicle's file leaves out. The values that place the vehicle and the camera in menus and in the
// painter always come from `from`.
static void Complete(CGameCtnObjectInfo& info, const CGameCtnObjectInfo& from)
{
    if (info.Cameras.empty()) info.Cameras = from.Cameras;
    if (!info.DecoratorSolid) info.DecoratorSolid = from.DecoratorSolid;
    if (info.DefaultCamName == 0xFFFFFFFF) info.DefaultCamName = from.DefaultCamName;
    if (!info.RaceInterfaceFid) info.RaceInterfaceFid = from.RaceInterfaceFid;
    if (!info.IconFid) info.IconFid = from.IconFid;
    info.GroundPoint = from.GroundPoint;
    info.OrbitalCenterHeightFromGround = from.OrbitalCenterHeightFromGround;
    info.OrbitalRadiusBase = from.OrbitalRadiusBase;
    info.OrbitalPreviewAngle = from.OrbitalPreviewAngle;
    info.PainterGroundMargin = from.PainterGroundMargin;
}

// Tries the model itself, then the vehicle of the current map, and at last the first vehicle in
// the catalogue.
static CGameCtnArticle* FindVehicleArticle(const SGameCtnIdentifier& model)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return nullptr;
    if (CGameCtnArticle* const article = catalog->FindArticle(model)) return article;
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    const SGameCtnIdentifier ofMap = map ? map->GetEffectiveVehicle() : SGameCtnIdentifier();
    if (CGameCtnArticle* const article = map ? catalog->FindArticle(ofMap) : nullptr) return article;
    // Only when neither the model nor the map names a vehicle will just any one do. A name that
    // the catalogue does not know gives null.
    if (model.Id.IsAssigned() || ofMap.Id.IsAssigned()) return nullptr;
    for (const auto& chapter : catalog->Chapters)
        for (const auto& article : chapter->GetArticles())
            if (article->IsVehicle()) return article.Get();
    return nullptr;
}

CMwNodRef<CGameCtnObjectInfo> CGameSkinnedMobils::GetVehicleObjectInfo(const SGameCtnIdentifier& model) const
{
    CGameCtnArticle* const article = FindVehicleArticle(model);
    if (!article) return {};
    // Has to be asked before the next line fetches the collector, because Complete is meant only
    // for an object that this call has loaded.
    const bool wasLoaded = article->GetCollector(true);
    const CMwNodRef<CGameCtnObjectInfo> info = NodAs<CGameCtnObjectInfo>(article->GetCollector());
    if (!info) return {};
    if (!wasLoaded && m_VehicleWithDefaults && m_VehicleWithDefaults != info) Complete(*info, *m_VehicleWithDefaults);
    // NewMobil dereferences PhyModel without a check and relies on this test.
    if (!IsVehicleType(info->ObjectInfoType) || !info->PhyModel || !info->VisModel) return {};
    return info;
}

CMwNodRef<CGameCtnObjectInfo> CGameSkinnedMobils::GetVehicleOfMap(const CGameCtnChallenge* map) const
{
    return map ? GetVehicleObjectInfo(map->GetEffectiveVehicle()) : nullptr;
}

// The class of the physics model decides which mobil is made: a vehicle model gives a car, a
// buffer that starts with a character model gives a character, and a solid or surface gives a
// plain solid mobil. Other classes give null, and then no vehicle is created.
static CMwNodRef<CSceneMobil> NewMobil(const CGameCtnObjectInfo& info)
{
    CMwNod& model = *info.PhyModel;
    if (auto* const vehicle = NodAs<CPlugVehiclePhyModel>(&model)) {
        const CMwNodRef<CSceneVehicleCar> car = new CSceneVehicleCar;
        car->PhyModel = vehicle;
        return car.Get();
    }
    if (auto* const versions = NodAs<CMwRefBuffer>(&model)) {
        const CMwNod* const first = versions->GetAt(0);
        if (!first || !first->IsKindOf(ClassIdOf<CPlugCharPhyModel>)) return {};
        const CMwNodRef<CSceneToyCharacter> character = new CSceneToyCharacter;
        character->CharPhyModel = versions;
        return character.Get();
    }
    if (model.IsKindOf(ClassIdOf<CPlugSolid>) || model.IsKindOf(ClassIdOf<CPlugSurface>)) return new CSceneMobilSolid;
    return {};
}

// Returns the skins whose files are on this machine, even if it is not known yet whether there is a newer version.
std::vector<CGameSkinnedMobils::SAvailableSkin> CGameSkinnedMobils::GetAvailableSkins(const SGameMobilSkinDesc& desc)
{
    std::vector<SAvailableSkin> here;
    for (const auto& skin : desc.SkinPacks)
        if (skin->GetFid()) here.push_back({ skin, skin->Checksum });
    return here;
}

// Only mobils of players, of ghosts and in traffic wait for missing skins. Other mobils make do with the skins that are
// here.
static bool WaitsForSkins(const SGameMobilSkinDesc& desc) { return desc.Usage >= 1 && desc.Usage <= 4; }

CMwNodRef<CSceneMobil> CGameSkinnedMobils::CreateVehicleFromMobilDesc(SGameMobilSkinDesc desc, CGameScene& scene)
{
    const CMwNodRef<CGameCtnObjectInfo> info = GetVehicleObjectInfo(desc.Identifier);
    const CMwNodRef<CSceneMobil> mobil = info ? NewMobil(*info) : nullptr;
    if (!mobil) return {};
    if (desc.MobilId.IsAssigned()) mobil->Id = desc.MobilId;
    // A dedicated server gets the bare mobil, with no look, skins or record, so
    // UnregisterSkinnedMobil finds nothing to do for it.
    if (CurrentGame().IsDedicatedServer) return mobil;
    if (CScene3d* const place = scene.GetScene()) Looks.AddScene(*place);
    // Comes before the record is made, because the record keeps these values and each later
    // dressing uses them again.
    PrepareMobilSkinDesc(desc);
    // Kept apart from the choice, which may leave wishes out. ReapplySkinsToSkinnedMobils chooses
    // again from the full list.
    const std::vector<CMwNodRef<CSystemPackDesc>> wished = desc.SkinPacks;
    desc.SkinPacks = ChooseSkinPacks(*info, wished, desc.Usage);
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // Has to run before the record is added: IsWanted searches the records, would find this
    // mobil's own, and nothing would be requested. When a second mobil wants the same missing
    // skin, the record of the first prevents another request.
    for (const auto& skin : desc.SkinPacks)
        if (WaitsForSkins(desc) && !skin->IsReady() && !IsWanted(*skin) && packs && packs->OnContentMissing)
            packs->OnContentMissing(*skin);
    // The record watches the mobil instead of owning it, so the mobil can end while the record
    // exists. OnMobilEnds then removes the record.
    const CMwNodWatch<CSceneMobil> watch(MwBind<&CGameSkinnedMobils::OnMobilEnds, CMwNod*>(*this), mobil.Get());
    Dress(m_Records.emplace_back(SRecord{ watch, std::move(desc), wished, scene.GetViewport() }), *info);
    return mobil;
}

// Works on a copy of the description. The look gets only the skins that can be worn now, while the
// record keeps all chosen ones, since IsWanted and later comparisons need the missing ones too.
void CGameSkinnedMobils::Dress(SRecord& record, CGameCtnObjectInfo& info)
{
    SGameMobilSkinDesc desc = record.Desc;
    desc.SkinPacks.clear();
    // Includes skins that are left off below because they are slow to wear. Without them,
    // ReapplySkinsToSkinnedMobils would see a difference at every call and dress the mobil again
    // each time.
    record.AvailableWhenDressed = GetAvailableSkins(record.Desc);
    for (const SAvailableSkin& available : record.AvailableWhenDressed)
        if (desc.Usage != kMobilOfOther || !IsSlowToWear(*available.Skin)) desc.SkinPacks.push_back(available.Skin);
    AttachVisModel(Looks, info, desc, *record.Mobil, record.Viewport.Get());
}

namespace {

SCharVisInstance* FindCharVis(CSceneMobil& mobil)
{
    auto* const character = NodAs<CSceneToyCharacter>(&mobil);
    return character ? character->GetCharVis() : nullptr;
}

// Takes a mobil out of its scene, and puts it back at the end of the scope: a mobil shows a new look only when it
// enters a scene.
class COutOfScene {
public:
    explicit COutOfScene(CSceneMobil& mobil) : m_Mobil(&mobil), m_Scene(mobil.Scene), m_Location(mobil.GetLocation())
    {
        // Read before the mobil leaves the scene. The destructor looks up the vis and the
        // character again after the return, and writes these values back.
        const SVehicleVis* const vis = CSceneVehicle::FindVis(&mobil);
        m_IsHidden = vis && !vis->IsDisplayed;
        if (const SCharVisInstance* character = FindCharVis(mobil)) m_Character = character->State;
        if (m_Scene) mobil.RemoveFromScene();
    }
    COutOfScene(const COutOfScene&) = delete;
    ~COutOfScene()
    {
        // A mobil that was in no scene has nothing to restore, and shows its new look when it is
        // first added to one.
        if (!m_Scene) return;
        m_Scene->AddObject(*m_Mobil, { m_Location });
        m_Mobil->SetLocation(m_Location);
        if (SVehicleVis* const vis = CSceneVehicle::FindVis(m_Mobil.Get()); vis && m_IsHidden) vis->IsDisplayed = false;
        if (SCharVisInstance* character = FindCharVis(*m_Mobil); character && m_Character)
            character->State = *m_Character;
    }

private:
    // Keeps the mobil alive while the scene does not hold it.
    const CMwNodRef<CSceneMobil> m_Mobil;
    const CMwNodRef<CScene> m_Scene;
    const GmIso4 m_Location;
    bool m_IsHidden;
    std::optional<SSceneCharVisState> m_Character;
};

} // namespace

void CGameSkinnedMobils::ReapplySkinsToSkinnedMobils()
{
    // Collects the mobils first and finds each record again later, so that the second loop does
    // not depend on m_Records staying unchanged while mobils leave and enter scenes. The
    // references keep the mobils alive until then.
    std::vector<CMwNodRef<CSceneMobil>> changed;
    for (const SRecord& record : m_Records)
        // A car that physics moves keeps its look, because leaving the scene would stop it.
        if (WaitsForSkins(record.Desc) && GetAvailableSkins(record.Desc) != record.AvailableWhenDressed &&
            !record.Mobil->HasPhysics())
            changed.emplace_back(record.Mobil.Get());
    for (const CMwNodRef<CSceneMobil>& mobil : changed) {
        // Lives until the end of the iteration, so the mobil returns to its scene after Dress has
        // run, and also when `continue` skips it.
        const COutOfScene changing(*mobil);
        const auto record = FindRecord(mobil.Get());
        const auto info = record == m_Records.end() ? nullptr : GetVehicleObjectInfo(record->Desc.Identifier);
        if (!info) continue;
        // Chooses the skins again, because only the file of a skin tells whether the skin may be worn, and which model
        // it brings. Some files have arrived or changed since the last choice.
        record->Desc.SkinPacks = ChooseSkinPacks(*info, record->Wished, record->Desc.Usage);
        Dress(*record, *info);
    }
}

std::vector<CGameSkinnedMobils::SRecord>::iterator CGameSkinnedMobils::FindRecord(const CSceneMobil* mobil)
{
    return std::ranges::find(m_Records, mobil, [](const SRecord& record) { return record.Mobil.Get(); });
}

void CGameSkinnedMobils::UnregisterSkinnedMobil(CSceneMobil& mobil)
{
    const auto found = FindRecord(&mobil);
    if (found == m_Records.end()) return;
    // The record leaves the list before the report. Otherwise IsWanted would still count it, and
    // none of its skins would be reported as unused.
    const SRecord record = std::move(*found);
    m_Records.erase(found);
    ReleaseSceneObjectVisModel(Looks, mobil);
    ReportUnwantedSkins(record);
}

void CGameSkinnedMobils::OnMobilEnds(CMwNod* released)
{
    // The cast holds because CreateVehicleFromMobilDesc sets this watch on mobils only.
    if (released) ReleaseSceneObjectVisModel(Looks, static_cast<CSceneMobil&>(*released));
    // The watch of an ended mobil reads null, so its record is found by null and not by the
    // mobil's address.
    const auto ended = FindRecord(nullptr);
    if (ended == m_Records.end()) return;
    const SRecord record = std::move(*ended);
    m_Records.erase(ended);
    ReportUnwantedSkins(record);
}

// Looks at the chosen skins, not the wished ones, and compares packs by address. Records whose
// usage does not wait for skins do not count, even if they hold the same pack.
bool CGameSkinnedMobils::IsWanted(const CSystemPackDesc& skin) const
{
    return std::ranges::any_of(m_Records, [&](const SRecord& record) {
        return WaitsForSkins(record.Desc) && std::ranges::find(record.Desc.SkinPacks, &skin, [](const auto& each) {
                                                 return each.Get();
                                             }) != record.Desc.SkinPacks.end();
    });
}

// Tells the pack manager which missing skins no mobil waits for any more, so that other downloads go first.
void CGameSkinnedMobils::ReportUnwantedSkins(const SRecord& record) const
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs || !packs->OnPackDescUnused || !WaitsForSkins(record.Desc)) return;
    for (const auto& skin : record.Desc.SkinPacks)
        if (!skin->IsReady() && !IsWanted(*skin) && !packs->HasPendingRequest(*skin)) packs->OnPackDescUnused(*skin);
}
