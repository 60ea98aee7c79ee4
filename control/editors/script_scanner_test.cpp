/*
 * Checks the scanner in three ways: against fixed lists of kinds, against a second description of
 * the language made of regular expressions, and with random bytes. Both GetKinds() and
 * GetKindsByRules() turn a text into a string of kind numbers, so their results can be compared
 * directly. The numbers are the positions in EScriptToken, so a new enumerator in the middle would
 * shift them in every table here.
 */
#include "control/editors/script_scanner.h"

#include <gtest/gtest.h>

#include <random>
#include <regex>

namespace {

// Maps a script name to a registered class, so both "CControlBase" and "CNod" have to come out as
// class names.
constexpr SScriptClassAlias kAliases[] = { { "CControlBase", "CNod" } };

// Lists the kinds up to the end of the text. On the way it checks that tokens do not overlap or go
// beyond the text. Gaps between tokens are allowed, because the scanner drops some characters in
// sections.
std::string GetKinds(std::string_view text)
{
    CScriptScanner scanner(text, kAliases);
    std::string kinds;
    u32 end = 0;
    for (auto token = scanner.Next(); token.Kind != EScriptToken::End; token = scanner.Next()) {
        EXPECT_GE(token.Start, end);
        end = token.Start + token.Length;
        kinds += (kinds.empty() ? "" : " ") + std::to_string(u32(token.Kind));
    }
    EXPECT_LE(end, text.size());
    return kinds;
}

// Describes a part of the script language a second time, by a table of patterns, so that a test can compare the scanner
// with this table. If several rules match, the longest match counts, and the first rule among equally long ones. Within
// a pattern, a word such as "sortkey" stands before its own beginning "sort", because a regular expression takes the
// first alternative that fits.
struct SRule {
    SRule(const char* pattern, const char* state, u32 kind) : Pattern(pattern), State(state), Kind(kind) {}

    std::regex Pattern;
    const char* State;
    u32 Kind; // 0: no token
};
using CRules = std::map<std::string, std::vector<SRule>>;

// Builds the rules for a quoted string, in the way MatchText() serves two states. A backslash with
// a valid second character matches two characters and so wins against the last rule, which takes
// the backslash alone.
std::vector<SRule> TextRules(const char* state, const char* after)
{
    return { { "\"", after, 3 },
             { "\\\\[ntrbf\"\\\\\n]", state, 2 },
             { "[^\"\\\\\n]+", state, 3 },
             { "\n", state, 11 },
             { "\\\\", state, 11 } };
}

// The expressions are compiled once, at the first call. Each state needs rules that together match
// any character, because GetKindsByRules() uses the rule it found without a check. "[^]" stands
// for any character, including a line break. The table only has to cover the words that the random
// test can put together.
const CRules& GetRules()
{
    static const CRules rules = {
        { "Code",
          {
              { "//", "Line", 4 },
              { "/\\*", "Block", 4 },
              { "[ \t\r\n]+", "Code", 10 },
              { "#RequireContext|#Setting|#Const|#Include|#Extends", "Code", 8 },
              { "main|if|else|for|in|while|declare|log|switchtype|switch", "Code", 1 },
              { "[(){}\\[\\],;.]", "Code", 7 },
              { "<=>|\\*\\*|\\|\\||&&|<=|>=|==|!=|::|[-=+*/!<>^%:_]", "Code", 2 },
              { "---|\\+\\+\\+|\\*\\*\\*", "Code", 9 },
              { "=>|\\.(count|sortkey|sort|add|removekey|remove|existskey|exists|keyof|clear)", "Code", 2 },
              { "Null|This", "Code", 3 },
              { "cast|as|is", "Code", 1 },
              { "True|False|NullId", "Code", 3 },
              { "Void|Boolean|Integer|Real|Text", "Code", 5 },
              { "CNod|CControlBase", "Code", 5 },
              { "[A-Za-z_][A-Za-z0-9_]*", "Code", 6 },
              { "[0-9]+\\.[0-9]*|\\.[0-9]+|[0-9]+", "Code", 3 },
              { "\"\"\"", "TextBlock", 3 },
              { "\"", "Text", 3 },
              { "#BeginSection", "Head", 8 },
              { "\\}\\}\\}", "TextBlock", 2 },
              { "[^]", "Code", 11 },
          } },
        { "Line", { { "[^\n]+", "Line", 4 }, { "\n", "Code", 4 } } },
        { "Block", { { "[^*]+", "Block", 4 }, { "\\*/", "Code", 4 }, { "\\*", "Block", 4 } } },
        { "Text", TextRules("Text", "Code") },
        { "TextBlock",
          { { "\"\"\"", "Code", 3 },
            { "\\{\\{\\{", "Code", 2 },
            { "[^\"{]+", "TextBlock", 3 },
            { "[\"{]", "TextBlock", 3 } } },
        { "Head", { { "[ \t\r\n]+", "Head", 11 }, { "\"", "Name", 3 }, { "[^]", "Head", 0 } } },
        { "Name", TextRules("Name", "Body") },
        { "Body", { { "#EndSection", "Code", 8 }, { "\n", "Body", 0 }, { "[^]", "Body", 4 } } },
    };
    return rules;
}

std::string GetKindsByRules(const std::string& text)
{
    std::string kinds, state = "Code";
    for (size_t at = 0; at < text.size();) {
        const SRule* found = nullptr;
        std::ptrdiff_t length = 0;
        for (const SRule& rule : GetRules().at(state)) {
            std::smatch match;
            // Ties the match to the present position. Otherwise the search would find a token
            // further on and skip the characters before it.
            const auto flags = std::regex_constants::match_continuous;
            if (!std::regex_search(text.begin() + std::ptrdiff_t(at), text.end(), match, rule.Pattern, flags)) continue;
            // The strict comparison keeps the first of equally long matches. For "main" the
            // keyword and the identifier are equally long and the keyword wins, while for "mainx"
            // the identifier is longer.
            if (match.length() > length) length = match.length(), found = &rule;
        }
        at += size_t(length);
        state = found->State;
        // Kind 0 moves on in the text without an entry, just as the scanner skips its matches of
        // kind End.
        if (found->Kind) kinds += (kinds.empty() ? "" : " ") + std::to_string(found->Kind);
    }
    return kinds;
}

} // namespace

