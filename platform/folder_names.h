#pragma once

#include <optional>
#include <string>
#include <string_view>

// Converts a name that the operating system gives to a file. Returns nothing if no path of the engine can hold it.
std::optional<std::u16string> FromHostFileName(std::string_view name);

// Returns a key that is the same for names that differ only in case, or in whether an accent is a character of its own.
std::u16string GetNameKey(std::u16string_view name);

// Looks in `folder` for a name with the same key (GetNameKey) as `name`. Returns the first one in byte order, or an
// empty text if there is none. The names of the latest folders are kept, and the operating system reports changes, so
// that a search for a missing name need not read the folder again.
std::string FindNoCase(const std::string& folder, std::string_view name);
