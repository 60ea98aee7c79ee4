/*
 * Drives the text edition with the input events that a user would cause, and compares its text,
 * cursor, selection and rows with expected values. A small subclass supplies the font and the area
 * and turns key codes and strings into events. Most tests play short scenes; one keeps a plain
 * string as a model through random input and then walks the undo steps back and forth. The
 * clipboard outlives a single test, so the tests that paste fill it first.
 */
#include "control/text/text_edition.h"

#include "input/keys.h"
#include "plug/geometry/tree.h"
#include "system/machine/shell.h"
#include "tests/controls.h"

#include <random>

namespace {

using CEdition = CControlTextEdition;
constexpr u32 kCut = 148, kCopy = 149, kPaste = 150, kUndo = 151, kRedo = 152, kSelectAll = 154;

// Each character is 0.1 wide.
struct SEditor : CEdition {
    // The area takes half sizes around the origin. It is 1 high, room for ten rows of 0.1, and by
    // default so wide that short texts neither wrap nor scroll sideways.
    explicit SEditor(SParams params = {}, float width = 100) : CEdition(WithFont(std::move(params)))
    {
        SetArea({ {}, { width / 2, 0.5f, 0 } });
    }
    // Static, because it runs before the base class is constructed.
    static SParams WithFont(SParams params)
    {
        params.Font = NewFont().Get();
        params.Size = { 0.1f, 1 };
        return params;
    }
    bool Key(u32 key, SHeld held = {}) { return OnInputEvent({ Input("_TextChar"), key << 16 }, held); }
    void Type(std::u16string_view text)
    {
        // Sends one UTF-16 unit per event, so a character of two halves arrives as two events.
        for (char16_t c : text) OnInputEvent({ Input("_TextChar"), c }, {});
    }
};
constexpr CEdition::SHeld kShift{ .Shift = true }, kControl{ .Control = true };

} // namespace

TEST(TextEdition, UndoesWordByWord)
{
    SEditor editor;
    editor.Type(u"ab cd");
    // Typing "ab cd" makes three steps, "ab", the blank and "cd". The fourth undo finds nothing
    // left and must change nothing, as must the fourth redo below.
    for (const char16_t* text : { u"ab ", u"ab", u"", u"" }) {
        editor.Key(kUndo);
        EXPECT_EQ(editor.GetText(), text);
    }
    for (const char16_t* text : { u"ab", u"ab ", u"ab cd", u"ab cd" }) {
        editor.Key(kRedo);
        EXPECT_EQ(editor.GetText(), text);
    }
    editor.Key(kUndo), editor.Key(kUndo);
    // New typing after an undo replaces the steps that could be redone. It also starts its own
    // step, although "XY" continues the word "ab": the undo stops at "ab" and not at the empty
    // text.
    editor.Type(u"XY");
    editor.Key(kUndo);
    EXPECT_EQ(editor.GetText(), u"ab");
    editor.Key(kRedo);
    EXPECT_EQ(editor.GetText(), u"abXY");
}

TEST(TextEdition, WrapsInItsArea)
{
    // A width of 0.55 holds five characters. At blanks, the blank at 5 stays at the end of the
    // first row and "efgh" starts at 6; anywhere, the blank itself starts the second row. The
    // closing line feed opens no row of its own.
    const std::pair<CEdition::EWrap, std::vector<u32>> cases[] = {
        { CEdition::EWrap::None, { 0 } },
        { CEdition::EWrap::AtBlanks, { 0, 6 } },
        { CEdition::EWrap::Anywhere, { 0, 5 } },
    };
    for (const auto& [wrap, rows] : cases) {
        SEditor editor({ .Wrap = wrap }, 0.55f);
        editor.SetText(u"ab cd efgh");
        EXPECT_EQ(editor.GetRowStarts(), rows);
    }
    // Even without any width a row takes one character, or the layout could not advance.
    SEditor narrow({ .Wrap = CEdition::EWrap::Anywhere }, 0);
    narrow.SetText(u"abc");
    EXPECT_EQ(narrow.GetRowStarts(), (std::vector<u32>{ 0, 1, 2 }));
}

