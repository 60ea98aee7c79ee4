#pragma once

#include "platform/result.h"
#include "platform/types.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The files of the operating system, which is called the host here. The functions take the engine's paths: names are
// separated by '\' or '/', and their case does not matter. A name that exists as written wins over one in another case.

// Returns the host's path of a file, for libraries that open files themselves, and for messages. Returns an empty text
// if `path` has a ':', as behind a drive letter.
std::string HostPath(std::u16string_view path);

// The longest path that is safe to use. The engine cuts many longer ones, and a path that was cut names another file.
inline constexpr size_t kMaxPath = 258;

u64 CurrentFileTime();

struct SFileStatus {
    enum EKind : u8 { Missing, Unreadable, File, Folder } Kind = Missing;
    bool IsReadOnly = false; // true if the owner's write bit is not set, also for a super user
    u64 Size = 0;
    u64 LastWriteTime = 0, CreationTime = 0; // file times: 100 ns since 1601, UTC
};
SFileStatus GetFileStatus(std::u16string_view path);

struct SFileEntry {
    std::u16string Name;
    bool IsFolder;
    bool IsReadOnly;
    u64 Size;
    u64 LastWriteTime;
    // The name of an entry that is not listed, because it differs from `Name` only in case. Empty if there is none.
    std::u16string CaseDuplicate = {};
};
// Lists the files and folders in a folder, sorted without regard to case. Leaves out names that no path of the engine
// can hold, all but one of several names that differ only in case, and links to a folder that the path itself leads
// through. Returns nothing if reading fails. `unnameable` receives the names that no path can hold, whatever the
// pattern.
std::optional<std::vector<SFileEntry>> ReadFolder(std::u16string_view folder, std::u16string_view pattern = u"*",
                                                  std::vector<std::string>* unnameable = nullptr);

bool HasEntries(std::u16string_view folder); // also true if the folder exists, but cannot be read

// Returns true if both paths lead to the same file or folder, whether or not it exists. A link to a file counts as a
// file of its own.
bool IsSameFile(std::u16string_view a, std::u16string_view b);
// Returns true if `path` leads to `folder`, or to something below it. Links in both paths are followed.
bool LeadsIntoFolder(std::u16string_view path, std::u16string_view folder);
// Returns true if the file has several names (hard links), and one of them lies in the folder or below it.
bool HasHardLinkIn(std::u16string_view path, std::u16string_view folder);

SResult CreateFolder(std::u16string_view path); // also succeeds if the folder exists already
bool RemoveFolder(std::u16string_view path, bool withContent);
bool RemoveFile(std::u16string_view path);
SResult RenameFile(std::u16string_view source, std::u16string_view target, bool replace);
// the copy gets the source's write time
SResult CopyFile(std::u16string_view source, std::u16string_view target, bool replace);
bool SetReadOnly(std::u16string_view path, bool isReadOnly);
bool MakePrivate(std::u16string_view path); // only the owner may read and write the file; creates a missing one
bool SetLastWriteTime(std::u16string_view path, u64 time);

// Creates an empty file whose name is `prefix`, a hexadecimal number and ".tmp". Returns its path, or an empty text if
// that fails.
std::u16string CreateTemporaryFile(std::u16string_view folder, std::string_view prefix);

// An open file, read or written at given places.
class CHostFile {
public:
    enum EMode {
        Reads,
        Appends, // keeps what the file holds
        // The file keeps its old content until a successful Close. Only if this user may not replace it, Open empties
        // it.
        Replaces,
    };

    CHostFile() = default;
    CHostFile(const CHostFile&) = delete;
    CHostFile& operator=(const CHostFile&) = delete;
    ~CHostFile() { Close(); }

    bool Open(std::u16string_view path, EMode mode);
    bool IsOpen() const { return m_File >= 0; }
    u32 Read(void* data, u32 size, u64 position);
    u32 Write(const void* data, u32 size, u64 position);
    u64 GetSize() const;
    bool Flush(); // returns when the disk holds the data
    // makes Close fail; with `Replaces`, the old file then stays, unless Open has emptied it
    void DiscardWrites(std::u16string_view why = u"The data is incomplete");
    // Fails if the file could not be opened, or if anything that was written may be missing. A file that was to be
    // replaced then keeps its old content, unless Open has emptied it.
    SResult Close();

private:
    SResult OpenNow(std::string host, EMode mode);
    void Check(bool isDone);

    int m_File = -1;
    SResult m_Result; // the first failure since Open was called
    int m_ExceptionsAtOpen = 0;
    std::string m_Target, m_Temporary;
};
