#include "game/application/maps/running_map.h"

#include "core/commands/clock.h"
#include "game/application/content/map_items.h"
#include "game/application/ctn_app.h"
#include "game/application/drova_sphere.h"
#include "game/application/maps/light_maps.h"
#include "game/application/profiles/profiles.h"
#include "game/clips/clip_viewer.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/profile.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "hms/lightmap/light_map.h"
#include "plug/skin/game_skin.h"
#include "scene/scene3d.h"
#include "script/traits/containers.h"
#include "system/packs/pack_manager.h"

#include <unordered_set>

SGameCtnMapOverrides GetMapOverrides(const CGameCtnApp& app)
{
    const SGameCtnMapOverrides* const ofServer =
        app.NetworkGameServices ? app.NetworkGameServices->GetMapOverrides() : nullptr;
    SGameCtnMapOverrides overrides = ofServer ? *ofServer : SGameCtnMapOverrides();
    const auto* const platform = dynamic_cast<const CGameDrovaSphere*>(&app);
    if (!overrides.Mods.empty() || !platform || !platform->TitleMapOverrides) return overrides;
    overrides.Mods = platform->TitleMapOverrides->Mods;
    overrides.AreMapModsReplaced = platform->TitleMapOverrides->AreMapModsReplaced;
    return overrides;
}

static void ForEachShownContent(const CGameCtnChallenge& map, const SGameCtnMapOverrides& overrides, auto look)
{
    look(map.GetModPack(overrides));
    for (const auto& block : map.Blocks)
        if (block->Skin) look(block->Skin->PackDesc.Get()), look(block->Skin->ParentPackDesc.Get());
}

CRunningMap::CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map, bool isForEditor)
    : Map(&map), m_App(app), m_CustomItems(std::make_unique<CInstalledMapItems>(app, map))
{
    map.CustomContents = m_CustomItems->GetCustomContents();
    AreModelsMissing = !map.CollectMissingModels().empty();
    if (isForEditor || !map.Grid) map.InitChallenge(GetMapOverrides(app), !isForEditor);
    BindVariables();
    app.Game.Map = &map;
    ForEachShownContent(map, GetMapOverrides(app), [this](CSystemPackDesc* content) { NoteChecksum(content); });
}

// Destroys the scene and the grid of the map, so that it can be started again.
CRunningMap::~CRunningMap()
{
    // The viewer of clips is released first, because it plays in the scene that is destroyed next.
    if (const auto viewer = std::exchange(m_App.ClipViewer, {})) viewer->Release();
    if (m_App.GameScene) m_App.DestroyChallengeScene();
    ReleaseVariables();
    m_App.Game.Map = {};
    Map->ClearBlocks(false);
}

void CRunningMap::AddCustomBlocksAndItems(const std::vector<CMwNodRef<CSystemPackDesc>>& contents)
{
    if (!m_CustomItems->AddFromMacroblock(contents)) return;
    Map->CustomContents = m_CustomItems->GetCustomContents();
    if (Map->Collection) Map->Collection->BuildArticleLists();
}

bool CRunningMap::NoteChecksum(CSystemPackDesc* content)
{
    if (!content) return false;
    const SSha256 now = content->GetFid() ? content->Checksum : SSha256();
    SShown& shown = m_Shown[content];
    if (shown.Content.Get() == content) return std::exchange(shown.Checksum, now) != now;
    shown = { content, now };
    return false;
}

