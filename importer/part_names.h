#pragma once

#include <string_view>

// Finds `word` in the name that an artist has given to a part, also within a longer word. `word` has to be in small
// letters, `name` need not. Returns npos if it is not there.
size_t FindTextInName(std::string_view name, std::string_view word);
