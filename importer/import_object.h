#pragma once

#include "importer/import_run.h"

// Where artists keep the sources of items, below the user's folder: next to "Blocks", which holds the items.
inline constexpr const char16_t* kItemSourcesFolder = u"WorkBlocks\\";

// Makes an item of the source that `pathInItemSources` names within kItemSourcesFolder. `item` gets the path of the
// item's file in the user's folder.
SResult ImportObject(std::u16string_view pathInItemSources, CImportRun& run, CFastStringInt* item);
