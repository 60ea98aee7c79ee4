#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetPlayerMethods(); // who has to go, may not come, comes as a guest or is not heard

// Why "Kick" or "Ban" of this player will fail, on all machines; empty for him whom it sends away, and other methods.
CFastString FindObstacleToDismissal(const CGameNetwork& session, const CFastString& method, const CFastString& login);
