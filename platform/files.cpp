#include "platform/files.h"

#include "platform/exit_cleanup.h"
#include "platform/file_times.h"
#include "platform/folder_names.h"
#include "platform/read_errors.h"
#include "platform/text.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <exception>
#include <filesystem>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

#include <dirent.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr s64 kUnixEpoch = 11644473600; // 1970 in seconds since 1601
constexpr u64 kTicksPerSecond = 10000000;
constexpr const char* kTemporary = "Fbx"; // how the names of unfinished files begin

u64 ToFileTime(s64 seconds, s64 nanoseconds)
{
    return u64(seconds + kUnixEpoch) * kTicksPerSecond + u64(nanoseconds / 100);
}
u64 ToFileTime(const timespec& time) { return ToFileTime(time.tv_sec, time.tv_nsec); }

using CFolderHandle = std::unique_ptr<DIR, decltype([](DIR* folder) { closedir(folder); })>;

bool Exists(const std::string& path)
{
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

bool IsReadOnly(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && !(status.st_mode & S_IWUSR);
}

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// Calls `make` with a free name that begins with `path`, and adds the rest of the name to `path`. Returns what `make`
// returns: -1 if it fails.
template <class Make> int MakeNumbered(std::string& path, Make make)
{
    static u32 s_Number = u32(getpid()) << 8;
    for (;;) {
        char rest[16];
        std::snprintf(rest, sizeof rest, "%X.tmp", ++s_Number);
        const std::string name = path + rest;
        const int result = make(name.c_str());
        if (result < 0 && errno == EEXIST) continue;
        path = name;
        return result;
    }
}

int CreateNumbered(std::string& path, mode_t mode = 0666)
{
    return MakeNumbered(path,
                        [mode](const char* name) { return open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode); });
}

// The files that are being written under temporary names. `Naming` is locked while a file gets or loses such a name, so
// that InstallSignalCleanup does not end the program in between.
struct SUnfinished {
    std::mutex Naming;
    std::set<std::string> Paths;
};
SUnfinished& GetUnfinished()
{
    static SUnfinished& s_Unfinished = *new SUnfinished; // never destroyed, because it is needed until the program ends
    return s_Unfinished;
}

int CreateUnfinished(std::string& path, mode_t mode = 0666)
{
    const std::lock_guard lock(GetUnfinished().Naming);
    const int file = CreateNumbered(path, mode);
    if (file >= 0) GetUnfinished().Paths.insert(path);
    return file;
}

constexpr const char16_t* kReadOnly = u"The file is read-only";

// Returns why the last call of the operating system has failed.
SResult GetFailure(int error = errno)
{
    if (error == EISDIR) return { u"There is a folder in place of the file" };
    return { FromHostText(std::strerror(error)).value_or(u"Unknown error") };
}

// Gives a file its own name in place of the temporary one, or deletes it if it was not `written` whole. A whole file
// that cannot get its own name keeps the temporary one.
SResult Finish(const std::string& path, const std::string& target, SResult written)
{
    if (!written)
        unlink(path.c_str());
    else if (rename(path.c_str(), target.c_str()) != 0)
        written = GetFailure();
    GetUnfinished().Paths.erase(path);
    return written;
}

std::string DescriptorPath(int file) { return "/proc/self/fd/" + std::to_string(file); }

// Creates a file without a name, of which nothing stays if the program is killed. Not every file system has such files.
int CreateNameless(const std::string& folder, mode_t mode)
{
    const int file = open(folder.empty() ? "." : folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode);
    if (file < 0 || Exists(DescriptorPath(file))) return file;
    close(file); // without /proc, the file could not get a name later
    return -1;
}

bool GiveName(int file, std::string& path)
{
    return MakeNumbered(path, [from = DescriptorPath(file)](const char* name) {
               return linkat(AT_FDCWD, from.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW);
           }) == 0;
}

