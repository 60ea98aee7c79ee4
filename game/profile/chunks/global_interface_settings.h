#pragma once

#include "core/gm/gm.h"
#include "game/profile/chunk.h"

// Named values for all titles together. Files hold them, but no code uses them.
class CGamePlayerProfileChunk_GlobalInterfaceSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_GlobalInterfaceSettings, CGamePlayerProfileChunk)

    struct SEntry {
        CFastString Name;
        GmVec3 Value;
        void Archive(CClassicArchive& archive);
    };
    std::vector<SEntry> Entries;

protected:
    bool ArchiveLegacy(CClassicArchive&) override { return true; }

private:
    void ReadOldNames(CClassicArchive& archive);
    void ArchiveEntries(CClassicArchive& archive);
};
