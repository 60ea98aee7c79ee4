#pragma once

#include "core/engine.h"
#include "system/fid_nod_ref.h"

class CPlugEngine : public CMwEngine {
public:
    static constexpr u8 kId = 0x09;
    CPlugEngine() : CMwEngine(kId) {}

    void OnRegistered() override;

    // Null unless the program's engine names a file for it.
    static CMwNod* GetDefaultIcon();
    static CPlugResource* GetResource();
    // The font that the resources name, or else the engine's own.
    static CMwNodRef<CPlugFont> LoadDefaultFont();

    static inline bool s_NoGraphics = false; // a server: it does not keep what only shows

    FidNodRef<CMwNod> DefaultIcon; // shown where a picture is missing
    FidNodRef<CPlugResource> Resource;
};
