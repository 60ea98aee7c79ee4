#pragma once

#include "core/gm/gm.h"
#include "game/profile/chunk.h"

// Which plug-ins of the map editor were open, and where.
class CGamePlayerProfileChunk_EditorSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_EditorSettings, CGamePlayerProfileChunk)

    struct SPlugin {
        CFastStringInt Name; // the name of the plug-in's file
        bool WasLoaded = false;
        GmVec3 WindowPosition;
        void Archive(CClassicArchive& archive);
    };

    const SPlugin* FindPlugin(std::u16string_view name) const;
    void SetPlugin(const SPlugin& plugin);

    CFastString EditorSettingsName;
    bool ReopensPlugins = true;

private:
    std::vector<SPlugin> m_Plugins;
};
