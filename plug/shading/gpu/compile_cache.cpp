/*
 * Reads and writes a cache of compiled programs. Chunks 0 to 6 are only read, while chunks 7 and 8
 * are also saved and between them hold the whole cache. The chunks with programs all go through
 * ArchivePrograms, whose form says which fields are present.
 */
#include "plug/shading/gpu/compile_cache.h"

#include "core/archive_fields.h"
#include "system/engine.h"

// clang-format off
MW_CLASS_TABLE(CPlugGpuCompileCache) = {
    .ClassId = 0x09053000,
    .Factory = MwNew<CPlugGpuCompileCache>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& cache, CClassicArchive& archive) { DoFields(archive, cache.Key1, cache.Key2); }},
        {0x001, kReadOnly, [](Self& cache, CClassicArchive& archive) {
            // The temporary string takes up a second text that these files hold between Name and
            // Header3, and its content is dropped.
            DoFields(archive, cache.Name, CFastString(), cache.Header3);
        }},
        {0x002, kReadOnly, [](Self& cache, CClassicArchive& archive) { cache.ArchivePrograms(archive, kFirst); }},
        {0x003, kReadOnly, [](Self& cache, CClassicArchive& archive) { DoFields(archive, cache.Header1); }},
        {0x004, kReadOnly, [](Self& cache, CClassicArchive& archive) {
            DoFields(archive, cache.Header1, cache.Header2);
        }},
        {0x005, kReadOnly, [](Self& cache, CClassicArchive& archive) { cache.ArchivePrograms(archive, kWithSources); }},
        {0x006, kReadOnly, [](Self& cache, CClassicArchive& archive) { cache.ArchivePrograms(archive, kWithW8); }},
        {0x007, kSaved, [](Self& cache, CClassicArchive& archive) {
            // Versions continue the list of forms: 0 gives kWithW8, 1 gives kSourcesByName and 2
            // gives kWithW0. The enumerators must keep their order for this sum.
            u32 version = 2;
            if (CheckChunkVersion(archive, &version)) cache.ArchivePrograms(archive, EForm(kWithW8 + version));
        }},
        {0x008, kSaved, [](Self& cache, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, cache.Header1, cache.Header2, cache.Key1, cache.Key2, cache.Name, cache.Header3);
            archive.DoArray(&cache.Words);
        }},
    },
};
// clang-format on

// Reads or writes a reference to a file as the file's full path, because the file need not exist any more.
static void DoFidByName(CClassicArchive& archive, CMwNodRef<CSystemFid>& fid)
{
    CFastStringInt name = fid ? fid->GetMaster().GetFullFileName() : u"";
    archive.DoStringInt(&name);
    // An empty name stands for no file, so `fid` stays as it was, as it does when there is no
    // engine to look the path up.
    if (!archive.IsWriting && !name.empty() && CSystemEngine::s_Instance)
        fid = CSystemEngine::s_Instance->CreateFidByPath(name);
}

void CPlugGpuCompileCache::ArchivePrograms(CClassicArchive& archive, EForm form)
{
    // Five numbers are the smallest entry, that of kFirst: four for W1To4 and one for W7.
    archive.DoCount(&Entries, 5 * sizeof(u32));
    for (SEntry& entry : Entries) {
        DoFields(archive, entry.W1To4);
        if (form >= kWithSources) DoFields(archive, entry.W5, entry.W6);
        DoFields(archive, entry.W7);
        if (form >= kWithW8) DoFields(archive, entry.W8);
        // Stored last although it is the first member, because it joined the layout last.
        if (form >= kWithW0) DoFields(archive, entry.W0);
    }
    archive.DoCount(&Defines, 2 * sizeof(u32));
    for (SGpuDefine& define : Defines) DoFields(archive, define.Name, define.Value);
    archive.DoArray(&Code);
    // The oldest form ends here, and Sources is left as it was.
    if (form < kWithSources) return;

    // The least a source takes is one number, a reference or the length of an empty name, and its
    // stamp of eight bytes.
    archive.DoCount(&Sources, sizeof(u32) + sizeof(u64));
    for (SSource& source : Sources) {
        if (form >= kSourcesByName)
            DoFidByName(archive, source.Fid);
        else
            archive.DoFid(&source.Fid);
        DoFields(archive, source.Stamp);
    }
}

void CPlugGpuCompileCache::CollectDependencies(const CSystemFidParameters&, CSystemFidParameters&,
                                               std::vector<SFidDependency>& files)
{
    // Sources whose file is unknown have a null Fid and are left out.
    for (const SSource& source : Sources)
        if (source.Fid) files.push_back({ source.Fid });
}
