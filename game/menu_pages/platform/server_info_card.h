#pragma once

#include "core/class_ids.h"

// All that is known of a server, before the player joins it. Ranks are shown where games count for the ladder.
void FillServerInfoCard(const CGameCtnNetServerInfo& server, CGameCtnMenus& menus, CControlContainer* card,
                        bool withLadder);
