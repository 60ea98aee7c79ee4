/*
 * Looks up start options by their exact name and turns their values into a bool or a text, with a
 * default for what is not given.
 */
#include "system/config/command_line.h"

#include "platform/text.h"

#include <algorithm>

const CSystemCommandLine::SOption* CSystemCommandLine::FindOption(std::string_view name) const
{
    const auto found = std::ranges::find(Options, name, &SOption::NameWithSlashOrFile);
    // A name without a slash finds nothing, even if a file of that name is in the list. Of
    // duplicates, the first counts.
    return !name.starts_with('/') || found == Options.end() ? nullptr : &*found;
}

bool CSystemCommandLine::GetOptionBool(std::string_view name, bool defaultValue) const
{
    const SOption* const option = FindOption(name);
    if (!option) return defaultValue;
    const CFastStringInt value = FoldCase(option->Value);
    constexpr std::u16string_view kNo[] = { u"0", u"false", u"no", u"n", u"f" };
    return std::ranges::find(kNo, value) == std::end(kNo) && !value.starts_with(u"disab");
}

CFastStringInt CSystemCommandLine::GetOptionText(std::string_view name, const CFastStringInt& defaultValue) const
{
    const SOption* const option = FindOption(name);
    return option && !option->Value.empty() ? option->Value : defaultValue;
}
