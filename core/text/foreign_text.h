#pragma once

#include "core/text/text.h"
#include "platform/text.h"

// Reads a text that another program wrote: as UTF-8 if it is valid UTF-8, and else as Latin-1, which old files have.
inline CFastStringInt FromUtf8OrLatin1(std::string_view text)
{
    return FromHostText(text) ? FromUtf8(text) : WidenLatin1(text);
}
