/*
 * Splits a script into coloured pieces with a state machine. Next() gives the rest of the text to
 * Match(), which picks a method by the present state and returns a kind, a length and the next
 * state. The states remember what a single character cannot tell, such as being inside a comment,
 * a text or a section. A text block and code can alternate, because {{{ leads from the block to
 * code and }}} leads back. Each match takes at least one character, so the scan ends for any
 * input.
 */
#include "control/editors/script_scanner.h"

#include "core/class_registry.h"

#include <algorithm>
#include <unordered_set>

using enum EScriptToken;

namespace {

constexpr std::string_view kDigits = "0123456789", kQuotes = "\"\"\"";
constexpr std::string_view kWordCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";

// Ties one kind to a list of words. The span only refers to the list, so the lists must live as
// long as the tables that use them, which the constants here do.
struct SWords {
    EScriptToken Kind;
    std::span<const std::string_view> Words;
};

constexpr std::string_view kKeywords[] = { "main",   "if",         "else",       "for",     "foreach",  "in",
                                           "while",  "declare",    "persistent", "netread", "netwrite", "metadata",
                                           "switch", "switchtype", "case",       "default", "break",    "continue",
                                           "return", "yield",      "meanwhile",  "exec",    "launch",   "assert",
                                           "log",    "sleep",      "wait",       "cast",    "as",       "is" };
// Compared as a whole word, so a lone "_" is an operator while "_a" is an identifier.
constexpr std::string_view kUnderscore[] = { "_" };
constexpr std::string_view kConstants[] = { "Null", "This", "True", "False", "NullId" };
constexpr std::string_view kTypes[] = { "Void", "Boolean", "Integer", "Real",  "Text",
                                        "Vec2", "Vec3",    "Int3",    "Ident", "Iso4" };
// "#EndSection" is absent because only MatchSectionBody() knows it. In code it gives an unexpected
// "#" and the identifier "EndSection".
constexpr std::string_view kDirectives[] = { "#RequireContext", "#Setting", "#Const",
                                             "#Include",        "#Extends", "#BeginSection" };
constexpr std::string_view kPunctuation[] = { "(", ")", "{", "}", "[", "]", ",", ";", "." };
constexpr std::string_view kOperators[] = {
    "=",     "+",        "-",    "*",       "/",          "!",       "<",          ">",      "^",      "%",  ":",
    "**",    "||",       "&&",   "<=",      ">=",         "==",      "!=",         "::",     "<=>",    "=>", ".count",
    ".sort", ".sortkey", ".add", ".remove", ".removekey", ".exists", ".existskey", ".keyof", ".clear", "}}}"
};
constexpr std::string_view kMarkers[] = { "---", "+++", "***" };
constexpr std::string_view kComments[] = { "//", "/*" };
constexpr std::string_view kTextStarts[] = { "\"", kQuotes };

// Whole words with a kind of their own. Other words are class names or identifiers.
constexpr SWords kWords[] = {
    { Keyword, kKeywords },
    { Operator, kUnderscore },
    { Constant, kConstants },
    { ClassName, kTypes },
};

// Symbols outside of texts and comments. A symbol is found even if a letter follows it, such as "#Const" in
// "#Constant". If several symbols fit, the longest one counts.
constexpr SWords kSymbols[] = {
    { Directive, kDirectives }, { Punctuation, kPunctuation }, { Operator, kOperators },
    { Marker, kMarkers },       { Comment, kComments },        { Constant, kTextStarts },
};

bool IsIn(char c, std::string_view characters) { return characters.find(c) != characters.npos; }

size_t CountWhile(std::string_view text, std::string_view characters)
{
    // If every character fits, the search returns npos, and the minimum turns this into the length
    // of the text. CountUntil() does the same when it finds nothing.
    return std::min(text.find_first_not_of(characters), text.size());
}
size_t CountUntil(std::string_view text, std::string_view characters)
{
    return std::min(text.find_first_of(characters), text.size());
}

// Names of up to three characters never count as classes, so "Cab" is an identifier without any
// lookup.
bool IsClassLike(std::string_view name) { return name.size() > 3 && (name[0] == 'C' || name.starts_with("Gx")); }

bool IsClassName(std::string_view name)
{
    // Filled at the first call and kept from then on, so classes registered later would not be
    // found. The set holds views of the names, not copies.
    static const auto kNames = [] {
        std::unordered_set<std::string_view> names;
        for (const CMwClassInfo* info : AllClasses()) names.insert(info->Name);
        return names;
    }();
    return IsClassLike(name) && kNames.contains(name);
}

} // namespace

// Keeps views of the text and of the alias names, so the caller must keep both alive while it uses
// the scanner. If a script name occurs twice, the first alias counts.
CScriptScanner::CScriptScanner(std::string_view text, std::span<const SScriptClassAlias> aliases) : m_Text(text)
{
    for (const SScriptClassAlias& alias : aliases) m_ClassAliases.emplace(alias.ScriptName, alias.ClassName);
}

// Skips matches of kind End, which stand for dropped characters, but still takes over their state.
// At the end of the text it returns End with length 0, and does so again for each further call.
// Positions are stored as u32, which limits the size of the text.
CScriptScanner::SToken CScriptScanner::Next()
{
    while (m_Position < m_Text.size()) {
        const u32 start = u32(m_Position);
        const auto [kind, length, next] = Match(m_Text.substr(m_Position));
        m_Position += length;
        m_State = next;
        if (kind != End) return { kind, start, u32(length) };
    }
    return { End, u32(m_Text.size()), 0 };
}

