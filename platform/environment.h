#pragma once

#include "platform/types.h"

#include <string>

// Where the program runs, and for whom. Folders and files are host names in the engine's texts, separated by '/';
// empty when the host does not tell.

std::u16string GetHostProgramPath();
std::u16string GetHostCurrentFolder();
std::u16string GetHostHomeFolder();
std::u16string GetHostDocumentsFolder();
std::u16string GetHostDataFolder(); // of the programs; a normal user can write to none that all users share

std::string GetHostId(); // no other installation of the host has it
std::u16string GetHostLoginName();
std::string GetHostLanguage();          // such as "en_GB.UTF-8"
s32 GetHostTimeZone();                  // minutes that local time is ahead of UTC now
s32 GetHostTimeZoneAt(s64 unixSeconds); // then: clocks are changed twice a year
