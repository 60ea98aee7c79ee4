/*
 * Carries the display flags of a car or character over to its item, within the limits of the
 * player's settings. The second overload gathers the shadow counts and the settings for the first;
 * without a CSystemConfig instance, it leaves the item unchanged.
 */
#include "scene/vis_item_flags.h"

#include "hms/mgr_vis_dyna.h"
#include "system/config/config.h"

void SSceneVisItemFlags::ApplyToItem(CHmsItem& item, SShadowTexCounts counts, const CSystemConfig& config) const
{
    item.SetIsVisible(IsVisible && !IsCameraInside);
    // This reads the visibility back from the item, so it has to come after SetIsVisible.
    item.Flags.LightLensFlareEnable = item.Groups.IsVisible;
    const u32 count = IsLocalPlayer ? counts.LocalPlayer : counts.Others;
    item.SetShadowTexCast(HasShadow && config.PlayerShadowFor(IsLocalPlayer) ? count : 0, HasShadow);
    item.Flags.CanFakeShadow = HasFakeShadow && config.PlayerOcclusionFor(IsLocalPlayer);
}

void SSceneVisItemFlags::ApplyToItem(CHmsItem& item, const CHmsMgrVisDyna& visuals) const
{
    const auto& counts = visuals.OwnAndOthersShadowTexCounts;
    if (const CSystemConfig* config = CSystemConfig::s_Instance) ApplyToItem(item, { counts[0], counts[1] }, *config);
}
