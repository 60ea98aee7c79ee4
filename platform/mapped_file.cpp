/*
 * Maps files for reading and keeps all non-empty ones in a linked list, so that a SIGBUS handler
 * can tell whether a failed access fell into one of them. Open adds a file to the list and the
 * destructor takes it out; the handler is installed while the list has entries. When it puts zeros
 * in place of lost pages, it also sets the flag that HasChanged reads.
 */
#include "platform/mapped_file.h"

#include "platform/files.h"

#include <atomic>
#include <mutex>

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// Puts zeros in place of the pages of a mapped file that cannot be read, such as when another program has cut the file.
// The signal SIGBUS is the only way to learn of such pages.
struct SMissingPages {
    // Held by Open and the destructor while they change the list or the handler. OnSignal does not
    // take it, as the interrupted thread might hold it already.
    static inline std::mutex s_Mutex;
    static inline std::atomic<CHostMappedFile*> s_First = nullptr;
    static inline struct sigaction s_Former;

    static void OnSignal(int, siginfo_t* info, void*)
    {
        char* const place = static_cast<char*>(info->si_addr);
        for (CHostMappedFile* file = s_First; file; file = file->m_Next) {
            char* const end = file->m_Data + file->m_Size;
            if (place < file->m_Data || place >= end) continue;
            // Rounds down to the start of the page, because MAP_FIXED needs an aligned address:
            // with pages of 4096 bytes, 10000 becomes 8192. All from there to the end of the file
            // turns into zeros, and the interrupted read then runs again and succeeds.
            char* const page = place - reinterpret_cast<uintptr_t>(place) % size_t(getpagesize());
            file->m_LacksPages = true;
            constexpr int kZeros = MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED;
            if (mmap(page, size_t(end - page), PROT_READ, kZeros, -1, 0) == MAP_FAILED) break;
            return;
        }
        sigaction(SIGBUS, &s_Former, nullptr); // the signal comes again, and goes to the handler from before WatchFor
    }
    static void WatchFor()
    {
        struct sigaction action = {};
        action.sa_sigaction = OnSignal;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        sigaction(SIGBUS, &action, &s_Former);
    }
};

static u64 WriteTimeOf(const struct stat& status)
{
    return u64(status.st_mtim.tv_sec) * 1000000000 + u64(status.st_mtim.tv_nsec);
}

bool CHostMappedFile::Open(std::u16string_view path)
{
    m_File = open(HostPath(path).c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status;
    if (m_File < 0 || fstat(m_File, &status) != 0 || !S_ISREG(status.st_mode)) return false;
    m_WriteTime = WriteTimeOf(status);
    const size_t size = size_t(status.st_size);
    // An empty file cannot be mapped. It counts as open, with no bytes and no place in the list.
    if (size == 0) return true;
    void* const data = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, m_File, 0);
    if (data == MAP_FAILED) return false;
    madvise(data, size, MADV_SEQUENTIAL);
    m_Data = static_cast<char*>(data);
    m_Size = size;
    // The file enters the list only after its data and size are set, because the handler may look
    // at them from then on.
    const std::lock_guard lock(SMissingPages::s_Mutex);
    if (!SMissingPages::s_First) SMissingPages::WatchFor();
    m_Next = SMissingPages::s_First;
    SMissingPages::s_First = this;
    return true;
}

bool CHostMappedFile::HasChanged() const
{
    struct stat status;
    // Asks the open descriptor rather than the path, which is why m_File stays open after the
    // mapping.
    return m_LacksPages || fstat(m_File, &status) != 0 || size_t(status.st_size) != m_Size ||
           WriteTimeOf(status) != m_WriteTime;
}

CHostMappedFile::~CHostMappedFile()
{
    if (m_File >= 0) close(m_File);
    if (!m_Data) return;
    const std::lock_guard lock(SMissingPages::s_Mutex);
    if (SMissingPages::s_First == this)
        SMissingPages::s_First = m_Next;
    else
        for (CHostMappedFile* file = SMissingPages::s_First; file; file = file->m_Next)
            if (file->m_Next == this) file->m_Next = m_Next;
    if (!SMissingPages::s_First) sigaction(SIGBUS, &SMissingPages::s_Former, nullptr);
    // Comes after the removal from the list, so that the handler never matches an address against
    // a range that is already unmapped.
    munmap(m_Data, m_Size);
}
