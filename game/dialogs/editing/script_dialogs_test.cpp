/*
 * Drives the script editor and the dialog of script settings through their buttons, and compares
 * messages, cursor, editor text and the bytes on disk. The fixture writes a main script with two
 * includes and builds the frames that the dialogs look up by name. Two things move separately:
 * `Resume` advances the open dialog, which notes the cursor and sees the final answer, while
 * `Frame` advances tasks such as saving or a question. A test therefore opens with `Resume`,
 * presses buttons, lets frames pass where a task waits, and ends with `Finish`.
 */
#include "control/editors/script_editor.h"
#include "control/lists/grid.h"
#include "control/lists/list_card.h"
#include "control/quad.h"
#include "game/application/content/scripts.h"
#include "game/application/script_editor.h"
#include "game/script_text.h"
#include "game/user_folders.h"
#include "input/keys.h"
#include "script/setting.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"
#include "tests/cards.h"
#include "tests/full_disk.h"
#include "tests/game_menus.h"

#include <filesystem>

namespace {

// A script that includes two others. One of these was saved before scripts were in UTF-8.
struct ScriptDialogs : testing::Test, SGameMenus {
    ScriptDialogs()
    {
        Menus->SystemDialogs = NewMenu(R"(
            FrameDialogEditScript: Button ButtonOk, Button ButtonCancel, Button ButtonCompile, Button ButtonSave
            FrameDialogSetScriptConstants: Button ButtonOk, Button ButtonCancel, Button ButtonDefaults
            FrameScriptConstantModel: Frame ScriptConstantModel)");
        Editor->Id = CMwId("ScriptEditor");
        // The width of 1 is what the test of the panel's width starts from.
        Editor->SetSize({ 1, 1 });
        Menus->FindSystemDialog("FrameDialogEditScript")->AddControl(*Editor);
        Game->BasicDialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
            FrameAskString: Label LabelMessage, Entry EntryString, Button ButtonOk, Button ButtonCancel
            FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, Button ButtonCancel, Entry EntryFileName, ListCard ListCardFiles)");
        Disk.Write("user/Scripts/Aa.Script.txt", kA);
        Disk.Write("user/Scripts/Bb.Script.txt", kB);
        Disk.Write("user/Scripts/Main.Script.txt", kMain);
        // Makes the folder know the files just written; `LoadMain` uses the result of `FindFid`
        // without a check.
        UserFolders().Refresh(kScriptsFolder);
        // Without the source the editor refuses to open at all.
        Params.KeepSource = true;
        // Finds the text of an included script by its name.
        Params.FindText = FindScriptText;
    }
    // While someone holds the script object, its text can be older than the file. Once it is
    // released, the next load reads the file again.
    CMwNodRef<CPlugFileTextScript> LoadMain() const
    {
        return LoadNodRefFromFid<CPlugFileTextScript>(*UserFolders().FindFid(kScriptsFolder, u"Main.Script.txt"));
    }
    // Gives an empty text when no dialog is shown, so a missing message fails the comparison and
    // nothing is read from a null frame.
    CFastStringInt GetMessage() const
    {
        CGameMenuFrame* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
        return frame ? TextOf(*frame, "LabelMessage") : u"";
    }
    // Saves the script that the editor shows. `name` goes without ".Script.txt", which the dialog
    // adds. Afterwards the file is either written or a question or message is on screen.
    void SaveAs(const char16_t* name)
    {
        Press(Menus->SystemDialogs, "ButtonSave");
        // Saving runs as a task, so it takes a frame until the file dialog appears.
        Frame();
        EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameDialogSaveAs");
        Game->BasicDialogs->String = name;
        Press(Game->BasicDialogs->Dialogs, "ButtonSave");
        Frames(2);
    }
    // The dialog must already have its answer: it checks for one on each resume, and one resume
    // has to end it. True means that it was closed with OK.
    static bool Finish(CMwRoutineOf<bool> dialog)
    {
        bool answer = false;
        const auto wait = [](auto dialog, bool* answer) -> CMwRoutine { *answer = co_await std::move(dialog); };
        EXPECT_FALSE(wait(std::move(dialog), &answer).Resume());
        return answer;
    }

