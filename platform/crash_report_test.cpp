/*
 * Checks that a crash still ends the process by a signal when the report itself is in trouble.
 * EXPECT_EXIT runs each crash in a child process and looks for the text in its standard error.
 */
#include "platform/crash_report.h"

#include "platform/parallel.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <new>

#include <sys/mman.h>

TEST(CrashReports, EndTheProcessWhenTheyCrashThemselves)
{
    const CTemporaryFolder folder;
    const auto crash = [&] {
        StartCrashReports(folder.Host);
        void* const page = mmap(nullptr, 0x1000, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        new (page) CCrashNote("work that the report cannot read");
        // The handler of SIGABRT writes "Aborted" before it reads this note. That read raises
        // SIGSEGV in the same thread, which ends the process.
        mprotect(page, 0x1000, PROT_NONE);
        std::abort();
    };
    EXPECT_EXIT(crash(), testing::KilledBySignal(SIGSEGV), "Aborted");
}

static int Recurse(volatile int* outer)
{
    volatile int inner[1000];
    inner[0] = *outer + 1;
    return inner[0] != 0 ? Recurse(inner) + inner[0] : 0;
}

TEST(CrashReports, TellOfThreadsThatRunOutOfStack)
{
    const CTemporaryFolder folder;
    const auto crash = [&] {
        StartCrashReports(folder.Host);
        std::jthread([] {
            const CSpareCrashStack stack;
            volatile int zero = 0;
            Recurse(&zero);
        }).join();
    };
    EXPECT_EXIT(crash(), testing::KilledBySignal(SIGSEGV), "Segmentation fault");
}
