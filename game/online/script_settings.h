#pragma once

#include "script/setting.h"

class CClassicArchive;

// The settings of a server's mode, as the record of the server carries them.
void ArchiveScriptSettings(CClassicArchive& archive, CScriptSettings& settings);