// Returns false, and sets errno to EACCES, if the folder lets this user replace only their own files, and the file
// belongs to somebody else. The folder for temporary files is such a folder.
bool MayReplace(const std::string& folder, const struct stat& file)
{
    struct stat status;
    const uid_t me = geteuid();
    const bool mayNot = stat(folder.empty() ? "." : folder.c_str(), &status) == 0 && status.st_mode & S_ISVTX &&
                        me != 0 && me != file.st_uid && me != status.st_uid;
    if (mayNot) errno = EACCES;
    return !mayNot;
}

// Returns what a link leads to, whether or not that exists.
std::string BehindLinks(std::string path)
{
    std::error_code error;
    for (std::filesystem::path target; !(target = std::filesystem::read_symlink(path, error)).empty();)
        path = (std::filesystem::path(path).parent_path() / target).string();
    return path;
}

// Returns true if the error means that there is no such file, for example because its name is too long for the disk.
bool IsGone(int error) { return error == ENOENT || error == ENOTDIR || error == ENAMETOOLONG; }

// Finds the file that a path means. Each name is looked for as it is written, then without regard to upper and lower
// case. Names that are missing stay as they are written.
std::string Resolve(const std::string& path)
{
    if (path.empty() || Exists(path) || errno != ENOENT) return path;
    const size_t end = path.find_last_not_of('/') + 1, start = path.rfind('/', end - 1) + 1;
    const std::string name = path.substr(start, end - start), rest = path.substr(end);
    const std::string written = path.substr(0, start), folder = Resolve(written);
    if (folder != written && Exists(folder + name)) return folder + name + rest;
    const std::string found = FindNoCase(folder, name);
    return folder + (found.empty() ? name : found) + rest;
}

std::string WrittenPath(std::u16string_view path)
{
    if (path.find_first_of(std::u16string_view(u":\0", 2)) != path.npos) return {};
    std::string host = ToHostText(path);
    std::ranges::replace(host, '\\', '/');
    return host;
}

// Calls `ask` with the path as it is written, because most files have exactly this name. Only if there is no such file,
// calls `ask` again with the path that Resolve finds. Returns 0 or the error.
template <class Ask> int AskHost(std::u16string_view path, Ask ask)
{
    const std::string written = WrittenPath(path);
    const int error = ask(written.c_str()) == 0 ? 0 : errno;
    if (error != ENOENT) return error;
    const std::string own = Resolve(written);
    return own == written ? ENOENT : ask(own.c_str()) == 0 ? 0 : errno;
}

// Returns true if `path` names `folder`, or leads through it.
bool IsOnTheWay(const struct stat& folder, std::string path)
{
    for (; !path.empty(); path.resize(path.find_last_of('/', path.size() - 2) + 1)) {
        struct stat parent;
        if (stat(path.c_str(), &parent) == 0 && parent.st_dev == folder.st_dev && parent.st_ino == folder.st_ino)
            return true;
        if (path == "/") break;
    }
    return false;
}

} // namespace

std::string HostPath(std::u16string_view path) { return Resolve(WrittenPath(path)); }

u64 CurrentFileTime()
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return ToFileTime(now);
}

SFileStatus GetFileStatus(std::u16string_view path)
{
    struct statx host;
    const int error = AskHost(
        path, [&](const char* name) { return statx(AT_FDCWD, name, 0, STATX_BASIC_STATS | STATX_BTIME, &host); });
    if (error != 0) return { .Kind = IsGone(error) ? SFileStatus::Missing : SFileStatus::Unreadable };
    SFileStatus status;
    status.Kind = S_ISDIR(host.stx_mode) ? SFileStatus::Folder : SFileStatus::File;
    status.IsReadOnly = !(host.stx_mode & S_IWUSR);
    status.Size = host.stx_size;
    status.LastWriteTime = ToFileTime(host.stx_mtime.tv_sec, host.stx_mtime.tv_nsec);
    status.CreationTime =
        host.stx_mask & STATX_BTIME ? ToFileTime(host.stx_btime.tv_sec, host.stx_btime.tv_nsec) : status.LastWriteTime;
    return status;
}

u64 GetFileChangeTime(std::u16string_view path)
{
    struct stat host;
    if (AskHost(path, [&](const char* name) { return stat(name, &host); }) != 0) return ~0ull;
    return std::max(ToFileTime(host.st_mtim), ToFileTime(host.st_ctim));
}

