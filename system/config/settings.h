#pragma once

#include "core/text/text.h"

// The program's settings: "key=value" lines below "[section]" in a text file.
class CSystemSettings {
public:
    void SetSettingsFilePath(std::u16string_view path); // reads it once for all keys; a missing one is created empty
    void SetSettingsSection(std::string_view section);

    // UTF-8. The default stands for a key that is absent or holds more than 2046 bytes.
    CFastString ReadIniString(std::string_view key, std::string_view defaultValue = "") const;

private:
    CFastString m_Text, m_Section;
};
