#pragma once

#include "core/text/text.h"

// Passwords and logins that files keep, under a key that is made for the user and that only he can read.
CFastString EncipherStoredString(std::string_view plain); // empty when there is no place for the key
// False for a text that was never enciphered; one of another user gives an empty text.
bool DecipherStoredString(std::string_view text, CFastString* plain);
