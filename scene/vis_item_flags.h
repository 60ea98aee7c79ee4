#pragma once

#include "hms/item.h"

// How the item of a car or a character is to be shown. The player's settings can still switch off shadows and
// occlusion.
struct SSceneVisItemFlags {
    bool IsVisible = true, HasOcclusion = false, HasShadow = false;
    bool IsLocalPlayer = false;
    // True while a camera looks out of the item. The item is then hidden, even if IsVisible is set.
    bool HoldsCamera = false;

    struct SShadowCounts {
        u8 LocalPlayer, Others; // into how many textures an item casts its shadow if IsLocalPlayer is set, or if not
    };
    void ApplyToItem(CHmsItem& item, SShadowCounts counts, const CSystemConfig& config) const;
    void ApplyToItem(CHmsItem& item, const CHmsMgrVisDyna& visuals) const; // takes the shadow counts from `visuals`
};