    // The line ends differ on purpose: the main script and Aa use "\r\n", Bb uses '\n' alone. Bb
    // also holds Latin-1 bytes and a control character that does not survive editing, so any
    // needless rewriting of Bb changes its bytes.
    static constexpr const char
        *kMain = "#Include \"Aa.Script.txt\" as A\r\n#Include \"Bb.Script.txt\" as B\r\nmain() { yield; }\r\n",
        *kA = "Void F() { yield; }\r\n", *kB = "// \xE9t\xE9\x01\nVoid G() { yield; }\n";
    const CMwNodRef<CControlScriptEditor> Editor = CreateControl<CControlScriptEditor>();
    SScriptCompilationParams Params;
};

} // namespace

TEST_F(ScriptDialogs, SavesOnlyEditedScripts)
{
    // Times also reveal a file that was written again with the same content, which comparing texts
    // would miss.
    const auto getTimes = [&] {
        std::vector<std::filesystem::file_time_type> times;
        for (const char* name : { "Aa", "Bb", "Main" })
            times.push_back(
                std::filesystem::last_write_time(Disk.Host / ("user/Scripts/" + std::string(name) + ".Script.txt")));
        return times;
    };
    const auto before = getTimes();
    auto dialog = EditScript(*Game, { .Script = LoadMain(), .Params = Params, .File = u"Aa.Script.txt" });
    EXPECT_TRUE(dialog.Resume());
    EXPECT_TRUE(Editor->HasFocus());
    Press(Menus->SystemDialogs, "ButtonCompile");
    EXPECT_EQ(GetMessage(), u"Script compilation ended successfully.\r\n");
    EXPECT_EQ(getTimes(), before);

    constexpr u32 kFind = 0x990000;
    // The message of the compilation has to go first, since the later "ButtonOk" is meant for the
    // search question.
    Game->BasicDialogs->HideDialogs();
    Menus->SystemDialogs->OnInputEvent({ ::Input("_TextChar"), kFind });
    // Stands for typing into the entry. It must follow the search command, because that first sets
    // this member to the selection of the editor.
    WriteMember(*Menus, "DialogEditScript_TempSearchText", CFastStringInt(u"YIELD"));
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    // The search ignores case: "YIELD" finds "yield".
    EXPECT_EQ(Editor->GetSelection(), u"yield");

    // An error in an included script is shown in that script.
    Editor->SetText(u"Void F() { yield; }\nVoid F( {}\n");
    // OK writes the changes before it compiles, so the faulty text is already in the file when the
    // error keeps the dialog open.
    Press(Menus->SystemDialogs, "ButtonOk");
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "FrameDialogEditScript");
    EXPECT_EQ(Editor->GetText(), u"Void F() { yield; }\nVoid F( {}\n");
    EXPECT_EQ(Editor->GetCursorPosition().Line, 2u);
    Editor->SetText(u"Void F() { yield; }\n// mended\n");
    Press(Menus->SystemDialogs, "ButtonOk");
    EXPECT_TRUE(Finish(std::move(dialog)));
    // The editor works with '\n' alone. The file had "\r\n", so each line gets its '\r' back when
    // the text is taken over.
    EXPECT_EQ(Disk.Read("user/Scripts/Aa.Script.txt"), "Void F() { yield; }\r\n// mended\r\n");
    EXPECT_EQ(Disk.Read("user/Scripts/Bb.Script.txt"), kB);
    EXPECT_EQ(Disk.Read("user/Scripts/Main.Script.txt"), kMain);
}

