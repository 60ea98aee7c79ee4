/*
 * Gives vehicles, characters and solid objects their look, and shares looks through a cache. A
 * look is searched by owner, skins and quality, and built only if the cache does not have it. An
 * attached look counts as one use, which is taken before the old look is given back and returned
 * when the object is released. Preloading fills the cache without counting a use. The order in
 * AttachVisModel matters: look, then vehicle settings, then shadows.
 */
#include "game/scene/stage/vis_models.h"

#include "game/map/object_info.h"
#include "game/scene/mobil_skin_desc.h"
#include "game/scene/stage/shadows.h"
#include "game/scene/vis_model_cache.h"
#include "plug/character/char_vis_model.h"
#include "plug/geometry/solid.h"
#include "plug/skin/game_skin.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/characters/toy_character.h"
#include "scene/objects/solid_mobil.h"
#include "scene/vehicles/vehicle.h"
#include "system/fid_parameters.h"
#include "system/packs/pack_desc.h"

#include <optional>

static bool IsVehicle(const CGameCtnObjectInfo& owner)
{
    return owner.VisModel && owner.VisModel->IsKindOf(ClassIdOf<CPlugVehicleVisModel>);
}

// The list is empty if the owner has no default skin.
static std::vector<CMwNodRef<CSystemPackDesc>> GetOwnSkins(CGameCtnObjectInfo& owner)
{
    CSystemPackDesc* const skin = owner.GetDefaultSkinPackDesc();
    if (!skin) return {};
    return { skin };
}

// Builds a model without the parameters of map and mood, because the same model is used on the next map.
static CMwNodRef<CMwNod> BuildVisModel(const CGameCtnObjectInfo& owner, const SGameVisModelKey& key)
{
    const CSystemFidParameters::CPush none;
    std::vector<CPlugSkinSource> sources;
    std::vector<CSystemFids*> folders;
    for (const CMwNodRef<CSystemPackDesc>& skin : key.Skins) {
        sources.emplace_back(skin.Get());
        // Skins without a folder are left out, so `folders` can be shorter than `sources` and
        // their indices need not match.
        if (CSystemFids* const folder = skin->GetContainerFolder().Folder) folders.push_back(folder);
    }
    // Declared outside the `if`, so that the skin stays in force until the function returns, and
    // thus while the instances below are made.
    std::optional<CPlugGameSkin::CScope> worn;
    if (owner.Skin) worn.emplace(*owner.Skin, sources);
    CMwNod* const model = owner.VisModel.Get();
    if (!model) return {};
    if (auto* const character = NodAs<CPlugCharVisModel>(model)) return character->Instantiate(folders).Get();
    if (IsVehicle(owner))
        return static_cast<CPlugVehicleVisModel*>(model)->CreateInstance(folders, EVehicleQuality(key.Quality)).Get();
    // A solid is handed out itself, not as a new instance. Different skins can therefore lead to
    // the same model, which FindOrBuild has to expect.
    return model->IsKindOf(ClassIdOf<CPlugSolid>) ? model : nullptr;
}

static CSceneObjectVisModelHandle* FindOrBuild(CGameSkinnedVisModelCache& cache, const CGameCtnObjectInfo& owner,
                                               const SGameVisModelKey& key, bool create)
{
    CSceneObjectVisModelHandle* const known = cache.FindByKey(key);
    if (known || !create) return known;
    const CMwNodRef<CMwNod> model = BuildVisModel(owner, key);
    if (!model) return nullptr;
    // Catches a model that is already cached under another key, such as a plain solid, and shares
    // its handle instead of adding the model twice.
    CSceneObjectVisModelHandle* const shared = cache.FindByModel(*model);
    return shared ? shared : cache.Add(key, *model);
}

