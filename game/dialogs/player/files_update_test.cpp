/*
 * Checks the update dialog against small menus built from text: its percentages, its abort button,
 * its effect on wait messages and its behaviour without a frame. The tests call the dialog
 * directly in the order an update would, from Show to Leave, and read the results from the
 * controls.
 */
#include "game/dialogs/player/files_update.h"

#include "tests/online_menus.h"

#include <cmath>

namespace {

struct FilesUpdate : testing::Test, SOnlineMenus {
    CFilesUpdateDialog& Dialog = Menus->Part<CFilesUpdateDialog>();
};

} // namespace

TEST_F(FilesUpdate, ShowsProgressAndReportsAnAbort)
{
    Menus->Dialogs = NewMenu("FrameFilesUpdate: Label LabelOverall, Label LabelOverallProgress, Button ButtonAbort");
    Dialog.Show(u"Update", {});
    // 0.999 must not be rounded up to 100%, and NaN must show as 0% instead of reaching the cast
    // to an integer.
    const std::pair<float, const char16_t*> ratios[] = {
        { 0, u"0%" }, { 0.999f, u"99%" }, { 1, u"100%" }, { NAN, u"0%" }
    };
    for (const auto& [ratio, text] : ratios) {
        Dialog.SetOverall(ratio, u"file");
        EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelOverallProgress"), text);
    }
    EXPECT_FALSE(Dialog.TakeAbort());
    Press(Menus->Dialogs, "ButtonAbort");
    EXPECT_TRUE(Dialog.TakeAbort());
    EXPECT_FALSE(Dialog.TakeAbort()) << "the player was asked, and goes on";
    // This press is deliberately not taken before the next Show, which has to discard it along
    // with the old caption.
    Press(Menus->Dialogs, "ButtonAbort");
    Dialog.Show(u"Another update", {});
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelOverall"), u"");
    EXPECT_FALSE(Dialog.TakeAbort());
    Dialog.Leave();
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
}

// The page of the update takes the place of wait messages, because they would take all input.
TEST_F(FilesUpdate, StandsInThePlaceOfWaitMessages)
{
    CGameDialogs& dialogs = *Menus->BasicDialogs;
    dialogs.Dialogs = NewMenu(R"(FrameWaitMessage: Label LabelMessage
        FrameAskYesNo: Label LabelMessage, Button ButtonNo)");
    Menus->Dialogs = NewMenu("FrameFilesUpdate: Button ButtonAbort");
    // Two messages wait at once, so the test can tell whether both come back in the right order
    // after Leave.
    const auto loading = dialogs.DoWaitMessage({ .Message = u"Loading" });
    const auto waiting = dialogs.DoWaitMessage({ .Message = u"Please wait" });
    Dialog.Show(u"Update", {});
    EXPECT_FALSE(dialogs.IsDialogShown());
    // Wait messages are held back, but a question still has to appear above the update and take
    // its answer.
    dialogs.DoAskYesNo({ .Message = u"Cancel?" });
    EXPECT_TRUE(dialogs.IsDialogShown());
    Press(dialogs.Dialogs, "ButtonNo");
    EXPECT_FALSE(dialogs.IsDialogShown());
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameFilesUpdate");
    Dialog.Leave();
    // The newer message returns first, and the older one shows once the newer is closed. Neither
    // was answered by being hidden.
    EXPECT_EQ(GetMessage(), "Please wait");
    dialogs.CloseDialog(waiting);
    EXPECT_EQ(GetMessage(), "Loading");
    EXPECT_EQ(*loading, EDialogAnswer::None);
}

TEST_F(FilesUpdate, WorksIfTheMenusLackItsDialog)
{
    Dialog.Show(u"Update", {});
    Dialog.SetCurrent(0.5f, u"file");
    // The member is set although no control shows it, and with no dialog open there is no abort to
    // report.
    EXPECT_EQ(Member<float>(*Menus, "DialogUpdateFiles_CurrentProgress"), 0.5f);
    EXPECT_FALSE(Dialog.TakeAbort());
}
