/*
 * Checks the system information and the shell functions against the real machine, so the tests
 * compare exact values only where they supply the input themselves. Log output is captured, the
 * locale is set through the environment, and started programs work in a temporary folder. The
 * shell test needs the programs `touch` and `false`.
 */
#include "system/machine/system_info.h"

#include "core/log.h"
#include "system/machine/shell.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

TEST(SystemInfo, DescribesTheMachine)
{
    const SSystemInfo& info = GetSystemInfo();
    EXPECT_TRUE(info.OsName.ends_with(" 64b"));
    EXPECT_GT(info.TotalPhysicalMiB, 100u);
    EXPECT_GE(info.ProcessorCount, info.ActiveProcessorCount);
    EXPECT_GE(info.ActiveProcessorCount, 1u);
    EXPECT_EQ(info.MachineId.size(), 21u);
    EXPECT_EQ(info.MachineId.find('-'), 12u);

    CLogCapture log;
    // The values are total and available bytes for physical memory, swap and address space, in
    // this order. 5ull << 30 is 5120 MiB, and 1ull << 47 is 2^27 = 134217728 MiB, which is wider
    // than the column.
    LogMemoryStatus("Now", { 5ull << 30, 1ull << 30, 0, 0, 1ull << 47, 1ull << 46 });
    EXPECT_EQ(log.Text, "[Sys] ---- GlobalMemoryStatus(Now) ----\n"
                        "[Sys] MemoryLoad = 80%\n"
                        "[Sys]                Total Mb  /    Free Mb\n"
                        "[Sys]   Physical =   5 120 Mb  /   1 024 Mb\n"
                        "[Sys]   PageFile =   5 120 Mb  /   1 024 Mb\n"
                        "[Sys]   Virtual@ = 134 217 728 Mb  / 67 108 864 Mb\n"
                        "[Sys] ----------------------------\n");
}

TEST(SystemInfo, LanguageComesFromTheLocale)
{
    // Copied into a string, because the setenv calls below may invalidate the pointer from getenv.
    const std::string before = getenv("LC_ALL") ? getenv("LC_ALL") : "";
    // "sl" has no row in the table and "C" is no language, so both fall back to "en".
    for (const auto& [host, code] :
         { std::pair{ "cs_CZ.UTF-8", "cz" }, { "sv_SE", "sv" }, { "sl_SI.UTF-8", "en" }, { "C", "en" } }) {
        setenv("LC_ALL", host, 1);
        EXPECT_STREQ(GetSystemLanguageCode(), code);
    }
    setenv("LC_ALL", before.c_str(), 1);
}

TEST(SystemInfo, UuidsAreNewEachTime)
{
    const CFastString text = CreateUuidId().GetText();
    EXPECT_EQ(text.size(), 36u);
    // The 4 that opens the third group is the version digit that CreateUuidBytes sets.
    EXPECT_TRUE(MatchWildcard(text, "*-*-4*-*-*", true)) << text;
    EXPECT_NE(CreateUuidId().GetText(), text);
}

TEST(Shell, PassesProgramArgumentsUnchanged)
{
    const CTemporaryFolder folder;
    const CFastStringInt arguments[] = { u"a b; c\u00E9" };
    EXPECT_TRUE(ShellExecuteProgram(u"touch", arguments, true, folder.Path));
    // `touch` names a file after each argument it gets, so a single file with the full name shows
    // that nothing was split or interpreted.
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "a b; c\xC3\xA9" });
    // This program starts but ends with a code other than 0, which counts as failure with `wait`.
    // The next one cannot be started at all.
    EXPECT_FALSE(ShellExecuteProgram(u"false", {}, true));
    EXPECT_FALSE(ShellExecuteProgram(folder.Path + u"missing", {}, false));
    for (const char* url : { "file:///bin/sh", "/bin/sh:", "javascript:x" }) EXPECT_FALSE(ShellOpenUrl(url));
}
