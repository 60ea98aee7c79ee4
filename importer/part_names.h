#pragma once

#include <string_view>

// Where a name that an artist has given to a part holds a word of small letters, whatever its own case; npos: nowhere.
size_t FindWord(std::string_view name, std::string_view word);
