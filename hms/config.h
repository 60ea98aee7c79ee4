#pragma once

#include "core/buffer.h"
#include "hms/shadow_group.h"

// How viewports run, and the groups of shadows that they draw.
class CHmsConfig : public CMwNod {
    MW_CLASS(CHmsConfig, CMwNod)

    void OnCreate() override; // creates one small shadow group
    void SetShadowGroupCount(u32 count);

    bool FreezeViewportRun = false;
    u32 ViewportRunFrameCount = 0, ViewportRunFrameRemaining = 0;
    CFastArray<CMwNodRef<CHmsShadowGroup>> ShadowGroups;
};