CSceneObjectVisModelHandle* GetVisModelHandle(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner,
                                              const SGameMobilSkinDesc& desc, bool create, bool use)
{
    SGameVisModelKey key = { .Owner = &owner, .Skins = desc.SkinPacks };
    // Only vehicles have a quality in their key, so other objects share one look at all detail
    // levels. Levels above 2 count as 2: a level of 5 finds the same look as 2.
    if (IsVehicle(owner)) key.Quality = std::min(desc.DetailLevel, 2u);
    CSceneObjectVisModelHandle* handle = FindOrBuild(cache, owner, key, create);
    if (!handle) {
        // If the wanted skins give no look, the owner's default skin is tried with the same
        // quality. This also happens without `create`, when the handle returned may be that of the
        // default look.
        key.Skins = GetOwnSkins(owner);
        handle = FindOrBuild(cache, owner, key, create);
    }
    if (handle && use) cache.AddUse(*handle);
    return handle;
}

static void SetUpVehicle(CSceneVehicle& vehicle, const SGameMobilSkinDesc& desc)
{
    enum EUsage { kOwn = 1, kOther = 3, kOnVideo = 9 };
    SVehicleVisParams& params = vehicle.VisParams;
    params.DetailLevel = std::min(desc.DetailLevel, 2u);
    // Read from the parameters in force at this moment, so the map's parameters must be set when a
    // vehicle gets its look.
    params.LightsOn = CSystemFidParameters::GetCurrent().GetIdParamValue(CMwId("IsNight")) != 0;
    params.UsesParticlesForVideos = desc.Usage == kOnVideo;
    params.TrailColour = desc.Color;
    params.Sound.Priority = desc.Usage == kOwn ? 10 : 1;
    params.Sound.EngineVolume = 1;
    params.Sound.IsBasic = desc.Usage == kOther;
    params.Sound.UsesLowQuality = desc.UsesLowQualitySounds;
}

// Calls `use` with the member that holds an object's look. Does nothing for objects that have no such member.
template <class F> static void WithHandleOf(CSceneMobil& object, const F& use)
{
    if (auto* const character = NodAs<CSceneToyCharacter>(&object))
        use(character->CharVisModelHandle);
    else if (auto* const vehicle = NodAs<CSceneVehicle>(&object))
        use(vehicle->VehicleVisModelhandle);
    else if (auto* const solid = NodAs<CSceneMobilSolid>(&object))
        use(solid->Handle);
}

bool AttachVisModel(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner, const SGameMobilSkinDesc& desc,
                    CSceneMobil& object, const CHmsViewport* viewport)
{
    // The new look is taken before the old one is released: both may be the same look, which must not count as unused
    // in between.
    CSceneObjectVisModelHandle* const handle = GetVisModelHandle(cache, owner, desc, true, true);
    ReleaseSceneObjectVisModel(cache, object);
    // The old look is already gone at this point: after a failure, the object has none.
    if (!handle) return false;
    bool isAttached = false;
    WithHandleOf(object, [&]<class T>(CMwNodRef<T>& worn) {
        // Null if the look is of another kind than the object can hold, for example a character's
        // look for a vehicle.
        worn = NodAs<T>(handle);
        isAttached = bool(worn);
    });
    // Covers objects without a suitable member as well as looks of the wrong kind. The use taken
    // above must be given back, or the look would count as used forever.
    if (!isAttached) {
        cache.ReleaseUse(*handle);
        return false;
    }
    if (auto* const vehicle = NodAs<CSceneVehicle>(&object)) SetUpVehicle(*vehicle, desc);
    SetupItemShadows(viewport, object, desc.DetailLevel);
    return true;
}

void ReleaseSceneObjectVisModel(CGameSkinnedVisModelCache& cache, CSceneMobil& object)
{
    WithHandleOf(object, [&](auto& worn) {
        if (worn) cache.ReleaseUse(*worn);
        // Cleared so that a second call does not give back the same use again.
        worn = nullptr;
    });
}

void PreloadVisModels(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner)
{
    // Keeps the owner alive until the end of the function.
    const CMwNodRef<CGameCtnObjectInfo> held = &owner;
    SGameMobilSkinDesc desc = { .SkinPacks = GetOwnSkins(owner) };
    if (!owner.Skin || desc.SkinPacks.empty()) return;
    for (const u32 quality : { 2u, 1u, 0u }) {
        desc.DetailLevel = quality;
        // The last argument is false: the looks are put into the cache, but nobody counts as their
        // user yet.
        GetVisModelHandle(cache, owner, desc, true, false);
        if (!IsVehicle(owner)) return; // only vehicles have looks of several qualities
    }
}