TEST(TextEdition, PutsTheCursorUnderThePointer)
{
    SEditor editor({ .MaxLineFeeds = 0 }, 1);
    editor.SetText(u"abcd\nef");
    // clicks this far from the left and from the top, or drags the pointer there if not `isFirst`
    const auto press = [&](float x, float y, bool isFirst) {
        // An event without a held button ends the press before it, so that the next press places
        // the cursor anew instead of extending the selection.
        if (isFirst) editor.OnInputEvent({ Input("Internal"), 1 }, {});
        // The pointer's x and y are 0.5 at the left and top edges and fall to -0.5 at the opposite
        // ones, hence the subtraction.
        editor.OnInputEvent({ Input("_MouseButLeft"), 1 }, { .Pointer = !isFirst }, { 0.5f - x, 0.5f - y, 0 });
        return editor.GetCursor();
    };
    // The cursor goes to the nearest gap between characters: 0.24 is closer to 0.2, 0.26 closer to
    // 0.3. Right of a row's end it stops before the line feed, at 4.
    EXPECT_EQ(press(0.24f, 0.05f, true), 2u);
    EXPECT_EQ(press(0.26f, 0.05f, true), 3u);
    EXPECT_EQ(press(0.9f, 0.05f, true), 4u);
    EXPECT_EQ(press(0.9f, 0.9f, true), 7u) << "below the last row";
    EXPECT_EQ(press(0.11f, 0.15f, true), 6u);
    press(0.01f, 0.05f, true);
    press(0.31f, 0.05f, false);
    EXPECT_EQ(editor.GetSelectedText(), u"abc") << "dragged";
    editor.OnInputEvent({ Input("_MouseDoubleClick"), 1 }, {});
    // The button is still held after the double click. This move, to 0.2 from the left, must not
    // turn into a drag that cuts the selected word down to position 2.
    editor.OnInputEvent({ Input("_MouseX"), 1 }, { .Pointer = true }, { 0.3f, 0.45f, 0 });
    EXPECT_EQ(editor.GetSelectedText(), u"abcd") << "no hand is still";
}

TEST(TextEdition, RepeatedSearchesFindTheNextMatch)
{
    // Searches go round the ends of the text: "b" in "abcb" is found at 1, at 3 and at 1 again,
    // and a sole match is found over and over.
    const struct {
        const char16_t *Text, *Pattern;
        bool Backwards;
        std::vector<u32> Places; // where repeated searches find `Pattern`, one after the other
    } cases[] = {
        { u"abcdef", u"abc", false, { 0, 0 } },  { u"abcdef", u"abc", true, { 0, 0 } },
        { u"abcb", u"b", false, { 1, 3, 1 } },   { u"abcb", u"b", true, { 3, 1, 3 } },
        { u"xAbab", u"aB", false, { 1, 3, 1 } }, { u"abc", u"abcd", false, {} },
    };
    for (const auto& [text, pattern, backwards, places] : cases) {
        SEditor editor;
        editor.SetText(text);
        EXPECT_EQ(editor.FindText(pattern, backwards, true), !places.empty());
        for (u32 place : places) {
            // The cursor stands behind the match in both directions: "b" found at 3 puts it at 4.
            EXPECT_EQ(editor.GetCursor(), place + CFastStringInt(pattern).size());
            editor.FindText(pattern, backwards, true);
        }
    }
}

TEST(TextEdition, SearchIgnoresTheCaseOfNonEnglishLetters)
{
    SEditor editor;
    editor.SetText(u"Ёлка, Étoile");
    for (const char16_t* text : { u"ёлка", u"étoile" }) {
        EXPECT_TRUE(editor.FindText(text, false, true)) << ToUtf8(text);
        // Only the case of the first letter differs, so the exact search must fail right after the
        // other one has matched.
        EXPECT_FALSE(editor.FindText(text, false, false));
    }
}

