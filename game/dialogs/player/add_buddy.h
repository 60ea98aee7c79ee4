#pragma once

#include "game/application/ctn_app.h"

// Asks for another player's login, and adds this player as a friend. With `isByMail`, asks for the address of somebody
// who does not play yet, and invites this person. The person is also invited to one of the player's groups, if the
// player wants that.
CMwRoutine DialogAddOrInviteBuddy(CGameCtnApp& app, bool isByMail);
