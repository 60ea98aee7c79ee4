#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// Scripts that modes, plug-ins and pages call by a short name. The name is a path, which is looked up in these folders,
// one after the other: the root folder of the user and of the data, "Scripts\", the folder of the context in there,
// such as "Scripts\Modes\", and the folder of the title in that one.

struct SScriptFolders {
    CFastStringInt OfContext, OfTitle; // below "Scripts\"
};
SScriptFolders GetScriptSearchFolders(const CGameCtnApp& app, std::u16string_view context);

// These functions return null if there is no such script.
CSystemFid* FindScriptFile(const CGameCtnApp& app, std::u16string_view context, std::u16string_view name);
CMwNodRef<CPlugFileTextScript> LoadScriptFile(const CGameCtnApp& app, std::u16string_view context,
                                              std::u16string_view name);
// Returns the name of a script as seen from the folder of the context, or else from "Scripts\". Returns nothing if
// there is no such script, or if it must be of the title and is not.
std::optional<CFastStringInt> GetScriptRelativeName(const CGameCtnApp& app, std::u16string_view context,
                                                    std::u16string_view name, bool mustBeOfTitle);
// Lists the scripts in the folder `context` of "Scripts\", and in the title's folder in there. Leaves out all other
// folders below `context`.
std::vector<CMwNodRef<CPlugFileTextScript>> ListScriptsOfContext(const CGameCtnApp& app, std::u16string_view context);