u64 GetFileUseTime(std::u16string_view path)
{
    struct stat host;
    if (AskHost(path, [&](const char* name) { return stat(name, &host); }) != 0) return ~0ull;
    const u64 written = ToFileTime(host.st_mtim);
    // Ignores a write time that lies in the future.
    return std::max(written <= CurrentFileTime() ? written : 0, ToFileTime(host.st_atim));
}

bool HasChangedSince(std::u16string_view path, std::u16string_view other)
{
    struct stat file, since;
    if (stat(HostPath(path).c_str(), &file) != 0 || stat(HostPath(other).c_str(), &since) != 0) return false;
    return ToFileTime(file.st_ctim) > ToFileTime(since.st_mtim);
}

std::optional<std::vector<SFileEntry>> ReadFolder(std::u16string_view folder, std::u16string_view pattern,
                                                  std::vector<std::string>* unnameable)
{
    std::string path = folder.empty() ? "." : HostPath(folder);
    const CFolderHandle handle(opendir(path.c_str()));
    if (!handle) return {};
    if (!path.ends_with('/')) path += '/';
    if (pattern == u"*.*") pattern = u"*";
    const std::u16string key = GetNameKey(pattern);

    std::vector<SFileEntry> entries;
    for (;;) {
        errno = 0;
        const dirent* entry = readdir(handle.get());
        if (!entry && errno != 0) return {};
        if (!entry) break;
        const std::string_view hostName = entry->d_name;
        std::optional<std::u16string> name = FromHostFileName(hostName);
        if (name && folder.size() + name->size() > kMaxPath) name.reset();
        if (!name && unnameable) unnameable->emplace_back(hostName);
        if (hostName == "." || hostName == ".." || !name ||
            !MatchPattern<std::u16string_view>(GetNameKey(*name), key, std::equal_to()))
            continue;
        struct stat status;
        const bool isLink = entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN;
        if (fstatat(dirfd(handle.get()), entry->d_name, &status, 0) != 0) continue;
        if (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode)) continue;
        if (isLink && S_ISDIR(status.st_mode) && IsOnTheWay(status, path)) continue;
        entries.push_back({ std::move(*name), S_ISDIR(status.st_mode), !(status.st_mode & S_IWUSR), u64(status.st_size),
                            ToFileTime(status.st_mtim) });
    }

    std::ranges::sort(entries, [pattern](const SFileEntry& a, const SFileEntry& b) {
        const int order = CompareNoCase(a.Name, b.Name);
        return order != 0 ? order < 0 : std::pair(a.Name != pattern, a.Name) < std::pair(b.Name != pattern, b.Name);
    });
    std::vector<SFileEntry> seen;
    for (SFileEntry& entry : entries)
        if (!seen.empty() && EqualsNoCase(seen.back().Name, entry.Name))
            seen.back().CaseDuplicate = std::move(entry.Name);
        else
            seen.push_back(std::move(entry));
    return seen;
}

bool HasEntries(std::u16string_view folder)
{
    std::error_code error;
    return !std::filesystem::is_empty(HostPath(folder), error) && !(error && IsGone(error.value()));
}

static bool IsSameFile(const std::filesystem::path& a, const std::filesystem::path& b)
{
    if (a == b) return true;
    std::error_code error;
    const bool exists = std::filesystem::exists(a, error);
    if (exists != std::filesystem::exists(b, error)) return false;
    if (exists && std::filesystem::is_directory(a, error)) return std::filesystem::equivalent(a, b, error);
    // HostPath spells existing names as on the disk. So two existing names that differ only in case belong to two
    // files.
    const std::string name = a.filename(), other = b.filename();
    const bool isSameName = name == other || (!exists && EqualsNoCase(FromHostText(name).value_or(u""),
                                                                      FromHostText(other).value_or(u"/")));
    return isSameName && IsSameFile(a.parent_path(), b.parent_path());
}

