#pragma once

#include "core/text/text.h"

// The program's settings: "key=value" lines below "[section]" in a text file.
class CSystemSettings {
public:
    // Read once for all keys; a missing file is created empty. False when there is none afterwards.
    bool SetSettingsFilePath(std::u16string_view path);
    void SetSettingsSection(std::string_view section) { m_Section = section; }

    // UTF-8. The default stands for a key that is absent or holds more than 2046 bytes.
    CFastString ReadIniString(std::string_view key, std::string_view defaultValue = "") const;

private:
    CFastString m_Text, m_Section;
};
