#pragma once

#include "core/text/i18n.h"

// Returns the text in the language of the user.
inline CFastStringInt Translated(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}
