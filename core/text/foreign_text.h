#pragma once

#include "core/text/text.h"
#include "platform/text.h"

// For texts that another program wrote. Old files have Latin-1.
inline CFastStringInt FromUtf8OrLatin1(std::string_view text)
{
    return FromHostText(text) ? FromUtf8(text) : WidenLatin1(text);
}
