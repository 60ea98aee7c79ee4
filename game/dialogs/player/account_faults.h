#pragma once

#include "core/text/text.h"

// What is wrong with a login or a password that the player has made up, in the player's language.
using CAccountFaults = std::vector<CFastStringInt>;
CAccountFaults FindLoginFaults(const CFastString& login);
CAccountFaults FindPasswordFaults(const CFastString& password);
CFastStringInt ToLines(const CAccountFaults& faults); // a line "- ..." for each fault
