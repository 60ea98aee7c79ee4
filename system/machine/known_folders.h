#pragma once

#include "core/text/text.h"

// Folders of this computer, as canonical paths. If the home, documents or data folder is unknown, the current folder
// takes its place.
CFastStringInt GetExeFolder();
CFastStringInt GetCurrentDirectoryFolder();
CFastStringInt GetUserProfileFolder();
CFastStringInt GetDocumentsFolder();
CFastStringInt GetCommonAppDataFolder();
