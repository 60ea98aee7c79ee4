/*
 * Searches names for a word, ignoring the case of the name only.
 */
#include "importer/part_names.h"

#include <algorithm>

size_t FindTextInName(std::string_view name, std::string_view word)
{
    // Only A to Z are folded; other bytes must match exactly.
    const auto isSame = [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + 32 : a) == b; };
    const auto found = std::search(name.begin(), name.end(), word.begin(), word.end(), isSame);
    return found == name.end() ? name.npos : size_t(found - name.begin());
}
