#pragma once

#include "core/text/i18n.h"

// In the language of the user.
inline CFastStringInt Translated(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}
