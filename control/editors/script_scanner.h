#pragma once

#include "script/compilation.h"

#include <unordered_map>

enum class EScriptToken : u32 {
    End,
    Keyword,
    Operator, // an operator, an escape sequence in a text, or {{{ or }}} around a value in a text
    Constant,
    Comment,
    ClassName,
    Identifier,
    Punctuation,
    Directive,
    Marker,
    Blank,
    Unexpected,
};

// Divides a script into tokens that an editor can colour. Unlike the compiler, the scanner takes any text, finished or
// not.
class CScriptScanner {
public:
    struct SToken {
        EScriptToken Kind;
        u32 Start, Length;
    };

    explicit CScriptScanner(std::string_view text, std::span<const SScriptClassAlias> aliases = {});
    SToken Next();

private:
    enum EState { kCode, kLineComment, kBlockComment, kText, kTextBlock, kSectionHead, kSectionName, kSectionBody };
    struct SMatch {
        EScriptToken Kind;
        size_t Length;
        EState Next;
    };
    SMatch Match(std::string_view rest);
    SMatch MatchCode(std::string_view rest) const;
    SMatch MatchText(std::string_view rest, EState after) const;
    SMatch MatchSectionBody(std::string_view rest);
    EScriptToken GetKindOfWord(std::string_view word) const;

    const std::string_view m_Text;
    // maps the names in scripts to the class names
    std::unordered_map<std::string_view, std::string_view> m_ClassAliases;
    size_t m_Position = 0;
    EState m_State = kCode;
    u32 m_OpenInnerSections = 0;
};
