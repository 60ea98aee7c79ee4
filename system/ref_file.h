#pragma once

#include "core/text/text.h"

// An update lays a new version of a file beside it: "Game.exe.ref" becomes "Game.exe" at the next start, and an
// empty one removes it.
CFastStringInt RefFileName(std::u16string_view explicitName, std::u16string_view target);
// Programs are copied and keep theirs. With force the times do not matter.
bool InstallRefFile(std::u16string_view target, bool keepRef, std::u16string_view explicitName = {},
                    bool force = false);
