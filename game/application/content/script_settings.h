#pragma once

#include "core/commands/routine.h"
#include "game/application/ctn_app.h"

#include <optional>

// What the player has changed of that which the mode of his server can be told. Nothing when he cancels it.
CMwRoutineOf<std::optional<CGameCtnApp::CSettings>> EditScriptSettings(CMwNodRef<CGameCtnApp> app);
