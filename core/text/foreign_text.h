#pragma once

#include "core/text/text.h"
#include "platform/text.h"

// Reads a name that another program wrote: in UTF-8 today, in Latin-1 in old files.
inline CFastStringInt FromForeignText(std::string_view text)
{
    return FromHostText(text) ? FromUtf8(text) : WidenLatin1(text);
}
