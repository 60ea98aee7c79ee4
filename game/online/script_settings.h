#pragma once

#include "script/setting.h"

class CClassicArchive;

// Archives the settings of a server's mode, in the record of the server and in the file that keeps its settings.
void ArchiveScriptSettings(CClassicArchive& archive, CScriptSettings& settings);
