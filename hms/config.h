#pragma once

#include "core/buffer.h"
#include "hms/shadow_group.h"

// Settings for viewports: whether they draw any frames, and how they draw each group of shadows.
class CHmsConfig : public CMwNod {
    MW_CLASS(CHmsConfig, CMwNod)

    void OnCreate() override; // creates one small shadow group
    void SetShadowGroupCount(u32 count);

    bool FreezeViewportRun = false;
    u32 ViewportRunFrameCount = 0, ViewportRunFrameRemaining = 0;
    CFastArray<CMwNodRef<CHmsShadowGroup>> ShadowGroups;
};
