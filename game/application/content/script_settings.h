#pragma once

#include "core/commands/routine.h"
#include "game/application/ctn_app.h"

#include <optional>

// The player changes what the mode of his server can be told. Nothing when he does not, or takes too long.
CMwRoutineOf<std::optional<CGameCtnApp::CSettings>> EditScriptSettings(CMwNodRef<CGameCtnApp> app);
