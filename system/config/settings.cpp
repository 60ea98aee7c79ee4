#include "system/config/settings.h"

#include "core/log.h"
#include "system/file.h"

static CFastString s_Text, s_Section;

void SetSettingsFilePath(std::u16string_view path)
{
    CSystemFile file(path, CSystemFile::Reads);
    s_Text.assign(file.IsOpen() ? file.GetSize() : 0, '\0');
    if (!file.ReadAll(s_Text.data(), u32(s_Text.size()))) s_Text.clear();
}

void SetSettingsSection(std::string_view section)
{
    s_Section = section;
    const CFastString header = "[" + s_Section + "]";
    if (!Trim(s_Text).empty() && !MatchWildcard(s_Text, "*" + header + "*", false))
        Log("The settings do not count: none stand below " + header + ".");
}

CFastString ReadIniString(std::string_view key, std::string_view defaultValue)
{
    std::string_view rest = s_Text;
    if (rest.starts_with(kUtf8Mark)) rest.remove_prefix(kUtf8Mark.size());
    const CFastString header = "[" + s_Section + "]";
    bool isInSection = false;
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view line = Trim(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (line.starts_with('[')) isInSection = EqualsNoCase(line, header);
        const size_t equals = line.find('=');
        if (!isInSection || equals == line.npos || !EqualsNoCase(Trim(line.substr(0, equals)), key)) continue;

        std::string_view value = Trim(line.substr(equals + 1));
        if (value.size() >= 2 && value.front() == value.back() && (value.front() == '"' || value.front() == '\''))
            value = value.substr(1, value.size() - 2);
        return CFastString(value.size() > 2046 ? defaultValue : value);
    }
    return CFastString(defaultValue);
}
