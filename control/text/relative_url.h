#pragma once

#include "core/text/text.h"

// Makes a link that begins with "./" or "../" absolute: from the folder of the page that holds it, which ends with "/".
// No link leads above the host. Others are only put in order.
void ResolveRelativeUrl(std::string_view base, CFastString* link);
void ResolveRelativeUrlWide(std::string_view base, CFastStringInt* link); // leaves others as they are
