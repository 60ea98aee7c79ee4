#pragma once

#include "hms/item.h"

// What a car's or a character's visual wants of the item that shows it. The player's settings have the last word.
struct SSceneVisItemFlags {
    bool IsVisible = true, HasOcclusion = false, HasShadow = false;
    bool IsLocalPlayer = false;
    bool HoldsCamera = false; // which looks out of it: so it is hidden, whatever else

    struct SShadowCounts {
        u8 LocalPlayer, Others; // textures into which the item casts its shadow
    };
    void ApplyToItem(CHmsItem& item, SShadowCounts counts, const CSystemConfig& config) const;
    void ApplyToItem(CHmsItem& item, const CHmsMgrVisDyna& visuals) const; // as everything is set now
};
