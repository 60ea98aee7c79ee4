#pragma once

#include "game/menus/in_game/map_list_dialog.h"

class CGameNetwork;

// What the menu over a network game asks the player. Who does not answer within a minute has changed his mind.

// Reports another player to the master server, with what was said of late.
CMwRoutine AskReasonAndSendAbuse(CMwNodRef<CGameNetwork> network, CFastString login);

// Where the server goes next, out of its maps: those that it gives, or nothing when it does not answer.
using FServerMaps = CMwRoutineOf<std::optional<std::vector<SServerMap>>>;
CMwRoutineOf<CMapListDialog::SChoice> IngameDialog_JumpToMap(CMwNodRef<CGameNetwork> network, FServerMaps maps);
