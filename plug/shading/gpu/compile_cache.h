#pragma once

#include "plug/shading/gpu/file_gpu.h"

#include <array>

// Compiled programs with the files and defines that they came from, so that a renderer need not compile them again.
// Only the renderer knows the meaning of members such as Key1 and W5.
class CPlugGpuCompileCache : public CPlug {
    MW_CLASS(CPlugGpuCompileCache, CPlug)

    struct SEntry {
        u32 W0 = 0;
        std::array<u32, 4> W1To4{};
        u32 W5 = 0, W6 = 0;
        bool W7 = false;
        u32 W8 = 0;
    };
    struct SSource {
        CMwNodRef<CSystemFid> Fid;
        u64 Stamp = 0;
    };

    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    u32 Header1 = 13, Header2 = 0;
    u64 Key1 = ~0ull, Key2 = 0;
    CFastString Name;
    u32 Header3 = 0xFFFFFFFF;
    CFastBuffer<u32> Words;
    CFastBuffer<SEntry> Entries;
    CFastBuffer<SGpuDefine> Defines;
    CFastBuffer<u8> Code;
    CFastBuffer<SSource> Sources;

private:
    // the forms in which files hold the programs, the oldest first
    enum EForm { kFirst, kWithSources, kWithW8, kSourcesByName, kWithW0 };
    void ArchivePrograms(CClassicArchive& archive, EForm form);
};