TEST_F(ScriptDialogs, SavingUnderTheNameOfAnotherScriptAsks)
{
    auto dialog = EditScript(*Game, { .Script = LoadMain(), .Params = Params });
    EXPECT_TRUE(dialog.Resume());
    SaveAs(u"Aa");
    EXPECT_EQ(GetMessage(), u"The file \"$<Aa.Script.txt$>\" already exists.\nOverwrite it?");
    Press(Game->BasicDialogs->Dialogs, "ButtonNo");
    // The answer reaches the waiting save task only in the following frames.
    Frames(2);
    EXPECT_EQ(Disk.Read("user/Scripts/Aa.Script.txt"), kA);

    // A write-protected script cannot be saved under its own name.
    std::filesystem::permissions(Disk.Host / "user/Scripts/Main.Script.txt", std::filesystem::perms::owner_read);
    // Saving a script under its own name normally asks nothing. The write protection makes it go
    // through the overwrite check, which refuses.
    SaveAs(u"Main");
    EXPECT_EQ(GetMessage(), u"\"$<Main.Script.txt$>\"\n is read-only.");
    EXPECT_TRUE(GetReadOnlyAttribute(Disk.Path + u"user\\Scripts\\Main.Script.txt"));
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    Frames(2);
    // Nothing was changed, so Cancel closes at once without a question.
    Press(Menus->SystemDialogs, "ButtonCancel");
    EXPECT_FALSE(Finish(std::move(dialog)));
    Params.KeepSource = false;
    // The first resume already ends the routine, because a script without its source cannot be
    // edited.
    EXPECT_FALSE(EditScript(*Game, { .Script = LoadMain(), .Params = Params }).Resume());
}

// The old script has accented letters. Saving keeps them, and all that the player has typed, even if the disk is full
// at first.
TEST_F(ScriptDialogs, SavingConvertsOldScriptsToUtf8)
{
    auto dialog = EditScript(*Game, { .Script = LoadMain(), .Params = Params, .File = u"Bb.Script.txt" });
    EXPECT_TRUE(dialog.Resume());
    Editor->SetText(Editor->GetText() + u"// more\n");
    // Bb is an include, so the new file is a copy: the dialog still edits Bb, whose changes remain
    // unsaved.
    SaveAs(u"Copy");
    // The accents are now UTF-8, and the control character after them is gone because the editor
    // does not return it.
    const std::string edited = "// \u00E9t\u00E9\nVoid G() { yield; }\n// more\n";
    EXPECT_EQ(Disk.Read("user/Scripts/Copy.Script.txt"), edited);
    EXPECT_EQ(Disk.Read("user/Scripts/Bb.Script.txt"), kB);

    {
        // Writing fails as long as `full` exists. The block ends before the second try.
        const CFullDisk full(8);
        Press(Menus->SystemDialogs, "ButtonOk");
    }
    EXPECT_EQ(GetMessage(), u"Error: script not saved.\nFile too large");
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "FrameDialogEditScript");
    // The failed attempt must leave the former bytes of the file as they were.
    EXPECT_EQ(Disk.Read("user/Scripts/Bb.Script.txt"), kB);
    // After the failure the script still counts as changed, so pressing OK again repeats the
    // write.
    Press(Menus->SystemDialogs, "ButtonOk");
    EXPECT_TRUE(Finish(std::move(dialog)));
    EXPECT_EQ(Disk.Read("user/Scripts/Bb.Script.txt"), edited);
}

