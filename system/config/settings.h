#pragma once

#include "core/text/text.h"

// The program's settings: "key=value" lines below "[section]" in a text file.
class CSystemSettings {
public:
    // Reads the file once for all keys. Creates an empty one if it is missing.
    void SetSettingsFilePath(std::u16string_view path);
    void SetSettingsSection(std::string_view section);

    // Returns the value of a key, or `defaultValue` if there is none or it has more than 2046 bytes. The value is in
    // UTF-8, or in Latin-1 if the file is.
    CFastString ReadIniString(std::string_view key, std::string_view defaultValue = "") const;

private:
    CFastString m_Text, m_Section;
};
