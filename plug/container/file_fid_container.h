#pragma once

#include "plug/file/file.h"
#include "system/fid_container.h"

#include <unordered_set>

// A file that contains a folder of files. Once the container is loaded, the files in it can be installed into the file
// tree. A new container can be written, too.
class CPlugFileFidContainer : public CPlugFile, public CSystemFidContainer {
    MW_CLASS(CPlugFileFidContainer, CPlugFile)

    // Keeps the file open, because entries are unpacked only when they are read.
    bool LoadFromFid(CSystemFid& fid) override;
    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    CSystemFid* GetContainerFid() const override { return Fid; }

    // Writing a container: call OpenForWriting, add the files, then call CloseWriting, which reads them. Adding a file
    // fails if the container has a file of this name already, or if the name is not allowed in a container.
    SResult OpenForWriting(CSystemFid& target, CSystemFids* entryRoot = nullptr);
    bool AddFile(CSystemFid& source, std::u16string_view name); // compresses files, but not .jpg, .zip and the like
    // names the entry by the file's path below the `entryRoot` of OpenForWriting
    bool AddEntry(CSystemFid& fid, bool compress);
    // Writes the container over the target. If that fails, the old file stays, unless this user may only overwrite it.
    SResult CloseWriting();

protected:
    // Reads what precedes the zip archive in this kind of file, then opens the archive.
    virtual bool OpenContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name) = 0;
    virtual bool WriteContainer(CClassicBuffer& file, std::span<const u8> archive) = 0;

private:
    struct SNewEntry {
        CMwNodRef<CSystemFid> Source;
        CFastStringInt Path;
        bool IsCompressed;
    };
    bool Add(CSystemFid& source, std::u16string_view name, bool compress);
    static bool MakeArchive(std::span<const SNewEntry> entries, std::vector<u8>* archive);

    CMwNodRef<CSystemFid> m_Target;
    CMwNodRef<CSystemFids> m_EntryRoot;
    std::vector<SNewEntry> m_NewEntries;
    std::unordered_set<CFastStringInt> m_NewNames; // case-folded paths of m_NewEntries, to find names that are taken
};