// The author may also change the script in another program.
TEST_F(ScriptDialogs, NoticesScriptChangesByOtherPrograms)
{
    const char* const path = "user/Scripts/Main.Script.txt";
    const auto open = [&] {
        auto dialog = EditScript(*Game, { .Script = LoadMain(), .Params = Params });
        EXPECT_TRUE(dialog.Resume());
        return dialog;
    };
    auto dialog = open();
    Press(Menus->SystemDialogs, "ButtonCancel");
    EXPECT_FALSE(Finish(std::move(dialog)));
    Disk.Write(path, "main() { yield; } // 2");
    // Shows that closing the dialog released the script: an object still held would have kept the
    // old text.
    EXPECT_EQ(LoadMain()->Text, "main() { yield; } // 2");

    const auto match = LoadMain(); // keeps the script object loaded, as a running match does
    Disk.Write(path, "main() { yield; } // 3");
    dialog = open();
    // `match` still holds the text that ends in 2, so the dialog must have compared the object
    // with the file.
    EXPECT_EQ(ToUtf8(Editor->GetText()), "main() { yield; } // 3");
    Disk.Write(path, "main() { yield; } // 4");
    Press(Menus->SystemDialogs, "ButtonCompile");
    // The player had changed nothing here, so the newer text is taken over without a question.
    EXPECT_EQ(ToUtf8(Editor->GetText()), "main() { yield; } // 4");
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");

    // The script was changed both here and in another program.
    Editor->SetText(u"main() { yield; } // mine");
    Disk.Write(path, "main() { yield; } // 5");
    // Refusing must change neither the file nor the editor, and the next OK has to ask again. Only
    // consent lets the script be written and the dialog close.
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        Press(Menus->SystemDialogs, "ButtonOk");
        EXPECT_EQ(GetMessage(),
                  u"Another program has changed the file \"$<Main.Script.txt$>\" meanwhile.\nOverwrite it?");
        EXPECT_EQ(Disk.Read(path), "main() { yield; } // 5");
        EXPECT_EQ(ToUtf8(Editor->GetText()), "main() { yield; } // mine");
        Press(Game->BasicDialogs->Dialogs, answer);
        Frames(2);
    }
    EXPECT_TRUE(Finish(std::move(dialog)));
    EXPECT_EQ(Disk.Read(path), "main() { yield; } // mine");

    dialog = open();
    Editor->SetText(u"main() { yield; } // more");
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        // Also shows that after "ButtonNo" the dialog is still waiting.
        EXPECT_TRUE(dialog.Resume());
        Press(Menus->SystemDialogs, "ButtonCancel");
        EXPECT_EQ(GetMessage(), u"You have modified this script.\nDo you really want to exit without saving?");
        Press(Game->BasicDialogs->Dialogs, answer);
        Frames(2);
    }
    EXPECT_FALSE(Finish(std::move(dialog)));
}

TEST_F(ScriptDialogs, CompilingLeavesCursorAndUndoAlone)
{
    // Held through both rounds, because the script object carries the cursor from one opening to
    // the next.
    const auto script = LoadMain();
    for (const bool isFirst : { true, false }) {
        auto dialog = EditScript(*Game, { .Script = script, .Params = Params });
        EXPECT_TRUE(dialog.Resume());
        const auto getPlace = [&] {
            const auto [line, column] = Editor->GetCursorPosition();
            return std::pair(line, column);
        };
        // Only the first round places the cursor. Four characters typed at column 8 lead to 12;
        // the second round opens at the remembered 12, and four more lead to 16.
        if (isFirst) EXPECT_TRUE(Editor->GoToLine(3, 8));
        for (const char16_t c : { u'/', u'*', u'*', u'/' }) Editor->OnInputEvent({ ::Input("_TextChar"), c });
        EXPECT_EQ(getPlace(), std::pair(3u, isFirst ? 12u : 16u));
        Press(Menus->SystemDialogs, "ButtonCompile");
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(2);
        // The dialog notes the cursor in the script when it is resumed. Without this step the
        // second round would not start at column 12.
        EXPECT_TRUE(dialog.Resume());
        EXPECT_EQ(getPlace(), std::pair(3u, isFirst ? 12u : 16u));
        if (isFirst) {
            Press(Menus->SystemDialogs, "ButtonOk");
            EXPECT_TRUE(Finish(std::move(dialog)));
            continue;
        }
        constexpr u32 kUndo = 0x970000;
        const CFastStringInt text = Editor->GetText();
        Editor->OnInputEvent({ ::Input("_TextChar"), kUndo });
        // Undo still works only if compiling did not set the text of the editor anew.
        EXPECT_LT(Editor->GetText().size(), text.size());
    }
}

