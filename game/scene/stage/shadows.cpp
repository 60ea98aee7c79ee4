/*
 * Chooses how shadows are drawn, by setting the options of a viewport's shadow groups and of
 * single objects. The menu function creates missing groups, while the functions for maps and
 * objects work with the groups they find. SetupMapShadows must run before SetupItemShadows: it
 * leaves its decision about simple shadows in a static variable, from which each object learns
 * into which groups it casts. That variable is shared by all viewports. Groups are marked dirty
 * when their shadows have to be drawn again.
 */
#include "game/scene/stage/shadows.h"

#include "game/map/catalog/collection.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "hms/config.h"
#include "hms/item.h"
#include "hms/item_shadow.h"
#include "hms/lightmap/light_map.h"
#include "hms/view/viewport.h"
#include "plug/shading/device_level.h"
#include "scene/characters/toy_character.h"
#include "system/machine/graphics_adapter.h"

// Returns the renderer's groups of shadows, if it has any: 0 is for what moves, 1 for scenery.
static std::span<const CMwNodRef<CHmsShadowGroup>> GetShadowGroups(const CHmsViewport* viewport)
{
    if (!viewport || !viewport->Config) return {};
    return viewport->Config->ShadowGroups;
}

// Marks the group only if its size really changes, so calling this again with the same count costs
// no redraw.
static void SetTexelCount(CHmsShadowGroup& group, u32 count)
{
    if (group.TexelCountX != count || group.TexelCountY != count) group.MarkDirty();
    group.TexelCountX = group.TexelCountY = count;
}

static bool s_HasSimpleShadows = true; // whether moving objects have simple shadows on the map that was set up last

void SetupMapShadows(CHmsViewport& viewport, const CGameCtnChallenge& map, const CHmsLightMap* lightMap,
                     SMapShadows::EMode mode)
{
    // Reset before the early return, so that a viewport with fewer than two groups does not keep
    // the decision made for an earlier map.
    s_HasSimpleShadows = true;
    const auto groups = GetShadowGroups(&viewport);
    if (groups.size() < 2) return;
    const CGameCtnCollection& collection = *map.Collection;
    const CGameCtnDecorationMood& mood = *map.Decoration->DecoMood;
    const u32 quality = u32(viewport.GetDeviceSettings().RenderShadows);
    // A map without a light map is treated like level 1.
    const u32 level = lightMap ? lightMap->GetLevel() : 1;
    const bool hasLightMapShadows = lightMap && lightMap->IsRenderReady;
    // At level 3, a light map that is ready decides, even at night. At other levels, the mood must
    // not be a night: quality 4 with level 2 at night is not high.
    const bool isHigh = quality >= 4 && (level == 3 ? hasLightMapShadows : !mood.IsNight);
    s_HasSimpleShadows = !isHigh;

    CHmsShadowGroup& moving = *groups[0];
    moving.EnableLightPos = true;
    moving.EnableLightDir = !isHigh;
    // 256 x 256 texels are a quarter of 512 x 512.
    SetTexelCount(moving, mood.ShadowCountCarHuman > 1 ? 256 : 512);
    moving.GroupFlags.MaskBlurTexelCount = 0;

    CHmsShadowGroup& scenery = *groups[1];
    // If the light map already holds the scenery's shadows, the group for them is switched off
    // further down. This does not apply to high quality or to level 3.
    const bool isBaked = hasLightMapShadows && !isHigh && level != 3;
    scenery.GroupFlags.Enable = mood.ShadowScene && quality >= 3 && !isBaked;
    // Both comparisons rely on the order of the enum: `CastAndReceive` must stay above `Receive`,
    // since it switches on both flags.
    scenery.GroupFlags.SkBackgroundReceives = collection.BackgroundShadow >= EBackgroundShadow::Receive;
    scenery.GroupFlags.SkBackgroundCast = collection.BackgroundShadow >= EBackgroundShadow::CastAndReceive;
    scenery.SoftSizeInW = { collection.ShadowSoftSizeInWorld, collection.ShadowSoftSizeInWorld };
    scenery.DepthBiasScale = level == 3 ? CHmsShadowGroup::Of2008_07 : CHmsShadowGroup::Old0;
    scenery.DepthBiasSlope = level == 3 ? 1 : level == 2 ? 0.5f : 0.75f;
    scenery.DepthBiasConst = 1;
    if (groups.size() > 2) groups[2]->GroupFlags.SkBackgroundReceives = scenery.GroupFlags.SkBackgroundReceives;

    // These values replace some of those chosen above from map and level, so this block has to
    // stay behind them.
    if (mode != SMapShadows::AsMapSays) {
        scenery.DepthBiasSlope = 1;
        scenery.DepthBiasScale = CHmsShadowGroup::Of2008_07;
        scenery.PssmDistScale = mode == SMapShadows::Directional ? 0.5f : 2;
        scenery.PssmSkipCmpStaticScale = 1;
    }
    if (mode == SMapShadows::Directional) moving.EnableLightPos = false;
    if (mode == SMapShadows::Large) SetTexelCount(scenery, 4096);
    // Must follow the last change of both switches. `Directional` at high quality turns both off,
    // and with them the whole group; in the other modes, `EnableLightPos` keeps it on.
    moving.GroupFlags.Enable = moving.EnableLightDir || moving.EnableLightPos;
    // Needed although SetTexelCount may have marked the group: that happens only for a new size,
    // while biases and flags have changed here, too.
    scenery.MarkDirty();
}

