#pragma once

#include "game/session/tools/method.h"

class CGameNetFormBuddy;

std::span<const SToolMethod> GetMiscellaneousMethods(); // such as QuitGame

// Sets whether a player is told of friends who come online. With an empty login, sets whether any player is told.
CFastString SetBuddyNotification(CGameNetwork& session, const CFastString& login, bool isEnabled);
void ForwardBuddyNotification(CGameNetwork& session, const CGameNetFormBuddy& form);
