#pragma once

#include "core/class_ids.h"

// Shows what is known of a server, before the player joins it. `withLadderLevel`: also shows for which level of players
// the server is.
void FillServerInfoCard(const CGameCtnNetServerInfo& server, CGameCtnMenus& menus, CControlContainer* card,
                        bool withLadderLevel);
