/*
 * Looks up a script by name among the user's files and hands back its text together with its file.
 */
#include "game/script_text.h"

#include "game/user_folders.h"
#include "plug/file/file_text_script.h"
#include "script/compilation.h"
#include "system/archive_nod.h"
#include "system/paths.h"

bool FindScriptText(const CFastStringInt& name, SScriptSource* source)
{
    if (!StringIntEndsWithNoCase(name, ".Script.txt")) return false;
    CSystemFid* const file = UserFolders().FindFid(kScriptsFolder, PathSanitize(name, kPathSeparators));
    // A missing file and one that does not load both end as null, and leave `source` untouched.
    const auto script = file ? LoadNodRefFromFid<CPlugFileTextScript>(*file) : nullptr;
    if (!script) return false;
    *source = { script->Text, file };
    return true;
}
