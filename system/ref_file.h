#pragma once

#include "core/text/text.h"

// Returns the name of the file in which an update brings the new version of `target`: `explicitName`, or if that is
// empty, "Game.exe.ref" for "Game.exe".
CFastStringInt RefFileName(std::u16string_view explicitName, std::u16string_view target);
// Puts the new version of `target` in its place, if there is one. An older one only counts with `evenIfOlder`, and an
// empty one deletes `target`. The file that brought the new version is then removed, unless it is a program or a
// library, or `keepRef` is set. Returns false only if a file could not be changed.
bool InstallRefFile(std::u16string_view target, bool keepRef, std::u16string_view explicitName = {},
                    bool evenIfOlder = false);
