/*
 * Keeps the whole settings file as one decoded string and searches it line by line at each lookup,
 * so there is no table of keys to keep up to date. The file and the section may be set in either
 * order before reading, but the message about a missing section header can only appear if the text
 * is already loaded.
 */
#include "system/config/settings.h"

#include "core/log.h"
#include "platform/text.h"
#include "system/file.h"
#include "system/file_operations.h"

// Decodes the text of a file. Some editors save texts as UTF-16, which begins with a byte order mark.
static CFastString DecodeText(CFastString bytes)
{
    const bool isLowFirst = bytes.starts_with("\xFF\xFE");
    if (!isLowFirst && !bytes.starts_with("\xFE\xFF"))
        return bytes.starts_with(kUtf8Mark) ? bytes.substr(kUtf8Mark.size()) : bytes;
    CFastStringInt text;
    // Starts behind the two bytes of the mark and drops an odd byte at the end. With the low byte
    // first, 41 00 gives 0x0041; otherwise 00 41 does.
    for (size_t i = 2; i + 1 < bytes.size(); i += 2)
        text += char16_t(u8(bytes[i + !isLowFirst]) | u8(bytes[i + isLowFirst]) << 8);
    return ToHostText(text);
}

void CSystemSettings::SetSettingsFilePath(std::u16string_view path)
{
    CSystemFile file(path, CSystemFile::Reads);
    CFastString bytes(file.IsOpen() ? file.GetSize() : 0, '\0');
    // A failed read empties the text, so no values of a file read earlier remain.
    m_Text = file.ReadAll(bytes.data(), u32(bytes.size())) ? DecodeText(std::move(bytes)) : CFastString();
    if (!FileExists(path)) CSystemFile(path, CSystemFile::Appends); // creates an empty file for the user to fill in
}

void CSystemSettings::SetSettingsSection(std::string_view section)
{
    m_Section = section;
    const CFastString header = "[" + m_Section + "]";
    if (!Trim(m_Text).empty() && !MatchWildcard(m_Text, "*" + header + "*", false))
        Log("The settings are not used, because they have to stand below a line " + header + ".");
}

CFastString CSystemSettings::ReadIniString(std::string_view key, std::string_view defaultValue) const
{
    std::string_view rest = m_Text;
    const CFastString header = "[" + m_Section + "]";
    bool isInSection = false;
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view line = Trim(rest.substr(0, end));
        // The last line may lack a line break; then end + 1 would lie past the end, which
        // remove_prefix does not allow.
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (line.starts_with('[')) isInSection = EqualsNoCase(line, header);
        const size_t equals = line.find('=');
        if (!isInSection || equals == line.npos || !EqualsNoCase(Trim(line.substr(0, equals)), key)) continue;

        std::string_view value = Trim(line.substr(equals + 1));
        // The size check keeps a lone quote character from counting as both the opening and the
        // closing one.
        if (value.size() >= 2 && value.front() == value.back() && (value.front() == '"' || value.front() == '\''))
            value = value.substr(1, value.size() - 2);
        return CFastString(value.size() > 2046 ? defaultValue : value);
    }
    return CFastString(defaultValue);
}
