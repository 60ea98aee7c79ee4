#pragma once

#include "core/text/text.h"

#include <map>

// Texts that users see are written in English, and pass through here when they are shown. "|menu|Play" shows as "Play",
// and tells the translator where the text stands. "||Play" is never translated.
class CClassicI18n {
public:
    using CDictionary = std::map<CFastStringInt, CFastStringInt, std::less<>>;

    static CClassicI18n s_Instance;

    void SetDictionary(CDictionary texts, CFastString languageCode);
    const CFastString& GetLanguageCode() const { return m_LanguageCode; }

    std::u16string_view Translate(std::u16string_view text) const; // returns a view into the dictionary or into `text`

    // Returns a message that keeps its format and its arguments apart, so that ResolveText can translate it when it is
    // shown. The message can have up to seven arguments.
    static CFastStringInt BuildDeferredText(std::u16string_view format, std::span<const std::u16string_view> args);
    CFastStringInt ResolveText(std::u16string_view text) const;

private:
    CDictionary m_Texts;
    CFastString m_LanguageCode = "xx"; // stands for no language
};

// Leave out the "|menu|" at the beginning of a text. If the second '|' is missing, the function for UTF-16 returns the
// whole text, and the function for bytes returns an empty text.
std::u16string_view I18nSkipContextTag(std::u16string_view text);
std::string_view I18nSkipContextTag(std::string_view text);

// Returns 2 if both codes are the same, 1 if `codeOrPrefix` is only the language of `other`, and else 0.
u32 CompareLanguageCode(std::string_view codeOrPrefix, std::string_view other);
CFastString GetLanguagePrefix(std::string_view code); // returns the code without its region
