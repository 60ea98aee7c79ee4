#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// Scripts that modes, plug-ins and pages name in short: as seen from the whole folder of the user or of the data, from
// "Scripts\", from the folder of their context there, or from that of the title in it.

struct SScriptFolders {
    CFastStringInt OfContext, OfTitle; // below "Scripts\"
};
SScriptFolders GetScriptSearchFolders(const CGameCtnApp& app, std::u16string_view context);

// Null for none.
CSystemFid* FindScriptFile(const CGameCtnApp& app, std::u16string_view context, std::u16string_view name);
CMwNodRef<CPlugFileTextScript> LoadScriptFile(const CGameCtnApp& app, std::u16string_view context,
                                              std::u16string_view name);
// The shortest name that leads there. Nothing for one that is not there, or not of the title.
std::optional<CFastStringInt> GetScriptRelativeName(const CGameCtnApp& app, std::u16string_view context,
                                                    std::u16string_view name, bool mustBeOfTitle);
// Those of the context and of its title, not of the folders below.
std::vector<CMwNodRef<CPlugFileTextScript>> ListScriptsOfContext(const CGameCtnApp& app, std::u16string_view context);
