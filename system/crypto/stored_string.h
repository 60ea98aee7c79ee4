#pragma once

#include "core/text/text.h"

// Encrypts passwords and logins for files. The key is made for the user, and only that user can read it.
CFastString EncipherStoredString(std::string_view plain); // empty when there is no place for the key
// Returns false if `text` was never encrypted. The text of another user gives true and an empty `plain`.
bool DecipherStoredString(std::string_view text, CFastString* plain);
