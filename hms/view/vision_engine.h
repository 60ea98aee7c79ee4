#pragma once

#include "core/engine.h"
#include "hms/view/viewport.h"

// Owns the viewports of a renderer. A program with a renderer registers this engine before it creates scenes, and adds
// the viewports. Scenes find them by GetVisionViewport(). The program also has to set CGameApp::Viewport for the game.
class CVisionEngine : public CMwEngine {
public:
    CVisionEngine() : CMwEngine(0x0C) {}
    void Shutdown() override { Viewports.clear(); }

    std::vector<CMwNodRef<CHmsViewport>> Viewports;
};
