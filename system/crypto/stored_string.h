#pragma once

#include "core/text/text.h"

// Encrypts secret texts, such as passwords, for files. The key is made for the user, and only that user can read it.
CFastString EncipherStoredString(std::string_view plain); // returns an empty text if the key cannot be read or stored
// Returns false if `text` does not look encrypted. The text of another user gives true and an empty `plain`.
bool DecipherStoredString(std::string_view text, CFastString* plain);