TEST(TextEdition, ObeysItsLimitsOnTypedAndPastedText)
{
    SetClipboardText(u"3\r\n4");
    SEditor digits({ .AllowedCharacters = "0123456789", .MaxLength = 3 });
    digits.Type(u"1a2");
    // Only the "3" gets in: the line break is not an allowed character, and "4" would exceed the
    // three characters.
    digits.Key(kPaste);
    digits.Key(kSelectAll);
    // A refused character must not erase the selection that it would have replaced.
    digits.Type(u"a");
    EXPECT_EQ(digits.GetText(), u"123");
    EXPECT_FALSE(digits.Key(SInputKey("RETURN"))) << "for others";
    SEditor free;
    free.Key(kPaste);
    EXPECT_EQ(free.GetText(), u"34");
    SEditor lines({ .MaxLineFeeds = 2 });
    // The first paste and the first Return use up both line feeds; the later rounds add digits but
    // no more lines.
    for (int i = 0; i < 3; ++i) lines.Key(kPaste), lines.Key(SInputKey("RETURN"));
    EXPECT_EQ(std::ranges::count(lines.GetText(), u'\n'), 2);

    SetClipboardText(u"former");
    SEditor password({ .NoCopy = true, .Formatter = &CEdition::PasswordFormatter() });
    password.Type(u"secret");
    password.Key(kSelectAll);
    password.Key(kCopy);
    // Cutting still erases the selection, but the clipboard keeps its former text.
    password.Key(kCut);
    EXPECT_EQ(GetClipboardText(), u"former");
    EXPECT_EQ(password.GetText(), u"");
    EXPECT_FALSE(password.Key(SInputKey("F3")));
    password.Type(u"\xD83D\xDE00");
    EXPECT_EQ(password.GetCursor(), 1u) << "one character, in two halves";
    EXPECT_EQ(password.GetText(), u"\xD83D\xDE00");
}

TEST(TextEdition, ColoursNewPasswordsByTheirStrength)
{
    for (const auto& [password, score] : std::initializer_list<std::pair<std::u32string, float>>{
             { U"abc", 8 / 30.f }, { U"abCD12!?", 28 / 30.f }, { U"abcDEF123!?;", 1 } }) {
        std::u32string shown;
        std::vector<CEdition::SRun> runs;
        // The text is passed with its closing line feed, which must come out unmasked.
        CEdition::NewPasswordFormatter().Format(password + U"\n", &shown, &runs);
        EXPECT_EQ(shown, std::u32string(password.size(), U'*') + U"\n");
        EXPECT_FLOAT_EQ(runs[0].Color.y, score);
    }
}

TEST(TextEdition, IndentsLines)
{
    SEditor editor({ .MaxLineFeeds = 0 });
    editor.SetText(u"\ta\n\nb\nc");
    // The selection ends at the very start of the line with "b", so that line is not indented,
    // while the empty line before it is. The selected text shifts along with its characters.
    editor.Select(1, 3); // from "a" to the start of the line with "b"
    editor.Key(SInputKey("TAB"));
    EXPECT_EQ(editor.GetText(), u"\t\ta\n\t\nb\nc");
    EXPECT_EQ(editor.GetSelectedText(), u"a\n\t\n");
    // The first two rounds remove the tabs; the third finds none and must leave the letters alone.
    for (int i = 0; i < 3; ++i) editor.Key(SInputKey("TAB"), kShift);
    EXPECT_EQ(editor.GetText(), u"a\n\nb\nc") << "only tabs go";
    editor.SetText(u"\t\tx");
    editor.MoveToEnd();
    // The new line takes over the leading tabs of the line before it.
    editor.Key(SInputKey("RETURN"));
    EXPECT_EQ(editor.GetText(), u"\t\tx\n\t\t");
}

