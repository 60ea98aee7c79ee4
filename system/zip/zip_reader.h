#pragma once

#include "core/budgeted_buffer.h"

#include <optional>

// Reads a zip archive, which may follow other data in its stream. Archives come from strangers, so an archive is
// refused as a whole if an entry leads out of the archive's folder, or if the content unpacks to more than GetZipBudget
// allows.
class CZipReader {
public:
    static constexpr u32 kMaxEntries = 0xFFFF;
    static constexpr u64 kMaxEntrySize = kMaxBlockSize, kMaxTotalSize = 0x80000000; // limits of sizes after unpacking

    struct SEntry {
        CFastStringInt Path; // the path of the file from the top folder of the archive
        u32 Size;
        u64 DirectoryRecordOffset,
            DirectoryRecordIndex; // offset of the entry's directory record in the archive, and index of this record
    };

    // Returns null, and logs the reason, if the archive is refused.
    static std::shared_ptr<CZipReader> Open(std::unique_ptr<CClassicBuffer> stream);
    ~CZipReader();

    // Returns the files, ordered by path. A file is left out if no file can have its name here, or if an earlier file
    // of the archive has the same path.
    const std::vector<SEntry>& GetEntries() const { return m_Entries; }
    std::optional<std::vector<u8>> Unpack(const SEntry& entry); // returns nothing if the entry is damaged
    std::vector<u8> UnpackStart(const SEntry& entry, u32 size); // returns fewer bytes if the entry is short or damaged
    // Returns the unpacked bytes as a stream, or null if the entry is damaged. The memory for what is loaded from the
    // stream counts against the archive's budget.
    std::unique_ptr<CClassicBuffer> OpenEntry(const SEntry& entry);

private:
    CZipReader() = default;
    CFastString ReadDirectory(); // returns what is wrong with the archive, if anything

    std::unique_ptr<CClassicBuffer> m_Stream;
    void* m_Zip = nullptr;
    std::vector<SEntry> m_Entries;
    // Limits the memory for the content. An archive inside another archive uses a part of the outer one's budget. Any
    // other archive has a budget of its own.
    std::shared_ptr<CFileBudget> m_Budget;
};

// Returns the name of an entry as a path of the engine. The path is empty for a folder, a device, or a name that no
// file can have. Returns nothing if the name is absolute, has a ':' or leads upwards.
std::optional<CFastStringInt> ZipEntryPath(std::u16string_view name);
