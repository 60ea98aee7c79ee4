#pragma once

#include "core/engine.h"
#include "system/fid_nod_ref.h"

class CPlugEngine : public CMwEngine {
public:
    static constexpr u8 kId = 0x09;
    CPlugEngine() : CMwEngine(kId) {}

    void OnRegistered() override;

    // Returns null unless `DefaultSpritePicture` has been set.
    static CMwNod* GetDefaultSpritePicture();
    // Returns null unless `StartUpPicture` has been set.
    static CPlugFileImg* GetStartUpPicture();
    static CPlugResource* GetResource();
    // Loads the font that the resources name as `EditFont_Default`, or the engine's own font if the resources name
    // none.
    static CMwNodRef<CPlugFont> LoadDefaultFont();

    static inline bool s_IsDedicatedServer = false; // makes the program a dedicated server, which shows nothing

    FidNodRef<CMwNod> DefaultSpritePicture; // shown by sprites that have no picture
    FidNodRef<CPlugFileImg> StartUpPicture; // shown behind the page of the menus that is open while the game starts
    FidNodRef<CPlugResource> Resource;
};
