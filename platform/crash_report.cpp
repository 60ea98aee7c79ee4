#include "platform/crash_report.h"

#include "platform/types.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <ucontext.h>
#include <unistd.h>

extern "C" const char __executable_start, etext; // NOLINT: the linker defines them, at both ends of the program's code

namespace {

constexpr struct {
    int Number;
    const char* Name;
} kSignals[] = {
    { SIGSEGV, "Segmentation fault" }, { SIGBUS, "Bus error" }, { SIGFPE, "Arithmetic error" },
    { SIGILL, "Illegal instruction" }, { SIGABRT, "Aborted" },
};

// Texts that are prepared beforehand, because a crashed program may not allocate any more.
std::string s_CrashFile, s_Launcher, s_CrashArgument, s_ProgramArgument;
size_t s_PlaceAt = 0; // where in the name `s_CrashFile` the place of the crash is written, as digits
const CCrashNote* s_InnermostNote = nullptr;
char s_Kept[0x10000];
size_t s_KeptSize = 0; // how many bytes were ever written to `s_Kept`, which holds the latest of them

void Write(int file, std::string_view text) { (void)!write(file, text.data(), text.size()); }

void WriteHex(char* out, u64 value, int digits)
{
    for (int i = digits; i-- != 0; value >>= 4) out[i] = "0123456789ABCDEF"[value & 15];
}

bool IsInProgram(const void* address) { return address >= &__executable_start && address < &etext; }

// The calls that led to the crash. The calls of the report itself are left out if the place of the crash is found among
// all calls.
struct SCalls {
    explicit SCalls(const void* crashed)
    {
        const int count = backtrace(All, std::size(All));
        First = std::find(All, All + count, crashed);
        if (First == All + count) First = All;
        Count = int(All + count - First);
    }
    // Returns the last place in the program's own code before the crash, counted from the beginning of the program, so
    // that the same crash gives the same file name. Returns 0 if there is none.
    u64 Place() const
    {
        const auto place = std::find_if(First, First + Count, IsInProgram);
        return place == First + Count ? 0 : u64(static_cast<const char*>(*place) - &__executable_start);
    }
    void* All[64];
    void** First;
    int Count;
};

void WriteNotes(int file, const CCrashNote* note)
{
    if (!note) return;
    WriteNotes(file, note->Outer);
    Write(file, "\t");
    Write(file, note->Work);
    Write(file, "\r\n");
}

void WriteReport(int file, const char* signalName, const void* address, const SCalls& calls)
{
    char digits[] = "0x0000000000000000";
    WriteHex(digits + 2, reinterpret_cast<u64>(address), 16);
    for (std::string_view text :
         { std::string_view("--- Crash: "), std::string_view(signalName), std::string_view(" at address "),
           std::string_view(digits), std::string_view("\r\n") })
        Write(file, text);
    if (s_InnermostNote) {
        Write(file, "Crash while ");
        Write(file, s_InnermostNote->Work);
        Write(file, "\r\nLoading callstack:\r\n");
        WriteNotes(file, s_InnermostNote);
    }
    backtrace_symbols_fd(calls.First, calls.Count, file);
}

void WriteKeptLog(int file)
{
    const size_t at = s_KeptSize % sizeof s_Kept;
    if (s_KeptSize > sizeof s_Kept) Write(file, { s_Kept + at, sizeof s_Kept - at });
    Write(file, { s_Kept, at });
}

void LeaveText(const std::string& path, const std::string& text)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (file < 0) return;
    Write(file, text);
    close(file);
}

// Ends the process by `signal`, once the signal handler that calls this has returned.
void DieOf(int signal)
{
    ::signal(signal, SIG_DFL);
    raise(signal);
}

void OnCrash(int signal, siginfo_t* info, void* context)
{
    static std::atomic<pid_t> s_Reporter = 0;
    if (pid_t reporter = 0; !s_Reporter.compare_exchange_strong(reporter, gettid())) {
        while (reporter != gettid()) pause(); // another thread is writing the report, and then ends the process
        return DieOf(signal);                 // the report itself crashed
    }
    const auto crashed = std::bit_cast<const void*>(static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_RIP]);
    const SCalls calls(crashed);
    const char* const name = std::ranges::find(kSignals, signal, [](const auto& row) { return row.Number; })->Name;

    WriteReport(STDERR_FILENO, name, info->si_addr, calls);
    if (s_InnermostNote && !s_InnermostNote->FileToWrite.empty())
        LeaveText(s_InnermostNote->FileToWrite, s_InnermostNote->TextToWrite);
    WriteHex(s_CrashFile.data() + s_PlaceAt, calls.Place(), 8);
    const int file = open(s_CrashFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (file >= 0) {
        WriteReport(file, name, info->si_addr, calls);
        Write(file, "\r\n");
        WriteKeptLog(file);
        close(file);
        std::ranges::copy(s_CrashFile, s_CrashArgument.end() - std::ptrdiff_t(s_CrashFile.size()));
        if (access(s_Launcher.c_str(), X_OK) == 0 && fork() == 0) {
            execl(s_Launcher.c_str(), s_Launcher.c_str(), s_CrashArgument.c_str(), s_ProgramArgument.c_str(), nullptr);
            _exit(1);
        }
    }
    DieOf(signal);
}

constexpr size_t kStackSize = 0x10000;

// Lets signal handlers of this thread run on the stack in `memory`, or on the usual one if it is null.
void UseStack(char* memory)
{
    const stack_t stack = { memory, memory ? 0 : SS_DISABLE, kStackSize };
    sigaltstack(&stack, nullptr);
}

bool HasStack()
{
    stack_t stack;
    return sigaltstack(nullptr, &stack) == 0 && !(stack.ss_flags & SS_DISABLE);
}

} // namespace

void StartCrashReports(const std::string& folder)
{
    char program[4096];
    const ssize_t length = readlink("/proc/self/exe", program, sizeof program);
    s_CrashFile = folder + "/LogCrash_";
    s_PlaceAt = s_CrashFile.size();
    s_CrashFile += "00000000.txt";
    const std::string path(program, size_t(std::max<ssize_t>(length, 0)));
    s_Launcher = path + "Launcher";
    s_CrashArgument = "/crash=" + s_CrashFile;
    s_ProgramArgument = "/exe=" + path;

    void* frame;
    backtrace(&frame, 1);            // the first call loads a library, which a crashed program could not do
    static char s_Stack[kStackSize]; // for the signal handler, because a crash may come from a full stack
    UseStack(s_Stack);
    struct sigaction action = {};
    action.sa_sigaction = OnCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const auto& [number, name] : kSignals) sigaction(number, &action, nullptr);
}

CSpareCrashStack::CSpareCrashStack()
    : m_Stack(HasStack() ? nullptr : std::make_unique_for_overwrite<char[]>(kStackSize))
{
    if (m_Stack) UseStack(m_Stack.get());
}

CSpareCrashStack::~CSpareCrashStack()
{
    if (m_Stack) UseStack(nullptr);
}

void KeepForCrashReport(std::string_view line)
{
    for (std::string_view text : { line, std::string_view("\r\n") })
        for (char c : text) s_Kept[s_KeptSize++ % sizeof s_Kept] = c;
}

CCrashNote::CCrashNote(std::string work, std::string fileToWrite, std::string textToWrite)
    : Work(std::move(work)), FileToWrite(std::move(fileToWrite)), TextToWrite(std::move(textToWrite)),
      Outer(s_InnermostNote)
{
    s_InnermostNote = this;
}

CCrashNote::~CCrashNote() { s_InnermostNote = Outer; }