void CRunningMap::ShowNewContent()
{
    // The shortest time between two updates of the map's blocks, in ms. Many files may arrive one after the other, and
    // one update can show several of them.
    constexpr u32 kPeriod = 2000;
    CMapStage* const stage = m_App.GameScene ? m_App.GameScene->Stage.get() : nullptr;
    const u32 now = MwGetTime(EMwClock::Computer);
    if (!stage || !Map->Grid || now - m_UpdateTime < kPeriod) return;
    m_UpdateTime = now;

    std::unordered_set<const CSystemPackDesc*> changed;
    const SGameCtnMapOverrides overrides = GetMapOverrides(m_App);
    ForEachShownContent(*Map, overrides, [&](CSystemPackDesc* content) {
        if (NoteChecksum(content)) changed.insert(content);
    });
    if (changed.empty()) return;
    // The blocks show a new mod at once, but the decoration itself only when the map is started again.
    CSystemPackDesc* const mod = Map->GetModPack(overrides);
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CMwNodRef<CGameCtnArticle> decoration =
        catalog && changed.contains(mod) ? catalog->FindArticle(Map->GetDecorationIdentifier()) : nullptr;
    const bool isModNew = decoration && decoration->GameSkin;
    std::optional<CPlugGameSkin::CScope> worn;
    if (isModNew) worn.emplace(*decoration->GameSkin, CPlugSkinSource(mod));
    const auto wearsNew = [&](const CGameCtnBlock& block) {
        return isModNew || (block.Skin && (changed.contains(block.Skin->PackDesc.Get()) ||
                                           changed.contains(block.Skin->ParentPackDesc.Get())));
    };
    for (const auto* blocks : { &Map->Blocks, &Map->BakedBlocks })
        for (const auto& block : *blocks)
            if (wearsNew(*block)) Map->Grid->Scene.QueueBlockToRebuild(block.Get());
    stage->UpdateChallengeBlockMobils();
    if (const auto lightMap = PrepareChallengeLightMap(m_App, *Map)) // shows the stored light on the new blocks, too
        lightMap->ComputeLightingFromCache(false, CHmsLightMap::QualityFromConfig(), true, false);
}

CMwNodRef<CScriptTraitsPersistent> GetPlayerVariables(const CGamePlayerProfile* profile)
{
    if (GetServerProfile()) profile = GetServerProfile();
    if (!profile) return {};
    const auto* const ofTitle = profile->ScriptPersistentTraits.Get();
    return ofTitle && ofTitle->ScriptPersistentTraits ? ofTitle->ScriptPersistentTraits
                                                      : profile->ScriptPersistentTraits_NoTitle;
}

// Returns whether the player's list of variables may have a container of this name that belongs to a player (see
// FindVariables in game/session/mode_script/playground_script.cpp) or to a web host (see
// CGameDrovalinkPage::BindTraits). A map with such an id gets no variables, because its author could read, change and
// delete those of the others.
static bool IsNameOfOtherVariables(std::string_view id)
{
    return id == "Player" || id.starts_with("Player ") || id.find('.') != id.npos;
}

void CRunningMap::BindVariables()
{
    ReleaseVariables(); // the variables of the former player stay with that player
    m_PlayerVariables = GetPlayerVariables(CurrentGame().Profile.Get());
    m_VariablesId = Map->Identifier.Id.GetText();
    if (m_PlayerVariables && !IsNameOfOtherVariables(m_VariablesId))
        Map->GetScriptTraits()->Persistent = &m_PlayerVariables->GetContainer(m_VariablesId);
}

// Takes the player's script variables away from the map. They are stored under the id that the map had in
// BindVariables. If the map has got another id since, copies the variables to the new id. The variables under the old
// id are deleted if the map no longer has this id, and no file in the list of maps has it.
void CRunningMap::ReleaseVariables()
{
    CScriptTraitStorage* const variables = std::exchange(Map->GetScriptTraits()->Persistent, nullptr);
    if (!variables || !m_PlayerVariables) return;
    const CFastString id = Map->Identifier.Id.GetText();
    if (Map->Identifier.Id.IsAssigned() && id == m_VariablesId) return;
    if (Map->Identifier.Id.IsAssigned()) m_PlayerVariables->GetContainer(id).CopyFrom(*variables);
    if (!MapInfoCache().FindByUidText(m_VariablesId)) variables->Clear();
}