bool IsSameFile(std::u16string_view a, std::u16string_view b)
{
    const auto place = [](std::u16string_view path) {
        std::string host = HostPath(path);
        while (host.size() > 1 && host.ends_with('/')) host.pop_back();
        std::error_code error;
        return std::filesystem::absolute(host, error);
    };
    return IsSameFile(place(a), place(b));
}

bool LeadsIntoFolder(std::u16string_view path, std::u16string_view folder)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical(HostPath(path), error),
                                outer = error ? real : std::filesystem::canonical(HostPath(folder), error);
    return !error && std::ranges::mismatch(outer, real).in1 == outer.end();
}

bool HasHardLinkIn(std::u16string_view path, std::u16string_view folder)
{
    struct stat file, other;
    if (stat(HostPath(path).c_str(), &file) != 0 || !S_ISREG(file.st_mode) || file.st_nlink < 2) return false;
    std::error_code error;
    std::filesystem::recursive_directory_iterator it(HostPath(folder), error);
    for (; !error && it != std::filesystem::recursive_directory_iterator(); it.increment(error))
        if (stat(it->path().c_str(), &other) == 0 && other.st_ino == file.st_ino && other.st_dev == file.st_dev)
            return true;
    return false;
}

SResult CreateFolder(std::u16string_view path)
{
    const std::string host = HostPath(path);
    if (mkdir(host.c_str(), 0777) == 0) return {};
    SResult failure = errno == EEXIST ? SResult{ u"There is a file in place of the folder" } : GetFailure();
    struct stat status;
    return stat(host.c_str(), &status) == 0 && S_ISDIR(status.st_mode) ? SResult() : failure;
}

bool RemoveFolder(std::u16string_view path, bool withContent)
{
    std::string host = HostPath(path);
    while (host.ends_with('/')) host.pop_back(); // with a '/' behind it, a link would stand for what it leads to
    if (host.empty() || host == "." || host == ".." || host.ends_with("/.") || host.ends_with("/..")) return false;
    if (!withContent) return rmdir(host.c_str()) == 0;
    std::error_code error;
    return std::filesystem::remove_all(host, error) > 0 && !error;
}

bool RemoveFile(std::u16string_view path) { return unlink(HostPath(path).c_str()) == 0; }

SResult RenameFile(std::u16string_view source, std::u16string_view target, bool replace)
{
    const std::string from = HostPath(source), to = HostPath(target);
    if (IsReadOnly(to)) return { kReadOnly };
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), replace ? 0 : RENAME_NOREPLACE) == 0) return {};
    // Copies the file if the target is on another disk (EXDEV), or in a network folder without RENAME_NOREPLACE
    // (EINVAL).
    if (errno != EXDEV && errno != EINVAL) return GetFailure();
    SResult copied = CopyFile(source, target, replace);
    return copied && !RemoveFile(source) ? GetFailure() : copied;
}

static SResult CopyContent(std::u16string_view source, std::u16string_view target)
{
    CHostFile from, to;
    if (!from.Open(source, CHostFile::Reads)) return from.Close();
    to.Open(target, CHostFile::Replaces);
    std::vector<u8> piece(1 << 20);
    for (u64 at = 0, size = from.GetSize(); to.IsOpen() && at < size;) {
        const u32 count = from.Read(piece.data(), u32(piece.size()), at);
        if (count == 0) to.DiscardWrites();
        if (count == 0 || to.Write(piece.data(), count, at) != count) break;
        at += count;
    }
    return to.Close();
}

SResult CopyFile(std::u16string_view source, std::u16string_view target, bool replace)
{
    const std::string from = HostPath(source), to = HostPath(target);
    if (IsReadOnly(to)) return { kReadOnly };
    if (!replace && Exists(to)) return GetFailure(EEXIST);
    std::string copy = FolderOf(to) + kTemporary;
    const int file = CreateUnfinished(copy);
    if (file < 0) return GetFailure();
    close(file);
    std::error_code error;
    std::filesystem::copy_file(from, copy, std::filesystem::copy_options::overwrite_existing, error);
    if (!error) std::filesystem::last_write_time(copy, std::filesystem::last_write_time(from, error), error);
    SResult copied;
    {
        const std::lock_guard lock(GetUnfinished().Naming);
        copied = Finish(copy, to, error ? GetFailure(error.value()) : SResult());
        if (!copied) unlink(copy.c_str()); // a copy that could not get its name can go, because the source still exists
    }
    // On a disk of another system, such as NTFS, all files may belong to root, and everybody may write to them. Only
    // root can set their rights and times, so the copy gets the content only.
    return error == std::errc::operation_not_permitted ? CopyContent(source, target) : copied;
}

