#pragma once

#include "core/text/text.h"

// An update puts the new version of a file beside the old one: "Game.exe.ref" becomes "Game.exe" at the next start. If
// it is empty, the old file is removed.
CFastStringInt RefFileName(std::u16string_view explicitName, std::u16string_view target);
// Installs the new version of `target`, if there is one. Its ".ref" file is then removed, unless it is a program or
// `keepRef` is set. With `force`, it is installed even if it is older.
bool InstallRefFile(std::u16string_view target, bool keepRef, std::u16string_view explicitName = {},
                    bool force = false);