void RenewSceneryShadows(const CHmsViewport* viewport)
{
    if (const auto groups = GetShadowGroups(viewport); groups.size() > 1) groups[1]->MarkDirty();
}

void ConfigureMenuShadowGroups(CHmsViewport& viewport)
{
    constexpr u32 kCount = 3, kLargeMB = 150;
    if (!viewport.Config) viewport.SetConfig(new CHmsConfig);
    // The count is only raised. A viewport that has more than three groups keeps them, and those
    // after the third are not touched.
    if (viewport.Config->ShadowGroups.size() < kCount) viewport.Config->SetShadowGroupCount(kCount);
    // Fetched after the count is set, because a new count may move the list to which the span
    // points.
    const auto groups = GetShadowGroups(&viewport);
    // Sets what all three groups have in common. `Enable` is not part of it, so each group must
    // set it afterwards.
    const auto setUp = [](CHmsShadowGroup& group, u32 texelCount, float softSize, float slope, bool isOfScenery) {
        group.GroupFlags.DepthNeed32b = false;
        group.GroupFlags.NeedSelfShadow = group.GroupFlags.IsStatic = group.GroupFlags.ForceWorldAlign =
            group.GroupFlags.ShadowInShader = isOfScenery;
        group.SoftSizeInW = { softSize, softSize };
        group.ShadeSlope = slope;
        SetTexelCount(group, texelCount);
        group.MarkDirty();
    };
    setUp(*groups[0], 512, 0.05f, 0.5f, false);
    groups[0]->GroupFlags.Enable = groups[0]->GroupFlags.ForceShadowMask = true;
    groups[0]->LocalIntensity = 0.25f;
    groups[0]->DepthBiasConst = 1;
    setUp(*groups[1], GraphicsAdapter.VideoMemoryMB > kLargeMB ? 4096 : 2048, 1, 0, true);
    groups[1]->GroupFlags.Enable = viewport.GetDeviceSettings().RenderShadows >= SHmsDeviceSettings::EShadows::Depth;
    setUp(*groups[2], 64, 1, 0, false);
    groups[2]->GroupFlags.Enable = groups[2]->GroupFlags.ForceShadowMask = true;
    groups[2]->GroupFlags.MaskBlurTexelCount = 7;
}

// Gives the object a shadow group of its own. Objects from an earlier call are used again, so this
// may be repeated when the quality changes.
static void SetUpOwnShadow(CHmsItem& item, bool isCharacter, u32 quality)
{
    // The index is the quality. At quality 1, a vehicle gets 256 texels and its shadow fades
    // between 50 and 60, that of a character between 20 and 30.
    const struct {
        u32 TexelCount, Blur;
        float Start, End, CharacterStart, CharacterEnd;
    } qualities[] = { { 128, 7, 20, 30, 10, 15 }, { 256, 5, 50, 60, 20, 30 }, { 512, 5, 100, 110, 40, 50 } };
    if (!item.ItemShadow) item.ItemShadow = new CHmsItemShadow;
    CHmsItemShadow& shadow = *item.ItemShadow;
    if (!shadow.GroupOverride) shadow.GroupOverride = new CHmsShadowGroup;
    CHmsShadowGroup& group = *shadow.GroupOverride;
    // A higher quality than the table has leaves size, blur and fading as they are. The volume
    // below is set in any case.
    if (quality < std::size(qualities)) {
        const auto& chosen = qualities[quality];
        SetTexelCount(group, chosen.TexelCount);
        group.GroupFlags.MaskBlurTexelCount = chosen.Blur;
        shadow.FallOffStart = isCharacter ? chosen.CharacterStart : chosen.Start;
        shadow.FallOffEnd = isCharacter ? chosen.CharacterEnd : chosen.End;
    }
    shadow.VolumeMaxZ = isCharacter ? 15 : 30;
    // Has to come after the table, whose blur it overrides on devices below level 2.
    if (SPlugDeviceLevel::GetCurrent().Major < 2) group.GroupFlags.MaskBlurTexelCount = 0;
}

void SetupItemShadows(const CHmsViewport* viewport, CSceneMobil& movingObject, u32 quality)
{
    // Masks with one bit per group: 1 is group 0, 3 is groups 0 and 1, and 6 is groups 1 and 2.
    constexpr u32 kMoving = 1, kMovingAndScenery = 3, kReceived = 6;
    CHmsItem& item = *movingObject.Item;
    // Without groups, the object gets no shadow of its own, but what it receives and its flags are
    // still set.
    if (!GetShadowGroups(viewport).empty()) {
        item.SetCastShadowGroups(s_HasSimpleShadows ? kMoving : kMovingAndScenery);
        SetUpOwnShadow(item, movingObject.IsKindOf(ClassIdOf<CSceneToyCharacter>), quality);
    }
    item.SetRecvShadowGroups(kReceived);
    item.SetVIdFlags(WithVId(item.VIdFlags, kVIdVehicle, true));
}
