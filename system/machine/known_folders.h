#pragma once

#include "core/text/text.h"

// Folders of this host, as canonical paths. The current folder stands in for the user's, the documents' or the common
// one if the host does not know it.
CFastStringInt GetExeFolder();
CFastStringInt GetCurrentDirectoryFolder();
CFastStringInt GetUserProfileFolder();
CFastStringInt GetDocumentsFolder();
CFastStringInt GetCommonAppDataFolder();
