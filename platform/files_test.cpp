/*
 * Runs file operations in temporary folders and checks that a failure leaves neither a damaged
 * file nor a stray one. Failures come from outside the tested code: a signal, system calls made to
 * fail, or too little space. The signal test forks for each signal, because the signal ends the
 * process and the system call filter cannot be removed again.
 */
#include "platform/exit_cleanup.h"
#include "platform/files.h"

#include "tests/failing_calls.h"
#include "tests/full_disk.h"
#include "tests/temporary_folder.h"

#include <cstddef>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

// Makes the kernel refuse nameless files to this process from now on, as memory sticks and many network folders do.
static bool ForbidNamelessFiles()
{
    // O_TMPFILE contains the O_DIRECTORY bit, and BPF_JSET matches if any bit is shared. With that
    // bit left in, listing a folder would be refused too.
    constexpr u32 kNameless = O_TMPFILE & ~O_DIRECTORY;
    // Jumps count from the following rule: calls other than openat skip three rules to the final
    // ALLOW, and flags without the nameless bit skip one.
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
        BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, kNameless, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program = { std::size(rules), rules };
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

TEST(HostFiles, SignalsThatEndTheProgramRemoveUnfinishedFiles)
{
    const CTemporaryFolder folder;
    for (const int signal : { SIGINT, SIGTERM, SIGHUP }) {
        folder.Write("Solid", "old");
        const pid_t child = fork();
        if (child == 0) {
            CHostFile file;
            ::signal(signal, SIG_DFL);
            // A fork inherits ignored signals, such as SIGHUP under nohup, so the default action
            // is restored first.
            InstallSignalCleanup();
            // Two names mean that the unfinished file is visible beside "Solid". With only one,
            // there would be nothing to clean up and the test would prove nothing.
            if (!ForbidNamelessFiles() || !file.Open(folder.Path + u"Solid", CHostFile::Replaces) ||
                file.Write("new", 3, 0) != 3 || folder.Names().size() != 2)
                _exit(1);
            kill(getpid(), signal);
            for (;;) pause();
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == signal) << status;
        EXPECT_EQ(folder.Names(), std::vector<std::string>{ "Solid" });
        EXPECT_EQ(folder.Read("Solid"), "old");
    }
}

// On a disk of another system, such as NTFS, files may belong to root although everybody may write to them.
TEST(HostFiles, CopiesFilesOnDisksWithoutAccessRights)
{
    const CTemporaryFolder folder;
    folder.Write("Full", "new");
    folder.Write("Empty", "");
    folder.Write("Large", std::string(100'000, '.'));
    RunWithFailingCall(SYS_fchmod, EPERM, [&] {
        RunWithFailingCall(SYS_utimensat, EPERM, [&] {
            for (const auto* const name : { u"Full", u"Empty" })
                EXPECT_EQ(CopyFile(folder.Path + name, folder.Path + name + u"Copy", false).Why, u"");
            // "Large" has 100,000 bytes, twice this limit, so its copy breaks off; the list of
            // names below must not contain "LargeCopy".
            const CFullDisk disk(50'000);
            EXPECT_FALSE(CopyFile(folder.Path + u"Large", folder.Path + u"LargeCopy", false));
        });
    });
    EXPECT_EQ(folder.Names(), (std::vector<std::string>{ "Empty", "EmptyCopy", "Full", "FullCopy", "Large" }));
    EXPECT_EQ(folder.Read("FullCopy"), "new");
}

TEST(HostFiles, OpenRefusesInvalidFileNames)
{
    const CTemporaryFolder folder;
    EXPECT_FALSE(CHostFile().Open(folder.Path + u"Solid:1", CHostFile::Replaces));
}