// Two scripts include the same file, and spell its name differently.
TEST_F(ScriptDialogs, AFileHasOneTextWhateverItsNameInTheList)
{
    const auto panel = CreateControl<CControlFrame>();
    const auto list = CreateControl<CControlListCard>();
    panel->Id = CMwId("FrameIncludes");
    list->Id = CMwId("ListIncludes");
    list->CardsModels.emplace_back(NewCard({ "ButtonName" }).Get());
    panel->AddControl(*list);
    Menus->FindSystemDialog("FrameDialogEditScript")->AddControl(*panel);
    // The card is looked up at each call, since choosing a script builds the list again.
    const auto choose = [&](u32 index) { FindControlByName(list->GetListCard(index), "ButtonName")->OnAction(); };

    // The list is now Main, Aa, Bb and, below Bb, "aa.Script.txt". Both spellings lead to one file
    // and so must share one text.
    Disk.Write("user/Scripts/Bb.Script.txt", "#Include \"aa.Script.txt\" as A\nVoid G() { yield; }\n");
    auto dialog = EditScript(*Game, { .Script = LoadMain(), .Params = Params });
    EXPECT_TRUE(dialog.Resume());
    Menus->RunAction("DialogEditScript_ToggleIncludes");
    choose(1);
    Editor->SetText(u"Void F() { yield; }\n// first\n");
    Press(Menus->SystemDialogs, "ButtonCompile");
    Game->BasicDialogs->HideDialogs();
    // Row 3 exists only after this choice: what Bb includes is listed only while Bb, or a script
    // below it, is selected.
    choose(2);
    choose(3);
    // Chosen under its other name, the file shows the text that was typed under the first.
    EXPECT_EQ(Editor->GetText(), u"Void F() { yield; }\n// first\n");
    Editor->SetText(Editor->GetText() + u"Void F( {}\n");
    Press(Menus->SystemDialogs, "ButtonCompile");
    EXPECT_EQ(Editor->GetCursorPosition().Line, 3u) << "the error is shown where it is";
    Game->BasicDialogs->HideDialogs();
    Editor->SetText(u"Void F() { yield; }\n// first\n// second\n");
    Press(Menus->SystemDialogs, "ButtonOk");
    EXPECT_TRUE(Finish(std::move(dialog)));
    EXPECT_EQ(Disk.Read("user/Scripts/Aa.Script.txt"), "Void F() { yield; }\r\n// first\r\n// second\r\n");
}

// An error in a mode can open the editor while the author still has it open for another script.
TEST_F(ScriptDialogs, KeepsItsWidthWhenAnotherScriptOpensOverIt)
{
    const CMwNodRef<CControlQuad> includes = CreateControl<CControlQuad>();
    includes->Id = CMwId("FrameIncludes");
    includes->SetSize({ 0.25f, 1 });
    Menus->FindSystemDialog("FrameDialogEditScript")->AddControl(*includes);
    std::vector<CMwRoutineOf<bool>> dialogs;
    // Each round opens the dialog while the former ones still wait with the panel shown. If the
    // width were measured before the panel is hidden, the second round would start at 0.75 and
    // shrink to 0.5.
    for (int i = 0; i < 3; ++i) {
        dialogs.push_back(EditScript(*Game, { .Script = LoadMain(), .Params = Params }));
        EXPECT_TRUE(dialogs.back().Resume());
        EXPECT_EQ(Editor->GetWidth(), 1);
        Menus->RunAction("DialogEditScript_ToggleIncludes");
        EXPECT_EQ(Editor->GetWidth(), 0.75f);
    }
    // Ends all three while they wait. Only the latest opening, number 3, releases the scripts and
    // restores the width, in whatever order they are destroyed.
    dialogs.clear();
    EXPECT_EQ(Editor->GetWidth(), 1);
}

