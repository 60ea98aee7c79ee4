#pragma once

#include "core/text/i18n.h"

// Returns the text in the language of the user.
inline CFastStringInt Translated(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}
// Returns the text and, below it, the reason of a failure: see SResult.
inline CFastStringInt Translated(std::u16string_view text, std::u16string_view why)
{
    return Translated(text) + (why.empty() ? u"" : u"\n") + Translated(why);
}
