#pragma once

#include "platform/types.h"

#include <string>

// Where the program runs, and for which user. Folders and files are named as in the operating system, which is called
// the host here, with '/' between the names. A value is empty if the host does not tell it.

std::u16string GetHostProgramPath();
std::u16string GetHostCurrentFolder();
std::u16string GetHostHomeFolder();
std::u16string GetHostDocumentsFolder();
// The folder for the data of programs. It belongs to this user, because a normal user cannot write to one that all
// users share.
std::u16string GetHostDataFolder();

std::string GetHostId(); // returns the id of this installation of the operating system
std::u16string GetHostLoginName();
std::string GetHostLocale(); // such as "en_GB.UTF-8"
s32 GetHostMinutesAheadOfUtc();
s32 GetHostMinutesAheadOfUtcAt(s64 unixSeconds); // at `unixSeconds`, not now: summer time changes the value