bool SetReadOnly(std::u16string_view path, bool isReadOnly)
{
    const std::string host = HostPath(path);
    struct stat status;
    if (stat(host.c_str(), &status) != 0) return false;
    const mode_t mode = status.st_mode & 07777;
    return chmod(host.c_str(), isReadOnly ? mode & ~0222u : mode | S_IWUSR) == 0;
}

bool MakePrivate(std::u16string_view path)
{
    const int file = open(HostPath(path).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    return file >= 0 && (fchmod(file, 0600) == 0) & (close(file) == 0);
}

bool SetLastWriteTime(std::u16string_view path, u64 time)
{
    const timespec times[] = { { 0, UTIME_OMIT },
                               { s64(time / kTicksPerSecond) - kUnixEpoch, s64(time % kTicksPerSecond) * 100 } };
    return utimensat(AT_FDCWD, HostPath(path).c_str(), times, 0) == 0;
}

std::u16string CreateTemporaryFile(std::u16string_view folder, std::string_view prefix)
{
    std::string path = HostPath(folder);
    const size_t folderSize = path.size();
    path += prefix;
    const int file = CreateNumbered(path);
    if (file < 0) return {};
    close(file);
    return std::u16string(folder) + *FromHostText(std::string_view(path).substr(folderSize));
}

bool CHostFile::Open(std::u16string_view path, EMode mode)
{
    Close();
    m_ExceptionsAtOpen = std::uncaught_exceptions();
    m_Result = OpenNow(HostPath(path), mode);
    return IsOpen();
}

SResult CHostFile::OpenNow(std::string host, EMode mode)
{
    if (host.empty()) return { u"This system has no such path" }; // for example, the path has a drive letter
    struct stat old = {};
    if (mode == Reads) {
        m_File = open(host.c_str(), O_RDONLY | O_CLOEXEC);
        if (!IsOpen()) return GetFailure();
        if (fstat(m_File, &old) != 0 || !S_ISDIR(old.st_mode)) return {};
        close(std::exchange(m_File, -1));
        return GetFailure(EISDIR);
    }
    if (IsReadOnly(host)) return { kReadOnly };
    m_File = open(host.c_str(), O_WRONLY | O_CLOEXEC | (mode == Appends ? O_CREAT : 0), 0666);
    if (mode == Appends) return IsOpen() ? SResult() : GetFailure();

    // The new content goes into a file of its own until it is complete. A link stays: the file behind it is replaced.
    const bool exists = IsOpen();
    if (!exists && errno != ENOENT) return GetFailure();
    if (exists && fstat(m_File, &old) == 0 && !S_ISREG(old.st_mode)) return {}; // a device is written to directly
    host = BehindLinks(host);
    const std::string folder = FolderOf(host);
    const mode_t rights = exists ? 0600 : 0666; // until it gets the rights of the old file, only this user may open it
    const int former = std::exchange(m_File, -1);
    if (!exists || MayReplace(folder, old)) m_File = CreateNameless(folder, rights);
    if (!IsOpen() && errno != EACCES) m_File = CreateUnfinished(m_Temporary = folder + kTemporary, rights);
    if (!IsOpen()) {
        m_Temporary.clear();
        const bool isForbidden = errno == EACCES;
        SResult failure = GetFailure();
        if (!exists) return failure;
        // The folder allows no new file, or this user may not replace the old one. So the old one is overwritten.
        if (isForbidden && ftruncate(former, 0) == 0) {
            m_File = former;
            return {};
        }
        close(former);
        return failure;
    }
    if (exists) {
        close(former);
        // Keeps the user and the group of the old file if possible. Only a super user can give a file to another user,
        // but every user can give it to a group that they are in.
        [[maybe_unused]] const bool isShared =
            fchown(m_File, old.st_uid, old.st_gid) == 0 || fchown(m_File, uid_t(-1), old.st_gid) == 0;
        fchmod(m_File, old.st_mode & 07777);
    }
    m_Target = std::move(host);
    return {};
}

static thread_local u32 t_ReadErrorCount = 0;

u32 GetThreadReadErrorCount() { return t_ReadErrorCount; }

u32 CHostFile::Read(void* data, u32 size, u64 position)
{
    ssize_t done;
    do done = pread(m_File, data, size, off_t(position));
    while (done < 0 && errno == EINTR);
    t_ReadErrorCount += done < 0;
    return u32(std::max<ssize_t>(done, 0));
}

u32 CHostFile::Write(const void* data, u32 size, u64 position)
{
    u32 written = 0;
    while (written < size) {
        const ssize_t done =
            pwrite(m_File, static_cast<const char*>(data) + written, size - written, off_t(position + written));
        if (done > 0)
            written += u32(done);
        else if (done == 0 || errno != EINTR)
            break;
    }
    Check(written == size);
    return written;
}

u64 CHostFile::GetSize() const
{
    struct stat status;
    return fstat(m_File, &status) == 0 ? u64(status.st_size) : 0;
}

bool CHostFile::Flush() { return fsync(m_File) == 0; }

// Keeps the reason if the last call of the operating system has failed, and none has before.
void CHostFile::Check(bool isDone)
{
    if (!isDone && m_Result) m_Result = GetFailure();
}

void CHostFile::DiscardWrites(std::u16string_view why)
{
    if (m_Result) m_Result.Why = why;
}

SResult CHostFile::Close()
{
    if (!IsOpen()) return std::exchange(m_Result, {});
    const std::string target = std::exchange(m_Target, {});
    std::string temporary = std::exchange(m_Temporary, {});
    if (target.empty()) {
        Check(close(std::exchange(m_File, -1)) == 0);
        return std::exchange(m_Result, {});
    }
    // If an exception has ended the function that writes the file, the data is incomplete, and Close fails.
    if (std::uncaught_exceptions() > m_ExceptionsAtOpen) DiscardWrites();
    // The new content is on the disk before the old one goes, so that a power cut leaves one of them. For a new file,
    // it is enough to start writing now, because the disk gets its name some seconds later.
    if (m_Result && Exists(target))
        Check(fdatasync(m_File) == 0);
    else if (m_Result)
        sync_file_range(m_File, 0, 0, SYNC_FILE_RANGE_WRITE);

    const std::lock_guard lock(GetUnfinished().Naming);
    if (m_Result && temporary.empty()) Check(GiveName(m_File, temporary = FolderOf(target) + kTemporary));
    Check(close(std::exchange(m_File, -1)) == 0);
    return Finish(temporary, target, std::exchange(m_Result, {}));
}

void InstallSignalCleanup()
{
    sigset_t endings;
    sigemptyset(&endings);
    for (const int signal : { SIGINT, SIGTERM, SIGHUP }) {
        struct sigaction current;
        if (sigaction(signal, nullptr, &current) == 0 && current.sa_handler == SIG_DFL) sigaddset(&endings, signal);
    }
    // Threads that start later inherit the blocked signals, so only the thread below gets these signals.
    pthread_sigmask(SIG_BLOCK, &endings, nullptr);
    try {
        std::thread([endings] {
            int signal;
            if (sigwait(&endings, &signal) != 0) return;
            const std::lock_guard lock(GetUnfinished().Naming);
            for (const std::string& path : GetUnfinished().Paths) unlink(path.c_str());
            pthread_sigmask(SIG_UNBLOCK, &endings, nullptr);
            raise(signal);
        }).detach();
    } catch (const std::system_error&) {
        pthread_sigmask(SIG_UNBLOCK, &endings, nullptr);
    }
}
