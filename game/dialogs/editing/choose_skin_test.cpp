/*
 * Tests the skin dialog by driving its coroutine by hand on small menus with a car and skin files
 * on a test disk. Ask opens the dialog, and each Resume lets it go on to its next wait, so a test
 * presses a button or writes a member and then resumes. Looks records the previewed skins, which
 * shows whether the former skin comes back after cancelling or destroying the dialog. Other tests
 * cover the confirmed choice, web addresses and files that cannot be replaced.
 */
#include "control/lists/list_item.h"
#include "game/dialogs/editing/choose_skin.h"
#include "game/resources.h"
#include "game/user_folders.h"
#include "plug/skin/game_skin.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"
#include "tests/cards.h"
#include "tests/game_menus.h"

#include <filesystem>

namespace {

// A car with three skins, of which it wears the last one.
struct ChooseSkin : testing::Test, SGameMenus {
    ChooseSkin()
    {
        Menus->Dialogs =
            NewMenu("FrameDialogChooseSkin: Button ButtonOk, Button ButtonCancel, Button ButtonAdd, Button "
                    "ButtonRemoveSkin, Entry EntryName, Label LabelTitle");
        Game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Button ButtonOk, Label LabelMessage
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage
            FrameAskString: Button ButtonOk, Button ButtonCancel, Entry EntryString, Label LabelMessage)");
        Car->Name = u"Car";
        Car->GameSkin = new CPlugGameSkin;
        Car->GameSkin->DirName = "Vehicles\\Car\\";
        // The order gives the indexes the tests use: Red is 0, Green is 1 and Blue is 2.
        for (const char* name : { "Red", "Green", "Blue" }) {
            const std::string path = std::string("Skins/Vehicles/Car/") + name + ".zip";
            Disk.Write("user/" + path, name);
            // The file was written directly to the disk, so the folder is refreshed before the
            // file is looked up in it.
            UserFolders().Refresh(kSkinsFolder);
            CSystemFid* const file = CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(Widen(path));
            Car->AddSkin(CSystemPackManager::s_Instance->GetPackDescForFid(*file));
        }
        Car->CurrentSkin = 2;
    }
    // If `isEdited` is true, Blue is the skin to save, which also makes the name entry and the
    // remove button available.
    auto Ask(bool isEdited)
    {
        Looks.clear();
        return CSkinDialog::DialogChooseSkin(Menus.Get(),
                                             { .Article = Car,
                                               .EditedSkinToSave = isEdited ? Car->SkinPackDescs[2].Get() : nullptr,
                                               .Preview = [this](u32 skin) { Looks.push_back(s32(skin)); } });
    }
    // Presses `button`, and then, if given, `furtherButton` in the dialog that `button` has opened.
    void Answer(auto& dialog, const char* button, const char* furtherButton = nullptr)
    {
        Press(Menus->Dialogs, button);
        dialog.Resume();
        if (!furtherButton) return;
        Press(Game->BasicDialogs->Dialogs, furtherButton);
        dialog.Resume();
    }
    // Awaits the dialog in a small coroutine to get at its result. A single Resume must be enough,
    // so the check fails if the dialog is still waiting for an answer.
    static CSkinDialog::SChoice Finish(CMwRoutineOf<CSkinDialog::SChoice> dialog)
    {
        CSkinDialog::SChoice choice;
        const auto wait = [](auto dialog, auto* choice) -> CMwRoutine { *choice = co_await std::move(dialog); };
        EXPECT_FALSE(wait(std::move(dialog), &choice).Resume());
        return choice;
    }

    const CMwNodRef<CGameCtnArticle> Car = new CGameCtnArticle;
    // The skins given to Preview since the last Ask, in order; the last entry is what the player
    // sees.
    std::vector<s32> Looks;
};

} // namespace

