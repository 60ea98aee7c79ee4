#pragma once

#include "core/text/text.h"

// Options of the application. Each has a name that begins with '/', such as "/join" or "/fullcheck", and a value. Only
// tests fill them in yet.
class CSystemCommandLine {
public:
    struct SOption {
        CFastString Name;
        CFastStringInt Value;
    };
    std::vector<SOption> Options;

    const SOption* FindOption(std::string_view name) const;
    // An option that is given counts as true, unless its value says no.
    bool GetOptionBool(std::string_view name, bool defaultValue) const;
    // Also returns `defaultValue` for an option without a value.
    CFastStringInt GetOptionText(std::string_view name, const CFastStringInt& defaultValue = {}) const;
};
