#pragma once

#include "core/text/text.h"

// Folders of this host, as canonical paths. If the host does not know one of the last three, the current folder stands
// in.
CFastStringInt GetExeFolder();
CFastStringInt GetCurrentDirectoryFolder();
CFastStringInt GetUserProfileFolder();
CFastStringInt GetDocumentsFolder();
CFastStringInt GetCommonAppDataFolder();
