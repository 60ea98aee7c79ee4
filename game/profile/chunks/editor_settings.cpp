/*
 * Keeps one record for each plug-in name, which SetPlugin replaces or adds, and archives these
 * together with the editor's own settings.
 */
#include "game/profile/chunks/editor_settings.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_EditorSettings) = {
    .ClassId = 0x03163000,
    .Factory = MwNew<CGamePlayerProfileChunk_EditorSettings>,
    .Members = {
        FIELD(EditorSettingsName),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.EditorSettingsName, it.ReopensPlugins);
            DoList(archive, it.m_Plugins, 20);
        })},
    },
};

void CGamePlayerProfileChunk_EditorSettings::SPlugin::Archive(CClassicArchive& archive)
{
    DoFields(archive, Name, WasLoaded, WindowPosition);
}

// Names must match exactly, including case. The result points into m_Plugins, so it is valid only
// until SetPlugin adds an entry or the chunk is read again.
const CGamePlayerProfileChunk_EditorSettings::SPlugin*
CGamePlayerProfileChunk_EditorSettings::FindPlugin(std::u16string_view name) const
{
    const auto found = std::ranges::find(m_Plugins, name, &SPlugin::Name);
    return found == m_Plugins.end() ? nullptr : &*found;
}

void CGamePlayerProfileChunk_EditorSettings::SetPlugin(const SPlugin& plugin)
{
    // Replacing the whole record in place keeps names unique, which FindPlugin relies on because
    // it returns the first match.
    const auto found = std::ranges::find(m_Plugins, plugin.Name, &SPlugin::Name);
    if (found == m_Plugins.end())
        m_Plugins.push_back(plugin);
    else
        *found = plugin;
}
