#pragma once

#include "game/menus/in_game/map_list_dialog.h"

class CGameNetwork;

// What the menu over a network game asks the player. A question that is not answered within a minute is dropped.

// Reports another player to the master server, with the latest lines of the chat.
CMwRoutine AskReasonAndSendAbuse(CMwNodRef<CGameNetwork> network, CFastString login);

// Asks which of the server's maps comes next. `maps` gives the maps, or nothing if the server does not answer.
using FServerMaps = CMwRoutineOf<std::optional<std::vector<SServerMap>>>;
CMwRoutineOf<CMapListDialog::SChoice> IngameDialog_JumpToMap(CMwNodRef<CGameNetwork> network, FServerMaps maps);
