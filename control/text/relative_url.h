#pragma once

#include "core/text/text.h"

// Makes a link that begins with "./" or "../" absolute. `base` is the folder of the page that holds the link, and ends
// with "/". No link leads above the host. Any link also loses blanks around it and doubled slashes in its path.
void ResolveRelativeUrl(std::string_view base, CFastString* link);
// Like ResolveRelativeUrl, but leaves links alone that do not begin with a point.
void ResolveRelativeUrlWide(std::string_view base, CFastStringInt* link);