// Returns the kind and the length of the next token. The kind is End for characters that belong to no token.
CScriptScanner::SMatch CScriptScanner::Match(std::string_view rest)
{
    switch (m_State) {
    case kCode:
        return MatchCode(rest);
    case kLineComment:
        // The line break belongs to the comment and is a token of its own. Handling it first also
        // makes sure that the count on the next line is not 0.
        if (rest[0] == '\n') return { Comment, 1, kCode };
        return { Comment, CountUntil(rest, "\n"), kLineComment };
    case kBlockComment:
        if (rest.starts_with("*/")) return { Comment, 2, kCode };
        return { Comment, std::max<size_t>(CountUntil(rest, "*"), 1), kBlockComment };
    case kText:
        return MatchText(rest, kCode);
    case kTextBlock:
        if (rest.starts_with(kQuotes)) return { Constant, 3, kCode };
        if (rest.starts_with("{{{")) return { Operator, 3, kCode };
        // A single quote mark or brace does not end the block. It is taken alone as one character,
        // for the same reason as the "*" above.
        return { Constant, std::max<size_t>(CountUntil(rest, "\"{"), 1), kTextBlock };
    case kSectionHead:
        if (rest[0] == '"') return { Constant, 1, kSectionName };
        if (const size_t blanks = CountWhile(rest, kBlanks)) return { Unexpected, blanks, kSectionHead };
        // Anything between "#BeginSection" and the quoted name is dropped one character at a time.
        // Without a quote mark this goes on to the end of the text.
        return { End, 1, kSectionHead };
    case kSectionName:
        return MatchText(rest, kSectionBody);
    case kSectionBody:
        return MatchSectionBody(rest);
    }
    return { End, rest.size(), kCode };
}

CScriptScanner::SMatch CScriptScanner::MatchCode(std::string_view rest) const
{
    if (const size_t blanks = CountWhile(rest, kBlanks)) return { Blank, blanks, kCode };
    const size_t digits = CountWhile(rest, kDigits);
    // A word cannot begin with a digit. "1e5" therefore gives the constant "1" and then the
    // identifier "e5".
    if (digits == 0 && IsIn(rest[0], kWordCharacters)) {
        const std::string_view word = rest.substr(0, CountWhile(rest, kWordCharacters));
        return { GetKindOfWord(word), word.size(), kCode };
    }
    if (digits < rest.size() && rest[digits] == '.') {
        const size_t decimals = CountWhile(rest.substr(digits + 1), kDigits);
        // Accepts "5.", ".5" and "5.25". A dot without digits on either side is left to the
        // symbols below, where it may begin an operator such as ".count".
        if (digits + decimals > 0) return { Constant, digits + 1 + decimals, kCode };
    }
    if (digits > 0) return { Constant, digits, kCode };
    // Stays in force if no symbol fits, so an unknown character still takes up one position.
    SMatch best = { Unexpected, 1, kCode };
    std::string_view found;
    for (const auto& [kind, symbols] : kSymbols)
        for (const std::string_view symbol : symbols)
            if (symbol.size() > found.size() && rest.starts_with(symbol)) {
                found = symbol;
                best = { kind, symbol.size(), kCode };
            }
    // Compared with the whole symbol found, not with the beginning of the text. Three quote marks
    // therefore open a text block and not a short text.
    constexpr std::pair<std::string_view, EState> kOpening[] = {
        { "//", kLineComment },  { "/*", kBlockComment }, { "\"", kText },
        { kQuotes, kTextBlock }, { "}}}", kTextBlock },   { "#BeginSection", kSectionHead },
    };
    for (const auto& [symbol, state] : kOpening)
        if (found == symbol) best.Next = state;
    return best;
}

// Serves both texts and section names. It stays in the present state until the closing quote mark,
// and only then goes on to `after`.
CScriptScanner::SMatch CScriptScanner::MatchText(std::string_view rest, EState after) const
{
    if (rest[0] == '"') return { Constant, 1, after };
    // A line break does not end the text. It is marked as unexpected, and what follows is still
    // text.
    if (rest[0] == '\n') return { Unexpected, 1, m_State };
    if (rest[0] != '\\') return { Constant, CountUntil(rest, "\"\\\n"), m_State };
    // Looks at the second character only if there is one. A backslash at the very end of the
    // script is unexpected instead.
    if (rest.size() > 1 && IsIn(rest[1], "ntrbf\"\\\n")) return { Operator, 2, m_State };
    return { Unexpected, 1, m_State };
}

// Shows the body as a comment. The counter lets inner sections open and close, and only the
// "#EndSection" met at a count of 0 leads back to code, so the count is 0 again when the next
// section begins.
CScriptScanner::SMatch CScriptScanner::MatchSectionBody(std::string_view rest)
{
    constexpr std::string_view kBegin = "#BeginSection", kEnd = "#EndSection";
    if (rest[0] == '\n') return { End, 1, kSectionBody };
    if (rest.starts_with(kBegin)) return ++m_OpenInnerSections, SMatch{ Comment, kBegin.size(), kSectionBody };
    // Takes one character at a time, so that the next call can again look for "#BeginSection" or
    // "#EndSection" at each position.
    if (!rest.starts_with(kEnd)) return { Comment, 1, kSectionBody };
    if (m_OpenInnerSections == 0) return { Directive, kEnd.size(), kCode };
    --m_OpenInnerSections;
    return { Comment, kEnd.size(), kSectionBody };
}

EScriptToken CScriptScanner::GetKindOfWord(std::string_view word) const
{
    for (const auto& [kind, words] : kWords)
        if (std::ranges::find(words, word) != words.end()) return kind;
    if (!IsClassLike(word)) return Identifier;
    const auto alias = m_ClassAliases.find(word);
    // An alias only counts if its target is a registered class. A word that looks like a class but
    // is unknown becomes an identifier.
    return IsClassName(alias != m_ClassAliases.end() ? alias->second : word) ? ClassName : Identifier;
}
