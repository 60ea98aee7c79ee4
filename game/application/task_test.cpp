/*
 * Checks that CGameTask ends its former routine when a new one starts, and that deleting a file
 * makes both the pack manager and the folder forget it.
 */
#include "game/application/task.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/files.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(GameTask, IsAtWorkUntilItIsDoneOrReplaced)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    std::string log;
    const auto work = [](std::string& log, char name, int frames) -> CMwRoutine {
        // Writes a dot when the routine's frame is destroyed, whether it ran to its end or was
        // dropped halfway. "a.b." therefore shows that 'a' was ended after one of its two frames,
        // before 'b' began.
        struct SEnd {
            std::string& Log;
            ~SEnd() { Log += '.'; }
        } end{ log };
        while (frames--) {
            log += name;
            co_await NextFrame();
        }
    };
    CGameTask task;
    EXPECT_TRUE(task.IsIdle());
    task.Start(work(log, 'a', 2));
    core->Frame();
    EXPECT_FALSE(task.IsIdle());
    task.Start(work(log, 'b', 1));
    for (int i = 0; i < 3; ++i) core->Frame();
    EXPECT_TRUE(task.IsIdle());
    EXPECT_EQ(log, "a.b.");
    // Abort is called from inside the running routine, which still goes on to its next co_await:
    // 'c' is logged, 'd' is not. The lambda takes parameters in place of captures, because the
    // lambda object is gone before the routine resumes.
    task.Start([](CGameTask& self, std::string& log) -> CMwRoutine {
        self.Abort();
        log += 'c';
        co_await NextFrame();
        log += 'd';
    }(task, log));
    for (int i = 0; i < 3; ++i) core->Frame();
    EXPECT_EQ(log, "a.b.c");
}

TEST(GameFiles, AreForgottenWhenTheyAreDeleted)
{
    CInstallation files;
    files->OnRegistered();
    files.Disk.Write("user/Skins/Red.zip", "-");
    std::filesystem::permissions(files.Disk.Host / "user/Skins/Red.zip", std::filesystem::perms::owner_read);
    const CMwNodRef<CSystemFid> file = files->GetUserFolder()->GetFidByPath(u"Skins\\Red.zip");
    ASSERT_TRUE(file && CSystemPackManager::s_Instance);
    // Makes the pack manager know the file first. Otherwise FindByFid would find nothing even if
    // the deletion had not told the manager.
    CSystemPackManager::s_Instance->GetPackDescForFid(*file);
    EXPECT_TRUE(DeleteFileAndRemoveFid(*file));
    EXPECT_FALSE(CSystemPackManager::s_Instance->FindByFid(file.Get()));
    EXPECT_FALSE(files->GetUserFolder()->GetFidByPath(u"Skins\\Red.zip"));
}
