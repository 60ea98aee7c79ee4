#pragma once

#include "game/application/ctn_app.h"

// The player asks somebody to be his friend, and into one of his groups. By mail: somebody who does not play yet.
CMwRoutine DialogAddOrInviteBuddy(CGameCtnApp& app, bool isByMail);
