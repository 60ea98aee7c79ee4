#pragma once

#include <string>
#include <string_view>

// The folder's entry of that name in any case, the first in byte order; empty when there is none. A folder is read
// once and then followed through the changes that the host reports, so that a missing name costs no listing.
std::string FindNoCase(const std::string& folder, std::string_view name);
