#pragma once

#include <optional>
#include <string>
#include <string_view>

// Nothing for a name that the engine's texts cannot carry.
std::optional<std::u16string> FromHostName(std::string_view name);

// The same for all names that people take for one: in any case, their accents written in any way.
std::u16string GetNameKey(std::u16string_view name);

// The folder's entry of that key, the first in byte order; empty when there is none. A folder is read once and then
// followed through the changes that the host reports, so that a missing name costs no listing.
std::string FindNoCase(const std::string& folder, std::string_view name);
