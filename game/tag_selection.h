#pragma once

#include "core/buffer.h"
#include "core/text/text.h"

class CClassicArchive;

// The tags that a player has, and those of them that are shown.
struct SPlayerTagSelection {
    struct SEntry {
        CFastString Name;
        bool Flag = false;
        bool operator==(const SEntry&) const = default;
    };

    void Archive(CClassicArchive& archive);
    bool operator==(const SPlayerTagSelection&) const = default;

    std::vector<SEntry> Entries;
    std::vector<u32> Shown; // the indices in `Entries` of the shown tags, in the order of display
};
