#pragma once

#include "core/text/text.h"

// The options with which the application was started. Their names begin with '/', such as "/join" or "/fullcheck". A
// file or link to open also stands among them, as a name without a value. So far, only tests fill in the options.
class CSystemCommandLine {
public:
    struct SOption {
        CFastString NameWithSlashOrFile;
        CFastStringInt Value;
    };
    std::vector<SOption> Options;

    const SOption* FindOption(std::string_view name) const;
    // Returns true if the option is given, unless its value is "0", "no", "false" or the like. Returns `defaultValue`
    // if the option is not given.
    bool GetOptionBool(std::string_view name, bool defaultValue) const;
    // Also returns `defaultValue` for an option without a value.
    CFastStringInt GetOptionText(std::string_view name, const CFastStringInt& defaultValue = {}) const;
};