// Sends random input to the editor, and does the same to a plain string with a cursor and a selection. The editor and
// the string must agree after each step.
TEST(TextEdition, AgreesWithAPlainTextAfterRandomInput)
{
    // Ten characters fit in a row and three rows are in view, so the input makes the text wrap and
    // scroll all the time.
    SEditor editor({ .MaxLineFeeds = 0, .Wrap = CEdition::EWrap::AtBlanks, .MaxVisibleRows = 3 }, 1);
    std::u16string text, clipboard;
    size_t cursor = 0, anchor = 0;
    std::vector<std::u16string> states = { u"" };
    SetClipboardText(clipboard = u"x y\nz");
    // The fixed seed makes a failure come back at the same step.
    std::mt19937 random(7);
    const auto replace = [&](std::u16string_view with) {
        const size_t start = std::min(cursor, anchor);
        text.replace(start, std::max(cursor, anchor) - start, with);
        cursor = anchor = start + with.size();
    };
    for (int step = 0; step < 100000; ++step) {
        const bool isSelecting = random() % 3 == 0;
        const CEdition::SHeld held{ .Shift = isSelecting };
        const auto move = [&](size_t to) {
            cursor = to;
            if (!isSelecting) anchor = cursor;
        };
        // At 0, `cursor - 1` would wrap round and search the whole text. If no line feed is found,
        // `npos + 1` gives 0. Home and End go to the ends of the line, not of the wrapped row.
        const size_t lineStart = cursor ? text.rfind(u'\n', cursor - 1) + 1 : 0;
        const size_t lineEnd = std::min(text.find(u'\n', cursor), text.size());
        switch (random() % 14) {
        case 0:
            editor.Key(SInputKey("LEFT"), held);
            move(cursor - (cursor > 0));
            break;
        case 1:
            editor.Key(SInputKey("RIGHT"), held);
            move(std::min(cursor + 1, text.size()));
            break;
        case 2:
            editor.Key(SInputKey("HOME"), held);
            move(lineStart);
            break;
        case 3:
            editor.Key(SInputKey("END"), held);
            move(lineEnd);
            break;
        case 4:
            editor.Key(SInputKey("BACK"));
            // Without a selection, the key first selects the neighbouring character, so that
            // `replace` serves both cases.
            if (cursor == anchor && cursor > 0) --anchor;
            replace({});
            break;
        case 5:
            editor.Key(SInputKey("DELETE"));
            if (cursor == anchor && cursor < text.size()) ++anchor;
            replace({});
            break;
        case 6:
            editor.Key(random() % 2 ? kCut : kCopy);
            if (const size_t start = std::min(cursor, anchor); cursor != anchor)
                clipboard = text.substr(start, std::max(cursor, anchor) - start);
            // Whether the key was a cut shows only in the editor's text, which a copy leaves as it
            // was.
            if (editor.GetText() != text) replace({});
            break;
        case 7:
            // The clipboard can hold the whole text, so unlimited pastes could double it again and
            // again.
            if (text.size() > 300) break;
            editor.Key(kPaste);
            replace(clipboard);
            break;
        case 8: { // presses the mouse button at a random place; `cursor` then becomes the editor's cursor
            const GmVec3 place{ float(random() % 12) / 10 - 0.6f, float(random() % 12) / 10 - 0.6f, 0 };
            editor.OnInputEvent({ Input("_MouseButLeft"), 1 }, { .Pointer = true }, place);
            ASSERT_LE(editor.GetCursor(), text.size());
            editor.OnInputEvent({ Input("Internal"), 1 }, {});
            // The model knows no geometry: it adopts the editor's cursor after the bounds check,
            // and both drop their selection.
            editor.Select(cursor = anchor = editor.GetCursor(), 0);
            break;
        }
        case 9:
            // Kept rare, because the next letter typed would replace the whole text.
            if (random() % 20) break;
            editor.Key(kSelectAll);
            anchor = 0;
            cursor = text.size();
            break;
        default: {
            const char16_t letter = random() % 4 ? char16_t(u'a' + random() % 26) : u' ';
            editor.Type({ &letter, 1 });
            replace({ &letter, 1 });
        }
        }
        ASSERT_EQ(editor.GetText(), text) << step;
        ASSERT_EQ(editor.GetCursor(), cursor) << step;
        ASSERT_EQ(editor.GetSelectedText().size(), std::max(cursor, anchor) - std::min(cursor, anchor)) << step;
        if (states.back() != text) states.push_back(text);
    }
    // Undoing only leads through states that there were, and redoing leads back to the last one.
    size_t state = states.size();
    u32 steps = 0;
    // `before` starts unlike the text, so that the loop begins, and the loop ends with an undo
    // that changes nothing. That one is counted too; the surplus redo below is harmless.
    for (CFastStringInt before = text + u"?"; editor.GetText() != before; ++steps) {
        before = editor.GetText();
        // Searches on backwards from the last state found, which checks the order as well. One
        // undo may skip several states, since a typed word is one step.
        while (state > 0 && states[--state] != before) {
        }
        ASSERT_EQ(states[state], before);
        editor.Undo();
    }
    EXPECT_EQ(editor.GetText(), u"");
    EXPECT_GT(steps, 1000u);
    for (u32 i = 0; i < steps; ++i) editor.Redo();
    EXPECT_EQ(editor.GetText(), text);
}

