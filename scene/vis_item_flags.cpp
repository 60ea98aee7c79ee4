#include "scene/vis_item_flags.h"

#include "system/config/config.h"

void SSceneVisItemFlags::ApplyToItem(CHmsItem& item, SShadowCounts counts, const CSystemConfig& config) const
{
    item.SetIsVisible(IsVisible);
    item.Flags.LightLensFlareEnable = IsVisible;
    const u32 count = IsLocalPlayer ? counts.LocalPlayer : counts.Others;
    item.SetShadowTexCast(HasShadow && config.PlayerShadowFor(IsLocalPlayer) ? count : 0, HasShadow);
    item.Flags.CanFakeShadow = HasOcclusion && config.PlayerOcclusionFor(IsLocalPlayer);
}
