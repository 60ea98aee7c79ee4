#include "game/map/grid/scene_objects.h"

#include "game/current_game.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/custom_content.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/grid/placement_rules.h"
#include "plug/skin/game_skin.h"
#include "scene/decals/decals_manager.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

namespace {

using SkinScope = std::optional<CPlugGameSkin::CScope>;

// Returns which files of the block the skin ParentPackDesc may replace. Pillars wear this skin, which is that of the
// block above them. If `block` has replaced a pillar, the files are therefore those that the pillar's model lists.
CPlugGameSkin& FindParentSkin(const CGameCtnBlock& block, const CGameCtnArticle& article)
{
    for (const auto& unit : block.BlockUnits)
        if (unit->HasReplacement() && unit->BlockUnitModel->ReplacementBlockInfo->Skin)
            return *unit->BlockUnitModel->ReplacementBlockInfo->Skin;
    return *article.GameSkin;
}

// Puts on the skin of the block, and also ParentPackDesc, the skin of the block above. Where both skins have a file,
// the block's own wins.
void WearSkins(const CGameCtnBlock& block, SkinScope& ofParent, SkinScope& own)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CGameCtnArticle* const article = block.Skin && catalog ? catalog->FindArticle(block.Identifier) : nullptr;
    if (!article || !article->GameSkin) return;
    const auto wear = [](SkinScope& worn, CPlugGameSkin& skin, CSystemPackDesc* content) {
        if (content && !IsCustomContentRefused(*content)) worn.emplace(skin, CPlugSkinSource(content));
    };
    wear(ofParent, FindParentSkin(block, *article), block.Skin->ParentPackDesc.Get());
    wear(own, *article->GameSkin, block.Skin->PackDesc.Get());
}

// A block that was made for one kind of ground may stand on another. Returns the modifier that makes the ground in its
// model look like the ground below it. Returns null if there is none.
const CGameCtnDecorationTerrainModifier* FindReplacementTerrain(const CGameCtnChallenge& map,
                                                                const CGameCtnBlock& block)
{
    if (!block.Flags.IsGround || block.IsTerrain()) return nullptr;
    const auto* const variant = static_cast<const CGameCtnBlockInfoVariantGround*>(block.GetVariant());
    const CGameCtnBlockUnit* const unit = variant ? block.GetUnit(variant->GetFirstGroundLevelUnit()) : nullptr;
    const CGameCtnZone* const ground = unit ? map.Grid->GetZoneAt(unit->GetAbsoluteCoord()) : nullptr;
    if (!ground || !unit->BlockUnitModel) return nullptr;
    const GmNat3& offset = unit->BlockUnitModel->Offset;
    const CGameCtnAutoTerrain* const terrain = variant->FindAutoTerrainAt(s32(offset.x), s32(offset.z));
    if (!terrain || !terrain->Genealogy || !terrain->Genealogy->CurrentZone) return nullptr;
    CMwId zone = terrain->Genealogy->CurrentZone->ZoneId;
    for (u32 side = 0; side < 4 && block.IsKind(EBlockKind::Clip); ++side) {
        const CMapGrid::ClipRef clip = map.Grid->GetFacingClip(unit->GetAbsoluteCoord(), side);
        const CMwId other = clip ? clip->VariantBaseGround->GetFirstAutoTerrainZoneId() : CMwId();
        if (other.IsAssigned()) zone = other;
    }
    const s32 index = zone == ground->ZoneId ? -1 : map.Grid->FindReplacementZone(zone, ground->ZoneId);
    const auto& modifiers = map.Collection->ReplacementTerrainModifiers;
    return index >= 0 && u32(index) < modifiers.size() ? modifiers[u32(index)].Get() : nullptr;
}

void WearTerrain(const CGameCtnChallenge& map, const CGameCtnBlock& block, SkinScope& worn)
{
    const auto wear = [&worn](const CGameCtnDecorationTerrainModifier* modifier) {
        if (!modifier || !modifier->Remapping || !modifier->RemapFolder) return false;
        worn.emplace(*modifier->Remapping, CPlugSkinSource(modifier->RemapFolder.Get()));
        return true;
    };
    const CGameCtnDecoration& decoration = *map.Decoration;
    if (wear(FindReplacementTerrain(map, block))) return;
    if (block.AppliedTerrainModifierId.IsAssigned() && wear(decoration.TerrainModifierCovered.Get())) return;
    wear(decoration.TerrainModifierBase.Get());
}

// Makes one mobil for each side that has a clip. The scene turns them to their sides.
void BuildSideClipMobils(const CMapGrid& grid, CGameCtnBlock& block)
{
    if (block.BlockUnits.empty()) return;
    const bool isGround = block.Flags.IsGround;
    std::array<CMwNodRef<CSceneMobil>, 4> sides;
    const CMwNodRef<CSceneMobil> helpers = new CSceneMobil;
    for (u32 side = 0; side < 4; ++side) {
        const CMapGrid::ClipRef clip = block.BlockUnits[0]->GetClip(side);
        const s32 variant = !clip ? -1 : isGround ? FindGroundVariantForTerrain(grid, *clip, block.Coord) : 0;
        if (variant < 0) continue;
        sides[side] = clip->CreateMobilInstance(isGround, u32(variant), block.Flags.MobilIndex, 0);
        if (!sides[side]) continue;
        const float size = grid.GetCellGeometry().SquareSize;
        const GmIso4 place = BlockOffsetLocation({}, { size, 0, size }, side);
        clip->AttachHelperTrees(*helpers, isGround, u32(variant), false, &place);
    }
    block.SetMobils({}, helpers->GetTree() ? helpers : nullptr, sides);
}

// Shows the decals of `block`. The block's model may have several sets of decals: DecalIndex chooses one.
void BuildBlockDecals(const CGameCtnChallenge& map, CGameCtnBlock& block)
{
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    const CGameCtnBlockInfoMobil* const mobil =
        variant ? variant->GetMobilEntry(block.Flags.MobilIndex, block.Flags.MobilVariantIndex) : nullptr;
    const CMwNodRef<CGameCtnSolidDecals> decals =
        mobil && block.DecalIndex < mobil->SolidDecals.size() ? mobil->SolidDecals[block.DecalIndex] : nullptr;
    const CMwNodRef<CGameCtnDecorationSize> size = map.Decoration->DecoSize;
    CScene3d* const scene = decals && size ? size->Scene.GetOrLoad() : nullptr;
    auto* const manager = scene ? scene->GetManager<CSceneDecalsManager>() : nullptr;
    if (!manager || !map.Collection->FolderDecalModels) return;
    std::vector<SBitmapDecal> placed = decals->DecalSet.GetDecals(*map.Collection->FolderDecalModels);
    if (placed.empty()) return;
    const GmIso4 place = block.GetLocation(map.Grid->GetCellGeometry());
    for (SBitmapDecal& decal : placed) decal.Location.MultLeft(place);
    block.DecalInstance = manager->CreateLayer(0);
    block.DecalInstance->SetBitmapDecals(std::move(placed));
}

} // namespace

void InstantiateBlock(const CGameCtnChallenge& map, CGameCtnBlock& block)
{
    if (!map.Grid || !map.Collection || !map.Decoration || !block.BlockInfo) return;
    {
        SkinScope ofParent, own, terrain;
        WearSkins(block, ofParent, own);
        WearTerrain(map, block, terrain);
        if (block.IsKind(EBlockKind::Clip))
            BuildSideClipMobils(*map.Grid, block);
        else
            block.BuildMobils();
    }
    map.Grid->ApplyBlockHelpers(block);
    BuildBlockDecals(map, block);
}