TEST_F(ScriptDialogs, ANewScriptGetsItsFileBeforeItIsClosed)
{
    // The script belongs to no file, so OK has to ask for one before it may close.
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = "main() { yield; }";
    auto dialog = EditScript(*Game, { .Script = script, .Params = Params, .ProposedName = u"New" });
    EXPECT_TRUE(dialog.Resume());
    for (const bool isNamed : { false, true }) {
        Press(Menus->SystemDialogs, "ButtonOk");
        Frame();
        ASSERT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameDialogSaveAs");
        // The editor stays open below the file dialog, because cancelling that must lead back to
        // the text.
        EXPECT_EQ(GetShown(Menus->SystemDialogs), "FrameDialogEditScript");
        Game->BasicDialogs->String = u"Mine";
        Press(Game->BasicDialogs->Dialogs, isNamed ? "ButtonSave" : "ButtonCancel");
        Frames(2);
        if (isNamed) continue;
        Editor->SetText(u"main() { yield; } // new");
        // After compiling, the text counts as taken over although no file holds it. Cancel must
        // still ask, so it compares with the text at the opening.
        Press(Menus->SystemDialogs, "ButtonCompile");
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        Press(Menus->SystemDialogs, "ButtonCancel");
        EXPECT_EQ(GetMessage(), u"You have modified this script.\nDo you really want to exit without saving?");
        Press(Game->BasicDialogs->Dialogs, "ButtonNo");
        Frames(2);
    }
    EXPECT_TRUE(Finish(std::move(dialog)));
    // The name given in the dialog wins over the proposed "New".
    EXPECT_EQ(Disk.Read("user/Scripts/Mine.Script.txt"), "main() { yield; } // new");
}

TEST_F(ScriptDialogs, SettingsChangeWhenThePlayerAgrees)
{
    const auto grid = CreateControl<CControlGrid>();
    grid->Id = CMwId("ParametersGrid");
    Menus->FindSystemDialog("FrameDialogSetScriptConstants")->AddControl(*grid);
    auto& model = static_cast<CControlFrame&>(
        *FindControlByName(Menus->FindSystemDialog("FrameScriptConstantModel"), "ScriptConstantModel"));
    for (const char* name : { "ConstantName", "ConstantValueString" }) {
        const CMwNodRef<CControlBase> control = model.CreateControlByTypeName("Entry");
        control->Id = CMwId(name);
        model.AddControl(*control);
    }
    CGameCtnApp::FModeSettings settings;
    // The three descriptions stand for a setting with a text, a hidden one, and one without a
    // text, which is shown under its name.
    for (const char16_t* desc : { u"Time", u"<hidden>", u"" }) {
        CScriptSetting& setting = *settings.emplace_back(new CScriptSetting);
        setting.Name = "S_Limit";
        setting.Desc = desc;
        setting.Value = { EScriptType::Integer, 5 };
        setting.DefaultValue = { EScriptType::Integer, 60 };
    }
    const auto edit = [&](std::vector<const char*> buttons) {
        auto dialog = Game->DialogScriptSettings(settings);
        EXPECT_TRUE(dialog.Resume());
        EXPECT_EQ(grid->GetChilds().size(), 2u);
        // The hidden setting leaves its place empty, so the second child is the card of the third
        // setting.
        EXPECT_EQ(grid->FindChildAt(0, 1), kNoPlace) << "it is hidden";
        EXPECT_EQ(TextOf(*grid->GetChilds()[1], "ConstantName"), u"S_Limit");
        // Stands for typing 7 into the first setting. It happens before any button, so
        // "ButtonDefaults" has to replace it.
        WriteMember(*FindControlByName(grid->GetChilds()[0].Get(), "ConstantValueString")->GetMemberOwner(),
                    "IntegerVal", 7);
        for (const char* button : buttons) Press(Menus->SystemDialogs, button);
        Finish(std::move(dialog));
        return std::array{ settings[0]->GetInteger(), settings[1]->GetInteger(), settings[2]->GetInteger() };
    };
    // The calls build on each other: the first must leave 5 everywhere, and the last starts from
    // 7, 5, 5. The defaults also reach the hidden setting, but only once the player confirms with
    // OK.
    EXPECT_EQ(edit({ "ButtonDefaults", "ButtonCancel" }), (std::array{ 5, 5, 5 }));
    EXPECT_EQ(edit({ "ButtonOk" }), (std::array{ 7, 5, 5 }));
    EXPECT_EQ(edit({ "ButtonDefaults", "ButtonOk" }), (std::array{ 60, 60, 60 }));
}
