#pragma once

#include "plug/file/file.h"
#include "system/fid_container.h"

#include <unordered_set>

// A file that holds a folder of files. Loaded, it can be installed into the file tree; a new one can be written.
class CPlugFileFidContainer : public CPlugFile, public CSystemFidContainer {
    MW_CLASS(CPlugFileFidContainer, CPlugFile)

    bool LoadFromFid(CSystemFid& fid) override; // keeps the file open, and unpacks what is asked for
    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    CSystemFid* GetContainerFid() const override { return Fid; }

    // Files are named while they are added, and read when the container is closed. Adding fails for a name that is
    // taken or that reading would not accept.
    bool OpenForWriting(CSystemFid& target, CSystemFids* temporaryFolder = nullptr);
    bool AddFile(CSystemFid& source, std::u16string_view name); // compressed unless its kind is so already
    bool AddEntry(CSystemFid& fid, bool compress);              // named by its path below the temporary folder
    bool CloseWriting();                                        // false leaves the old file

protected:
    // Reads what stands before the zip archive, then opens that.
    virtual bool ReadContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name) = 0;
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
    CMwNodRef<CSystemFids> m_TemporaryFolder;
    std::vector<SNewEntry> m_NewEntries;
    std::unordered_set<CFastStringInt> m_NewNames; // theirs, in one case
};
