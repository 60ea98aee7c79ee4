#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CGameCtnApp;

// Functions for scripts such as game modes and map types. `context` is the kind of a script, and names a folder in
// "Scripts\", such as "Modes". The script itself is named by a path, which is looked up in these folders, one after the
// other: the root folder of the user and of the data, "Scripts\", the context's folder, and the title's folder in the
// context's folder.

struct SScriptFolders {
    CFastStringInt OfContext, OfTitleInContext; // below "Scripts\"
};
SScriptFolders GetScriptSearchFolders(const CGameCtnApp& app, std::u16string_view context);

// FindScriptFile and LoadScriptFile return null if there is no such script.
CSystemFid* FindScriptFile(const CGameCtnApp& app, std::u16string_view context, std::u16string_view name);
CMwNodRef<CPlugFileTextScript> LoadScriptFile(const CGameCtnApp& app, std::u16string_view context,
                                              std::u16string_view name);
// Returns the path of a script without its ending, relative to the folder of the context if the script lies there, or
// else to "Scripts\". If the script lies outside of "Scripts\", the path is `name`. Returns nothing if there is no such
// script, or if `mustBeOfTitle` is set and the script is not in the title's folder.
std::optional<CFastStringInt> GetScriptRelativeName(const CGameCtnApp& app, std::u16string_view context,
                                                    std::u16string_view name, bool mustBeOfTitle);
// Lists the scripts in the folder `context` of "Scripts\", and in the title's folder in there. Leaves out all other
// folders below `context`.
std::vector<CMwNodRef<CPlugFileTextScript>> ListScriptsOfContext(const CGameCtnApp& app, std::u16string_view context);
