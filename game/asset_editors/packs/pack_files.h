#pragma once

#include "plug/container/file_pack.h"

#include <functional>
#include <map>
#include <unordered_map>

// Of what is in it: "GT-1.2" of "GT-1.2.zip", "GT-1.2.Map.Kvz" and "GT-1.2.Skin.Pack.Kvz".
CFastStringInt GetOwnName(const CSystemFid& file);

std::map<CFastStringInt, CSystemFid*> ListFilesOf(CPlugFilePack& pack); // by their names in it, as long as that lives

// Exists as long as this does, in the user's folder for such files.
class CPassingFile {
public:
    explicit CPassingFile(std::u16string_view name);
    CPassingFile(const CPassingFile&) = delete;
    ~CPassingFile() { File->DeleteOnDisk(true); }

    const CMwNodRef<CSystemFid> File;
};

// Files under the names that they will have in a pack.
class CPackFiles {
public:
    CPackFiles() = default;
    CPackFiles(const CPackFiles&) = delete;

    // An archive is packed anew, or its files stand in the pack by themselves. False when it cannot be read.
    bool Add(CSystemFid& file, const CFastStringInt& name, bool opensArchives);
    bool AddContent(std::span<const u8> content, const CFastStringInt& name); // false: the disk is full
    bool IsEmpty() const { return m_Files.empty(); }
    // Lists the names of the files that would be lost if these files replaced the former pack: each is missing here, or
    // is another one here and older than the pack.
    std::vector<CFastStringInt> ListLosses(CSystemFid& former) const;

    using FIsWanted = std::function<bool(const CSystemFid& file)>;
    bool Write(CPlugFileFidContainer& pack, CSystemFid& target, const FIsWanted& isWanted = {}) const;

private:
    static constexpr u64 kNow = ~u64(0);
    void AddAsItIs(CSystemFid& file, const CFastStringInt& name, u64 date = kNow);
    bool AddFilesOf(CSystemFid& archive, u32 depth, u64 date = kNow);

    struct SFile {
        CMwNodRef<CSystemFid> Source;
        CFastStringInt Name;
        u64 Date; // when the file that it is made of was last written; 0 if that is in a pack
    };
    std::vector<SFile> m_Files;
    std::unordered_map<std::u16string, size_t> m_Places;      // by their names
    std::vector<CMwNodRef<CPlugFileFidContainer>> m_Archives; // their files are read when the pack is written
    std::vector<std::unique_ptr<CPassingFile>> m_Made;
};
