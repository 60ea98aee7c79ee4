#pragma once

#include "hms/item.h"

// How the item of a car or a character is to be shown. The player's settings can still switch off shadows and
// occlusion.
struct SSceneVisItemFlags {
    bool IsVisible = true, HasFakeShadow = false, HasShadow = false;
    bool IsLocalPlayer = false;
    // True if there is only one screen, and it shows the view out of the item, such as that of a driver. The item is
    // then hidden, even if IsVisible is set.
    bool IsCameraInside = false;

    struct SShadowTexCounts {
        // the number of textures into which an item casts its shadow: with IsLocalPlayer, and without it
        u8 LocalPlayer, Others;
    };
    void ApplyToItem(CHmsItem& item, SShadowTexCounts counts, const CSystemConfig& config) const;
    // Takes the number of shadow textures from `visuals`, and the settings of the player from CSystemConfig.
    void ApplyToItem(CHmsItem& item, const CHmsMgrVisDyna& visuals) const;
};
