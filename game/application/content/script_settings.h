#pragma once

#include "core/commands/routine.h"
#include "game/application/ctn_app.h"

#include <optional>

// Lets the player edit the settings of the mode on the server that the player is on. Returns the changed settings,
// which the caller has to apply. Returns nothing if the player cancels, or if the server gives no settings.
CMwRoutineOf<std::optional<CGameCtnApp::FModeSettings>> EditServerScriptSettings(CMwNodRef<CGameCtnApp> app);
