#pragma once

#include "platform/types.h"

#include <optional>
#include <string>
#include <string_view>

// Takes the first UTF-8 sequence off the text, which must not be empty. Returns false, and takes nothing, if the bytes
// do not form one. `character` may get a number that is no character of Unicode.
bool ReadUtf8(std::string_view& text, char32_t* character);
void AppendUtf8(std::string& text, char32_t character);
void AppendUtf16(std::u16string& text, char32_t character);

// Convert between the engine's UTF-16 and the UTF-8 of the operating system: names of files, arguments, variables.
std::string ToHostText(std::u16string_view text);
std::optional<std::u16string> FromHostText(std::string_view text); // returns nothing if `text` is not UTF-8

// For texts whose case does not matter, such as names of files: the file tree, the lists of folders and the search on
// the disk all use these functions.
char16_t FoldCase(char16_t c);
std::u16string FoldCase(std::u16string_view text);
int CompareNoCase(std::u16string_view a, std::u16string_view b);
inline bool EqualsNoCase(std::u16string_view a, std::u16string_view b) { return CompareNoCase(a, b) == 0; }

// '*' stands for any run of characters, '?' for one.
template <class Text, class Equal> bool MatchPattern(Text text, Text pattern, Equal equal)
{
    // After a mismatch, only the last '*' is tried with one more character, so that most patterns take time in
    // proportion to the text.
    size_t t = 0, p = 0, star = pattern.npos, starText = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = ++p;
            starText = t;
        } else if (p < pattern.size() && (pattern[p] == '?' || equal(pattern[p], text[t]))) {
            ++p;
            ++t;
        } else if (star != pattern.npos) {
            p = star;
            t = ++starText;
        } else
            return false;
    }
    return pattern.find_first_not_of('*', p) == pattern.npos;
}
