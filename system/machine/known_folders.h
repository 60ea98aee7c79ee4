#pragma once

#include "core/text/text.h"

// Folders of this host, canonical. Those of the user fall back to the current one.
CFastStringInt GetExeFolder();
CFastStringInt GetCurrentDirectoryFolder();
CFastStringInt GetUserProfileFolder();
CFastStringInt GetDocumentsFolder();
CFastStringInt GetCommonAppDataFolder();
