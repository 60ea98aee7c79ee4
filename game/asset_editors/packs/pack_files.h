#pragma once

#include "plug/container/file_pack.h"

#include <functional>
#include <map>
#include <unordered_map>

// Returns the files of the pack by their names in the pack. The files are valid as long as `pack` exists.
std::map<CFastStringInt, CSystemFid*> InstallAndListFiles(CPlugFilePack& pack);

// A temporary file in the user's folder, which is deleted with this object.
class CTemporaryFile {
public:
    explicit CTemporaryFile(std::u16string_view name);
    CTemporaryFile(const CTemporaryFile&) = delete;
    ~CTemporaryFile() { File->DeleteOnDisk(true); }

    const CMwNodRef<CSystemFid> File;
};

// Files under the names that they will have in a pack.
class CPackFiles {
public:
    CPackFiles() = default;
    CPackFiles(const CPackFiles&) = delete;

    // Adds a file. A ZIP archive is packed anew. With `opensArchives`, the files of any archive or pack are added one
    // by one instead. Returns false if the file cannot be read.
    bool Add(CSystemFid& file, const CFastStringInt& name, bool opensArchives);
    // Adds a file with this content. Returns false if the temporary file for it cannot be written.
    bool AddContent(std::span<const u8> content, const CFastStringInt& name);
    bool IsEmpty() const { return m_Files.empty(); }
    // Returns the names of the files in the pack `former` that would be lost if a pack of these files replaced it. A
    // file is lost if no file here has its name, or if the one here has other content and may be older.
    std::vector<CFastStringInt> ListMissingOrOutdated(CSystemFid& former) const;

    using FIsWanted = std::function<bool(const CSystemFid& file)>;
    SResult Write(CPlugFileFidContainer& pack, CSystemFid& target, const FIsWanted& isWanted = {}) const;

private:
    static constexpr u64 kLatestDate = ~u64(0);
    void AddFile(CSystemFid& file, const CFastStringInt& name, u64 lastWritten = kLatestDate);
    bool AddFilesOf(CSystemFid& archive, u32 depth, u64 lastWritten = kLatestDate);

    struct SFile {
        CMwNodRef<CSystemFid> Source;
        CFastStringInt Name;
        // When the file given to `Add` was last written. 0: the file lies in a pack. kLatestDate: AddContent has made
        // the file.
        u64 LastWritten;
    };
    std::vector<SFile> m_Files;
    std::unordered_map<std::u16string, size_t> m_Places;      // indices in `m_Files`, by the FoldCase of the name
    std::vector<CMwNodRef<CPlugFileFidContainer>> m_Archives; // kept until `Write` has read their files
    std::vector<std::unique_ptr<CTemporaryFile>> m_TemporaryFiles;
};