TEST(TextEdition, DrawsOnlyItsVisibleLines)
{
    SEditor editor({ .MaxLineFeeds = 0, .MaxVisibleRows = 2 }, 1);
    editor.SetText(u"a\nb\nc\nd");
    const auto countTexts = [&] {
        const CMwNodRef<CPlugTree> root = new CPlugTree;
        editor.Draw(*root);
        const size_t count = editor.GetTextTree()->GetChilds().size();
        editor.ReleaseTrees();
        // `ReleaseTrees` must also take the edition's trees out of the root.
        EXPECT_TRUE(root->GetChilds().empty());
        return count;
    };
    EXPECT_EQ(countTexts(), 2u);
    editor.Key(SInputKey("END"), kControl);
    EXPECT_EQ(countTexts(), 2u);
    editor.Key(SInputKey("HOME"), { .Control = true, .Shift = true });
    editor.Key(SInputKey("DELETE"));
    editor.Type(u"x");
    EXPECT_EQ(countTexts(), 1u);
    editor.SetReadOnly(true);
    bool isEditRefused = false;
    // A read-only edition still takes the character, reports the refusal and keeps its text.
    EXPECT_TRUE(editor.OnInputEvent({ Input("_TextChar"), u'y' }, {}, {}, &isEditRefused));
    EXPECT_TRUE(isEditRefused);
    editor.Undo();
    EXPECT_EQ(editor.GetText(), u"x");
    editor.SetText(u"log"); // SetText drops all undo steps
    editor.Undo();
    editor.SetReadOnly(false);
    editor.Type(u" ");
    // This step must lead back to "log", not to the text from before `SetText`.
    editor.Undo();
    EXPECT_EQ(editor.GetText(), u"log");
}

// The editor takes keys that write, because some screens have commands on single keys.
TEST(TextEdition, ConsumesOnlyKeysThatWriteText)
{
    SEditor editor;
    const auto press = [&](SInputName key, CEdition::SHeld held = {}) {
        return editor.OnInputEvent({ Input(key), 1 }, held);
    };
    EXPECT_TRUE(press("_Back") && press("_H") && press("_Numpad3"));
    // Return is left to others because this edition has a single line; with Control held, S writes
    // no text.
    EXPECT_FALSE(press("_Return") || press("_F3") || press("_S", kControl));
}
