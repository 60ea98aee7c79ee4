#pragma once

#include "core/text/text.h"

// What is wrong with the characters or the length of a login or a password, in the player's language.
using CAccountFaults = std::vector<CFastStringInt>;
CAccountFaults FindLoginFaults(const CFastString& login);
CAccountFaults FindPasswordFaults(const CFastString& password);
CFastStringInt ToLines(const CAccountFaults& faults); // a line "- ..." for each fault
