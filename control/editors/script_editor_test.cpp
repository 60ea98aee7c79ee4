/*
 * Exercises the script editor and the script console inside a small control scene. The fixture
 * builds a styled editor, and the tests change it by typed characters, by member paths, by a
 * loaded archive or through a bound document. A step that must reach the drawn tree or a bound
 * member is followed by Frame(), because the tests read the result only after the next frame. The
 * colour tests call the formatter directly or compare the packed bytes of the member "Colors".
 */
#include "control/editors/script_editor.h"

#include "control/editors/script_console.h"
#include "control/lookup.h"
#include "input/keys.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

#include <malloc.h>

namespace {

// Stands for a script file on which the editor works. The class table below registers Script, so
// that BindControlMember can find it by its name.
struct CDocument : CMwNod {
    MW_CLASS(CDocument, CMwNod)

    CFastStringInt Script = u"main() {\r\n}";
};

// Style and Editor are declared below the constructor, but like all members they are initialised
// before its body runs, so the body can already use them.
struct ScriptEditor : ControlScene {
    ScriptEditor()
    {
        Style->Font = NewFont();
        Style->FontHeight = 0.1f;
        Editor->SetStyle(Style.Get());
        Editor->SetSize({ 5, 1 });
        Root->AddControl(*Editor);
        Frame(), Frame();
    }
    std::vector<GmVec4> GetColors(std::u32string_view text)
    {
        std::vector<CControlTextEdition::SRun> runs;
        CControlScriptEditor::CTextFormatter().Format(text, nullptr, &runs);
        std::vector<GmVec4> colors;
        for (const auto& run : runs) colors.push_back(run.Color);
        return colors;
    }
    // Hands each UTF-16 unit straight to the editor as an event of its own, so a test can type
    // without giving the editor the focus first.
    void Type(std::u16string_view text)
    {
        for (char16_t c : text) Editor->OnInputEvent({ Input("_TextChar"), c });
    }

    const CMwNodRef<CControlStyle> Style = new CControlStyle;
    const CMwNodRef<CControlScriptEditor> Editor = CreateControl<CControlScriptEditor>();
};

} // namespace

MW_CLASS_TABLE(CDocument) = { .ClassId = 0x07FF5000, .Members = { FIELD(Script) } };

// All that follows an open comment has the colour of comments, until the comment is closed.
TEST_F(ScriptEditor, OpenCommentColoursAllFollowingLines)
{
    constexpr GmVec4 kKeyword{ 0.7f, 0.7f, 1, 1 }, kComment{ 0.7f, 0.7f, 0.7f, 1 }, kBlank{ 1, 0, 0, 1 };
    EXPECT_EQ(GetColors(U"if\nif\n"), (std::vector{ kKeyword, kBlank, kKeyword, kBlank }));
    EXPECT_EQ(GetColors(U"/*if\nif\n"), (std::vector{ kComment }));
    EXPECT_EQ(GetColors(U"/*if*/\nif\n"), (std::vector{ kComment, kBlank, kKeyword, kBlank }));
    EXPECT_EQ(GetColors(U"\n"), (std::vector{ kBlank }));
}

TEST_F(ScriptEditor, RefusesColorsOfTheWrongSizeOrVersion)
{
    const auto colors = Member<CFastString>(*Editor, "Colors");
    // The packed colours take 4 bytes for the version and 16 bytes for each of 10 colours: 4 + 10
    // * 16 = 164.
    ASSERT_EQ(colors.size(), 164u);
    // The first 20 bytes are version 0 and the first colour, the floats 0.7, 0.7, 1 and 1 in
    // little-endian order. This is the colour of keywords in the test above.
    EXPECT_EQ(ToHex(std::span(reinterpret_cast<const u8*>(colors.data()), 20)),
              ToHex(Hex("00 00 00 00 33 33 33 3F 33 33 33 3F 00 00 80 3F 00 00 80 3F")));
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*Editor, "Colors"), 0);
    // One value is a byte too short. The other has the right size, but its first byte makes the
    // version 1. The black one is well formed and shows that a value of zeros is not refused as
    // such.
    const CFastString tooShort(163, '\0'), black(164, '\0'), newer = "\1" + CFastString(163, '\0');
    for (const CFastString* refused : { &tooShort, &newer }) {
        Editor->ParamSetByPath(path, refused);
        EXPECT_EQ(Member<CFastString>(*Editor, "Colors"), colors);
    }
    Editor->ParamSetByPath(path, &black);
    EXPECT_EQ(Member<GmVec4>(*Editor, "UnexpectedColor"), GmVec4());
}

