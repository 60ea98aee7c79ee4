#pragma once

#include "importer/import_run.h"

// Where artists keep the sources of items, below the user's folder: next to "Blocks", which holds the items.
inline constexpr const char16_t* kWorkFolder = u"WorkBlocks\\";

// Makes the item of a source that the path names within that folder. The message says what came of it.
bool ImportObject(std::u16string_view path, CImportRun& run, CFastStringInt* message);
