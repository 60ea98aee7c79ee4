/*
 * Builds the libraries that need no registration, and finds them by their exact names.
 */
#include "script/library.h"

#include <algorithm>
#include <cmath>

static CScriptLibraryDefined MakeMathLib()
{
    CScriptLibraryDefined library{ "MathLib" };
    library.Add("Sin", [](float angle) { return std::sin(angle); });
    return library;
}

const CScriptLibraryDefined* FindCommonScriptLibrary(std::string_view name)
{
    // Built once, at the first call, so the returned pointers stay valid until the program exits.
    static const CScriptLibraryDefined s_Libraries[] = { MakeMathLib(), { "TextLib" } };
    const auto found = std::ranges::find(s_Libraries, name, &CScriptLibraryDefined::Name);
    return found == std::end(s_Libraries) ? nullptr : found;
}
