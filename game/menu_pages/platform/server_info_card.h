#pragma once

#include "core/class_ids.h"

// Shows what is known of a server, before the player joins it. `withLadder`: also shows its level on the ladder.
void FillServerInfoCard(const CGameCtnNetServerInfo& server, CGameCtnMenus& menus, CControlContainer* card,
                        bool withLadder);