TEST_F(ChooseSkin, CancelRestoresTheFormerSkin)
{
    // The second round works on what the first has left, which must therefore be all three skins
    // with Blue as the current one.
    for (const bool removesOther : { false, true }) {
        auto dialog = Ask(true);
        dialog.Resume();
        Answer(dialog, "ButtonRemoveSkin", "ButtonNo");
        // Stands for a pick in the grid. The Resume that follows lets the waiting loop notice it
        // before the button is pressed.
        WriteMember(*Menus, "DialogChooseSkin_SelectIndex", CGameCtnArticle::kNoSkin);
        dialog.Resume();
        Answer(dialog, "ButtonRemoveSkin", "ButtonOk"); // the default skin cannot be deleted
        EXPECT_EQ(Car->SkinPackDescs.size(), 3u);
        if (removesOther) {
            WriteMember(*Menus, "DialogChooseSkin_SelectIndex", 0u);
            dialog.Resume();
            Answer(dialog, "ButtonRemoveSkin", "ButtonYes");
            // Gives the removal some more frames to finish.
            for (int i = 0; i < 3; ++i) dialog.Resume();
            EXPECT_FALSE(std::filesystem::exists(Disk.Host / "user/Skins/Vehicles/Car/Red.zip"));
        }
        Press(Menus->Dialogs, "ButtonCancel");
        EXPECT_TRUE(Finish(std::move(dialog)).IsCancelled);
        // Once Red is gone, Blue moves from 2 to 1. The dialog must restore the skin itself, not
        // its old index.
        EXPECT_EQ(Car->GetSkinName(Car->CurrentSkin), Car->GetSkinName(removesOther ? 1 : 2));
        EXPECT_EQ(Looks.back(), removesOther ? 1 : 2);
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
}

TEST_F(ChooseSkin, DestroyingTheDialogRestoresTheFormerSkin)
{
    auto dialog = Ask(false);
    dialog.Resume();
    WriteMember(*Menus, "DialogChooseSkin_SelectIndex", 1u);
    dialog.Resume();
    EXPECT_EQ(Looks.back(), 1);
    // Destroys the coroutine while it waits, without any answer. The destructor of CFirstSkin must
    // then preview Blue, at index 2, again.
    dialog = {};
    EXPECT_EQ(Looks.back(), 2);
    EXPECT_EQ(Car->CurrentSkin, 2u);
}

// If the block has no skin yet, the default skin is selected at first, whatever was chosen for another block before.
TEST_F(ChooseSkin, SelectsTheDefaultSkinForABlockWithoutASkin)
{
    // The car wears Blue, so the result kNoSkin shows that the question's checksum decides the
    // first selection, not the current skin.
    auto dialog = CSkinDialog::DialogChooseSkin(Menus.Get(), { .Article = Car, .SelectedSkin = SSha256() });
    dialog.Resume();
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(Finish(std::move(dialog)).Skin, CGameCtnArticle::kNoSkin);
}

TEST_F(ChooseSkin, ChosenSkinBecomesTheCurrentSkin)
{
    auto question = Game->DialogChooseSkin(Car);
    EXPECT_TRUE(question.Resume());
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelTitle"), u"Select a skin for Car");
    WriteMember(*Menus, "DialogChooseSkin_SelectIndex", 1u);
    // Pressed without a Resume after the pick, so the dialog sees the new index and the answer in
    // the same frame. The pick must count all the same.
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_FALSE(question.Resume());
    EXPECT_EQ(Car->CurrentSkin, 1u);

    // The dialog is opened again, as `next`, before `question` has read its answer.
    question = Game->DialogChooseSkin(Car);
    question.Resume();
    WriteMember(*Menus, "DialogChooseSkin_SelectIndex", 0u);
    Press(Menus->Dialogs, "ButtonOk");
    auto next = Game->DialogChooseSkin(Car);
    // The frame is still shown for `question`, so `next` waits for one frame and leaves the shared
    // members alone. `question` then reads its answer, 0, and only the second Resume of `next`
    // opens the dialog again.
    EXPECT_TRUE(next.Resume());
    EXPECT_FALSE(question.Resume());
    EXPECT_EQ(Car->CurrentSkin, 0u);
    EXPECT_TRUE(next.Resume());
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogChooseSkin");
    next = {};
    Car->SkinPackDescs.clear();
    EXPECT_FALSE(Game->DialogChooseSkin(Car).Resume()) << "there is nothing to choose";
    EXPECT_EQ(Car->CurrentSkin, CGameCtnArticle::kNoSkin);
}

TEST_F(ChooseSkin, AddsSkinsFromWebAddresses)
{
    auto dialog = Ask(false);
    dialog.Resume();
    // Enters one address and returns the message that it leads to, or an empty text if it was
    // accepted. The message is closed first, so that the next address can be entered.
    const auto add = [&](const char16_t* url) {
        Press(Menus->Dialogs, "ButtonAdd");
        dialog.Resume();
        Game->BasicDialogs->String = url;
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        dialog.Resume();
        const bool hasMessage = GetShown(Game->BasicDialogs->Dialogs) == "FrameMessage";
        const CFastStringInt message =
            hasMessage ? TextOf(*Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage") : u"";
        if (hasMessage) Press(Game->BasicDialogs->Dialogs, "ButtonOk"), dialog.Resume();
        return message;
    };
    // The first address has the wrong scheme, the second ends in a name that is not a file name,
    // and the third has no name at all.
    for (const char16_t* url : { u"ftp://x/y.zip", u"http://x/..", u"http://x/" })
        EXPECT_EQ(add(url), u"Could not create the skin.\nWrong URL?");
    EXPECT_EQ(Car->SkinPackDescs.size(), 3u);
    // The scheme is accepted in capitals, and just the part after the last slash names the file;
    // the folder comes from the car's GameSkin.
    EXPECT_EQ(add(u"HTTP://x/a/../New.zip"), u"");
    ASSERT_EQ(Car->SkinPackDescs.size(), 4u);
    EXPECT_EQ(Car->SkinPackDescs[3]->Name, u"Skins\\Vehicles\\Car\\New.zip");
    // The added skin is selected and previewed at once, at the end of the list.
    EXPECT_EQ(Looks.back(), 3);
    EXPECT_EQ(add(u"http://x/Red.zip"), u""); // a new skin from the web, not the player's own file "Red.zip"
    ASSERT_EQ(Car->SkinPackDescs.size(), 5u);
    EXPECT_FALSE(Car->SkinPackDescs[4]->GetFid());
    EXPECT_EQ(Car->SkinPackDescs[4]->Url, "http://x/Red.zip");
}

TEST_F(ChooseSkin, OnlyArchivesAreAdded)
{
    auto dialog = Game->DialogChooseSkin(Car);
    dialog.Resume();
    // The refused address comes first, so the second one also shows that the dialog still works
    // after the message.
    for (const char16_t* url : { u"http://x/notes.txt", u"http://x/New.zip" }) {
        Press(Menus->Dialogs, "ButtonAdd");
        dialog.Resume();
        Game->BasicDialogs->String = url;
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        dialog.Resume();
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        dialog.Resume();
    }
    ASSERT_EQ(Car->SkinPackDescs.size(), 4u);
    EXPECT_EQ(Car->SkinPackDescs[3]->Name, u"Skins\\Vehicles\\Car\\New.zip");
}

TEST_F(ChooseSkin, AFileThatCannotBeReplacedKeepsTheDialogOpen)
{
    // Without the right to write, the file counts as read-only. Red is not the edited skin, so its
    // name leads to another file that exists.
    std::filesystem::permissions(Disk.Host / "user/Skins/Vehicles/Car/Red.zip", std::filesystem::perms::owner_read);
    auto dialog = Ask(true);
    dialog.Resume();
    // Written after the first Resume, because opening the dialog puts a proposed name into the
    // entry.
    WriteMember(*Menus, "DialogChooseSkin_Name", CFastStringInt(u"Red"));
    // The first button confirms the name, and the second closes the message that refuses it.
    Answer(dialog, "ButtonOk", "ButtonOk");
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogChooseSkin");
}
