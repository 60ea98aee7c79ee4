/*
 * Translates texts at the moment they are shown. Translate looks a text up in the dictionary and
 * drops its context tag. BuildDeferredText packs a format and its arguments into one string, and
 * ResolveText takes it apart again, translates the format and fills in the arguments, so one
 * stored message can be shown in different languages. Two helpers compare and shorten language
 * codes.
 */
#include "core/text/i18n.h"

#include "core/text/format.h"
#include "platform/text.h"

#include <algorithm>

// BuildDeferredText puts this control character before the format, and before each argument.
constexpr char16_t kDeferred = 0x91;

CClassicI18n CClassicI18n::s_Instance;

// Views that Translate returned from the former dictionary are no longer valid after this call.
void CClassicI18n::SetDictionary(CDictionary texts, CFastString languageCode)
{
    m_Texts = std::move(texts);
    m_LanguageCode = std::move(languageCode);
}

std::u16string_view CClassicI18n::Translate(std::u16string_view text) const
{
    // The tag is part of the key, so "|menu|Play" does not fall back to the entry for "Play".
    const auto found = text.starts_with(u"||") ? m_Texts.end() : m_Texts.find(text);
    return I18nSkipContextTag(found == m_Texts.end() ? text : found->second);
}

CFastStringInt CClassicI18n::BuildDeferredText(std::u16string_view format, std::span<const std::u16string_view> args)
{
    CFastStringInt text = kDeferred + CFastStringInt(format);
    for (std::u16string_view arg : args) (text += kDeferred) += FilterText(arg);
    return text;
}

CFastStringInt CClassicI18n::ResolveText(std::u16string_view text) const
{
    if (!text.starts_with(kDeferred)) return FilterText(Translate(text));
    // The text "\x91%1 of %2\x913\x915" gives the parts "%1 of %2", "3" and "5". The first pass
    // always adds one, so parts[0] exists. Whatever follows the eighth part is dropped.
    std::vector<std::u16string_view> parts;
    for (size_t at = 0; at != text.npos && parts.size() < 8;) {
        const size_t end = text.find(kDeferred, at + 1);
        parts.push_back(text.substr(at + 1, end == text.npos ? end : end - at - 1));
        at = end;
    }
    // Pages of strangers have such texts, too. Without this limit, a short one could fill the memory: it would show one
    // long argument thousands of times.
    constexpr int kMaxPlaceholders = 50;
    const std::u16string_view format = Translate(parts[0]);
    // Counts after the translation, because that is the text to be filled in. Above the limit, the
    // format is shown with its placeholders.
    if (std::ranges::count(format, u'%') > kMaxPlaceholders) return FilterText(format);
    return FormatArgs(format, std::span(parts).subspan(1));
}

std::u16string_view I18nSkipContextTag(std::u16string_view text)
{
    const size_t end = text.starts_with(u'|') ? text.find(u'|', 1) : text.npos;
    return end == text.npos ? text : text.substr(end + 1);
}

std::string_view I18nSkipContextTag(std::string_view text)
{
    if (!text.starts_with('|')) return text;
    const size_t end = text.find('|', 1);
    return end == text.npos ? std::string_view() : text.substr(end + 1);
}

u32 CompareLanguageCode(std::string_view codeOrPrefix, std::string_view other)
{
    // Codes of fewer than two characters match nothing, not even themselves.
    if (codeOrPrefix.size() < 2 || other.size() < 2 || !EqualsNoCase(codeOrPrefix.substr(0, 2), other.substr(0, 2)))
        return 0;
    if (EqualsNoCase(codeOrPrefix, other)) return 2;
    return codeOrPrefix.size() == 2 ? 1 : 0;
}

CFastString GetLanguagePrefix(std::string_view code)
{
    return ToUtf8(FoldCase(Widen(code.size() < 2 ? "xx" : code.substr(0, 2))));
}