TEST(ScriptScanner, FindsTheKindOfEachToken)
{
    // The last case has an inner section. The "x" before the name and the line break in the body
    // leave no number, the inner begin and end are comments (4), and only the second "#EndSection"
    // is a directive (8).
    const std::pair<std::string_view, const char*> cases[] = {
        { "if (X==.5) log(\"a\\n\"^CNod);\n", "1 10 7 6 2 3 7 10 1 7 3 3 2 3 2 5 7 7 10" },
        { "1e5 0x1F", "3 6 10 3 6" },
        { "mainx main Cab CNode", "6 10 1 10 6 10 6" },
        { "\"a\nb\"", "3 3 11 3 3" },
        { "#Word", "11 6" },
        { "\"\"\"a{{{B}}}c\"\"\"D", "3 3 2 6 2 3 3 6" },
        { "#BeginSection x\"a\"#BeginSection\n#EndSection#EndSection A", "8 11 3 3 3 4 4 8 10 6" },
    };
    for (const auto& [text, kinds] : cases) EXPECT_EQ(GetKinds(text), kinds) << text;
}

TEST(ScriptScanner, AgreesWithRegularExpressionsOnRandomTexts)
{
    // Fragments that form longer symbols when they meet, such as "/" and "*", or ".sort" and
    // "key". Random characters alone would seldom give these.
    const std::string_view parts[] = {
        "if",          "main", "X", "CNod", "_",     "1",   ".", "5",   "\"",   "\"\"\"", "\\",
        "n",           "\n",   " ", "/",    "*",     "{",   "}", "{{{", "}}}",  "#Const", "#BeginSection",
        "#EndSection", "<",    "=", ">",    ".sort", "key", "-", "|",   "\x01", "Text"
    };
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (u32 i = 0; i < 300; ++i) {
        std::string text;
        while (text.size() < 30) text += parts[random() % std::size(parts)];
        // skips texts that begin two sections, because GetKindsByRules does not know a section inside of another one
        if (text.find("#BeginSection") != text.rfind("#BeginSection")) continue;
        ASSERT_EQ(GetKinds(text), GetKindsByRules(text)) << text;
    }
    for (u32 i = 0; i < 1000; ++i) {
        // Lengths go from 0 to 49, so empty texts occur too. The bytes can have any value,
        // including zero and those outside of ASCII.
        std::string text(random() % 50, 0);
        for (char& c : text) c = char(random());
        GetKinds(text); // the scanner must come to an end
    }
}
