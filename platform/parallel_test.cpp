/*
 * Runs nested ParallelFor calls in a child process, so that the limit on threads does not bind the
 * test program itself; the child reports through its exit code.
 */
#include "platform/parallel.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Parallel, ParallelForWorksIfNoThreadCanBeStarted)
{
    const pid_t child = fork();
    if (child == 0) {
        const rlimit none = { 0, 0 }; // no further processes and threads; this limit only binds ordinary users
        setrlimit(RLIMIT_NPROC, &none);
        if (geteuid() == 0 && setuid(65534) != 0) _exit(1);
        std::atomic<u32> sum = 0;
        ParallelFor(10, [&](u32 i) { ParallelFor(10, [&](u32 j) { sum += 10 * i + j; }); });
        // The pairs of i and j yield each number from 0 to 99 once, so the sum must be 4950.
        _exit(sum == 99 * 100 / 2 ? 0 : 2);
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << status;
}