// Old files hold no colour for the markers ---, +++ and ***, so the editor keeps its present one.
TEST_F(ScriptEditor, ReadsTheColoursOfOldFiles)
{
    const auto before = Member<CFastString>(*Editor, "Colors");
    std::vector<u8> old = Hex("00 40 03 07");
    CFastString expected(4, '\0');
    for (u8 color = 0; color < 10; ++color) {
        // Colour 8 is the one that old files lack, so its expected bytes are cut from the present
        // value at 4 + 16 * 8 = 132. Each other colour gets a byte pattern of its own, such as
        // sixteen times 01 for colour 0, so that a shifted colour would be noticed.
        const CFastString bytes = color == 8 ? before.substr(4 + 16 * 8, 16) : CFastString(16, char(color + 1));
        expected += bytes;
        if (color != 8) old.insert(old.end(), bytes.begin(), bytes.end());
    }
    for (u8 byte : Hex("01 40 03 07  00 00 00 00  01 DE CA FA")) old.push_back(byte);
    ASSERT_TRUE(Load(*Editor, old));
    EXPECT_EQ(Member<CFastString>(*Editor, "Colors"), expected);
    EXPECT_FALSE(Member<bool>(*Editor, "ShowLineNumbers"));
}

// The editor shows the selected line also if it does not have the focus.
TEST_F(ScriptEditor, SelectLineScrollsToTheLine)
{
    CFastStringInt text;
    for (u32 i = 0; i < 100; ++i) text += u"line\n";
    Editor->SetText(text + u"a much longer line");
    Frame();
    const auto getBox = [&] { return Editor->GetTree()->GetChilds()[0]->BBox.HalfDiag.x; };
    const float before = getBox();
    Editor->SelectLine(101);
    Frame();
    EXPECT_GT(getBox(), before);
}

TEST_F(ScriptEditor, KeepsItsTextWhenItIsRebuilt)
{
    Editor->SetText(u"one\ntwo");
    // Lines and columns count from 1. Column 2 lies behind the "t" of "two", which is why the
    // typed X gives "tXwo".
    ASSERT_TRUE(Editor->GoToLine(2, 2));
    EXPECT_EQ(Editor->GetCursorPosition().Line, 2u);
    EXPECT_EQ(Editor->GetCursorPosition().ColumnInRow, 2u);
    Type(u"X");
    const bool hasLineNumbers = false;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*Editor, "ShowLineNumbers"), 0);
    Editor->ParamSetByPath(path, &hasLineNumbers);
    EXPECT_EQ(Member<CFastStringInt>(*Editor, "Text"), u"one\ntXwo");

    Editor->SetTextReadOnly(true);
    Type(u"Y");
    EXPECT_EQ(Editor->GetText(), u"one\ntXwo");
    EXPECT_TRUE(Editor->EditRefused);
}

TEST_F(ScriptEditor, WritesWhatTheUserHasChanged)
{
    const CMwNodRef<CDocument> document = new CDocument;
    ASSERT_TRUE(BindControlMember(Editor.Get(), document.Get(), "Script"));
    Frame();
    EXPECT_EQ(Editor->GetText(), u"main() {\n}");
    ASSERT_TRUE(FocusControl(*Editor));
    // Losing the focus without an edit must not write back. The editor shows \n where the document
    // has \r\n, so writing would change the line ends of a script that nobody touched.
    Unfocus(Editor.Get());
    EXPECT_EQ(document->Script, u"main() {\r\n}") << "nobody has edited it";
    FocusControl(*Editor);
    Type(u"//");
    Frame();
    Unfocus(Editor.Get());
    EXPECT_EQ(document->Script, u"//main() {\n}");
    document->Script = u"other";
    Frame();
    EXPECT_EQ(Editor->GetText(), u"other");
}

TEST_F(ScriptEditor, ConsoleFreesItsFormerHistory)
{
    const auto console = CreateControl<CControlScriptConsole>();
    console->SetStyle(Style.Get());
    console->SetSize({ 200, 1 });
    Root->AddControl(*console);
    Frame(), Frame();
    CFastStringInt history;
    while (history.size() < 131072) history += u"A line that a script has logged\n";
    const auto getRows = [&] { return console->GetTree()->GetChilds()[0]->GetChilds().size(); };
    console->SetHistory(history);
    Frame();
    const size_t rows = getRows();
    EXPECT_GT(rows, 5u);
    const u64 before = mallinfo2().uordblks;
    // Sets the same long history again and again. If each call kept the rows of the one before,
    // the memory in use would grow with every call.
    for (u32 i = 0; i < 30; ++i) console->SetHistory(history);
    EXPECT_LT(mallinfo2().uordblks, before + 10'000'000);
    Frame();
    EXPECT_EQ(getRows(), rows);
}
